import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import { uiEventDispatcher } from "#ui/stage/sync/UiEventDispatcher.ts";
import { type FrameworkState, initialFrameworkState, isFrameworkState } from "./FrameworkState.ts";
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

/** Like `updateFrameworkState`, also for actions that only an app's container knows. */
export function dispatchFrameworkAction(action: StateAction, isImmediate = false): void {
  if (appContainer) appContainer.dispatch(action);
  else store.setState(frameworkReducer(store.getState(), action), true);
  if (isImmediate) uiEventDispatcher.dispatchNow(action.type);
  else uiEventDispatcher.dispatch(action.type);
}

/** Where an app keeps all its state, changed by actions. */
export interface StateContainer {
  getState(): Readonly<Record<string, unknown>>;
  dispatch(action: StateAction): unknown;
  /** Calls the listener after each change. Returns a function that ends that. */
  subscribe(listener: () => void): () => void;
}

let appContainer: StateContainer | undefined;
let stopFollowing = () => {};

/**
 * Keeps the shared state in an app's container, under the key of its `frameworkReducer`. Without a container, the
 * framework uses its own again, with a new state.
 */
export function setStateContainer(container: StateContainer | undefined, key = "frameworkState"): void {
  stopFollowing();
  appContainer = undefined;
  const copy = () => {
    const slice = container?.getState()[key];
    if (isFrameworkState(slice)) store.setState(slice, true);
    return isFrameworkState(slice);
  };
  if (container && copy()) {
    appContainer = container;
    stopFollowing = container.subscribe(copy);
  } else {
    stopFollowing = () => {};
    store.setState(initialFrameworkState, true);
  }
}

export function getStateContainer(): StateContainer | undefined {
  return appContainer;
}
