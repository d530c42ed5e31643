/*
 * Gives tools that make a new clip their common frame: prompts, restart, reset, an optional plane
 * setting and the closing step. A subclass applies its own cut and then calls `finish`, which
 * closes the cut bodies, shows the movable outline and exits. `setupAndPromptForNextAction` runs
 * after install, after a suspension and after a changed setting, so it must work when repeated and
 * must go by the tool's current state.
 */
import { ClipStyle } from "#common/display/ClipStyle.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { DialogItem, DialogPropertySyncItem } from "#frontend/property/DialogItem.ts";
import { DialogProperty } from "#frontend/property/DialogItem.ts";
import { coreToolTexts } from "#frontend/tools/input/coreToolTexts.ts";
import { EventHandled, type QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import { describeOrientation } from "#frontend/tools/trivec/ShapeByPoints.ts";
import { ContextRotationId } from "#frontend/tools/trivec/TrivecHintBuilder.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { ViewClipDecoration } from "./ViewClipDecoration.ts";
import { type ViewClipEventHandler, ViewClipTool } from "./ViewClipTool.ts";

/** What the tools share that cut a view open. Each ends with the cut, whose sides people can move then. */
export abstract class NewViewClipTool extends ViewClipTool {
  private readonly orientationProperty: DialogProperty<number> | undefined;

  /** @param orientation of tools that have this setting: its value until people choose another one */
  constructor(clipEventHandler?: ViewClipEventHandler, orientation?: ContextRotationId) {
    super(clipEventHandler);
    // Compared with `undefined`, so that an id of zero would still make the setting.
    if (orientation !== undefined)
      this.orientationProperty = new DialogProperty(describeOrientation(ViewClipTool._orientationName), orientation);
  }

  /** Sets up what the tool looks for, and says what it expects. */
  protected abstract setupAndPromptForNextAction(): void;

  /**
   * Tools without the setting get the top plane, so callers need no check of their own.
   */
  protected get orientation(): ContextRotationId {
    return (this.orientationProperty?.value ?? ContextRotationId.Top) as ContextRotationId;
  }

  protected showPrompt(name: string): void {
    // The part after the dot picks the texts: with the tool id "ViewClip.ByShape" and the name
    // "NextPoint", the key is "ViewClip.ByShape.Prompts.NextPoint".
    const [, ownName] = this.toolId.split(".");
    coreToolTexts.outputPromptByKey(`ViewClip.${ownName}.Prompts.${name}`, undefined, this.iconSpec);
  }

  /** Ends the tool after its cut, at which bodies are closed. */
  protected async finish(viewport: ScreenViewport): Promise<void> {
    const { settings } = viewport.displayStyle;
    // The style is replaced as a whole, so its other parts are copied over and only the cut
    // geometry is switched on.
    settings.clipStyle = ClipStyle.fromJSON({ ...settings.clipStyle.toJSON(), produceCutGeometry: true });
    // Reads the clip from the view, so the cut must have been applied before. If that clip can't
    // be edited no handles appear, but the tool ends all the same and the cut stays.
    ViewClipDecoration.create(viewport, this.clipEventHandler);
    await this.exitTool();
  }

  override async onPostInstall(): Promise<void> {
    await super.onPostInstall();
    this.setupAndPromptForNextAction();
  }

  override async onUnsuspend(): Promise<void> {
    this.setupAndPromptForNextAction();
  }

  override async onRestartTool(): Promise<void> {
    // A new instance starts without points of the last run, but keeps reporting to the same
    // handler.
    const tool = ToolServices.tools.create(this.toolId, this.clipEventHandler);
    if (!(await tool?.run())) await this.exitTool();
  }

  override async onResetButtonUp(_event: QoButtonEvent): Promise<EventHandled> {
    await this.exitTool();
    return EventHandled.Yes;
  }

  // The setting

  override supplyToolSettingsProperties(): DialogItem[] | undefined {
    const { orientationProperty } = this;
    if (!orientationProperty) return undefined;
    // Must come before the item is made, or the dialog would show the default instead of the value
    // that was saved last.
    this.restoreToolSettingPropertyValue(orientationProperty);
    return [orientationProperty.toDialogItem({ rowPriority: 0, columnIndex: 2 })];
  }

  override async applyToolSettingPropertyChange({ propertyName, value }: DialogPropertySyncItem): Promise<boolean> {
    const { orientationProperty } = this;
    if (propertyName !== orientationProperty?.name || typeof value.value !== "number") return false;
    orientationProperty.value = value.value;
    // The order counts: the new value is set, then a subclass can drop what it drew in the old
    // plane, and only then are input and prompt set up from both.
    this.onOrientationChanged();
    this.setupAndPromptForNextAction();
    AppServices.viewManager.invalidateDecorationsAllViews();
    ToolServices.toolAdmin.toolSettingsState.saveToolSettingProperty(this.toolId, orientationProperty.syncItem);
    return true;
  }

  /** Called when people have chosen another plane. */
  protected onOrientationChanged(): void {}
}
