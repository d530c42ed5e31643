import { reportFailure } from "#product/logging/reportFailure.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { StageUsage } from "#ui/stage/items/UiItemsProvider.ts";
import { reviewScreenId } from "./screens.tsx";

let lastScreenId = reviewScreenId;

/** Notes which screen of the workspace people are in, so that they come back to it. Returns a function that ends that. */
export function followWorkspace(): () => void {
  return UiFramework.frontstages.onFrontstageActivatedEvent.addListener(({ activatedFrontstageDef }) => {
    if (activatedFrontstageDef?.usage === StageUsage.General) lastScreenId = activatedFrontstageDef.id;
  });
}

/** Leads back from home to the model that is open. */
export function showWorkspace(): void {
  UiFramework.frontstages.setActiveFrontstage(lastScreenId).catch(reportFailure);
}
