import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import { InternalFrontstageManager } from "#ui/stage/frontstage/InternalFrontstageManager.ts";
import { useActiveFrontstageDef } from "#ui/stage/frontstage/useActiveFrontstageDef.ts";
import { useActiveToolClass, useToolSettingsNode } from "./useActiveToolSettings.ts";
import "./toolSettings.css";

/** The settings of the active tool, while they are a tab in a panel. */
export function ToolSettingsWidgetContent() {
  const node = useToolSettingsNode();
  const frontstageDef = useActiveFrontstageDef();
  const provider = InternalFrontstageManager.activeToolSettingsProvider?.uniqueId ?? "none";
  return (
    // What people have begun to type belongs to the tool.
    <div key={provider} className="uifw-tool-settings-content" data-toolsettings-provider={provider}>
      {node ?? frontstageDef?.activeToolEmptyNode ?? <EmptyToolSettingsLabel />}
    </div>
  );
}

/** Says that the active tool has no settings. */
export function EmptyToolSettingsLabel() {
  const { translate } = useTranslation();
  const name = useActiveToolClass()?.flyover || translate("tools.noToolSettingsPlaceholderName");
  return (
    <em className="uifw-pale">
      {translate("tools.noToolSettingsStart")}
      {name}
      {translate("tools.noToolSettingsEnd")}
    </em>
  );
}
