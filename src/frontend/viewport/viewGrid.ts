import type { CameraViewState } from "#frontend/view/CameraViewState.ts";
import { GridOrientationType } from "#frontend/view/ViewDetails.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import type { Viewport } from "./Viewport.ts";

/** Moves a point to the nearest crossing of the view's grid. */
export function pointToGrid(viewport: Viewport, point: Point3d): void {
  const origin = Point3d.createZero();
  const matrix = Matrix3d.createIdentity();
  if (viewport.view.getGridOrientation() === GridOrientationType.AuxCoord) {
    viewport.getAuxCoordOrigin(origin);
    viewport.getAuxCoordRotation(matrix);
  } else viewport.getGridOrientation(origin, matrix);
  viewport.pointToStandardGrid(point, matrix, origin);
}

/** Moves a point along the line of sight to the plane of a grid, and there to the nearest crossing. */
export function pointToStandardGrid(viewport: Viewport, point: Point3d, matrix: Matrix3d, origin: Point3d): void {
  const { view } = viewport;
  const normal = matrix.rowZ();
  const sight = view.isCameraOn
    ? (view as CameraViewState).getEyePoint().unitVectorTo(point)
    : viewport.viewingSpace.rotation.rowZ();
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

/** The nearest multiple of the spacing; the number itself without one. */
function roundGrid(value: number, spacing: number): number {
  return spacing > 0 ? Math.round(value / spacing) * spacing : value;
}
