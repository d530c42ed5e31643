/*
 * Turns the pattern of an area into curves to snap to. The work is done in the pattern's own
 * frame, where the area becomes flat triangles and the cursor a circle. From there one path places
 * symbols and walks their geometry, the other finds the ends of hatch lines; both carry their
 * results back to the world. Patterns too dense for the current zoom yield nothing.
 */
import type { AreaPatternParams } from "#common/symbology/AreaPattern.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { facetGeometry } from "./facetGeometry.ts";
import { findAreaPlane } from "./findAreaPlane.ts";
import {
  findHatchLines,
  findPatternRotation,
  findSymbolPlaces,
  getLineFamilies,
  getSymbolMatrix,
  minSpacingPixels,
} from "./hatchLines.ts";
import { listSnapCurves, type SnapCurve } from "./listSnapCurves.ts";
import type { SnapView } from "./SnapView.ts";
import type { PlacedPrimitive } from "./walkElement.ts";

/** Arcs around an area are that fine, in degrees. */
const fineness = 1;

/** Symbols reach that far from where they stand, in parts of the distance between them. */
const symbolReach = 1.5;

/**
 * Lists the lines near the cursor that fill an area, or the curves of symbols that do. What a view shows as a tint is left out.
 * @param walkPart returns the geometry of a symbol that stands at a place in the world
 */
export function listHatchCurves(
  area: GeometryQuery,
  params: AreaPatternParams,
  toWorld: Transform,
  view: SnapView,
  walkPart: (part: Id64String, toWorld: Transform) => Iterable<PlacedPrimitive>,
): SnapCurve[] {
  const mesh = facetGeometry(area, fineness);
  const plane = area instanceof CurveCollection ? findAreaPlane(area) : undefined;
  // A rotation given with the pattern wins. Otherwise it follows from the normal of the area,
  // which is looked for only in curve collections.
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
    // Splits each facet into a fan around its first corner: corners 0 to 3 give 0, 1, 2 and 0, 2,
    // 3, thus twelve numbers.
    for (let i = first + 1; i + 1 < mesh.facetIndex1(facet); i++)
      for (const at of [first, i, i + 1]) corners.push(flat[pointIndex[at]].x, flat[pointIndex[at]].y);
  }
  // The size of a pixel in pattern units: at 100 pixels per world unit and a placement that
  // doubles sizes, 1 / 200 = 0.005.
  const pixel = 1 / (view.scale * toWorld.matrix.columnXMagnitude());
  const { x, y } = worldToPattern.multiplyPoint3d(view.hitPoint);
  const near = { x, y, radius: view.hotDistance * pixel };
  const curves: SnapCurve[] = [];
  const { symbolId, space1 = 0, space2 = space1 } = params;
  if (symbolId) {
    if (Math.min(space1, space2) < minSpacingPixels * pixel) return [];
    // A symbol may stand outside the circle and still reach into it, so the circle must grow
    // before places are looked for: spacings of 2 and 3 add 4.5.
    near.radius += symbolReach * Math.max(space1, space2);
    const places = findSymbolPlaces(Float64Array.from(corners), params, near);
    const matrix = getSymbolMatrix(params);
    for (let i = 0; i < places.length; i += 2) {
      const place = Transform.createOriginAndMatrix(Point3d.create(places[i], places[i + 1], flat[0].z), matrix);
      for (const { primitive, toWorld: own } of walkPart(symbolId, patternToWorld.multiplyTransformTransform(place))) {
        const geometry = primitive.type === "geometryQuery" ? primitive.geometry.cloneTransformed(own) : undefined;
        // The filter drops only mesh edges; other curves of a symbol are kept whatever their
        // distance.
        if (geometry) curves.push(...listSnapCurves(geometry, (start, end) => view.isEdgeNear(start, end)));
      }
    }
    return curves;
  }
  const ends = findHatchLines(Float64Array.from(corners), getLineFamilies(params), minSpacingPixels * pixel, near);
  for (let i = 0; i < ends.length; i += 4) {
    // Each line takes four numbers, two per end. The first point's depth serves for the whole
    // area.
    const [start, end] = [i, i + 2].map((at) => patternToWorld.multiplyXYZ(ends[at], ends[at + 1], flat[0].z));
    const curve = LineSegment3d.create(start, end);
    if (view.isEdgeNear(start, end)) curves.push({ curve, whole: [curve] });
  }
  return curves;
}
