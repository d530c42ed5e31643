import { AppServices } from "#frontend/AppServices.ts";
import type { SnapDetail } from "#frontend/tools/input/SnapDetail.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import type { AuxCoordSystemState } from "#frontend/view/AuxCoordSystemState.ts";
import { StandardView, type StandardViewId } from "#frontend/view/StandardView.ts";
import { GridOrientationType } from "#frontend/view/ViewDetails.ts";
import type { ViewState3d } from "#frontend/view/ViewState3d.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { AxisOrder } from "#geometry/foundation/Geometry.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import type { ThreeAxes } from "./ThreeAxes.ts";
import { RotationMode, TrivecFlags } from "./TrivecState.ts";

/** Returns the axes of a standard view as rows. With `useACS` they are those of the view's coordinate system. */
export function getStandardRotation(
  id: StandardViewId,
  viewport: ScreenViewport | undefined,
  useACS: boolean,
  result?: Matrix3d,
): Matrix3d {
  const rotation = StandardView.getStandardRotation(id);
  const shown = viewport ?? AppServices.viewManager.selectedView;
  if (useACS && shown) return rotation.multiplyMatrixMatrix(shown.getAuxCoordRotation(), result);
  // Near the project, its own axes count: those of a coordinate reference system are some degrees off north.
  const globe = shown?.viewingGlobe ? (shown.view as ViewState3d).getGlobeRotation() : undefined;
  return globe ? rotation.multiplyMatrixMatrix(globe, result) : rotation.clone(result);
}

/** Returns a rotation whose x axis runs along the curve of a snap and whose z axis faces the eye. */
export function getSnapRotation(snap: SnapDetail, viewport?: ScreenViewport, result?: Matrix3d): Matrix3d | undefined {
  const shown = viewport ?? snap.viewport;
  const curve = snap.getCurvePrimitive();
  const closest = curve?.closestPoint(snap.snapPoint, false);
  const frame = closest && curve?.fractionToFrenetFrame(closest.fraction)?.matrix;
  if (!frame && !snap.normal) return undefined;
  const z = shown.view.allow3dManipulations() ? (snap.normal?.clone() ?? frame?.columnZ()) : Vector3d.unitZ();
  if (!z?.normalizeInPlace()) return undefined;
  if (z.dotProduct(shown.rotation.rowZ()) < 0) z.scaleInPlace(-1);
  const x = frame?.columnX();
  const y = x?.normalizeInPlace() ? z.unitCrossProduct(x) : undefined;
  const columns = x && y ? Matrix3d.createColumns(x, y, z) : undefined;
  // At a corner, the curve may leave the face.
  const rigid = (columns && Matrix3d.createRigidFromMatrix3d(columns, AxisOrder.ZXY)) ?? Matrix3d.createRigidHeadsUp(z);
  return rigid.transpose(result);
}

/** Turns axes to one of the planes of their coordinate system. */
export function accountForAuxRotationPlane(axes: ThreeAxes, plane: RotationMode): void {
  const { x, y, z } = axes.clone();
  if (plane === RotationMode.Front) {
    axes.y.setFromPoint3d(z);
    y.negate(axes.z);
  } else if (plane === RotationMode.Side) {
    axes.x.setFromPoint3d(y);
    axes.y.setFromPoint3d(z);
    axes.z.setFromPoint3d(x);
  }
}

/**
 * Writes the normal of the plane through a vector that faces the eye most. Returns `false` when all such planes are
 * seen from the side.
 */
export function planeByVectorAndView(normal: Vector3d, vector: Vector3d, viewport: ScreenViewport): boolean {
  if (!viewport.view.is3d()) {
    normal.set(0, 0, 1);
    return true;
  }
  const sight = viewport.rotation.rowZ();
  const across = sight.crossProduct(vector);
  if (!across.normalizeInPlace()) {
    normal.setFromPoint3d(sight);
    return false;
  }
  vector.crossProduct(across, normal);
  return true;
}

/** Returns the axes in which people work in a view, as rows. */
export function getCurrentOrientation(
  viewport: ScreenViewport | undefined,
  checkTrivec: boolean,
  checkACS: boolean,
  result?: Matrix3d,
): Matrix3d {
  const { trivec } = ToolServices;
  if (checkTrivec && trivec.isActive) return trivec.getRotation(result);
  const shown = viewport ?? AppServices.viewManager.selectedView;
  if (!shown) return Matrix3d.createIdentity(result);
  if (checkACS && shown.isContextRotationRequired) return shown.getAuxCoordRotation(result);
  return shown.rotation.clone(result);
}

/** Changes the coordinate system that people work in, for one view or for all spatial ones. */
export function updateAuxCoordinateSystem(acs: AuxCoordSystemState, viewport: ScreenViewport, allViews: boolean): void {
  const others = allViews && viewport.view.isSpatialView() ? [...AppServices.viewManager] : [];
  for (const changed of new Set([viewport, ...others.filter(({ view }) => view.isSpatialView())])) {
    changed.view.setAuxiliaryCoordinateSystem(acs);
    if (changed.isGridOn && changed.view.getGridOrientation() === GridOrientationType.AuxCoord)
      changed.invalidateScene();
    changed.invalidateDecorations();
  }
  ToolServices.trivec.setContext(TrivecFlags.OrientACS);
}
