/*
 * Connects the bars with the running app: registers icons, controls and a tool, gives viewports a
 * way to measure their margin, and starts what follows the app's activity. The returned function
 * stops the followers and takes the measure away, while the registrations stay.
 */
import { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { frameworkTexts } from "#ui/stage/frameworkTexts.ts";
import { InternalConfigurableUiManager } from "#ui/stage/widgets/InternalConfigurableUiManager.ts";
import { StatusBarWidgetComposerControl } from "./statusBar/WidgetPanelsStatusBar.tsx";
import { measureToolbars } from "./toolbar/measureToolbars.ts";
import { BumpToolSetting } from "./toolSettings/BumpToolSettingTool.ts";
import { DefaultToolSettingsProvider } from "./toolSettings/DefaultToolSettingsProvider.tsx";
import { followActiveTool } from "./toolSettings/useActiveToolSettings.ts";
import { endTurningTools } from "./tools/endTurningTools.ts";
import { followMeasurements } from "./tools/followMeasurements.ts";
import { followTxns } from "./tools/followTxns.ts";
import { defineToolIcons } from "./tools/toolIcons.tsx";

/** Gets ready what the bars need of the running app. Returns a function that ends it. */
export function initializeBars(): () => void {
  defineToolIcons();
  InternalConfigurableUiManager.register("DefaultToolSettings", DefaultToolSettingsProvider);
  InternalConfigurableUiManager.register(StatusBarWidgetComposerControl.controlId, StatusBarWidgetComposerControl);
  BumpToolSetting.register(frameworkTexts.namespace);
  // Belongs to the class, so one measure serves all viewports until the returned function clears
  // it.
  ScreenViewport.measureMargin = measureToolbars;
  // Each of these starts at once and returns the function that ends it.
  const removals = [followTxns(), followMeasurements(), endTurningTools(), followActiveTool()];
  return () => {
    ScreenViewport.measureMargin = undefined;
    for (const remove of removals) remove();
  };
}
