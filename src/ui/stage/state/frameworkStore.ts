import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import { uiEventDispatcher } from "#ui/stage/sync/UiEventDispatcher.ts";
import { type FrameworkState, initialFrameworkState } from "./FrameworkState.ts";
import { type FrameworkPayloads, frameworkReducer, type StateAction } from "./frameworkReducer.ts";

/** The state that the whole user interface shares. */
const store = createStore<FrameworkState>(() => initialFrameworkState);

export function getFrameworkState(): FrameworkState {
  return store.getState();
}

/**
 * Returns a part of the shared state, and draws the component again when that part changes:
 * `useFrameworkState(({ sessionState }) => sessionState.numItemsSelected)`. A selector that makes a new object each time never rests.
 */
export function useFrameworkState<T>(selector: (state: FrameworkState) => T): T {
  return useStore(store, selector);
}

/**
 * Changes the shared state, and tells of it by a sync UI event with the id of the action.
 * The event comes with others a little later, or before this returns if it `isImmediate`.
 */
export function updateFrameworkState<Id extends keyof FrameworkPayloads>(
  actionId: Id,
  payload: FrameworkPayloads[Id],
  isImmediate = false,
): void {
  dispatchFrameworkAction({ type: actionId, payload }, isImmediate);
}

/** As `updateFrameworkState`, also for actions that apps have reducers for. */
export function dispatchFrameworkAction(action: StateAction, isImmediate = false): void {
  store.setState(frameworkReducer(store.getState(), action), true);
  if (isImmediate) uiEventDispatcher.dispatchNow(action.type);
  else uiEventDispatcher.dispatch(action.type);
}
