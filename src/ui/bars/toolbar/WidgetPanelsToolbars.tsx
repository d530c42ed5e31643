import { useMarkup } from "#ui/bars/markup/useMarkup.ts";
import { useActiveFrontstageDef } from "#ui/stage/frontstage/useActiveFrontstageDef.ts";
import { NavigationWidget } from "./NavigationWidget.tsx";
import "./ToolbarAreas.css";

/** The toolbars of the active screen, over its contents. */
export function WidgetPanelsToolbars() {
  const frontstageDef = useActiveFrontstageDef();
  // The view stands still, and only what draws works in it.
  if (useMarkup()) return null;
  return (
    // The view gets the pointer between them.
    <div className="uifw-toolbars" style={{ pointerEvents: "none" }}>
      {frontstageDef?.contentManipulation?.reactNode}
      <NavigationWidget>{frontstageDef?.viewNavigation?.reactNode}</NavigationWidget>
    </div>
  );
}
