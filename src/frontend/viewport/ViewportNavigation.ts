import type { ElementProps } from "#common/element/ElementProps.ts";
import { Placement2d, type Placement2dProps } from "#common/element/Placement2d.ts";
import { Placement3d, type Placement3dProps } from "#common/element/Placement3d.ts";
import type { Frustum } from "#common/frustum/Frustum.ts";
import type { Id64Arg, Id64String } from "#core/ids/Id64.ts";
import { type PixelBuffer, type PixelReceiver, PixelSelector, type ReadPixelsArgs } from "#frontend/render/Pixel.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import type { CameraViewState } from "#frontend/view/CameraViewState.ts";
import { StandardView, type StandardViewId } from "#frontend/view/StandardView.ts";
import { GridOrientationType } from "#frontend/view/ViewDetails.ts";
import type { LookAtTarget } from "#frontend/view/ViewState.ts";
import type { ViewState2d } from "#frontend/view/ViewState2d.ts";
import { ViewStatus } from "#frontend/view/ViewStatus.ts";
import type { Angle } from "#geometry/foundation/Angle.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { type Animator, animationTimes, FrustumAnimator } from "./Animator.ts";
import { CoordSystem } from "./CoordSystem.ts";
import { getPixelDataWorldPoint } from "./pixelPoints.ts";
import type { ViewChangeOptions } from "./ViewChangeOptions.ts";
import { ViewportSpace } from "./ViewportSpace.ts";

export interface ZoomToOptions extends ViewChangeOptions {
  /** The side to look from; the present one unless given. */
  readonly standardViewId?: StandardViewId;
  /** Boxes smaller than this count as so large, in metres: a bolt is shown with some of what is around it. */
  readonly minimumDimension?: number;
}

/** The part of a viewport that moves its view, and finds points in it. */
export abstract class ViewportNavigation extends ViewportSpace {
  abstract synchWithView(options?: ViewChangeOptions): void;
  abstract readPixels(args: Partial<ReadPixelsArgs> & { readonly receiver: PixelReceiver }): void;

  abstract setAnimator(animator?: Animator): void;

  // Moving

  /** Flies from a frustum to where the view is now. */
  animateToCurrent(start: Frustum, options?: ViewChangeOptions): void {
    const duration = options?.animationTime ?? animationTimes.normal.milliseconds;
    const end = this.getFrustum(CoordSystem.World, false);
    if (start.isSame(end)) return;
    this.setAnimator(FrustumAnimator.create(this, start, end, duration, this.view.savePose()));
  }

  /** Flies to where the view is now from what the viewport showed before its view moved there. */
  animateFrustumChange(options?: ViewChangeOptions): void {
    const start = this.previousSpace?.getFrustum(CoordSystem.World, false);
    if (start) this.animateToCurrent(start, options);
  }

  /** Moves the view by pixels. */
  scroll(screenDistance: XAndY, options?: ViewChangeOptions): void {
    const { view } = this;
    const distance = Vector3d.create(screenDistance.x, screenDistance.y, 0);
    if (view.is3d() && view.isCameraOn) {
      const frustum = this.getFrustum(CoordSystem.View, false);
      frustum.translate(distance);
      this.viewToWorldArray(frustum.points);
      view.setupFromFrustum(frustum);
      (view as CameraViewState).centerEyePoint();
    } else {
      const [from, to] = [this.viewToWorld(Point3d.createZero()), this.viewToWorld(distance)];
      view.setOrigin(view.getOrigin().plus(from.vectorTo(to)));
    }
    this.synchWithView(options);
  }

  /**
   * Shows the world larger (`factor` below 1) or smaller. The point, the middle of the view unless given, stays where it
   * is on the screen. A camera moves towards it or away.
   */
  zoomAbout(factor: number, point?: XYAndZ, options?: ViewChangeOptions): ViewStatus {
    const { view } = this;
    const frustum = this.getFrustum(CoordSystem.World, false);
    const fixedPoint = point ?? view.getTargetPoint();
    const rotation = view.getRotation();
    // A box stays as deep as it is: what is in front of the point isn't cut off.
    const depthFactor = view.isCameraOn ? factor : 1;
    const scale = rotation.transpose().multiplyMatrixMatrix(Matrix3d.createScale(factor, factor, depthFactor));
    frustum.multiply(Transform.createFixedPointAndMatrix(fixedPoint, scale.multiplyMatrixMatrix(rotation)));
    // The focus comes along, and with it what the view turns about.
    if (view.isCameraOn) (view as CameraViewState).camera.focusDist *= factor;
    const status = view.setupFromFrustum(frustum, options);
    if (status === ViewStatus.Success) this.synchWithView(options);
    else if (view.isCameraOn) (view as CameraViewState).camera.focusDist /= factor;
    return status;
  }

  /** Has a point in the middle, and shows the world larger (`factor` below 1) or smaller. */
  zoom(newCenter: XYAndZ | undefined, factor: number, options?: ViewChangeOptions): ViewStatus {
    const { view } = this;
    if (!newCenter) return this.zoomAbout(factor, undefined, options);
    const before = view.savePose();
    const frustum = this.getFrustum(CoordSystem.World, false);
    const shift = Vector3d.createStartEnd(view.getTargetPoint(), newCenter);
    // Along the view's plane only: a camera keeps its distance.
    const zVector = view.getZVector();
    shift.addScaledInPlace(zVector, -shift.dotProduct(zVector));
    frustum.translate(shift);
    view.setupFromFrustum(frustum);
    this.setupFromView();
    const status = this.zoomAbout(factor, newCenter, options);
    if (status !== ViewStatus.Success) {
      view.applyPose(before);
      this.setupFromView();
    }
    return status;
  }

  /** Shows a volume, or all of some points. */
  zoomToVolume(target: LookAtTarget, options?: ZoomToOptions): ViewStatus {
    const { view } = this;
    if (options?.standardViewId !== undefined && view.is3d())
      view.setRotation(StandardView.getStandardRotation(options.standardViewId));
    const status = view.lookAtVolume(target, this.viewRect.aspect, options);
    if (status === ViewStatus.Success) this.synchWithView(options);
    return status;
  }

  /** Shows all of what lies at these places. */
  zoomToPlacements(placements: readonly (Placement3d | Placement2d)[], options?: ZoomToOptions): ViewStatus {
    const points = placements.flatMap((placement) => {
      if (!placement.isValid) return [];
      if (!(placement instanceof Placement3d)) return placement.calculateRange().corners();
      const bbox = placement.bbox.clone();
      if (options?.minimumDimension) bbox.ensureMinLengths(options.minimumDimension);
      return placement.transform.multiplyPoint3dArray(bbox.corners());
    });
    return points.length > 0 ? this.zoomToVolume(points, options) : ViewStatus.DegenerateGeometry;
  }

  /** Shows those elements that the view's models hold. */
  zoomToElementProps(elements: readonly ElementProps[], options?: ZoomToOptions): ViewStatus {
    const placements = elements
      .filter((props) => "placement" in props && this.view.viewsModel(props.model))
      .map((props) => this.readPlacement((props as { placement?: object }).placement));
    return this.zoomToPlacements(placements, options);
  }

  async zoomToElements(ids: Id64Arg, options?: ZoomToOptions): Promise<ViewStatus> {
    const { view } = this;
    const placements = await view.varnix.elements.getPlacements(ids, { type: view.is3d() ? "3d" : "2d" });
    if (!this.hasView || this.view !== view) return ViewStatus.InvalidViewport;
    return this.zoomToPlacements(
      placements.map((placement) => this.readPlacement(placement)),
      options,
    );
  }

  private readPlacement(props?: object): Placement3d | Placement2d {
    return this.view.is3d()
      ? Placement3d.fromJSON(props as Partial<Placement3dProps> | undefined)
      : Placement2d.fromJSON(props as Partial<Placement2dProps> | undefined);
  }

  /** Shows another drawing or sheet in place of the one that is shown. */
  async changeViewedModel2d(
    baseModelId: Id64String,
    options?: ZoomToOptions & { readonly doFit?: boolean },
  ): Promise<void> {
    if (this.view.is3d()) return;
    const view = this.view.clone() as ViewState2d;
    await view.changeViewedModel(baseModelId);
    this.changeView(view, options);
    if (options?.doFit) this.zoomToVolume(view.getViewedExtents(), options);
  }

  abstract changeView(view: ViewState2d, options?: ViewChangeOptions): void;

  /** Looks through a camera. What lies in the plane that the view turns about stays as large as it is. */
  turnCameraOn(lensAngle?: Angle): ViewStatus {
    if (!this.view.supportsCamera()) return ViewStatus.InvalidViewport;
    const status = (this.view as CameraViewState).turnCameraOn(lensAngle);
    if (status === ViewStatus.Success) this.synchWithView();
    return status;
  }

  // Points in the view

  /**
   * Finds the visible geometry that is nearest to a point on the screen, within some CSS pixels. Returns where it lies in
   * the world; `undefined` without any.
   */
  pickNearestVisibleGeometry(
    point: XYAndZ,
    radius: number = this.pixelsFromInches(0.2),
    excludeNonLocatable = false,
  ): Point3d | undefined {
    const center = this.worldToView(point);
    const rect = new ViewRect(center.x - radius, center.y - radius, center.x + radius + 1, center.y + radius + 1);
    const visible = rect.computeOverlap(this.viewRect);
    if (!visible || visible.isNull) return undefined;
    let found: Point3d | undefined;
    const receiver: PixelReceiver = (pixels) => {
      found = pixels && this.findNearestPoint(pixels, visible, center);
    };
    this.readPixels({ rect: visible, selector: PixelSelector.All, receiver, excludeNonLocatable });
    return found;
  }

  private findNearestPoint(pixels: PixelBuffer, rect: ViewRect, center: XAndY): Point3d | undefined {
    const toDevice = (cssPixels: number) => this.target.cssPixelsToDevicePixels(cssPixels);
    const [centerX, centerY] = [toDevice(center.x), toDevice(center.y)];
    let [nearestX, nearestY, nearest] = [0, 0, Infinity];
    for (let y = toDevice(rect.top); y < toDevice(rect.bottom); y++)
      for (let x = toDevice(rect.left); x < toDevice(rect.right); x++) {
        const distance = (x - centerX) ** 2 + (y - centerY) ** 2;
        if (distance >= nearest || pixels.getPixel(x, y).distanceFraction <= 0) continue;
        [nearestX, nearestY, nearest] = [x, y, distance];
      }
    if (nearest === Infinity) return undefined;
    return getPixelDataWorldPoint(this, { pixels, x: nearestX, y: nearestY, preserveModelDisplayTransforms: true });
  }

  // The grid and the auxiliary coordinate system

  /** Moves a point to the nearest crossing of the view's grid. */
  pointToGrid(point: Point3d): void {
    const origin = Point3d.createZero();
    const matrix = Matrix3d.createIdentity();
    if (this.view.getGridOrientation() === GridOrientationType.AuxCoord) {
      this.getAuxCoordOrigin(origin);
      this.getAuxCoordRotation(matrix);
    } else this.getGridOrientation(origin, matrix);
    this.pointToStandardGrid(point, matrix, origin);
  }

  /** Writes where the view's grid lies into `origin`, and its axes into the rows of `matrix`. */
  getGridOrientation(origin: Point3d, matrix: Matrix3d): void {
    this.view.getGridSettings(this, origin, matrix, this.view.getGridOrientation());
  }

  /** Moves a point along the line of sight to the plane of a grid, and there to the nearest crossing. */
  pointToStandardGrid(point: Point3d, matrix: Matrix3d, origin: Point3d): void {
    const { view } = this;
    const normal = matrix.rowZ();
    const sight = view.isCameraOn
      ? (view as CameraViewState).getEyePoint().unitVectorTo(point)
      : this.viewingSpace.rotation.rowZ();
    const slope = sight?.dotProduct(normal) ?? 0;
    const direction = sight && Math.abs(slope) > 1e-3 ? sight : normal;
    const height = point.vectorTo(origin).dotProduct(normal) / direction.dotProduct(normal);
    point.addScaledInPlace(direction, height);

    const [onGrid, gridOrigin] = [matrix.multiplyPoint(point), matrix.multiplyPoint(origin)];
    const { x, y } = view.getGridSpacing();
    onGrid.x = gridOrigin.x + roundGrid(onGrid.x - gridOrigin.x, x);
    onGrid.y = gridOrigin.y + roundGrid(onGrid.y - gridOrigin.y, y);
    matrix.multiplyTransposeVectorInPlace(onGrid);
    point.setFromPoint3d(onGrid);
  }

  /** Where the view's auxiliary coordinate system begins; the global origin without one. */
  getAuxCoordOrigin(result?: Point3d): Point3d {
    return this.view.auxiliaryCoordinateSystem?.getOrigin(result) ?? this.view.varnix.globalOrigin.clone(result);
  }

  /** From the world to the view's auxiliary coordinate system. */
  getAuxCoordRotation(result?: Matrix3d): Matrix3d {
    return this.view.auxiliaryCoordinateSystem?.getRotation(result) ?? Matrix3d.createIdentity(result);
  }

  /** Whether people work in the view's auxiliary coordinate system: it is the one that they see. */
  get isContextRotationRequired(): boolean {
    return this.view.displayStyle.viewFlags.acsTriad;
  }
}

/** The nearest multiple of the spacing; the number itself without one. */
function roundGrid(value: number, spacing: number): number {
  return spacing > 0 ? Math.round(value / spacing) * spacing : value;
}
