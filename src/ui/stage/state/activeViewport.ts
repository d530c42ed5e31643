import { useSyncExternalStore } from "react";
import { Id64 } from "#core/ids/Id64.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { isPartOfModelSelected } from "#frontend/select/isPartOfModelSelected.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { getFrameworkState } from "./frameworkStore.ts";

/** Returns the viewport that people work in. */
export function getActiveViewport(): ScreenViewport | undefined {
  return VarnixApp.initialized ? VarnixApp.viewManager.selectedView : undefined;
}

const subscribe = (onChange: () => void) =>
  VarnixApp.initialized ? VarnixApp.viewManager.onSelectedViewportChanged.addListener(onChange) : () => {};

/** Like `getActiveViewport`, and draws the component again when it is another one. */
export function useActiveViewport(): ScreenViewport | undefined {
  return useSyncExternalStore(subscribe, getActiveViewport);
}

/** Whether people see nothing that is selected: then there is nothing to clear or to hide. */
export function isNoSelectionActive(): boolean {
  const viewport = getActiveViewport();
  if (!viewport) return true;
  if (getFrameworkState().sessionState.numItemsSelected > 0) return false;
  const { neverDrawn } = viewport;
  return viewport.varnix.selectionSet.elements.values().every((id) => Id64.isTransient(id) || neverDrawn?.has(id));
}

/** Returns the state of an item that is visible only while something is selected. */
export function selectionContextStateFunc<T extends object>(state: T): T & { readonly isVisible: boolean } {
  const viewport = getActiveViewport();
  const { numItemsSelected } = getFrameworkState().sessionState;
  return {
    ...state,
    isVisible: viewport !== undefined && (isPartOfModelSelected(viewport.varnix.selectionSet) || numItemsSelected > 0),
  };
}
