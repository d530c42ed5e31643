import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Point3d, type Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { getBoresiteDirection } from "./getBoresiteDirection.ts";

const planeTolerance = 1e-5;

/**
 * Writes where the line of sight through a point meets a plane; with `perpendicular`, the nearest point of the plane.
 * Fails for a plane that is seen from the side.
 */
export function constructionPlane(
  out: Point3d,
  point: XYAndZ,
  planePoint: Point3d,
  normal: Vector3d,
  viewport: ScreenViewport,
  perpendicular: boolean,
): CorvaneStatus {
  const from = Point3d.createFrom(point);
  const direction = perpendicular ? normal : getBoresiteDirection(from, viewport);
  const slope = direction.dotProduct(normal);
  if (Math.abs(slope) < 1e-3) return CorvaneStatus.ERROR;
  from.plusScaled(direction, from.vectorTo(planePoint).dotProduct(normal) / slope, out);
  return CorvaneStatus.SUCCESS;
}

/** Brings a point to a plane; snaps stay where they are. Returns whether the point is on the plane then. */
export function softConstructionPlane(
  out: Point3d,
  point: XYAndZ,
  planePoint: Point3d,
  normal: Vector3d,
  viewport: ScreenViewport,
  isSnap: boolean,
): boolean {
  if (isSnap && viewport.view.is3d()) {
    out.setFromPoint3d(point);
    return Math.abs(planePoint.vectorTo(point).dotProduct(normal)) < planeTolerance;
  }
  return projectToPlane(out, point, planePoint, normal, viewport, false);
}

/** Brings a point to a plane, snaps to the nearest place there. */
export function hardConstructionPlane(
  out: Point3d,
  point: XYAndZ,
  planePoint: Point3d,
  normal: Vector3d,
  viewport: ScreenViewport,
  isSnap: boolean,
): boolean {
  projectToPlane(out, point, planePoint, normal, viewport, isSnap);
  return true;
}

function projectToPlane(
  out: Point3d,
  point: XYAndZ,
  planePoint: Point3d,
  normal: Vector3d,
  viewport: ScreenViewport,
  perpendicular: boolean,
): boolean {
  if (!viewport.view.is3d()) {
    out.setFromPoint3d(point);
    return true;
  }
  if (constructionPlane(out, point, planePoint, normal, viewport, perpendicular) === CorvaneStatus.SUCCESS) return true;
  // Seen from the side, the plane is a line: the point goes to the nearest place on it.
  constructionPlane(out, point, planePoint, viewport.rotation.rowZ(), viewport, false);
  constructionPlane(out, out, planePoint, normal, viewport, true);
  return false;
}
