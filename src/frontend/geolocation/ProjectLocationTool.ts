/*
 * Runs the editing session for a model's location and extents. Installing it shows
 * ProjectExtentsClipDecoration in the target view, and that decoration holds the pending edits
 * while the point and north tools run and return here. The session ends through the Save and
 * Discard buttons, which arrive as a property change: saving goes through saveLocation(), and then
 * the decoration is cleared and the tool exits.
 */
import { type DialogItem, DialogProperty, type DialogPropertySyncItem } from "#frontend/property/DialogItem.ts";
import { StandardEditorNames, StandardTypeNames } from "#frontend/property/PropertyDescription.ts";
import { SelectionTool } from "#frontend/select/SelectionTool.ts";
import { ToolAssistance } from "#frontend/services/ToolAssistance.ts";
import type { HitDetail } from "#frontend/tools/input/HitDetail.ts";
import { LocateFilterStatus } from "#frontend/tools/input/LocateResponse.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { saveLocation } from "./askToSaveLocation.ts";
import { translate } from "./editorTexts.ts";
import { ProjectExtentsClipDecoration } from "./ProjectExtentsClipDecoration.ts";

/**
 * None matches neither choice of the button group, so no button is selected at the start.
 */
const Ending = { None: -1, Save: 0, Discard: 1 } as const;

/** Shows where a model is on the earth and how much room it has, and has people change both. */
export class ProjectLocationTool extends SelectionTool {
  static override toolId = "ProjectLocation";
  static override iconSpec = "icon-camera-location";
  private readonly ending = new DialogProperty<number>(
    {
      name: "ending",
      displayLabel: translate("ProjectLocation.Ending.Label"),
      typename: StandardTypeNames.Enum,
      editor: { name: StandardEditorNames.EnumButtonGroup },
      enum: {
        choices: [
          { label: translate("ProjectLocation.Ending.Save"), value: Ending.Save },
          { label: translate("ProjectLocation.Ending.Discard"), value: Ending.Discard },
        ],
      },
    },
    Ending.None,
  );

  override isCompatibleViewport(viewport: ScreenViewport | undefined, isSelectedViewChange: boolean): boolean {
    return viewport?.view.isSpatialView() === true && super.isCompatibleViewport(viewport, isSelectedViewChange);
  }

  override async onPostInstall(): Promise<void> {
    // Runs again whenever the point or north tool hands control back, not just at the start of a
    // session.
    if (this.targetView) ProjectExtentsClipDecoration.show(this.targetView);
    await super.onPostInstall();
  }

  protected override wantToolSettings(): boolean {
    return false;
  }

  protected override showPrompt(): void {
    const main = ToolAssistance.createInstruction(this.iconSpec, translate("ProjectLocation.Prompt"));
    ToolServices.notifications.setToolAssistance(ToolAssistance.createInstructions(main));
  }

  /** What the model has stays as it is. */
  override async filterHit({ isElementHit }: HitDetail): Promise<LocateFilterStatus> {
    // Elements are refused so that clicks reach other things that can be hit, and no element gets
    // selected during the session.
    return isElementHit ? LocateFilterStatus.Reject : LocateFilterStatus.Accept;
  }

  protected override async processMiss(): Promise<boolean> {
    return false;
  }

  override supplyToolSettingsProperties(): DialogItem[] | undefined {
    return [this.ending.toDialogItem({ rowPriority: 0, columnIndex: 1 })];
  }

  override async applyToolSettingPropertyChange({ propertyName, value }: DialogPropertySyncItem): Promise<boolean> {
    if (propertyName !== this.ending.name) return false;
    // Without a decoration this gives false, which saveLocation() takes as nothing to save: it
    // shows no message and still lets the session end.
    const save = async () => (await ProjectExtentsClipDecoration.get()?.save()) === true;
    if (value.value === Ending.Save && !(await saveLocation(save))) {
      // After a failed save the edits and the tool stay. The property was never assigned the
      // clicked value, so syncing it puts the buttons back to None for another try.
      this.syncToolSettingsProperties([this.ending.syncItem]);
      return false;
    }
    // Must come after the save, which reads the edits from the decoration. Discard skips the save
    // and drops them here.
    ProjectExtentsClipDecoration.clear();
    await this.exitTool();
    return true;
  }
}
