import { useMemo } from "react";
import { ContentDialogRenderer, ModalDialogRenderer, ModelessDialogRenderer } from "#ui/dialogs/DialogRenderer.tsx";
import { WidgetPanelsFrontstage } from "#ui/layout/frontstage/WidgetPanelsFrontstage.tsx";
import { ConfigurableUiContext, type ConfigurableUiSettings } from "#ui/stage/frontstage/ConfigurableUiContext.ts";
import { useActiveFrontstageDef } from "#ui/stage/frontstage/useActiveFrontstageDef.ts";
import { useUiStateStorageHandler } from "#ui/stage/state/UiStateStorageHandler.tsx";
import { ModalFrontstageComposer } from "./frontstage/ModalFrontstageComposer.tsx";

/** Shows the active screen, and what lies over it. The properties are for all screens. */
export function ConfigurableUiContent(settings: ConfigurableUiSettings) {
  const values = Object.values(settings);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same settings in another object are the same
  const context = useMemo(() => settings, [Object.keys(settings).join(), ...values]);
  const frontstageDef = useActiveFrontstageDef();
  const storage = useUiStateStorageHandler();
  return (
    <ConfigurableUiContext value={context}>
      {frontstageDef?.initialConfig.layout ?? <WidgetPanelsFrontstage storage={storage} />}
      <ModalFrontstageComposer />
      <ModalDialogRenderer />
      <ModelessDialogRenderer />
      <ContentDialogRenderer />
    </ConfigurableUiContext>
  );
}
