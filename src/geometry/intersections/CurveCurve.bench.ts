/*
 * Times the intersections and the close approaches of two winding paths, once with 1000 members
 * each and once with 4000, so that the growth in time shows.
 */
import { test } from "vitest";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { Path } from "#geometry/curves/chains/Path.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { CurveCurve } from "./CurveCurve.ts";

/** A winding path of segments and arcs in turn. */
function createPath(count: number, shift: number): Path {
  const at = (i: number) => Point3d.create(i, 3 * Math.sin(i + shift) + shift);
  const curves = Array.from({ length: count }, (_, i): CurvePrimitive => {
    // Neighbours share the point at(i + 1), so the path has no gaps. For even members this is
    // false, and the next line makes a segment; it does the same if no arc comes back.
    const arc = i % 2 === 1 && Arc3d.createCircularStartMiddleEnd(at(i), at(i + 0.4), at(i + 1));
    return arc || LineSegment3d.create(at(i), at(i + 1));
  });
  return Path.createArray(curves);
}

// Four times the members should take little more than four times as long.
for (const count of [1000, 4000]) {
  const a = createPath(count, 0);
  const b = createPath(count, 0.7);
  test(`two paths with ${count} members`, async ({ bench }) => {
    await bench("ours: intersections", () => {
      CurveCurve.intersectionProjectedXYPairs(undefined, a, false, b, false);
    }).run();
    await bench("ours: close approaches", () => {
      CurveCurve.closeApproachProjectedXYPairs(a, b, 0.2);
    }).run();
  });
}
