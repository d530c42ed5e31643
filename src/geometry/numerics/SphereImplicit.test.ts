/*
 * Checks the conversions between angles and points of a sphere against each other, and the
 * derivatives against finite differences. The first test takes random spheres and angles through
 * the round trip. The second pins down single points, among them those where an angle is
 * undetermined.
 */
import { describe, expect, test } from "vitest";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { SphereImplicit } from "./SphereImplicit.ts";

describe("SphereImplicit", () => {
  test("angles lead to a point of the sphere and back, and derivatives follow the sphere", () => {
    const random = seededRandom(6);
    const [unit, next] = [Point3d.create(), Point3d.create()];
    const [byTheta, byPhi] = [Vector3d.create(), Vector3d.create()];
    for (let i = 0; i < 500; i++) {
      const sphere = new SphereImplicit(Math.abs(random.signed()));
      const r = sphere.radius;
      // Both ranges end just short of a half and a quarter turn, where the longitude would jump or
      // be lost.
      const [theta, phi] = [random.between(-3.14, 3.14), random.between(-1.57, 1.57)];
      SphereImplicit.radiansToUnitSphereXYZ(theta, phi, unit);
      const back = sphere.xyzToThetaPhiR({ x: r * unit.x, y: r * unit.y, z: r * unit.z });
      expect([back.thetaRadians, back.phiRadians, back.r / r]).toEqual(
        [theta, phi, 1].map((x) => expect.closeTo(x, 12)),
      );
      expect(sphere.evaluateImplicitFunction(r * unit.x, r * unit.y, r * unit.z) / r ** 2).toBeCloseTo(0, 14);
      // The weight 2 / r makes this the same point as above: 4 - r² · (2 / r)² = 0.
      expect(sphere.evaluateImplicitFunctionXYZW(2 * unit.x, 2 * unit.y, 2 * unit.z, 2 / r)).toBeCloseTo(0, 14);

      sphere.evaluateDerivativesThetaPhi(theta, phi, byTheta, byPhi);
      for (const [derivative, dTheta, dPhi] of [
        [byTheta, 1e-6, 0],
        [byPhi, 0, 1e-6],
      ] as const) {
        // A step of 1e-6 leaves an error of about 5e-7 in the difference quotient, well within the
        // tolerance of 1e-5.
        SphereImplicit.radiansToUnitSphereXYZ(theta + dTheta, phi + dPhi, next);
        const expected = Vector3d.createStartEnd(unit, next).scale(1e6);
        expect(derivative.scale(1 / r).isAlmostEqual(expected, 1e-5)).toBe(true);
      }
    }
  });

  // Angles are expected in degrees, and r is the point's own distance: 2 for the pole, although
  // the sphere has radius 1.
  test.each([
    ["the origin", [0, 0, 0], [0, 0, 0, false]],
    ["a pole", [0, 0, -2], [0, -90, 2, false]],
    ["the back", [-1, 0, 0], [180, 0, 1, true]],
    ["the side", [0, -1, 1], [-90, 45, Math.SQRT2, true]],
  ])("the angles of %s", (_, [x, y, z], [theta, phi, r, valid]) => {
    const angles = new SphereImplicit(1).xyzToThetaPhiR({ x, y, z });
    expect(angles).toEqual({
      thetaRadians: expect.closeTo((Number(theta) * Math.PI) / 180, 15),
      phiRadians: expect.closeTo((Number(phi) * Math.PI) / 180, 15),
      r,
      valid,
    });
  });
});
