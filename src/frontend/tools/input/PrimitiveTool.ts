import type { Id64String } from "#core/ids/Id64.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { coreToolTexts } from "./coreToolTexts.ts";
import { CoordinateLockOverrides, InteractiveTool } from "./InteractiveTool.ts";
import { QoButton, type QoButtonEvent } from "./QoButtonEvent.ts";
import { ToolServices } from "./ToolServices.ts";

/** Points on the outermost elements, which pixels tell only roughly, still lie inside the project. In metres. */
const extentsTolerance = 0.1;

/** A tool that does something with the model: selects, measures, places. There is one at a time. */
export abstract class PrimitiveTool extends InteractiveTool {
  /** The viewport that the tool works in. */
  targetView?: ScreenViewport;
  /** Whether it stays there when people go to another view. */
  targetIsLocked = false;
  targetModelId?: Id64String;

  /** The connection that the tool works on. Throws without an open view. */
  get varnix(): VarnixConnection {
    const viewport = this.targetView ?? AppServices.viewManager.selectedView;
    if (!viewport) throw new Error(`The tool "${this.toolId}" has no view to work in`);
    return viewport.varnix;
  }

  /** Whether the tool changes the model. */
  requireWriteableTarget(): boolean {
    return false;
  }

  /** Makes the tool the active one. Resolves to `false` when it can't be. */
  override async run(..._args: unknown[]): Promise<boolean> {
    const { toolAdmin } = ToolServices;
    if (!this.isCompatibleViewport(AppServices.viewManager.selectedView, false)) return false;
    if (!(await toolAdmin.onInstallTool(this))) return false;
    await toolAdmin.startPrimitiveTool(this);
    // Another tool may have been started meanwhile.
    if (toolAdmin.primitiveTool !== this) return false;
    await toolAdmin.onPostInstallTool(this);
    return true;
  }

  override isCompatibleViewport(viewport: ScreenViewport | undefined, isSelectedViewChange: boolean): boolean {
    if (!viewport) return false;
    if (this.requireWriteableTarget() && viewport.varnix.isReadonly) return false;
    if (!this.targetView || (!this.targetIsLocked && isSelectedViewChange)) this.targetView = viewport;
    const { targetView, targetModelId } = this;
    if (targetModelId === undefined && (!this.targetIsLocked || viewport === targetView)) return true;
    if (viewport.varnix !== this.varnix) return false;
    if (targetModelId !== undefined) return viewport.view.viewsModel(targetModelId);
    if (viewport.view.isSpatialView() && targetView.view.isSpatialView()) return true;
    let isShared = false;
    viewport.view.forEachModel(({ id }) => {
      isShared ||= targetView.view.viewsModel(id);
    });
    return isShared;
  }

  override isValidLocation(event: QoButtonEvent, isButtonEvent: boolean): boolean {
    const { viewport } = event;
    if (!viewport) return false;
    if (isButtonEvent && event.button !== QoButton.Data) return true;
    const { toolAdmin, ferrix, notifications } = ToolServices;
    const isFree = (toolAdmin.toolState.coordLockOvr & CoordinateLockOverrides.ACS) !== 0 || !ferrix.isSnapEnabled;
    if (!viewport.view.isSpatialView() || isFree) return true;
    // What is there can be measured, such as the houses in a scan around the project. What is new belongs inside.
    if (ferrix.currHit && !this.requireWriteableTarget()) return true;
    const extents = viewport.varnix.projectExtents.clone();
    extents.expandInPlace(extentsTolerance);
    if (extents.containsPoint(event.point)) return true;
    if (isButtonEvent && event.isDown) {
      const text = coreToolTexts.translate("ElementSet.Error.ProjectExtents");
      notifications.outputMessage(new NotifyMessageDetails(OutputMessagePriority.Error, text));
    }
    return false;
  }

  override async exitTool(): Promise<void> {
    await ToolServices.toolAdmin.startDefaultTool();
  }

  /** Begins the tool again after an undo, or when what it worked on has changed. */
  async onRestartTool(): Promise<void> {
    if (!(await ToolServices.tools.create(this.toolId)?.run())) await this.exitTool();
  }

  override async onReinitialize(): Promise<void> {
    await this.onRestartTool();
  }

  override async onSelectedViewportChanged(_previous?: ScreenViewport, current?: ScreenViewport): Promise<void> {
    if (this.isCompatibleViewport(current, true)) return;
    await this.onRestartTool();
  }

  /** Takes back the tool's last step, and not yet a change of the model. Resolves to `false` without one. */
  async undoPreviousStep(): Promise<boolean> {
    if (!(await this.onUndoPreviousStep())) return false;
    AppServices.viewManager.invalidateDecorationsAllViews();
    ToolServices.toolAdmin.updateDynamics();
    return true;
  }

  async redoPreviousStep(): Promise<boolean> {
    if (!(await this.onRedoPreviousStep())) return false;
    AppServices.viewManager.invalidateDecorationsAllViews();
    ToolServices.toolAdmin.updateDynamics();
    return true;
  }

  protected async onUndoPreviousStep(): Promise<boolean> {
    return false;
  }

  protected async onRedoPreviousStep(): Promise<boolean> {
    return false;
  }
}
