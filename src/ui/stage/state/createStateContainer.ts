/*
 * Keeps one zustand store with a key for each registered reducer. Creation, late registration and
 * dispatch all take the same step, which runs each reducer on its own slice.
 */
import { createStore } from "zustand/vanilla";
import type { StateContainer } from "./frameworkStore.ts";
import { ReducerRegistry, type Reducers } from "./ReducerRegistry.ts";

/** Makes the state container of an application from all registered reducers. Those that come later join it. */
export function createStateContainer(): StateContainer {
  const store = createStore<Readonly<Record<string, unknown>>>(() => reduce({}, ReducerRegistry.getReducers()));
  ReducerRegistry.setChangeListener((reducers) => store.setState(reduce(store.getState(), reducers), true));
  return {
    getState: store.getState,
    subscribe: store.subscribe,
    dispatch: (action) => store.setState(reduce(store.getState(), ReducerRegistry.getReducers(), action), true),
  };
}

function reduce(
  state: Readonly<Record<string, unknown>>,
  reducers: Reducers,
  action = { type: "" },
): Readonly<Record<string, unknown>> {
  // The new state has just the keys of the reducers. One without a slice yet gets undefined and
  // must supply its first state.
  return Object.fromEntries(Object.entries(reducers).map(([name, reducer]) => [name, reducer(state[name], action)]));
}
