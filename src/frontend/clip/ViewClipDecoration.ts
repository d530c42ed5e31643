import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { getMeasureColors } from "#frontend/measure/measureColors.ts";
import { EditManipulator } from "#frontend/tools/EditManipulator.ts";
import { coreToolTexts } from "#frontend/tools/input/coreToolTexts.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import type { HitDetail } from "#frontend/tools/input/HitDetail.ts";
import { EventHandled, QoButton, type QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import { CoordSystem } from "#frontend/viewport/CoordSystem.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { ClipPlane } from "#geometry/clip/ClipPlane.ts";
import { ClipShape } from "#geometry/clip/ClipPrimitive.ts";
import { ClipVector } from "#geometry/clip/ClipVector.ts";
import { ConvexClipPlaneSet } from "#geometry/clip/ConvexClipPlaneSet.ts";
import { AxisOrder } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { type ClipSides, readClipSides } from "./ClipSides.ts";
import { findSeenCenter, getLoopPreferredX, getMatchingLoop, getWorldUpPlane } from "./clipLoops.ts";
import { drawControlArrow, ViewClipControlArrow } from "./ViewClipControlArrow.ts";
import { ViewClipPlanesModifyTool, ViewClipShapeModifyTool } from "./ViewClipModifyTool.ts";
import { type ViewClipEventHandler, ViewClipTool } from "./ViewClipTool.ts";

/** How large the handles of a clip are, the arrows by which people move its sides, in inches. */
const arrowSize = 0.42;

/**
 * Shows the clip of a view, and arrows that move its sides while the outline is selected. There is one at a time, which
 * `create` makes and `clear` removes.
 */
export class ViewClipDecoration extends EditManipulator.HandleProvider {
  /** Raised when people want a menu for a side, by its index and where in the view. */
  static readonly onSideMenuWanted = new QoEvent<
    (decoration: ViewClipDecoration, side: number, position: XAndY) => void
  >();
  private static shown: ViewClipDecoration | undefined;
  readonly clipView: ScreenViewport;
  private readonly clipEventHandler: ViewClipEventHandler | undefined;
  /** The id of the outline. `undefined` for a clip that can't be edited. */
  protected clipId: Id64String | undefined;
  protected clip: ClipVector | undefined;
  protected sides: ClipSides | undefined;
  private controls: ViewClipControlArrow[] = [];
  /** End what it listens to while it is shown. */
  protected readonly removals: (() => void)[] = [];

  /** Call `start` to show it. */
  constructor(clipView: ScreenViewport, clipEventHandler?: ViewClipEventHandler) {
    super(clipView.varnix);
    this.clipView = clipView;
    this.clipEventHandler = clipEventHandler;
  }

  /** Shows the clip of a view in place of the one that was shown. Returns whether it can be edited. */
  static create(viewport: ScreenViewport, clipEventHandler?: ViewClipEventHandler): boolean {
    ViewClipDecoration.clear();
    const decoration = new ViewClipDecoration(viewport, clipEventHandler);
    if (!decoration.start()) return false;
    ViewClipDecoration.shown = decoration;
    return true;
  }

  /** The one that is shown. */
  static get(): ViewClipDecoration | undefined {
    return ViewClipDecoration.shown;
  }

  /** Removes the decoration. The clip stays. */
  static clear(): void {
    ViewClipDecoration.shown?.remove();
  }

  /** Called when the view has gone, or its clip. */
  protected remove(): void {
    if (ViewClipDecoration.shown === this) ViewClipDecoration.shown = undefined;
    this.stop();
  }

  /** Shows the clip. Returns `false`, and does nothing, when it can't be edited. */
  start(): boolean {
    if (!this.readClip()) {
      this.stop();
      return false;
    }
    const { clipView } = this;
    this.clipId ??= this.varnix.transientIds.getNext();
    this.listen();
    this.updateDecorationListener(true);
    this.removals.push(
      AppServices.viewManager.onViewClose.addListener((viewport) => {
        if (viewport === clipView) this.remove();
      }),
      clipView.onChangeView.addListener(() => this.remove()),
      clipView.view.onViewClipChanged.addListener(() => this.onClipChanged()),
    );
    if (this.clipEventHandler?.selectOnCreate() ?? true) this.varnix.selectionSet.replace(this.clipId);
    return true;
  }

  override stop(): void {
    const { clipId } = this;
    this.clipId = undefined;
    for (const remove of this.removals.splice(0)) remove();
    super.stop();
    if (clipId !== undefined) this.varnix.selectionSet.remove(clipId);
  }

  // The clip

  /** Reads the clip as the view has it now. Returns whether it can be edited. */
  protected readClip(): boolean {
    const clip = this.clipView.view.getViewClip();
    this.clip = clip instanceof ClipVector ? clip : undefined;
    this.sides = this.clip && readClipSides(this.clip, this.clipView.computeViewRange());
    return this.sides !== undefined;
  }

  private onClipChanged(): void {
    if (!this.readClip()) {
      this.remove();
      return;
    }
    if (this.isActive) this.placeControls();
    AppServices.viewManager.invalidateDecorationsAllViews();
  }

  // Handles

  override getPrompt(): string {
    return coreToolTexts.translate("ViewClip.Handles.Choose");
  }

  ensureNumControls(count: number): void {
    while (this.controlIds.length < count) this.controlIds.push(this.varnix.transientIds.getNext());
    this.controlIds.length = count;
  }

  protected async createControls(): Promise<boolean> {
    const { clipId } = this;
    if (clipId === undefined || !this.readClip()) return false;
    const { selectionSet } = this.varnix;
    const isAlone =
      selectionSet.size <= this.controlIds.length + 1 &&
      [...selectionSet.elements].every((id) => id === clipId || this.controlIds.includes(id));
    if (!selectionSet.has(clipId) || !isAlone) {
      if (this.clipEventHandler?.clearOnDeselect()) this.remove();
      return false;
    }
    this.placeControls();
    return this.controls.length > 0;
  }

  private placeControls(): void {
    const { line, border } = getMeasureColors(this.clipView);
    const rays = this.sides?.anchors ?? [];
    const name = coreToolTexts.translate("ViewClip.Handles.ToolTip");
    this.controls = rays.map(({ origin, direction }, i) => {
      const control = new ViewClipControlArrow(origin, direction, arrowSize, line, border, name);
      // While a side is moved, its arrow stays below the hand.
      return Object.assign(control, { floatingOrigin: this.controls[i]?.floatingOrigin });
    });
    this.ensureNumControls(rays.length);
  }

  /** The outline stays when its handles go. */
  protected override clearControls(): void {
    super.clearControls();
    this.controls = [];
    this.updateDecorationListener(this.clipId !== undefined);
  }

  protected async modifyControls(hit: HitDetail, event: QoButtonEvent): Promise<boolean> {
    const { clip, clipView, controlIds, controls } = this;
    if (!clip || hit.sourceId === this.clipId) return false;
    const input = ToolServices.toolAdmin.currentInputState;
    const { qualifiers } = input;
    const ToolClass = ViewClipTool.isSingleClipShape(clip) ? ViewClipShapeModifyTool : ViewClipPlanesModifyTool;
    const tool = new ToolClass(this, clip, clipView, hit.sourceId, controlIds, controls, event);
    const isRunning = await tool.run();
    if (isRunning) input.qualifiers = qualifiers;
    return isRunning;
  }

  /** The right button opens a menu for a side. */
  override async onDecorationButtonEvent(hit: HitDetail, event: QoButtonEvent): Promise<EventHandled> {
    const side = this.controlIds.indexOf(hit.sourceId);
    if (event.button !== QoButton.Reset || side < 0) return super.onDecorationButtonEvent(hit, event);
    if (!event.isDown) ViewClipDecoration.onSideMenuWanted.raiseEvent(this, side, event.viewPoint);
    return EventHandled.Yes;
  }

  // What people can do with a side. Each returns whether it was done.

  /** Whether the clip is made of planes, which can be turned round and removed one by one. */
  get hasPlanes(): boolean {
    return this.getPlanes() !== undefined;
  }

  private getPlanes(): readonly ClipPlane[] | undefined {
    return this.clip && ViewClipTool.isSingleConvexClipPlaneSet(this.clip)?.planes;
  }

  /** Shows what a plane has cut away, and cuts away the rest. */
  doClipPlaneNegate(index: number): boolean {
    const planes = this.getPlanes();
    if (!planes?.[index]) return false;
    return this.applyPlanes(planes.map((plane, i) => (i === index ? plane.cloneNegated() : plane)));
  }

  doClipPlaneClear(index: number): boolean {
    const planes = this.getPlanes();
    if (!planes?.[index]) return false;
    if (planes.length > 1) return this.applyPlanes(planes.toSpliced(index, 1));
    if (!ViewClipTool.doClipClear(this.clipView)) return false;
    this.clipEventHandler?.onClearClip(this.clipView);
    this.remove();
    return true;
  }

  private applyPlanes(planes: readonly ClipPlane[]): boolean {
    const isApplied = ViewClipTool.doClipToConvexClipPlaneSet(this.clipView, ConvexClipPlaneSet.createPlanes(planes));
    if (isApplied) this.reportAccepted();
    return isApplied;
  }

  private reportAccepted(): void {
    this.onManipulatorEvent(EditManipulator.EventType.Accept).catch(UnexpectedErrors.handle);
  }

  /** Turns the view to look straight at a side. */
  doClipPlaneOrientView(index: number): boolean {
    const { clipView, sides } = this;
    if (!this.controls[index] || !sides) return false;
    const { origin, direction } = this.getAnchor(index);
    const loop = this.findLoop(Ray3d.create(origin, direction));
    const x = loop && getLoopPreferredX(loop, direction);
    const axes =
      (x && Matrix3d.createRigidFromColumns(direction, x, AxisOrder.ZXY)) ??
      Matrix3d.createRigidHeadsUp(direction, AxisOrder.ZXY);
    const turn = Transform.createFixedPointAndMatrix(origin, axes.multiplyMatrixMatrix(clipView.rotation));
    clipView.view.setupFromFrustum(clipView.getWorldFrustum().transformBy(turn));
    clipView.synchWithView({ animateFrustumChange: true });
    return true;
  }

  private findLoop(anchor: Ray3d): Point3d[] | undefined {
    const loops = this.getClipShapeFaceLoops() ?? (this.sides?.shape ? [] : (this.sides?.loops ?? []));
    return loops.length === 1 ? loops[0] : getMatchingLoop(loops, anchor);
  }

  /** Returns the faces of a shape in the world: the lower and the upper end, then the sides. */
  getClipShapeFaceLoops(): Point3d[][] | undefined {
    if (!this.sides?.shape) return undefined;
    const { shape, extents } = this.sides;
    const [low, high] = [extents.low, extents.high].map((z) =>
      ViewClipTool.getClipShapePoints(shape, z).map(
        (point) => shape.transformFromClip?.multiplyPoint3d(point) ?? point,
      ),
    );
    const around = low.slice(1).map((next, i) => [low[i], next, high[i + 1], high[i]]);
    return [low, high, ...around];
  }

  /** Whether the ends of a shape are level. Then `extents` gets their heights. */
  isClipShapeAlignedWithWorldUp(extents?: Range1d): boolean {
    const level = getWorldUpPlane(this.clipView);
    if (!this.sides?.shape || !level) return false;
    const { shape } = this.sides;
    const up = shape.transformFromClip?.matrix.columnZ() ?? Vector3d.unitZ();
    if (!up.isParallelTo(level.getNormalRef(), true)) return false;
    if (extents) {
      const { low, high } = this.sides.extents;
      const [from, to] = [low, high].map((z) => {
        const point = Point3d.create(0, 0, z);
        return level.altitude(shape.transformFromClip?.multiplyPoint3d(point) ?? point);
      });
      Range1d.createXX(from, to, extents);
    }
    return true;
  }

  /** Sets the heights of the ends of a shape. */
  doClipShapeSetZExtents({ low, high }: Range1d): boolean {
    const level = getWorldUpPlane(this.clipView);
    const shape = this.sides?.shape;
    if (low > high || !shape || !level || !this.isClipShapeAlignedWithWorldUp()) return false;
    const heights = [low, high].map((height) => {
      const point = level.getOriginRef().plusScaled(level.getNormalRef(), height);
      return (shape.transformToClip?.multiplyPoint3d(point) ?? point).z;
    });
    const { polygon, transformFromClip, isMask, invisible } = shape;
    const [zLow, zHigh] = [Math.min(...heights), Math.max(...heights)];
    const changed = ClipShape.createShape(polygon, zLow, zHigh, transformFromClip, isMask, invisible);
    if (!changed || !ViewClipTool.doClipToShape(this.clipView, changed)) return false;
    this.reportAccepted();
    return true;
  }

  override testDecorationHit(id: Id64String): boolean {
    return id === this.clipId || super.testDecorationHit(id);
  }

  async getDecorationToolTip({ sourceId }: { readonly sourceId: Id64String }): Promise<string> {
    const control = this.controls[this.controlIds.indexOf(sourceId)];
    return control?.name ?? coreToolTexts.translate("ViewClip.Handles.Outline");
  }

  /** Returns where an arrow stands and points, in the world. */
  private getAnchor(index: number): Ray3d {
    const control = this.controls[index];
    const { clipView, sides } = this;
    const anchor = ViewClipTool.getClipRayTransformed(
      control.origin,
      control.direction,
      sides?.shape?.transformFromClip,
    );
    const { origin, direction } = anchor;
    const isSeen = (point: Point3d) => {
      const { z } = clipView.worldToNpc(point);
      return z > 0 && z < 1 && clipView.isPointVisibleXY(point, CoordSystem.World, 0.05);
    };
    if (isSeen(origin)) {
      control.floatingOrigin = undefined;
      return anchor;
    }
    const { floatingOrigin: last } = control;
    const moved = last?.plusScaled(direction, last.vectorTo(origin).dotProduct(direction));
    const loop = moved && isSeen(moved) ? undefined : this.findLoop(anchor);
    control.floatingOrigin = loop ? findSeenCenter(clipView, loop) : moved;
    if (control.floatingOrigin) origin.setFrom(control.floatingOrigin);
    return anchor;
  }

  override decorate(context: DecorateContext): void {
    const { clipId, sides } = this;
    if (context.viewport !== this.clipView || clipId === undefined || !sides) return;
    const { line, border } = getMeasureColors(this.clipView);
    const weight = ViewClipTool.isHilited(this.clipView, clipId) ? 2 : 1;
    if (sides.shape) ViewClipTool.drawClipShape(context, sides.shape, sides.extents, line, weight, clipId);
    else ViewClipTool.drawClipPlanesLoops(context, sides.loops, line, weight, false, undefined, clipId);
    if (!this.isActive) return;
    for (const [i, control] of this.controls.entries()) {
      // The background may have changed.
      Object.assign(control, { fill: line, outline: border });
      drawControlArrow(context, control, this.getAnchor(i), this.controlIds[i]);
    }
  }
}
