import { UiFramework } from "#ui/framework/UiFramework.ts";
import { StageUsage } from "#ui/stage/items/UiItemsProvider.ts";

/** Whether people are at home, where they choose projects and models. The model that they have left stays open meanwhile. */
export function isAtHome(stage = UiFramework.frontstages.activeFrontstageDef): boolean {
  return stage !== undefined && stage.usage !== StageUsage.General;
}
