import { useEffect } from "react";
import { useConfigurableUi } from "#ui/stage/frontstage/ConfigurableUiContext.ts";
import { useFrameworkState } from "#ui/stage/state/frameworkStore.ts";

/** How opaque floating panels, and toolbars that the pointer isn't near, are at first: from 0, unseen, to 1. */
const defaultWidgetOpacity = 1;
const defaultToolbarOpacity = 0.5;

/** Says how opaque floating panels are, as long as the component is there: what is given, or people's setting. */
export function useWidgetOpacity(widgetOpacity?: number): void {
  const given = useConfigurableUi().widgetOpacity;
  const chosen = useFrameworkState(({ configurableUiState }) => configurableUiState.widgetOpacity);
  useDocumentProperty("--zeluc-widget-opacity", widgetOpacity ?? given ?? chosen ?? defaultWidgetOpacity);
}

/** Like `useWidgetOpacity`, for toolbars that the pointer is not near. */
export function useToolbarOpacity(toolbarOpacity?: number): void {
  const given = useConfigurableUi().toolbarOpacity;
  const chosen = useFrameworkState(({ configurableUiState }) => configurableUiState.toolbarOpacity);
  useDocumentProperty("--zeluc-toolbar-opacity", toolbarOpacity ?? given ?? chosen ?? defaultToolbarOpacity);
}

function useDocumentProperty(name: string, value: number): void {
  useEffect(() => {
    const { style } = document.documentElement;
    // Somebody else has set it, and takes it away again.
    if (style.getPropertyValue(name) === String(value)) return;
    style.setProperty(name, String(value));
    return () => {
      style.removeProperty(name);
    };
  }, [name, value]);
}
