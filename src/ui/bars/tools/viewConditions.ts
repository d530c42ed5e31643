import { ConditionalBooleanValue } from "#ui/stage/items/ConditionalValue.ts";
import { getActiveViewport } from "#ui/stage/state/activeViewport.ts";
import { SyncUiEventId } from "#ui/stage/sync/SyncUiEventId.ts";

/** After these sync UI events, what depends on the active view may have changed. */
export const viewSyncEventIds: readonly string[] = [
  SyncUiEventId.ActiveContentChanged,
  SyncUiEventId.ActiveViewportChanged,
  SyncUiEventId.ViewStateChanged,
];

/** Returns a flag that follows the active view. */
export function createViewCondition(compute: () => boolean): ConditionalBooleanValue {
  return new ConditionalBooleanValue(compute, viewSyncEventIds);
}

/** Whether people look at a drawing or a sheet. */
export function is2dViewActive(): boolean {
  return getActiveViewport()?.view.is2d() ?? false;
}

export function isCameraOn(): boolean {
  return getActiveViewport()?.isCameraOn ?? false;
}

/** Whether the active view can look through a camera. */
export function isCameraSupported(): boolean {
  return getActiveViewport()?.view.supportsCamera() ?? false;
}
