/*
 * Checks how a chain of curves behaves as one curve whose fraction is distance divided by total
 * length. Most expectations rest on two perpendicular segments of lengths 3 and 1, so the joint
 * lies at 3/4 = 0.75. Places are carried from chain to curve by evaluation, and back from curve to
 * chain by lookups that compare curve objects by identity. Further cases cover closest points,
 * lookup by distance and nested chains.
 */
import { describe, expect, test } from "vitest";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { CurveLocationDetail } from "#geometry/curves/CurveLocationDetail.ts";
import { CurveLocationDetailPair } from "#geometry/curves/CurveLocationDetailPair.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { pointsToText } from "#geometry/testing/pointsFromText.ts";
import { CurveChainWithDistanceIndex } from "./CurveChainWithDistanceIndex.ts";
import { Loop } from "./Loop.ts";
import { Path } from "./Path.ts";

const longSegment = LineSegment3d.createXYXY(0, 0, 3, 0);
const shortSegment = LineSegment3d.createXYXY(3, 0, 3, 1);
/**
 * Every call builds a new chain around the same two segment objects, so details made on them are
 * recognised by any of these chains. Moving or reversing such a chain in place would disturb the
 * other tests.
 */
const create = () => CurveChainWithDistanceIndex.createCapture(Path.create(longSegment, shortSegment));

describe("CurveChainWithDistanceIndex", () => {
  test("goes evenly along the whole path, and on beyond its ends", () => {
    const chain = create();
    const points = [-0.25, 0, 0.5, 0.75, 1, 1.25].map((fraction) => chain.fractionToPoint(fraction));
    expect(pointsToText(points)).toBe("-1,0 0,0 2,0 3,0 3,1 3,2");
    // The segments' own derivatives have lengths 3 and 1; both are rescaled to the total length of
    // 4.
    for (const fraction of [0, 0.3, 0.75, 0.8, 1]) {
      expect(chain.fractionToPointAndDerivative(fraction).direction.magnitude()).toBeCloseTo(4, 12);
    }
    const arc = CurveChainWithDistanceIndex.createCapture(Loop.create(Arc3d.createXY(Point3d.createZero(), 2)));
    const bend = arc.fractionToPointAnd2Derivatives(0.25)?.vectorV;
    // On a circle of radius 2, traversed at constant speed 4π, the second derivative has length
    // speed²/radius and points at the centre, here down from (0, 2).
    expect(bend?.isAlmostEqual(Point3d.create(0, -((4 * Math.PI) ** 2) / 2))).toBe(true);
    expect(arc.path).toBeInstanceOf(Path);
  });

  // Only the outer ends extend: -0.5 gives -1.5 / 4 = -0.375, and 2 gives (3 + 2) / 4 = 1.25. At
  // the joint, 1.001 and -0.001 are both clamped to distance 3.
  test.each([
    ["inside", longSegment, 0.5, 0.375],
    ["on the extension of the first curve", longSegment, -0.5, -0.375],
    ["just beyond the inner end of a curve", longSegment, 1.001, 0.75],
    ["just before the inner start of a curve", shortSegment, -0.001, 0.75],
    ["on the extension of the last curve", shortSegment, 2, 1.25],
  ])("finds places on its curves: %s", (_, curve, fraction, expected) => {
    const child = CurveLocationDetail.createCurveEvaluatedFraction(curve, fraction);
    const detail = create().computeChainDetail(child);
    expect(detail?.fraction).toBeCloseTo(expected, 12);
    expect(detail?.childDetail).toBe(child);
  });

  test("finds a place on the extension of an ellipse, with another curve nearby", () => {
    const sweep = AngleSweep.createStartEndRadians(0, Math.PI / 2);
    const ellipse = Arc3d.create(undefined, Vector3d.create(2), Vector3d.create(0, 1), sweep);
    const chain = CurveChainWithDistanceIndex.createCapture(
      Path.create(ellipse, LineSegment3d.createXYXY(0, 1, 0.9, -1)),
    );
    // This is 60° before the quarter's start, at about (1, -0.87). The line passes within 0.15
    // while the quarter itself stays some 0.87 away, so a search that went by boxes alone would
    // skip the ellipse.
    const place = ellipse.fractionToPoint(-2 / 3);
    const detail = chain.closestPoint(place, true);
    expect(detail?.a).toBeCloseTo(0, 12);
    expect(chain.fractionToPoint(detail?.fraction ?? 0).distance(place)).toBeLessThan(1e-9);
  });

  test("a joint found on both of its curves is one place", () => {
    const other = LineSegment3d.createXYXY(0, 3, 3, 0);
    const pairs = [longSegment, shortSegment].map((curve, i) =>
      CurveLocationDetailPair.createCapture(
        CurveLocationDetail.createCurveEvaluatedFraction(curve, 1 - i),
        CurveLocationDetail.createCurveEvaluatedFraction(other, 1),
      ),
    );
    const chain = create();
    // Both pairs become 0.75 on the chain, and the second is dropped as a repeat. Without a second
    // chain, the details on the other line stay as they are.
    const converted = CurveChainWithDistanceIndex.convertChildDetailToChainDetail(pairs, 0, chain, undefined, true);
    expect(converted.map(({ detailA }) => [detailA.curve, detailA.fraction])).toEqual([[chain, 0.75]]);
  });

  test("tests few curves for the closest point", () => {
    const curves = Array.from({ length: 1000 }, (_, i) => LineSegment3d.createXYXY(i, i % 2, i + 1, (i + 1) % 2));
    const chain = CurveChainWithDistanceIndex.createCapture(Path.createArray(curves));
    // The counts are static, so those of earlier searches must be cleared first.
    CurveChainWithDistanceIndex.getClosestPointTestCounts();
    expect(chain.closestPoint(Point3d.create(700.5, 3))?.point.x).toBeCloseTo(701, 12);
    const counts = CurveChainWithDistanceIndex.getClosestPointTestCounts();
    expect(counts.numCandidate).toBe(1000);
    expect(counts.numTested).toBeLessThan(10);
    // Boxes kept from before the move would rule out the right curve.
    chain.tryTransformInPlace(Transform.createTranslationXYZ(-1000, 0, 0));
    expect(chain.closestPoint(Point3d.create(-299.5, 3))?.point.x).toBeCloseTo(-299, 12);
  });

  test("finds the part at a distance", () => {
    const chain = create();
    const at = (distance: number, beyond?: boolean) => chain.chainDistanceToFragmentIndex(distance, beyond);
    expect([at(-1), at(-1, true), at(1), at(3.5), at(5), at(5, true)]).toEqual([undefined, 0, 0, 1, undefined, 1]);
    const { path } = chain;
    expect(path.startPointAndDerivative()?.direction).toEqual(Vector3d.create(3, 0));
    expect(path.endPointAndDerivative()?.origin).toEqual(Point3d.create(3, 1));
    expect(Path.create().startPointAndDerivative()).toBeUndefined();
  });

  test("opens chains among its curves", () => {
    const nested = CurveChainWithDistanceIndex.createCapture(
      Path.create(create(), LineSegment3d.createXYXY(3, 1, 3, 5)),
    );
    expect(nested.path.children.length).toBe(3);
    expect(nested.curveLength()).toBe(8);
  });
});
