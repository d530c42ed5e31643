/*
 * Checks polynomial and rational B-spline surfaces against results that can be worked out
 * independently. One group of tests runs on both kinds, comparing derivatives with differences and
 * following points through reversal and transformation. Its two surfaces are built once and
 * shared, so tests that change a surface do so on a clone. The remaining tests cover roundness,
 * closure, and input that gives no frame or no surface.
 */
import { describe, expect, test } from "vitest";
import { Transform } from "#geometry/matrices/Transform.ts";
import { UVSelect } from "./BSpline2dNd.ts";
import { BSplineSurface3d } from "./BSplineSurface3d.ts";
import { BSplineSurface3dH } from "./BSplineSurface3dH.ts";
import { BSplineWrapMode } from "./KnotVector.ts";

const { uDirection, vDirection } = UVSelect;

/** 4 by 3 poles */
function createBump(): BSplineSurface3d {
  // The third coordinate is 0 at u = 0 and u = 3 and bulges between them; u = 1, v = 2 gives the
  // pole 1, 4.1, 4.
  const rows = [0, 1, 2].map((v) => [0, 1, 2, 3].map((u) => [u, 2 * v + 0.1 * u, u * v * (3 - u)]));
  // Covers both accepted knot forms: 4 poles of order 3 need 5 knots, as given for u, while the 6
  // for v include the extra one at each end. The v knots run from 0 to 2, so a derivative that
  // ignores the knot length would be off by a factor of 2.
  return BSplineSurface3d.create(rows, 4, 3, [0, 0, 0.3, 1, 1], 3, 3, [0, 0, 0, 2, 2, 2]) as BSplineSurface3d;
}

/** A quarter of a cylinder of radius 1 and height 2, u around it. */
function createCylinder(): BSplineSurface3dH {
  // The cosine of 45 degrees, the weight that makes the middle pole of a quadratic quarter arc
  // give a true circle. That pole lies at 1, 1 and is stored multiplied by its weight.
  const c = Math.SQRT1_2;
  const rows = [0, 2].map((z) => [
    [1, 0, z, 1],
    [c, c, z * c, c],
    [0, 1, z, 1],
  ]);
  return BSplineSurface3dH.create(rows, 3, 3, [0, 0, 1, 1], 2, 2, [0, 1]) as BSplineSurface3dH;
}

describe.each([
  ["polynomial", createBump()],
  ["rational", createCylinder()],
])("a %s surface", (_, surface) => {
  test("has derivatives that agree with differences", () => {
    // Small enough that the error of a central difference, about the square of h, stays far below
    // 1e-8, and large enough that rounding does too. The steps around 0.4 also stay clear of the
    // inner knot at 0.3.
    const h = 1e-5;
    const { origin, vectorU, vectorV } = surface.fractionToPointAndDerivatives(0.4, 0.7);
    const stepU = surface.fractionToPoint(0.4 - h, 0.7).vectorTo(surface.fractionToPoint(0.4 + h, 0.7));
    const stepV = surface.fractionToPoint(0.4, 0.7 - h).vectorTo(surface.fractionToPoint(0.4, 0.7 + h));
    expect(origin.distance(surface.fractionToPoint(0.4, 0.7))).toBeLessThan(1e-14);
    expect(vectorU.distance(stepU.scale(1 / (2 * h)))).toBeLessThan(1e-8);
    expect(vectorV.distance(stepV.scale(1 / (2 * h)))).toBeLessThan(1e-8);
  });

  test.each([
    ["u", uDirection],
    ["v", vDirection],
  ])("turned round along %s has the same points", (_, select) => {
    const turned = surface.clone();
    turned.reverseInPlace(select);
    // Reversal takes a fraction f to 1 - f in the chosen direction only, so 0.2 along u becomes
    // 0.8 and 0.3 along v becomes 0.7.
    const [u, v] = select === uDirection ? [0.8, 0.3] : [0.2, 0.7];
    expect(turned.fractionToPoint(u, v).distance(surface.fractionToPoint(0.2, 0.3))).toBeLessThan(1e-14);
    turned.reverseInPlace(select);
    expect(turned.isAlmostEqual(surface)).toBe(true);
  });

  test("moves with a transform, and stays in its range", () => {
    // The translation by 4, 5, 6 matters for the rational surface, where it has to be multiplied
    // by the weight of each pole.
    const transform = Transform.createRowValues(1, 0.5, 0, 4, 0, 2, 0.25, 5, 0, 0, 3, 6);
    const point = transform.multiplyPoint3d(surface.fractionToPoint(0.6, 0.5));
    expect(surface.cloneTransformed(transform)?.isAlmostEqual(surface)).toBe(false);
    const moved = surface.clone();
    moved.tryTransformInPlace(transform);
    expect(moved.fractionToPoint(0.6, 0.5).distance(point)).toBeLessThan(1e-13);
    expect(surface.range(transform).containsPoint(point)).toBe(true);
  });
});

test("a rational cylinder is round", () => {
  const { x, y, z } = createCylinder().fractionToPoint(0.37, 0.25);
  expect([Math.hypot(x, y), z]).toEqual([expect.closeTo(1, 14), expect.closeTo(0.5, 14)]);
  // Numbers 3 to 5 are the middle pole of the bottom row, which is 1, 1, 0 once its weight is
  // divided out.
  expect(Array.from(createCylinder().copyXYZToFloat64Array(true).slice(3, 6))).toEqual(
    [1, 1, 0].map((value) => expect.closeTo(value)),
  );
});

test("closes where poles and knots say so", () => {
  const rows = [0, 1].map((z) => [
    [0, 0, z],
    [1, 0, z],
    [1, 1, z],
    [0, 0, z],
  ]);
  const surface = BSplineSurface3d.create(rows, 4, 2, [0, 1, 2, 3], 2, 2, [0, 1]) as BSplineSurface3d;
  // The first and last poles along u coincide, but without a wrap mode set the direction doesn't
  // count as closable.
  expect(surface.isClosableSurface(uDirection)).toBe(BSplineWrapMode.None);
  for (const select of [uDirection, vDirection]) surface.setWrappable(select, BSplineWrapMode.OpenByRemovingKnots);
  expect(surface.isClosableSurface(uDirection)).toBe(BSplineWrapMode.OpenByRemovingKnots);
  // Setting the mode isn't enough along v, because the rows at z = 0 and z = 1 are apart.
  expect(surface.isClosableSurface(vDirection)).toBe(BSplineWrapMode.None);
});

test("there is no frame where the directions are parallel", () => {
  // All poles lie on the x axis, so both derivative vectors point along it and span no plane.
  const rows = [0, 1].map((v) => [
    [0, 0, 0],
    [1 + v, 0, 0],
  ]);
  const flat = BSplineSurface3d.create(rows, 2, 2, [0, 1], 2, 2, [0, 1]);
  expect(flat?.fractionToRigidFrame(0.5, 0.5)).toBeUndefined();
  // Rows of 2 poles don't match the stated 3.
  expect(BSplineSurface3d.create(rows, 3, 2, [0, 1], 2, 2, [0, 1])).toBeUndefined();
});
