/*
 * Builds the editors for the settings of the active tool, and carries changes both ways. The data
 * provider reads its items from the settings manager and sends edits to the tool. The tool UI
 * provider turns those items into nodes in two forms, a grid and a row of label and editor pairs,
 * and makes them anew when the tool's properties are reloaded. Changes of values alone go out as
 * an event.
 */
import { type PropsWithChildren, type ReactNode, useMemo } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import type { DialogItem, DialogPropertySyncItem } from "#frontend/property/DialogItem.ts";
import { UiLayoutDataProvider } from "#frontend/property/UiLayoutDataProvider.ts";
import { DialogGridContainer } from "#ui/dialogs/form/DialogGridContainer.tsx";
import { DialogItemEditor, EditorLabel } from "#ui/dialogs/form/DialogItemEditor.tsx";
import { FormOptionsContext } from "#ui/dialogs/form/FormOptions.ts";
import { usePreviewFeatures } from "#ui/layout/previewFeatures.ts";
import { ChoiceNamesContext } from "#ui/property/edit/ChoiceNamesContext.ts";
import { ToolSettingsManager } from "#ui/stage/toolSettings/ToolSettingsManager.ts";
import { ToolUiProvider } from "#ui/stage/toolSettings/ToolUiProvider.ts";
import type { ConfigurableCreateInfo } from "#ui/stage/widgets/ConfigurableUiControl.ts";

/** Carries the settings of the active tool to the screen, and what people make of them back. */
export class ToolSettingsUiDataProvider extends UiLayoutDataProvider {
  override supplyDialogItems(): readonly DialogItem[] {
    return ToolSettingsManager.toolSettingsProperties;
  }

  /** The tool then shows what its next point would do now. */
  override applyUiPropertyChange(change: DialogPropertySyncItem): void {
    // The tool has to take the value before the motion is simulated, or the motion would still run
    // with the old one. Without an active tool, only the motion follows.
    const apply = async () => {
      await VarnixApp.toolAdmin.activeTool?.applyToolSettingPropertyChange(change);
      VarnixApp.toolAdmin.simulateMotionEvent();
    };
    // The method returns nothing that a caller could await, so a rejection has to be caught here.
    apply().catch(UnexpectedErrors.handle);
  }
}

/** Shows the settings of tools that have no provider of their own. */
export class DefaultToolSettingsProvider extends ToolUiProvider {
  override readonly dataProvider = new ToolSettingsUiDataProvider();

  constructor(info: ConfigurableCreateInfo, options: unknown) {
    super(info, options);
    // Fields of this class are set once super() returns, so the data provider exists here, but
    // wouldn't yet in the base constructor.
    this.createNodes();
  }

  override reloadPropertiesFromTool(): void {
    // The items are reloaded first, because the nodes are built from the provider's rows.
    this.dataProvider.reloadDialogItems();
    this.createNodes();
  }

  override syncToolSettingsProperties({
    syncProperties,
  }: {
    readonly syncProperties: readonly DialogPropertySyncItem[];
  }): void {
    // The nodes stay as they are; it is left to listeners of the event to take over the values.
    this.dataProvider.fireSyncPropertiesEvent(syncProperties);
  }

  private createNodes(): void {
    const { dataProvider } = this;
    const items = dataProvider.rows.flat();
    // Each node gets its own provider, since labels and editors are handed over one by one and
    // share no parent here that could supply the options.
    const wrap = (node: ReactNode) => <ToolSettingsEditorsProvider>{node}</ToolSettingsEditorsProvider>;
    // Without items there is no grid at all, and the list of pairs is empty. Rows of two items and
    // one give three pairs.
    this.toolSettingsNode = items.length > 0 ? wrap(<DialogGridContainer uiDataProvider={dataProvider} />) : undefined;
    this.horizontalToolSettingNodes = items.map((item) => ({
      labelNode: wrap(<EditorLabel uiDataProvider={dataProvider} item={item} />),
      editorNode: wrap(<DialogItemEditor uiDataProvider={dataProvider} item={item} />),
    }));
  }
}

/** Sets up the editors according to the preview features of the app. */
function ToolSettingsEditorsProvider({ children }: PropsWithChildren) {
  const { toolSettingsLockButton, toolSettingsKeyPressCommit } = usePreviewFeatures();
  // Keeps the same object until a feature changes; a new one at each render would make all readers
  // of the context render again.
  const options = useMemo(
    () => ({ hasLocksInEditors: toolSettingsLockButton, shouldCommitOnChange: toolSettingsKeyPressCommit }),
    [toolSettingsLockButton, toolSettingsKeyPressCommit],
  );
  return (
    <FormOptionsContext value={options}>
      <ChoiceNamesContext value={true}>{children}</ChoiceNamesContext>
    </FormOptionsContext>
  );
}
