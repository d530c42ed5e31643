import type { ElementProps } from "#common/element/ElementProps.ts";
import { Placement2d, type Placement2dProps } from "#common/element/Placement2d.ts";
import { Placement3d, type Placement3dProps } from "#common/element/Placement3d.ts";
import type { Frustum } from "#common/frustum/Frustum.ts";
import { Id64, type Id64Arg, type Id64String } from "#core/ids/Id64.ts";
import type { CameraViewState } from "#frontend/view/CameraViewState.ts";
import { StandardView, type StandardViewId } from "#frontend/view/StandardView.ts";
import type { LookAtTarget } from "#frontend/view/ViewState.ts";
import type { ViewState2d } from "#frontend/view/ViewState2d.ts";
import { ViewStatus } from "#frontend/view/ViewStatus.ts";
import type { Angle } from "#geometry/foundation/Angle.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { animationTimes, FrustumAnimator } from "./Animator.ts";
import { CoordSystem } from "./CoordSystem.ts";
import type { ViewChangeOptions } from "./ViewChangeOptions.ts";
import type { Viewport } from "./Viewport.ts";

export type PlacementProps = Placement3dProps | Placement2dProps;

export interface ZoomToOptions extends ViewChangeOptions {
  /** The side to look from; the present one unless given. */
  readonly standardViewId?: StandardViewId;
  /** Boxes smaller than this count as so large, in metres: a bolt is shown with some of what is around it. */
  readonly minimumDimension?: number;
}

/** Flies from a frustum to where the view is now. */
export function animateToCurrent(viewport: Viewport, start: Frustum, options?: ViewChangeOptions): void {
  const duration = options?.animationTime ?? animationTimes.normal.milliseconds;
  const end = viewport.getFrustum(CoordSystem.World, false);
  if (start.isSame(end)) return;
  viewport.setAnimator(FrustumAnimator.create(viewport, start, end, duration, viewport.view.savePose()));
}

/** Moves the view by pixels. */
export function scroll(viewport: Viewport, screenDistance: XAndY, options?: ViewChangeOptions): void {
  const { view } = viewport;
  const distance = Vector3d.create(screenDistance.x, screenDistance.y, 0);
  if (view.is3d() && view.isCameraOn) {
    const frustum = viewport.getFrustum(CoordSystem.View, false);
    frustum.translate(distance);
    viewport.viewToWorldArray(frustum.points);
    view.setupFromFrustum(frustum);
    (view as CameraViewState).centerEyePoint();
  } else {
    const [from, to] = [viewport.viewToWorld(Point3d.createZero()), viewport.viewToWorld(distance)];
    view.setOrigin(view.getOrigin().plus(from.vectorTo(to)));
  }
  viewport.synchWithView(options);
}

/**
 * Shows the world larger (`factor` below 1) or smaller. The point, the middle of the view unless given, stays where it
 * is on the screen. A camera moves towards it or away.
 */
export function zoomAbout(viewport: Viewport, factor: number, point?: XYAndZ, options?: ViewChangeOptions): ViewStatus {
  const { view } = viewport;
  const frustum = viewport.getFrustum(CoordSystem.World, false);
  const fixedPoint = point ?? view.getTargetPoint();
  const rotation = view.getRotation();
  // A box stays as deep as it is: what is in front of the point isn't cut off.
  const depthFactor = view.isCameraOn ? factor : 1;
  const scale = rotation.transpose().multiplyMatrixMatrix(Matrix3d.createScale(factor, factor, depthFactor));
  frustum.multiply(Transform.createFixedPointAndMatrix(fixedPoint, scale.multiplyMatrixMatrix(rotation)));
  // The focus comes along, and with it what the view turns about.
  if (view.isCameraOn) (view as CameraViewState).camera.focusDist *= factor;
  const status = view.setupFromFrustum(frustum, options);
  if (status === ViewStatus.Success) viewport.synchWithView(options);
  else if (view.isCameraOn) (view as CameraViewState).camera.focusDist /= factor;
  return status;
}

/** Moves a point to the middle, and shows the world larger (`factor` below 1) or smaller. */
export function zoom(
  viewport: Viewport,
  newCenter: XYAndZ | undefined,
  factor: number,
  options?: ViewChangeOptions,
): ViewStatus {
  const { view } = viewport;
  if (!newCenter) return viewport.zoomAbout(factor, undefined, options);
  const before = view.savePose();
  const frustum = viewport.getFrustum(CoordSystem.World, false);
  const shift = Vector3d.createStartEnd(view.getTargetPoint(), newCenter);
  // Along the view's plane only: a camera keeps its distance.
  const zVector = view.getZVector();
  shift.addScaledInPlace(zVector, -shift.dotProduct(zVector));
  frustum.translate(shift);
  view.setupFromFrustum(frustum);
  viewport.setupFromView();
  const status = viewport.zoomAbout(factor, newCenter, options);
  if (status !== ViewStatus.Success) {
    view.applyPose(before);
    viewport.setupFromView();
  }
  return status;
}

/** Shows a volume, or all of some points. */
export function zoomToVolume(viewport: Viewport, target: LookAtTarget, options?: ZoomToOptions): ViewStatus {
  const { view } = viewport;
  if (options?.standardViewId !== undefined && view.is3d())
    view.setRotation(StandardView.getStandardRotation(options.standardViewId));
  const { fitMargin: marginPercent } = viewport;
  const status = view.lookAtVolume(target, viewport.viewRect.aspect, { marginPercent, ...options });
  if (status === ViewStatus.Success) viewport.synchWithView(options);
  return status;
}

/** Shows all of what lies at these places. */
export function zoomToPlacements(
  viewport: Viewport,
  placements: readonly (Placement3d | Placement2d)[],
  options?: ZoomToOptions,
): ViewStatus {
  const points = placements.flatMap((placement) => findCorners(placement, options));
  return zoomToPoints(viewport, points, options);
}

function findCorners(placement: Placement3d | Placement2d, options?: ZoomToOptions): Point3d[] {
  if (!placement.isValid) return [];
  if (!(placement instanceof Placement3d)) return placement.calculateRange().corners();
  const bbox = placement.bbox.clone();
  if (options?.minimumDimension) bbox.ensureMinLengths(options.minimumDimension);
  return placement.transform.multiplyPoint3dArray(bbox.corners());
}

function zoomToPoints(viewport: Viewport, points: Point3d[], options?: ZoomToOptions): ViewStatus {
  return points.length > 0 ? viewport.zoomToVolume(points, options) : ViewStatus.DegenerateGeometry;
}

/** Like `zoomToPlacements`, for records of the view's kind: in 3D or in 2D. */
export function zoomToPlacementProps(
  viewport: Viewport,
  placements: readonly PlacementProps[],
  options?: ZoomToOptions,
): ViewStatus {
  return viewport.zoomToPlacements(
    placements.map((props) => readPlacement(viewport, props)),
    options,
  );
}

function readPlacement({ view }: Viewport, props: PlacementProps): Placement3d | Placement2d {
  return view.is3d()
    ? Placement3d.fromJSON(props as Placement3dProps)
    : Placement2d.fromJSON(props as Placement2dProps);
}

/** Shows those elements that the view's models hold. */
export function zoomToElementProps(
  viewport: Viewport,
  elements: readonly ElementProps[],
  options?: ZoomToOptions,
): ViewStatus {
  const placements = elements.flatMap((props: ElementProps & { readonly placement?: PlacementProps }) =>
    props.placement && viewport.view.viewsModel(props.model) ? [props.placement] : [],
  );
  return viewport.zoomToPlacementProps(placements, options);
}

/** For more elements than this, the box around all of them says as well where they are. */
const maxSinglePlacements = 10_000;

export async function zoomToElements(viewport: Viewport, ids: Id64Arg, options?: ZoomToOptions): Promise<ViewStatus> {
  const { view } = viewport;
  if (view.is3d() && Id64.sizeOf(ids) > maxSinglePlacements) {
    const range = await view.varnix.elements.getRange(ids);
    if (!viewport.hasView || viewport.view !== view) return ViewStatus.InvalidViewport;
    return range.isNull ? ViewStatus.DegenerateGeometry : viewport.zoomToVolume(range, options);
  }
  const placements = await view.varnix.elements.getPlacements(ids, { type: view.is3d() ? "3d" : "2d" });
  if (!viewport.hasView || viewport.view !== view) return ViewStatus.InvalidViewport;
  // A schedule or an app may show them elsewhere.
  const points = placements.flatMap((props) => {
    const corners = findCorners(readPlacement(viewport, props), options);
    const shown = view.computeDisplayTransform({ modelId: props.model, elementId: props.id });
    return shown?.multiplyPoint3dArray(corners) ?? corners;
  });
  return zoomToPoints(viewport, points, options);
}

/** Shows another drawing or sheet in place of the one that is shown. */
export async function changeViewedModel2d(
  viewport: Viewport,
  baseModelId: Id64String,
  options?: ZoomToOptions & { readonly doFit?: boolean },
): Promise<void> {
  if (viewport.view.is3d()) return;
  const view = viewport.view.clone() as ViewState2d;
  await view.changeViewedModel(baseModelId);
  viewport.changeView(view, options);
  if (options?.doFit) viewport.zoomToVolume(view.getViewedExtents(), options);
}

/** Looks through a camera. What lies in the plane that the view turns about stays as large as it is. */
export function turnCameraOn(viewport: Viewport, lensAngle?: Angle): ViewStatus {
  if (!viewport.view.supportsCamera()) return ViewStatus.InvalidViewport;
  const status = (viewport.view as CameraViewState).turnCameraOn(lensAngle);
  if (status === ViewStatus.Success) viewport.synchWithView();
  return status;
}
