/*
 * Checks curves that are built from other curves: offsets, joints between neighbours, chains of
 * circular arcs that follow an ellipse, and sections between two others. Most checks sample points
 * on the result and measure them against the source, so they hold however the result is divided
 * into pieces. Fallbacks for a missing result are chosen so that the expectation fails rather than
 * passes.
 */
import { describe, expect, test } from "vitest";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { Arc3d } from "./Arc3d.ts";
import { ConstructCurveBetweenCurves } from "./ConstructCurveBetweenCurves.ts";
import type { CurvePrimitive } from "./CurvePrimitive.ts";
import type { CurveChain } from "./chains/CurveChain.ts";
import { Loop } from "./chains/Loop.ts";
import { Path } from "./chains/Path.ts";
import { EllipticalArcApproximationContext } from "./EllipticalArcApproximationContext.ts";
import { EllipticalArcApproximationOptions, EllipticalArcSampleMethod } from "./EllipticalArcApproximationOptions.ts";
import { Joint } from "./Joint.ts";
import { LineSegment3d } from "./LineSegment3d.ts";
import { LineString3d } from "./LineString3d.ts";

/**
 * Runs backwards through 4.5 radians, about 258 degrees, so it reaches into several quadrants
 * without closing.
 */
const clockwise = AngleSweep.createStartEndRadians(0.5, -4);

// The cases cover a line that climbs in z, fractions that run backwards, coordinates so large that
// rounding shows, axes that aren't perpendicular (8·1 + 1·5 = 13) and a circle outside the xy
// plane.
test.each<[string, CurvePrimitive]>([
  ["sloped segment", LineSegment3d.createXYZXYZ(1, 2, 3, 4, -1, 9)],
  ["clockwise arc", Arc3d.createXY(Point3d.create(1, 2), 3).clonePartialCurve(0.7, 0.2)],
  ["circle", Arc3d.createXY(Point3d.create(1e6, 1e6), 3)],
  ["skewed ellipse", Arc3d.create(undefined, Vector3d.create(8, 1), Vector3d.create(1, 5), clockwise)],
  ["tilted circle", Arc3d.createCenterNormalRadius(Point3d.create(1, 2, 3), Vector3d.create(1, 0, 1), 3)],
])("every offset point of a %s is as far to the left as asked", (_, curve) => {
  // A negative distance asks for the right side.
  for (const distance of [0.5, -0.75]) {
    // The offset may be one curve, several or none. All become a flat list, and the next check
    // keeps an empty one from passing without a single point tested.
    const offsets = [curve.constructOffsetXY(distance) ?? []].flat();
    expect(offsets.length).toBeGreaterThan(0);
    for (const offset of offsets) {
      for (const fraction of [0, 0.4, 1]) {
        const point = offset.fractionToPoint(fraction);
        const closest = curve.closestPointXY(point);
        // The offset of an ellipse is no ellipse and can only be approximated by simpler curves,
        // hence the wide tolerance. Without a closest point the distance counts as 0, which fails.
        expect(Math.abs((closest?.a ?? 0) - Math.abs(distance))).toBeLessThan(2e-3);
        const side = curve.fractionToPointAndDerivative(closest?.fraction ?? 0).direction;
        // Positive when the point is to the left: for the tangent (1, 0) and a point 0.5 above it,
        // the product is 0.5. A missing closest point gives 0, which matches neither sign.
        const across = side.crossProductXY(closest?.point.vectorTo(point) ?? Vector3d.createZero());
        expect(Math.sign(across)).toBe(Math.sign(distance));
      }
    }
  }
});

describe("Joint", () => {
  const ray = (x: number, y: number, u: number, v: number) => Ray3d.createXYZUVW(x, y, 0, u, v, 0);

  test("fills a corner with an arc that starts and ends along its neighbours", () => {
    const center = Point3d.createZero();
    // One neighbour arrives at (1, 0) going up, the other leaves (0, 1) going left. A quarter of
    // the unit circle fits between them, with the length π/2.
    const arc = Joint.constructArc(ray(1, 0, 0, 1), center, ray(0, 1, -1, 0));
    expect(arc?.endPoint().isAlmostEqual(Point3d.create(0, 1))).toBe(true);
    expect(arc?.curveLength()).toBeCloseTo(Math.PI / 2, 12);
    // The same corner the other way round, which needs a clockwise arc.
    const right = Joint.constructArc(ray(0, 1, 1, 0), center, ray(1, 0, 0, -1));
    expect(right?.endPoint().isAlmostEqual(Point3d.create(1, 0))).toBe(true);
    // The points are 1 and 2 away from the center, so no circular arc around it reaches both.
    expect(Joint.constructArc(ray(1, 0, 0, 1), center, ray(0, 2, -1, 0))).toBeUndefined();
  });

  test("collects any number of pieces, cut and bridged, from open and closed chains", () => {
    // Unit segments in a row along the x axis: number i goes from x = i to i + 1.
    const joints = Array.from(
      { length: 500 },
      (_, i) => new Joint(undefined, LineSegment3d.createXYXY(i, 0, i + 1, 0)),
    );
    for (const [i, joint] of joints.entries()) {
      // At each joint the segment before it ends at 0.75 and the one after it starts at 0.25.
      // Between the first two, that leaves a gap from x = 0.75 to 1.25 to be bridged.
      joint.fraction0 = 0.75;
      joint.fraction1 = 0.25;
      if (i > 0) Joint.link(joints[i - 1], joint);
    }
    const curves: CurvePrimitive[] = [];
    Joint.collectCurvesFromChain(joints[0], curves);
    // 500 segments and the 499 bridges between them. The bridge at index 1 starts where the first
    // segment was cut, and the last segment keeps its end at x = 500 because no joint follows.
    expect(curves.length).toBe(999);
    expect(curves[1].startPoint().x).toBe(0.75);
    expect(curves.at(-1)?.endPoint().x).toBe(500);
    const strokes = LineString3d.create();
    // Closes the row to a ring. Following the links no longer comes to an end, so the collector
    // has to notice when it is back at the first joint.
    Joint.link(joints[499], joints[0]);
    Joint.collectStrokesFromChain(joints[0], strokes);
    // Two ends for each of the 500 segments; the lines between them serve as bridges.
    expect(strokes.numPoints()).toBe(1000);
    // The first segment would now end at 0.2, before its start at 0.25. Nothing of it remains, and
    // the list begins a quarter into the second segment, at x = 1.25.
    joints[1].fraction0 = 0.2;
    curves.length = 0;
    Joint.collectCurvesFromChain(joints[0], curves);
    expect(curves[0].startPoint().x).toBe(1.25);
  });
});

describe("circular arcs that follow an ellipse", () => {
  // The vectors aren't perpendicular (-3 + 2 + 0 = -1), so they aren't the axes of the ellipse,
  // and the center is far out to make rounding count.
  const ellipse = (sweep?: AngleSweep) =>
    Arc3d.create(Point3d.create(1e6, 0, 5), Vector3d.create(3, 1, 1), Vector3d.create(-1, 2, 0), sweep);

  // The largest distance to the chain among 1001 points of the arc. A point without a result
  // counts as 9, far above the tolerances.
  const largestDistance = (arc: Arc3d, chain: CurveChain) => {
    let largest = 0;
    for (let i = 0; i <= 1000; i++)
      largest = Math.max(largest, chain.closestPoint(arc.fractionToPoint(i / 1000))?.a ?? 9);
    return largest;
  };

  test.each([
    ["full", undefined],
    ["clockwise", clockwise],
    ["within a quadrant", AngleSweep.createStartEndRadians(0.2, 0.5)],
  ])("stay as close as asked and join smoothly: %s", (_, sweep) => {
    const options = EllipticalArcApproximationOptions.create();
    options.maxApproximationDistance = 1e-5;
    const arc = ellipse(sweep);
    const chain = arc.constructCircularArcChainApproximation(options) as CurveChain;
    // A full ellipse closes and gives a loop, a partial one a path.
    expect(chain).toBeInstanceOf(sweep ? Path : Loop);
    expect(largestDistance(arc, chain)).toBeLessThan(1.01e-5);
    // Near 1e6 neighbouring doubles are about 1.2e-10 apart, so this allows only a few steps of
    // rounding.
    expect(chain.children[0].startPoint().distance(arc.startPoint())).toBeLessThan(1e-9);
    expect(chain.children.at(-1)?.endPoint().distance(arc.endPoint())).toBeLessThan(1e-9);
    for (const [i, child] of chain.children.entries()) {
      expect((child as Arc3d).isCircular).toBe(true);
      // The last child has no next one and is skipped below.
      const next = chain.children[i + 1]?.fractionToPointAndUnitTangent(0);
      if (!next) continue;
      const end = child.fractionToPointAndUnitTangent(1);
      expect(end.origin.distance(next.origin)).toBeLessThan(1e-9);
      expect(end.direction.minus(next.direction).magnitude()).toBeLessThan(1e-7);
    }
  });

  test.each(Object.entries(EllipticalArcSampleMethod))("are measured as they are: %s", (_, samplingMethod) => {
    const options = EllipticalArcApproximationOptions.create();
    options.samplingMethod = samplingMethod;
    const arc = ellipse(clockwise);
    const context = EllipticalArcApproximationContext.create(arc);
    const error = context.computeApproximationError(context.computeSampleFractions(options, true));
    const chain = context.constructCircularArcChainApproximation(options);
    // The error that the context predicts is compared with the one measured on the finished chain:
    // their ratio must be within 0.005 of 1. Without a chain the division by 0 gives infinity or
    // NaN, and both fail.
    expect((error?.detailA.a ?? 0) / (chain ? largestDistance(arc, chain) : 0)).toBeCloseTo(1, 2);
    // The two points of the error belong together: the one on the arc is the closest to the one on
    // the approximation.
    expect(error?.detailA.point.distance(arc.closestPoint(error.detailB.point).point)).toBeLessThan(1e-8);
  });

  test("are the same in all quadrants, and equally long vectors don't make a circle", () => {
    const options = EllipticalArcApproximationOptions.create();
    options.samplingMethod = EllipticalArcSampleMethod.UniformParameter;
    options.numSamplesInQuadrant = 3;
    const straight = Arc3d.create(undefined, Vector3d.create(2, 0), Vector3d.create(0, 1));
    const fractions = EllipticalArcApproximationContext.create(straight).computeSampleFractions(options, false);
    // Three samples in a quadrant include both its ends, so the step is 0.25 / 2 = 0.125, and
    // neighbouring quadrants share a sample.
    expect(fractions).toEqual([0, 0.125, 0.25, 0.375, 0.5, 0.625, 0.75, 0.875, 1]);
    // Both vectors have length 1, but their dot product is 0.6: this is an ellipse and has to be
    // approximated.
    const skewed = Arc3d.create(undefined, Vector3d.create(1, 0), Vector3d.create(0.6, 0.8));
    expect(skewed.constructCircularArcChainApproximation()).toBeInstanceOf(Loop);
    const circle = Arc3d.createXY(Point3d.createZero(), 1);
    // A true circle needs no approximation, so the same object comes back unless a path is forced.
    expect(circle.constructCircularArcChainApproximation()).toBe(circle);
    options.forcePath = true;
    expect(circle.constructCircularArcChainApproximation(options)).toBeInstanceOf(Path);
  });
});

test("the section between two others has the points between theirs", () => {
  // The radius and the height grow with x. Both sweeps used below span 2 radians, one of them
  // backwards: at fraction f the angles are 2f and 3 - 2f. Each point is thus a sum of cos 2f and
  // sin 2f, and so is any blend of the two, which makes the section between them an exact elliptic
  // arc.
  const arc = (x: number, sweep: AngleSweep) =>
    Arc3d.createXY(Point3d.create(x, 0), 1 + x)
      .clone()
      .set(Point3d.create(x, 0, x), undefined, sweep);
  const line = (x: number) => LineString3d.createRectangleXY(Point3d.create(x, x), 2, 1);
  // The third pair sets a segment against a line string, so the children needn't be of the same
  // type.
  const sections = [
    Path.create(arc(0, AngleSweep.createStartEndRadians(0, 2)), line(0), LineSegment3d.createXYXY(0, 0, 1, 0)),
    Path.create(
      arc(3, AngleSweep.createStartEndRadians(3, 1)),
      line(4),
      LineString3d.createRectangleXY(Point3d.createZero(), 1, 1),
    ),
  ];
  const between = ConstructCurveBetweenCurves.interpolateBetween(sections[0], 0.25, sections[1]) as Path;
  expect(between.children[0]).toBeInstanceOf(Arc3d);
  for (const [i, child] of between.children.entries()) {
    for (const fraction of [0, 0.5, 1]) {
      const [start, end] = sections.map(({ children }) => children[i].fractionToPoint(fraction));
      expect(child.fractionToPoint(fraction).distance(start.interpolate(0.25, end))).toBeLessThan(1e-14);
    }
  }
  // A path and a loop differ in kind, so there is no section between them.
  expect(ConstructCurveBetweenCurves.interpolateBetween(sections[0], 0.5, Loop.create())).toBeUndefined();
});
