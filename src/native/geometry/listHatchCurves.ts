import type { AreaPatternParams } from "#common/symbology/AreaPattern.ts";
import { CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { facetGeometry } from "./facetGeometry.ts";
import { findAreaPlane } from "./findAreaPlane.ts";
import { findHatchLines, findPatternRotation, getLineFamilies, minSpacingPixels } from "./hatchLines.ts";
import type { SnapCurve } from "./listSnapCurves.ts";
import type { SnapView } from "./SnapView.ts";

/** Arcs around an area are that fine, in degrees. */
const fineness = 1;

/** Lists the lines near the cursor that fill an area. Those that a view shows as a tint are left out. */
export function listHatchCurves(
  area: GeometryQuery,
  params: AreaPatternParams,
  toWorld: Transform,
  view: SnapView,
): SnapCurve[] {
  const mesh = facetGeometry(area, fineness);
  const plane = area instanceof CurveCollection ? findAreaPlane(area) : undefined;
  const rotation = params.rotation?.toMatrix3d() ?? findPatternRotation(plane?.matrix.columnZ());
  const patternToWorld = toWorld.multiplyTransformTransform(
    Transform.createOriginAndMatrix(params.origin ?? Point3d.create(), rotation),
  );
  const worldToPattern = patternToWorld.inverse();
  if (!mesh || !worldToPattern) return [];
  const points = mesh.data.point.getPoint3dArray().map((point) => toWorld.multiplyPoint3d(point));
  const flat = worldToPattern.multiplyPoint3dArray(points);
  const corners: number[] = [];
  const { pointIndexToRead: pointIndex } = mesh.data;
  for (let facet = 0; mesh.isValidFacetIndex(facet); facet++) {
    const first = mesh.facetIndex0(facet);
    for (let i = first + 1; i + 1 < mesh.facetIndex1(facet); i++)
      for (const at of [first, i, i + 1]) corners.push(flat[pointIndex[at]].x, flat[pointIndex[at]].y);
  }
  const pixel = 1 / (view.scale * toWorld.matrix.columnXMagnitude());
  const { x, y } = worldToPattern.multiplyPoint3d(view.hitPoint);
  const near = { x, y, radius: view.hotDistance * pixel };
  const ends = findHatchLines(Float64Array.from(corners), getLineFamilies(params), minSpacingPixels * pixel, near);
  const curves: SnapCurve[] = [];
  for (let i = 0; i < ends.length; i += 4) {
    const [start, end] = [i, i + 2].map((at) => patternToWorld.multiplyXYZ(ends[at], ends[at + 1], flat[0].z));
    const curve = LineSegment3d.create(start, end);
    if (view.isEdgeNear(start, end)) curves.push({ curve, whole: [curve] });
  }
  return curves;
}
