import { useSyncExternalStore } from "react";
import { UiShowHideManager } from "#ui/stage/visibility/UiShowHideManager.ts";

const subscribe = (onChange: () => void) => UiShowHideManager.onUiVisibilityChanged.addListener(onChange);

/** Returns whether the user interface over the view shows, and doesn't leave it to the picture. */
export function useUiVisibility(): boolean {
  return useSyncExternalStore(subscribe, () => UiShowHideManager.isUiVisible);
}

/** Returns whether toolbars fade with the distance of the pointer. */
export function useProximityOpacitySetting(): boolean {
  return useSyncExternalStore(subscribe, () => UiShowHideManager.useProximityOpacity);
}

/** Returns whether toolbars are either opaque or faint, with nothing in between. */
export function useSnapWidgetOpacitySetting(): boolean {
  return useSyncExternalStore(subscribe, () => UiShowHideManager.snapWidgetOpacity);
}
