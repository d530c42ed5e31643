import { UiError } from "#ui/kit/foundation/UiError.ts";
import { getLoggerCategory } from "#ui/stage/getLoggerCategory.ts";
import type { StateAction } from "./frameworkReducer.ts";

/** Returns the state after an action; the first one when there is none yet. */
export type Reducer = (state: unknown, action: StateAction) => unknown;
export type Reducers = Readonly<Record<string, Reducer>>;

let reducers: Reducers = {};
let onChange: ((reducers: Reducers) => void) | undefined;

/** What parts of an application have in its state container, by their names there. */
export const ReducerRegistry = {
  registerReducer(name: string, reducer: Reducer): void {
    if (name in reducers)
      throw new UiError(getLoggerCategory("ReducerRegistry"), `Reducer with name '${name}' is already registered`);
    reducers = { ...reducers, [name]: reducer };
    onChange?.(reducers);
  },

  /** Sets the one listener that is notified of each change. */
  setChangeListener(listener: ((reducers: Reducers) => void) | undefined): void {
    onChange = listener;
  },

  getReducers(): Reducers {
    return reducers;
  },

  clearReducers(): void {
    reducers = {};
    onChange?.(reducers);
  },
};
