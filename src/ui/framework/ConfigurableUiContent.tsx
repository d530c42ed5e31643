/*
 * Draws the active screen in one wrapper element, along with the messages, popups, tooltips, menus
 * and dialogs that can lie over it. The settings reach all of them through a context, while the
 * screen comes from the active frontstage definition. The wrapper is made known to a manager for
 * as long as it's in the page, which lets code outside the components place things against it.
 */
import { memo, useMemo } from "react";
import { MessageRenderer } from "#ui/bars/messages/MessageRenderer.tsx";
import { WidgetPanelsStatusBar } from "#ui/bars/statusBar/WidgetPanelsStatusBar.tsx";
import { useToolbarOpacity, useWidgetOpacity } from "#ui/bars/toolbar/useDocumentOpacity.ts";
import { WidgetPanelsToolbars } from "#ui/bars/toolbar/WidgetPanelsToolbars.tsx";
import { DockedToolSettings } from "#ui/bars/toolSettings/DockedToolSettings.tsx";
import { ToolSettingsWidgetContent } from "#ui/bars/toolSettings/ToolSettingsWidgetContent.tsx";
import { CursorPopupRenderer } from "#ui/dialogs/cursor/CursorPopup.tsx";
import { ContentDialogRenderer, ModalDialogRenderer, ModelessDialogRenderer } from "#ui/dialogs/DialogRenderer.tsx";
import { ElementTooltipComponent } from "#ui/dialogs/ElementTooltip.tsx";
import { WidgetPanelsFrontstage } from "#ui/layout/frontstage/WidgetPanelsFrontstage.tsx";
import { PopupRenderer } from "#ui/popups/PopupManager.tsx";
import { TrivecStoreProvider } from "#ui/popups/trivec/trivecStore.tsx";
import { ConfigurableUiContext, type ConfigurableUiSettings } from "#ui/stage/frontstage/ConfigurableUiContext.ts";
import { useActiveFrontstageDef } from "#ui/stage/frontstage/useActiveFrontstageDef.ts";
import { useUiStateStorageHandler } from "#ui/stage/state/UiStateStorageHandler.tsx";
import { InternalConfigurableUiManager } from "#ui/stage/widgets/InternalConfigurableUiManager.ts";
import { CursorMenu } from "./CursorMenu.tsx";
import { ModalFrontstageComposer } from "./frontstage/ModalFrontstageComposer.tsx";
import "./ConfigurableUiContent.css";

/**
 * Shows the active screen, and what lies over it. The properties are for all screens.
 * It isn't drawn again with the component around it, which may follow each selection.
 */
export const ConfigurableUiContent = memo(function ConfigurableUiContent(settings: ConfigurableUiSettings) {
  // The names are compared along with the values: `{ a: 1 }` and `{ b: 1 }` have equal values, and
  // only the joined names tell them apart. Readers of the context are drawn again only if a name
  // or a value changes.
  const values = Object.values(settings);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same settings in another object are the same
  const context = useMemo(() => settings, [Object.keys(settings).join(), ...values]);
  const frontstageDef = useActiveFrontstageDef();
  const storage = useUiStateStorageHandler();
  // A definition with a layout of its own replaces the standard panels. With no active screen the
  // standard panels are still drawn, but without docked tool settings and status bar.
  return (
    <ConfigurableUiContext value={context}>
      <div ref={keepWrapper} className="uifw-configurable-ui">
        <TrivecStoreProvider>
          {frontstageDef?.initialConfig.layout ?? (
            <WidgetPanelsFrontstage
              storage={storage}
              centerContent={<WidgetPanelsToolbars />}
              toolSettings={frontstageDef?.toolSettings && <DockedToolSettings />}
              toolSettingsContent={<ToolSettingsWidgetContent />}
              statusBar={frontstageDef?.statusBar && <WidgetPanelsStatusBar />}
            />
          )}
        </TrivecStoreProvider>
        <DocumentOpacity />
        <ModalFrontstageComposer />
        <MessageRenderer />
        <CursorPopupRenderer />
        <ElementTooltipComponent />
        <PopupRenderer />
        <CursorMenu />
        <ModalDialogRenderer />
        <ModelessDialogRenderer />
        <ContentDialogRenderer />
      </div>
    </ConfigurableUiContext>
  );
});

/** Sets the opacity of panels and toolbars for the styles. */
function DocumentOpacity() {
  // Whatever makes these hooks update draws only this empty component again, and not the whole
  // screen around it.
  useWidgetOpacity();
  useToolbarOpacity();
  return null;
}

/**
 * Stands outside the component so that it stays the same function: React would otherwise detach
 * and attach the wrapper at each drawing. The returned function runs when the element goes, so the
 * manager doesn't keep one that has left the page.
 */
function keepWrapper(element: HTMLElement | null) {
  InternalConfigurableUiManager.setWrapperElement(element ?? undefined);
  return () => InternalConfigurableUiManager.setWrapperElement(undefined);
}
