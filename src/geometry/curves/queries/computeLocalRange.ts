import type { AnyCurve } from "#geometry/curves/chains/CurveCollection.ts";
import { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import type { MultiLineStringDataVariant } from "#geometry/foundation/MultiLineStringDataVariant.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { FrameBuilder, type FrameSource } from "#geometry/frames/FrameBuilder.ts";
import { Transform } from "#geometry/matrices/Transform.ts";

/** Curves, collections and points, in arrays of any depth. */
export type CurvesOrPoints = AnyCurve | MultiLineStringDataVariant | readonly CurvesOrPoints[];

/**
 * Finds a frame for curves or points, whose xy plane holds them if they are planar, and sets a range to their box there.
 * False, with nothing changed, when there is no frame.
 * @param localToWorld receives the frame
 */
export function computeLocalRange(curves: CurvesOrPoints, localRange: Range3d, localToWorld?: Transform): boolean {
  const sources: FrameSource[] = flatten(curves);
  if (localToWorld) sources.push(localToWorld);
  const frame = FrameBuilder.createRightHandedFrame(Vector3d.unitZ(), ...sources);
  const worldToLocal = frame?.inverse();
  if (!worldToLocal) return false;
  localRange.setNull();
  extendRange(localRange, curves, worldToLocal);
  return true;
}

/** Grows a range by curves or points as seen through a transform. */
export function extendRange(range: Range3d, curves: CurvesOrPoints, transform?: Transform): void {
  for (const item of flatten(curves)) {
    if (item instanceof GeometryQuery) item.extendRange(range, transform);
    else range.extendRange(Range3d.createFromVariantData(item, transform));
  }
}

/** The curves, collections and points without the arrays around them. */
function flatten(curves: CurvesOrPoints): (AnyCurve | MultiLineStringDataVariant)[] {
  return isNested(curves) ? curves.flatMap(flatten) : [curves];
}

function isNested(curves: CurvesOrPoints): curves is readonly CurvesOrPoints[] {
  return Array.isArray(curves) && typeof curves[0] !== "number";
}

/** The frame of curves or points that leave its xy plane by no more than a distance; `undefined` for all others. */
export function findFrameOfPlanarCurves(
  curves: CurvesOrPoints,
  maxDeviation: number,
  localToWorld: Transform = Transform.createIdentity(),
): Transform | undefined {
  const range = Range3d.createNull();
  const isPlanar = computeLocalRange(curves, range, localToWorld) && range.zLength() <= Math.abs(maxDeviation);
  return isPlanar ? localToWorld : undefined;
}
