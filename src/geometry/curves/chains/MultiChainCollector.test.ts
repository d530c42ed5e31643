/*
 * Hands loose curves to the chain collectors and checks which chains come out, by their points or
 * by their kind and count. Most cases go through `CurveOps` and not to a collector directly. The
 * order of the input matters, since curves are joined as they arrive, and the joined curves
 * themselves may be changed. The last test looks for the common plane of curves and points.
 */
import { describe, expect, test } from "vitest";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { CurveLocationDetail } from "#geometry/curves/CurveLocationDetail.ts";
import { CurveOps } from "#geometry/curves/CurveOps.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { pointsFromText, pointsToText } from "#geometry/testing/pointsFromText.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { BagOfCurves } from "./BagOfCurves.ts";
import { ChainCollectorContext } from "./ChainCollectorContext.ts";
import { Loop } from "./Loop.ts";
import { MultiChainCollector } from "./MultiChainCollector.ts";
import { Path } from "./Path.ts";

const segments = (...texts: string[]) =>
  texts.map((text) => {
    const [start, end] = pointsFromText(text);
    return LineSegment3d.create(start, end);
  });

describe("MultiChainCollector", () => {
  // Each row gives the segments in order of arrival and the chains expected. In the second row two
  // chains exist until `1,0 2,0` is appended to the first; its new end at 2,0 then meets the other
  // chain, and the two merge.
  test.each([
    ["in order", ["0,0 1,0", "1,0 2,0"], ["0,0 1,0 2,0"]],
    ["closing the gap between two chains", ["0,0 1,0", "2,0 3,0", "1,0 2,0"], ["0,0 1,0 2,0 3,0"]],
    ["turned round", ["0,0 1,0", "2,0 1,0", "3,0 2,0"], ["0,0 1,0 2,0 3,0"]],
    ["at the start of a chain", ["1,0 2,0", "0,0 1,0", "0,0 -1,0"], ["-1,0 0,0 1,0 2,0"]],
    ["not at all", ["0,0 1,0", "2,0 3,0"], ["0,0 1,0", "2,0 3,0"]],
    ["with one that ends out of all reach", ["0,0 1e30,0", "0,0 0,1"], ["0,1 0,0 1e+30,0"]],
    ["with a small gap, which closes", ["0,0 1,0", "1.0001,0 2,0"], ["0,0 1,0 2,0"]],
  ])("joins segments %s", (_, texts, expected) => {
    const chains: string[] = [];
    const addChain = (chain: { points: Point3d[] }) => chains.push(pointsToText(chain.points));
    CurveOps.collectChainsAsLineString3d(segments(...texts), addChain, undefined, 0.001);
    expect(chains).toEqual(expected);
  });

  test("puts shuffled edges of long polylines together again, a million metres from the origin", () => {
    const random = seededRandom(7);
    const edges = segments();
    for (let chain = 0; chain < 3; chain++) {
      // Neighbouring edges compute their shared point from the same `i`, so their ends are exactly
      // equal even at this size. The three polylines lie 1 apart in y and never meet.
      const at = (i: number) => Point3d.create(1e6 + 0.01 * i, -1e6 + chain, Math.sin(i));
      for (let i = 0; i < 2000; i++) {
        const forward = random.next() < 0.5;
        edges.push(LineSegment3d.create(at(forward ? i : i + 1), at(forward ? i + 1 : i)));
      }
    }
    // The seeded shuffle gives the same order in every run, so a failure can be repeated.
    for (let i = edges.length - 1; i > 0; i--) {
      const j = random.integer(0, i);
      [edges[i], edges[j]] = [edges[j], edges[i]];
    }
    const bag = CurveOps.collectChains(edges) as BagOfCurves;
    expect(bag.children.length).toBe(3);
    for (const path of bag.children as Path[]) {
      expect(path.children.length).toBe(2000);
      // 2000 edges have 4000 ends, but each of the 1999 joints counts once.
      expect(path.getPackedStrokes()?.length).toBe(2001);
    }
  });

  test("makes loops of closed planar chains only", () => {
    // Made anew for each call, because joining may turn the segments round or move their ends.
    const sides = () => segments("0,0 1,0", "1,0 1,1", "1,1 0,1", "0,1 0,0");
    expect(CurveOps.collectChains(sides())).toBeInstanceOf(Path);
    expect(CurveOps.collectChains(sides(), undefined, 1e-6)).toBeInstanceOf(Loop);
    // Closed like the square, but one corner is lifted to z = 1, so no plane holds all four.
    const bent = segments("0,0 1,0", "1,0 1,1,1", "1,1,1 0,1", "0,1 0,0");
    expect(CurveOps.collectChains(bent, undefined, 1e-6)).toBeInstanceOf(Path);
    expect(new MultiChainCollector(1e-6).grabResult()).toBeUndefined();
  });
});

describe("ChainCollectorContext", () => {
  test("breaks at gaps and cuts, also among copies", () => {
    const curves = segments("0,0 1,0", "1,0 2,0", "2,0 3,0", "4,0 5,0");
    // The cut ends a chain at 2,0 although the next segment starts there; the gap from 3,0 to 4,0
    // makes the second break.
    curves[1].endCut = new CurveLocationDetail();
    const collector = new ChainCollectorContext(true);
    for (const curve of curves) collector.announceCurvePrimitive(curve);
    const bag = collector.grabResult();
    expect(bag).toBeInstanceOf(BagOfCurves);
    expect(bag?.collectCurvePrimitives().includes(curves[0])).toBe(false);
    expect((bag as BagOfCurves).children.map((child) => (child instanceof Path ? child.children.length : 1))).toEqual([
      2, 1, 1,
    ]);
    const circle = Arc3d.createXY(Point3d.createZero(), 1);
    expect(collector.promoteArrayToCurves([circle], true)).toBeInstanceOf(Loop);
    // Without the wish for a loop, a single curve comes back as itself and not wrapped in a path.
    expect(collector.promoteArrayToCurves([circle], false)).toBe(circle);
  });
});

test("coplanar curves and points have a frame", () => {
  const tilted = pointsFromText("0,0,0 1,0,1 1,1,1 0,1,0");
  // The normal -1,0,1 puts the circle in the plane z = x, where the tilted points lie too.
  const circle = Arc3d.createCenterNormalRadius(Point3d.create(0, 0, 0), Point3d.create(-1, 0, 1), 2);
  const frame = CurveOps.isPlanar([tilted, [circle]]);
  const world = frame?.inverse();
  for (const point of [...tilted, circle.fractionToPoint(0.3)]) {
    expect(world?.multiplyPoint3d(point).z).toBeCloseTo(0, 12);
  }
  // The point 5,5,0 is 5/√2, about 3.5, away from the plane z = x. A limit of -10 still finds a
  // frame, so a negative limit doesn't refuse everything.
  expect(CurveOps.isPlanar([tilted, Point3d.create(5, 5, 0)])).toBeUndefined();
  expect(CurveOps.isPlanar([tilted, Point3d.create(5, 5, 0)], { maxDeviation: -10 })).toBeDefined();
});
