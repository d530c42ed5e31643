/*
 * Checks the records of places on curves with one segment of length 4, so that the expected
 * fractions and distances can be worked out by hand. The cases cover moves, duplicate pairs, roles
 * of vertex hits and the step from a segment to its line string.
 */
import { expect, test } from "vitest";
import { CurveIntervalRole, CurveLocationDetail, CurveSearchStatus } from "./CurveLocationDetail.ts";
import { CurveLocationDetailPair } from "./CurveLocationDetailPair.ts";
import { LineSegment3d } from "./LineSegment3d.ts";
import { LineString3d } from "./LineString3d.ts";

const segment = LineSegment3d.createXYXY(0, 0, 4, 0);
const { success, stoppedAtBoundary } = CurveSearchStatus;

test.each([
  ["stops at the end", false, 0.5, 1.3, [1, 2, stoppedAtBoundary]],
  ["stops at the start", false, 0.5, -0.3, [0, -2, stoppedAtBoundary]],
  ["goes on where it may", true, 0.5, 1.3, [1.3, 9, success]],
  ["stays between the ends", false, 0.5, 0.7, [0.7, 9, success]],
])("a move along a curve %s", (_, allowExtension, start, end, expected) => {
  // The requested distance 9 comes back unchanged unless the move stops. From 0.5 towards 1.3 it
  // stops at 1, and `a` is then the real length, 0.5 * 4 = 2; towards the start it is -2.
  const detail = CurveLocationDetail.createConditionalMoveSignedDistance(allowExtension, segment, start, end, 9);
  expect([detail.fraction, detail.a, detail.curveSearchStatus]).toEqual(expected);
});

test("equal places that follow each other count once, from an index on", () => {
  const place = () => CurveLocationDetail.createCurveEvaluatedFraction(segment, 0.5);
  const pairs = [1, 2, 3].map(() => CurveLocationDetailPair.createCapture(place(), place()));
  expect(CurveLocationDetailPair.removeAdjacentDuplicates(pairs)).toEqual([pairs[0]]);
  // With index 2 the second pair stays although it equals the first; the third is still compared
  // with it and goes.
  expect(CurveLocationDetailPair.removeAdjacentDuplicates(pairs, 2).length).toBe(2);
});

test("vertices in a plane that follow each other are one stretch", () => {
  const hits: CurveLocationDetail[] = [];
  for (let i = 0; i < 4; i++) LineString3d.pushVertexHit(hits, i, segment, i / 4, segment.fractionToPoint(i / 4));
  const { intervalStart, intervalInterior, intervalEnd } = CurveIntervalRole;
  expect(hits.map((hit) => hit.intervalRole)).toEqual([intervalStart, intervalInterior, intervalInterior, intervalEnd]);
});

test("a place on a segment becomes one on its line string", () => {
  const detail = CurveLocationDetail.createCurveEvaluatedFraction(segment, 0.5);
  const converted = LineString3d.convertLocalToGlobalDetail(detail, 2, 4);
  // Segment 2 of 4 at its middle is (2 + 0.5) / 4 = 0.625. The child keeps the local fraction, and
  // its `a` is the segment's index.
  expect([converted.fraction, converted.childDetail?.fraction, converted.childDetail?.a]).toEqual([0.625, 0.5, 2]);
});
