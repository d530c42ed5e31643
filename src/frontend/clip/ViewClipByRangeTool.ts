/*
 * Clips a view to a box along the world's axes, drawn with two clicks. The first click fixes a
 * corner and the view, mouse motion moves the preview, and the second click cuts. `getRange`
 * serves both the preview and the cut, so they agree on the rectangle; `findSeenAxis` decides
 * which direction isn't drawn but filled from the extent of the view's contents.
 */
import { AppServices } from "#frontend/AppServices.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import { EventHandled, type QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { TrivecHintBuilder } from "#frontend/tools/trivec/TrivecHintBuilder.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { drawNewClip } from "./drawClips.ts";
import { NewViewClipTool } from "./NewViewClipTool.ts";
import { ViewClipTool } from "./ViewClipTool.ts";

/**
 * Shows only what lies in a box. People draw its side that they see best, mostly that on the ground; the box goes through
 * the whole model there.
 */
export class ViewClipByRangeTool extends NewViewClipTool {
  static override toolId = "ViewClip.ByRange";
  static override iconSpec = "icon-section-range";
  private first: Point3d | undefined;
  private cursor: Point3d | undefined;

  protected setupAndPromptForNextAction(): void {
    this.initLocateElements(false, true, AppServices.viewManager.crossHairCursor);
    this.showPrompt(this.first ? "NextPoint" : "FirstPoint");
  }

  override async onDataButtonDown({ point, viewport }: QoButtonEvent): Promise<EventHandled> {
    if (!viewport) return EventHandled.No;
    // A click in another view doesn't complete the box but starts a new one there, since both
    // corners must be seen along the same axis.
    if (!this.first || viewport !== this.targetView) {
      this.targetView = viewport;
      // Both fields share one copy. That works because later motion replaces `cursor` and doesn't
      // change the point itself.
      this.first = this.cursor = point.clone();
      this.setupAndPromptForNextAction();
      return EventHandled.No;
    }
    const range = this.getRange(this.first, point, viewport);
    // Its sides can be taken where there is something to cut.
    const common = range.intersect(viewport.computeViewRange());
    // If the drawn box misses everything in the view, the common part is null and the box is used
    // as drawn.
    if (!ViewClipTool.doClipToRange(viewport, common.isNull ? range : common)) return EventHandled.No;
    await this.finish(viewport);
    return EventHandled.Yes;
  }

  override async onMouseMotion({ point, viewport }: QoButtonEvent): Promise<void> {
    if (!this.first || viewport !== this.targetView) return;
    this.cursor = point.clone();
    viewport?.invalidateDecorations();
  }

  protected override async onUndoPreviousStep(): Promise<boolean> {
    if (!this.first) return false;
    // `cursor` may keep its old value, because `decorate` draws nothing without a first point.
    this.first = undefined;
    this.setupAndPromptForNextAction();
    return true;
  }

  private getRange(first: Point3d, cursor: Point3d, viewport: ScreenViewport): Range3d {
    const axis = findSeenAxis(viewport);
    // The second point may lie at another depth, for example on a roof, so it is brought along the
    // line of sight into the plane of the first. If that gives no point, the cursor is taken as it
    // is.
    const second = TrivecHintBuilder.projectPointToPlaneInView(cursor, first, axis, viewport) ?? cursor;
    const range = Range3d.create(first, second);
    const { low, high } = viewport.computeViewRange();
    for (const name of ["x", "y", "z"] as const) {
      if (axis[name] === 0) continue;
      // Along the seen axis the box spans the contents and takes in the first point too: with
      // contents from -2 to 30, a first point at 5 gives -2 to 30, and one at 40 gives -2 to 40.
      range.low[name] = Math.min(low[name], first[name]);
      range.high[name] = Math.max(high[name], first[name]);
    }
    return range;
  }

  override decorate(context: DecorateContext): void {
    const { first, cursor } = this;
    if (!first || !cursor || context.viewport !== this.targetView) return;
    const axis = findSeenAxis(context.viewport);
    const { low, high } = this.getRange(first, cursor, context.viewport);
    const corners = [low, { ...low }, high, { ...high }].map((corner) => Point3d.createFrom(corner));
    // The rectangle lies in the plane of the first point.
    const across = axis.x === 0 ? "x" : "y";
    // Seen along z, a box from (0, 0) to (6, 4) gives the corners (0, 0), (6, 0), (6, 4), (0, 4),
    // so the outline goes round without crossing itself.
    corners[1][across] = high[across];
    corners[3][across] = low[across];
    for (const corner of corners)
      for (const name of ["x", "y", "z"] as const) if (axis[name] !== 0) corner[name] = first[name];
    drawNewClip(context, [...corners, corners[0]]);
  }
}

/** Returns the axis of the world along which people look: z, unless they look nearly level. */
function findSeenAxis(viewport: ScreenViewport): Vector3d {
  // Only the size of each part counts, so looking from either side gives the same axis. The limit
  // of 0.9 is reached within about 26 degrees of x or y.
  const sight = viewport.rotation.rowZ();
  if (Math.abs(sight.x) > 0.9) return Vector3d.unitX();
  return Math.abs(sight.y) > 0.9 ? Vector3d.unitY() : Vector3d.unitZ();
}
