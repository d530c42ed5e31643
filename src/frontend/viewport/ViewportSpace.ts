import type { Frustum } from "#common/frustum/Frustum.ts";
import type { RenderTarget } from "#frontend/render/RenderTarget.ts";
import type { ViewRect } from "#frontend/services/ViewRect.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import { ViewStatus } from "#frontend/view/ViewStatus.ts";
import type { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Point4d } from "#geometry/foundation/Point4d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Map4d } from "#geometry/matrices/Map4d.ts";
import type { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { CoordSystem } from "./CoordSystem.ts";
import { ViewingSpace } from "./ViewingSpace.ts";

const pixelsPerInch = 96;

/** The part of a viewport that knows where things lie: in the world, in what it shows, and in its pixels. */
export abstract class ViewportSpace {
  /** Draws the viewport, which owns it. */
  readonly target: RenderTarget;
  /** Keeps the form of the view, even where it doesn't fit the viewport. */
  isAspectRatioLocked = false;
  private attachedView: ViewState | undefined;
  private space: ViewingSpace | undefined;
  /** What was shown before the last setup from the view. */
  protected previousSpace: ViewingSpace | undefined;
  private isInViewChanged = false;

  protected constructor(target: RenderTarget) {
    this.target = target;
  }

  /** In CSS pixels. */
  abstract get viewRect(): ViewRect;
  /** Called after each setup from the view. */
  protected abstract onSpaceChanged(): void;
  protected abstract setView(view: ViewState): void;

  /** Whether a view is shown. */
  get hasView(): boolean {
    return this.attachedView !== undefined;
  }

  /** Throws while no view is shown. */
  get view(): ViewState {
    if (this.attachedView) return this.attachedView;
    throw new Error("The viewport shows no view yet: call changeView first");
  }

  protected set attached(view: ViewState | undefined) {
    this.attachedView = view;
  }

  /** Throws before the first successful setup from a view. */
  get viewingSpace(): ViewingSpace {
    if (this.space) return this.space;
    throw new Error("The viewport shows nothing yet");
  }

  get hasViewingSpace(): boolean {
    return this.space !== undefined;
  }

  /** Whether listeners of a view change are running. */
  protected get isViewChanging(): boolean {
    return this.isInViewChanged;
  }

  /** Shows a view as it is now. */
  protected doSetupFromView(view: ViewState): ViewStatus {
    if (this.isInViewChanged) return ViewStatus.Success;
    const { viewRect } = this;
    if (!this.isAspectRatioLocked && !viewRect.isNull) view.fixAspectRatio(viewRect.aspect);
    this.setView(view);
    const supportsLogZBuffer = this.target.renderSystem?.supportsLogZBuffer ?? false;
    const space = ViewingSpace.create(view, viewRect, supportsLogZBuffer);
    if (!space) return ViewStatus.InvalidViewport;
    this.previousSpace = this.space;
    this.space = space;
    this.isInViewChanged = true;
    try {
      this.onSpaceChanged();
    } finally {
      this.isInViewChanged = false;
    }
    return ViewStatus.Success;
  }

  /** Takes over what has changed in the view. */
  setupFromView(): ViewStatus {
    return this.doSetupFromView(this.view);
  }

  /** Shows a frustum in the world. Returns whether that was possible. */
  setupViewFromFrustum(frustum: Frustum): boolean {
    return this.view.setupFromFrustum(frustum) === ViewStatus.Success && this.setupFromView() === ViewStatus.Success;
  }

  // Where things lie

  /** From the world to the view: its rows are the view's axes, the third towards the eye. */
  get rotation(): Matrix3d {
    return this.viewingSpace.rotation;
  }

  /** The lengths of what is shown along the view's axes. */
  get viewDelta(): Vector3d {
    return this.viewingSpace.viewDelta;
  }

  get frustFraction(): number {
    return this.viewingSpace.frustFraction;
  }

  get worldToViewMap(): Map4d {
    return this.viewingSpace.worldToViewMap;
  }

  get isCameraOn(): boolean {
    return this.view.isCameraOn;
  }

  worldToNpc(point: XYAndZ, result?: Point3d): Point3d {
    return this.viewingSpace.worldToNpc(point, result);
  }

  npcToWorld(point: XYAndZ, result?: Point3d): Point3d {
    return this.viewingSpace.npcToWorld(point, result);
  }

  worldToView(point: XYAndZ, result?: Point3d): Point3d {
    return this.viewingSpace.worldToView(point, result);
  }

  viewToWorld(point: XYAndZ, result?: Point3d): Point3d {
    return this.viewingSpace.viewToWorld(point, result);
  }

  npcToView(point: XYAndZ, result?: Point3d): Point3d {
    return this.viewingSpace.npcToView(point, result);
  }

  viewToNpc(point: XYAndZ, result?: Point3d): Point3d {
    return this.viewingSpace.viewToNpc(point, result);
  }

  /** Returns the point with the weight that it has in the picture of a camera. */
  worldToView4d(point: XYAndZ, result?: Point4d): Point4d {
    return this.viewingSpace.worldToView4d(point, result);
  }

  view4dToWorld(point: Point4d, result?: Point3d): Point3d {
    return this.viewingSpace.view4dToWorld(point, result);
  }

  worldToView4dArray(points: readonly XYAndZ[], results: Point4d[]): void {
    for (const [index, point] of points.entries()) results[index] = this.worldToView4d(point, results[index]);
    results.length = points.length;
  }

  view4dToWorldArray(points: readonly Point4d[], results: Point3d[]): void {
    for (const [index, point] of points.entries()) results[index] = this.view4dToWorld(point, results[index]);
    results.length = points.length;
  }

  /** These change the points in place. */
  worldToNpcArray(points: Point3d[]): void {
    this.viewingSpace.worldToNpcArray(points);
  }

  npcToWorldArray(points: Point3d[]): void {
    this.viewingSpace.npcToWorldArray(points);
  }

  worldToViewArray(points: Point3d[]): void {
    this.viewingSpace.worldToViewArray(points);
  }

  viewToWorldArray(points: Point3d[]): void {
    this.viewingSpace.viewToWorldArray(points);
  }

  /** Returns a copy of what is shown. Without `adjustedBox`, it is as deep as the view says, not as what there is. */
  getFrustum(system: CoordSystem = CoordSystem.World, adjustedBox = true, result?: Frustum): Frustum {
    return this.viewingSpace.getFrustum(system, adjustedBox, result);
  }

  getWorldFrustum(result?: Frustum): Frustum {
    return this.getFrustum(CoordSystem.World, true, result);
  }

  /** Returns how wide a CSS pixel is at a point in the world, in metres; in the middle of the view unless given. */
  getPixelSizeAtPoint(point?: XYAndZ): number {
    return this.viewingSpace.getPixelSizeAtPoint(point);
  }

  get pixelsPerInch(): number {
    return pixelsPerInch;
  }

  pixelsFromInches(inches: number): number {
    return inches * pixelsPerInch;
  }

  cssPixelsToDevicePixels(pixels: number): number {
    return this.target.cssPixelsToDevicePixels(pixels);
  }

  /** Whether the eye is above a height in the world; without a camera, whether the view looks down. */
  isAbove(z: number): boolean {
    const { eyePoint } = this.viewingSpace;
    return eyePoint ? eyePoint.z > z : this.rotation.rowZ().z >= 0;
  }

  /** Whether a point lies in the viewport, and at least a part of its width and height away from the sides. */
  isPointVisibleXY(point: XYAndZ, system: CoordSystem = CoordSystem.World, borderPaddingFactor = 0): boolean {
    let seen = point;
    if (system === CoordSystem.World) seen = this.worldToView(point);
    else if (system === CoordSystem.Npc) seen = this.npcToView(point);
    const { width, height, left, top } = this.viewRect;
    const [x, y] = [seen.x - left, seen.y - top];
    const [borderX, borderY] = [width * borderPaddingFactor, height * borderPaddingFactor];
    return x >= borderX && x <= width - borderX && y >= borderY && y <= height - borderY;
  }
}
