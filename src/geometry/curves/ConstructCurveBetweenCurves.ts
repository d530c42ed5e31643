import { Geometry } from "#geometry/foundation/Geometry.ts";
import { CurvePrimitive } from "./CurvePrimitive.ts";
import { type AnyCurve, CurveCollection } from "./chains/CurveCollection.ts";
import { LineString3d } from "./LineString3d.ts";

/** Builds the sections between two sections of a body. */
export const ConstructCurveBetweenCurves = {
  /**
   * The curve or collection at a fraction of the way from one to another. Every point is on the line between the points
   * at the same fraction of both. `undefined` when the two differ in structure.
   */
  interpolateBetween(curveA: AnyCurve, fraction: number, curveB: AnyCurve): AnyCurve | undefined {
    if (curveA instanceof CurvePrimitive) {
      return curveB instanceof CurvePrimitive ? interpolateCurves(curveA, fraction, curveB) : undefined;
    }
    const isSameStructure =
      curveB instanceof CurveCollection &&
      curveA.curveCollectionType === curveB.curveCollectionType &&
      curveA.children.length === curveB.children.length;
    if (!isSameStructure) return undefined;
    const between = curveA.cloneEmptyPeer();
    for (const [i, child] of curveA.children.entries()) {
      const childBetween = ConstructCurveBetweenCurves.interpolateBetween(child, fraction, curveB.children[i]);
      if (!between.tryAddChild(childBetween)) return undefined;
    }
    return between;
  },
};

/** Curves whose classes can't tell what is between them have a polyline there. */
function interpolateCurves(curveA: CurvePrimitive, fraction: number, curveB: CurvePrimitive): CurvePrimitive {
  const exact = curveA.interpolateTo(fraction, curveB);
  if (exact) return exact;
  const numStrokes = Math.max(curveA.computeStrokeCountForOptions(), curveB.computeStrokeCountForOptions(), 16);
  const between = LineString3d.create();
  for (let i = 0; i <= numStrokes; i++) {
    const pointA = curveA.fractionToPoint(i / numStrokes);
    const pointB = curveB.fractionToPoint(i / numStrokes);
    between.addPointXYZ(
      Geometry.interpolate(pointA.x, fraction, pointB.x),
      Geometry.interpolate(pointA.y, fraction, pointB.y),
      Geometry.interpolate(pointA.z, fraction, pointB.z),
    );
  }
  return between;
}
