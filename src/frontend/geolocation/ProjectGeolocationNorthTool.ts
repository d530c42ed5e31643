/*
 * Lets people set north with a single click. Each mouse move stores the cursor point and asks for
 * a redraw, and decorate() turns that point into an arrow from the middle of the project extents.
 * A click runs the same computation through getDirection(), hands the ray to the shared
 * ProjectExtentsClipDecoration, and goes back to the ProjectLocation tool. The decoration's own
 * geolocation markers are suspended from install until cleanup.
 */
import { AppServices } from "#frontend/AppServices.ts";
import { ToolAssistance } from "#frontend/services/ToolAssistance.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import { PrimitiveTool } from "#frontend/tools/input/PrimitiveTool.ts";
import { EventHandled, type QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { drawNorthArrow } from "./drawLocation.ts";
import { translate } from "./editorTexts.ts";
import { ProjectExtentsClipDecoration } from "./ProjectExtentsClipDecoration.ts";

/** Turns a model on the earth: north is where people click, as seen from the middle of the model. */
export class ProjectGeolocationNorthTool extends PrimitiveTool {
  static override toolId = "ProjectGeolocation.North";
  static override iconSpec = "icon-view-navigation";
  private cursor: Point3d | undefined;

  static startTool(): Promise<boolean> {
    return new ProjectGeolocationNorthTool().run();
  }

  override async run(): Promise<boolean> {
    return ProjectExtentsClipDecoration.allowEcefLocationChange(true) && super.run();
  }

  override async onPostInstall(): Promise<void> {
    await super.onPostInstall();
    this.initLocateElements(false, true, AppServices.viewManager.crossHairCursor);
    const decoration = ProjectExtentsClipDecoration.get();
    // Hides the existing markers while the arrow follows the cursor; onCleanup() has to reset this
    // flag, since the decoration outlives the tool.
    if (decoration) decoration.suspendGeolocationDecorations = true;
    const main = ToolAssistance.createInstruction(this.iconSpec, translate("ProjectGeolocation.North.Prompt"));
    ToolServices.notifications.setToolAssistance(ToolAssistance.createInstructions(main));
  }

  override async onCleanup(): Promise<void> {
    const decoration = ProjectExtentsClipDecoration.get();
    if (decoration) decoration.suspendGeolocationDecorations = false;
  }

  override async exitTool(): Promise<void> {
    // Ending means switching to the ProjectLocation tool; the inherited exit is only the fallback
    // for when that tool doesn't start.
    if (!(await ToolServices.tools.run("ProjectLocation"))) await super.exitTool();
  }

  override isValidLocation(): boolean {
    return true;
  }

  private getDirection(point: Point3d): Ray3d | undefined {
    const origin = ProjectExtentsClipDecoration.get()?.varnix.projectExtents.center;
    const direction = origin?.vectorTo(point);
    if (!origin || !direction) return undefined;
    // North is a horizontal direction, so height is dropped before normalizing: from a center at
    // (0, 0, 10), a click at (3, 4, 2) gives (3, 4, -8), then (3, 4, 0), then (0.6, 0.8, 0).
    direction.z = 0;
    // A point straight above or below the center has no length left and gives undefined, so a
    // click there changes nothing and the tool goes on.
    return direction.normalizeInPlace() ? Ray3d.create(origin, direction) : undefined;
  }

  override async onMouseMotion({ point, viewport }: QoButtonEvent): Promise<void> {
    this.cursor = point.clone();
    viewport?.invalidateDecorations();
  }

  override async onDataButtonDown({ point }: QoButtonEvent): Promise<EventHandled> {
    const direction = this.getDirection(point);
    if (!direction) return EventHandled.No;
    ProjectExtentsClipDecoration.get()?.updateNorthDirection(direction);
    await this.exitTool();
    return EventHandled.Yes;
  }

  override async onResetButtonUp(_event: QoButtonEvent): Promise<EventHandled> {
    await this.exitTool();
    return EventHandled.Yes;
  }

  override decorate(context: DecorateContext): void {
    const direction = this.cursor && this.getDirection(this.cursor);
    if (direction && context.viewport === ProjectExtentsClipDecoration.get()?.clipView)
      drawNorthArrow(context, direction);
  }
}
