import { useMarkup } from "#ui/bars/markup/useMarkup.ts";
import { FailureGuard } from "#ui/kit/frame/FailureGuard.tsx";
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
      <FailureGuard fallback={null} resetKey={frontstageDef}>
        {frontstageDef?.contentManipulation?.reactNode}
      </FailureGuard>
      <FailureGuard fallback={null} resetKey={frontstageDef}>
        <NavigationWidget>{frontstageDef?.viewNavigation?.reactNode}</NavigationWidget>
      </FailureGuard>
    </div>
  );
}
