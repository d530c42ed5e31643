import { reportFailure } from "#product/logging/reportFailure.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { StageUsage } from "#ui/stage/items/UiItemsProvider.ts";
import { reviewScreenId } from "./screens.tsx";

let lastScreenId = reviewScreenId;
/** How often people have gone home from a model. */
let homecomings = 0;

/** Notes which screen of the workspace people are in, so that they come back to it. Returns a function that ends that. */
export function followWorkspace(): () => void {
  return UiFramework.frontstages.onFrontstageActivatedEvent.addListener(({ activatedFrontstageDef }) => {
    if (activatedFrontstageDef?.usage === StageUsage.General) lastScreenId = activatedFrontstageDef.id;
  });
}

export function noteHomecoming(): void {
  homecomings++;
}

/**
 * Returns what leads to the model that is about to open, or back to the one that is open. It does nothing for people who go
 * home in the meantime.
 */
export function prepareWorkspace(): () => void {
  const before = homecomings;
  return () => {
    if (homecomings === before) UiFramework.frontstages.setActiveFrontstage(lastScreenId).catch(reportFailure);
  };
}

/** Another model begins with the first screen. */
export function resetWorkspace(): void {
  lastScreenId = reviewScreenId;
}
