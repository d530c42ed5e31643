/*
 * Builds the box around stored geometry by growing one range, primitive by primitive. The
 * primitives come from the stored stream where the walk for large geometry accepts it, and
 * otherwise from the decoded geometry. Text and parts add the corners of their own boxes after
 * these are placed, while curves, meshes and solids are measured directly. A range that nothing
 * has extended stays null.
 */
import type { GeometryStreamPrimitive } from "#common/stream/GeometryStreamIterator.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { PlaneAltitudeRangeContext } from "#geometry/curves/queries/PlaneAltitudeRangeContext.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { ModelFonts } from "#native/fonts/ModelFonts.ts";
import { measureGlyphs } from "#native/fonts/measureText.ts";
import type { StoredGeometry } from "./geometryStream.ts";
import { walkGeometry, walkLargeGeometry } from "./walkGeometry.ts";

/** What else it takes to measure geometry. */
export interface GeometrySurroundings {
  readonly fonts: ModelFonts;
  /** The box of a geometry part; `undefined` when there is none. */
  findPartBox(part: Id64String): Range3d | undefined;
}

/**
 * The box around the geometry of an element or a part, in its own coordinates; null when nothing can be measured.
 * @param stream the same geometry as it is stored, if that is known: large meshes are measured faster there
 */
export function measureGeometry(
  geometry: StoredGeometry,
  surroundings: GeometrySurroundings,
  stream?: Uint8Array,
): Range3d {
  const range = new Range3d();
  const large = stream && walkLargeGeometry(stream);
  if (large) for (const primitive of large) extendByPrimitive(range, primitive, surroundings);
  else for (const { primitive } of walkGeometry(geometry)) extendByPrimitive(range, primitive, surroundings);
  return range;
}

function extendByPrimitive(range: Range3d, primitive: GeometryStreamPrimitive, surroundings: GeometrySurroundings) {
  switch (primitive.type) {
    case "geometryQuery":
      extendByGeometry(range, primitive.geometry);
      break;
    case "textString": {
      const { textString } = primitive;
      const { low, high, isNull } = measureGlyphs(surroundings.fonts, textString);
      const toLocal = Transform.createOriginAndMatrix(textString.origin, textString.rotation.toMatrix3d());
      // The flat box of the glyphs is turned by its corners: text 4 wide and 2 high, turned by 90
      // degrees, takes 2 by 4.
      if (!isNull) range.extendArray(new Range3d(low.x, low.y, 0, high.x, high.y, 0).corners(), toLocal);
      break;
    }
    case "image":
      for (const corner of primitive.image.corners) range.extendPoint(Point3d.fromJSON(corner));
      break;
    case "partReference": {
      const box = surroundings.findPartBox(primitive.part.id);
      // Only the part's box is turned, not its content, so the result may be loose: a circle of
      // diameter 1 in a part turned by 45 degrees counts as about 1.41 wide.
      if (box && !box.isNull) range.extendArray(box.corners(), primitive.part.toLocal);
      break;
    }
    // Adds nothing, so geometry made only of these leaves the range null.
    case "brep":
      break;
  }
}

/** Splines reach less far than their poles, of which ranges are made. */
function extendByGeometry(range: Range3d, geometry: GeometryQuery): void {
  const isCollection = geometry instanceof CurveCollection;
  const curves = isCollection
    ? geometry.collectCurvePrimitives()
    : geometry instanceof CurvePrimitive
      ? [geometry]
      : [];
  // Also true for an empty list, which is how meshes and solids get here. A single spline in a
  // collection sends the whole collection down the slower way below.
  if (curves.every(hasExactRange)) {
    geometry.extendRange(range);
    return;
  }
  const [x, y, z] = axes.map((axis) => PlaneAltitudeRangeContext.findExtremeAltitudesInDirection(geometry, axis));
  // The limits of a null range are no coordinates and would spoil the box if added.
  if (!x || !y || !z || x.isNull) return;
  // Two opposite corners are enough to span the box.
  range.extendXYZ(x.low, y.low, z.low);
  range.extendXYZ(x.high, y.high, z.high);
}

/**
 * Must have length 1 and stay in the order x, y, z: altitudes along them are used as coordinates,
 * and an axis of length 2 would not measure them in the same unit.
 */
const axes = [Vector3d.unitX(), Vector3d.unitY(), Vector3d.unitZ()];

function hasExactRange(curve: CurvePrimitive): boolean {
  return curve instanceof LineSegment3d || curve instanceof LineString3d || curve instanceof Arc3d;
}
