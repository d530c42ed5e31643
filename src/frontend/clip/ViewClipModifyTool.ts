/*
 * Drags one side of a view's clip along the arrow of its handle. The constructor turns the pressed
 * handle into the number of a side and a ray in the world, and notes where on that ray the press
 * was. Each motion measures the cursor on the ray and has `createClip` build a new clip from the
 * starting one, which the view then shows. Accepting makes a last such move, and cancelling puts
 * the starting clip back.
 */
import type { Id64String } from "#core/ids/Id64.ts";
import { EditManipulator } from "#frontend/tools/EditManipulator.ts";
import { coreToolTexts } from "#frontend/tools/input/coreToolTexts.ts";
import { CoordinateLockOverrides } from "#frontend/tools/input/InteractiveTool.ts";
import type { QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { TrivecHintBuilder } from "#frontend/tools/trivec/TrivecHintBuilder.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { ClipPlane } from "#geometry/clip/ClipPlane.ts";
import { ClipPrimitive } from "#geometry/clip/ClipPrimitive.ts";
import { ClipVector } from "#geometry/clip/ClipVector.ts";
import { ConvexClipPlaneSet } from "#geometry/clip/ConvexClipPlaneSet.ts";
import type { Ray3d } from "#geometry/planes/Ray3d.ts";
import { moveShapeSide } from "./moveShapeSide.ts";
import type { ViewClipControlArrow } from "./ViewClipControlArrow.ts";
import { ViewClipTool } from "./ViewClipTool.ts";

type HandleProvider = InstanceType<typeof EditManipulator.HandleProvider>;

/** Moves a side of a clip with the cursor. The view shows it at once; the right button takes it back. */
abstract class ViewClipModifyTool extends EditManipulator.HandleTool {
  protected readonly clip: ClipVector;
  /** Which of the sides moves. */
  protected readonly index: number;
  protected readonly control: ViewClipControlArrow;
  private readonly clipView: ScreenViewport;
  /** Through the handle, in the world. */
  private readonly anchor: Ray3d;
  /** How far along it people have taken the handle. */
  private readonly start: number;

  /** @param event the press on the handle */
  constructor(
    manipulator: HandleProvider,
    clip: ClipVector,
    clipView: ScreenViewport,
    hitId: Id64String,
    ids: readonly Id64String[],
    controls: readonly ViewClipControlArrow[],
    event: QoButtonEvent,
  ) {
    super(manipulator);
    this.clip = clip;
    this.clipView = clipView;
    // `ids` and `controls` have to be in the same order, with `hitId` among the ids: its position
    // picks the arrow here and later tells `createClip` which side to move.
    this.index = ids.indexOf(hitId);
    this.control = controls[this.index];
    const { origin, direction, floatingOrigin } = this.control;
    const transform = ViewClipTool.isSingleClipShape(clip)?.transformFromClip;
    this.anchor = ViewClipTool.getClipRayTransformed(origin, direction, transform);
    // The ray is a copy, so `control` keeps its own origin, which `moveShapeSide` needs in the
    // coordinates of the shape. The floating origin replaces a point already transformed, so it
    // counts as a world point.
    if (floatingOrigin) this.anchor.origin.setFrom(floatingOrigin);
    // Reads `clipView` and `anchor`, so it has to come after them. With a press at 0.3 and the
    // cursor at 1.5, the side moves by 1.2 and doesn't jump to the cursor.
    this.start = this.getDistance(event) ?? 0;
  }

  /** Returns the clip with the side moved outwards by some metres; `undefined` when nothing would be left. */
  protected abstract createClip(distance: number): ClipVector | undefined;

  protected init(): void {
    this.initLocateElements(false, false, "grabbing", CoordinateLockOverrides.All);
    coreToolTexts.outputPromptByKey("ViewClip.Handles.Prompt");
  }

  /** Returns how far along the arrow people point; `undefined` when they look along it. */
  private getDistance({ rawPoint, viewport }: QoButtonEvent): number | undefined {
    if (viewport !== this.clipView) return undefined;
    const { origin, direction } = this.anchor;
    const point = TrivecHintBuilder.projectPointToLineInView(rawPoint, origin, direction, viewport);
    return point && origin.vectorTo(point).dotProduct(direction);
  }

  private move(event: QoButtonEvent): void {
    const distance = this.getDistance(event);
    // The distance counts from the press and applies to the starting clip, so motions don't add
    // up. Without a distance or a clip, the view keeps what the last successful move gave it.
    const clip = distance === undefined ? undefined : this.createClip(distance - this.start);
    if (clip) this.clipView.view.setViewClip(clip, true);
  }

  override async onCleanup(): Promise<void> {
    const { view } = this.clipView;
    view.setViewClip(view.getViewClip());
  }

  override async onMouseMotion(event: QoButtonEvent): Promise<void> {
    this.move(event);
  }

  protected accept(event: QoButtonEvent): boolean {
    this.move(event);
    return true;
  }

  protected override cancel(): boolean {
    return ViewClipTool.setViewClip(this.clipView, this.clip);
  }
}

export class ViewClipShapeModifyTool extends ViewClipModifyTool {
  static override toolId = "ViewClip.ShapeModify";

  protected createClip(distance: number): ClipVector | undefined {
    const shape = ViewClipTool.isSingleClipShape(this.clip);
    const moved = shape && moveShapeSide(shape, this.index, this.control, distance);
    return moved && ClipVector.createCapture([moved]);
  }
}

export class ViewClipPlanesModifyTool extends ViewClipModifyTool {
  static override toolId = "ViewClip.PlanesModify";

  protected createClip(distance: number): ClipVector | undefined {
    // The normal points inwards, so moving out lowers the distance: a plane that keeps x from 2
    // upwards, moved by 0.5, keeps x from 1.5 upwards.
    const planes = ViewClipTool.isSingleConvexClipPlaneSet(this.clip)?.planes.map((plane, i) =>
      i === this.index
        ? (ClipPlane.createNormalAndDistance(plane.inwardNormalRef, plane.distance - distance) ?? plane)
        : plane,
    );
    return planes && ClipVector.createCapture([ClipPrimitive.createCapture(ConvexClipPlaneSet.createPlanes(planes))]);
  }
}
