import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { WritableXYAndZ, XYAndZ } from "#geometry/foundation/XYZProps.ts";

/**
 * A sphere around the origin. Its angles are longitude θ, from the x axis towards the y axis, and latitude φ, from the
 * xy plane towards the z axis.
 */
export class SphereImplicit {
  radius = 0;

  constructor(radius: number) {
    this.radius = radius;
  }

  /** Negative inside, zero on the sphere, positive outside. */
  evaluateImplicitFunction(x: number, y: number, z: number): number {
    return x * x + y * y + z * z - this.radius * this.radius;
  }

  /** Like `evaluateImplicitFunction`, for a weighted point. */
  evaluateImplicitFunctionXYZW(wx: number, wy: number, wz: number, w: number): number {
    return wx * wx + wy * wy + wz * wz - this.radius * this.radius * w * w;
  }

  /** The angles of a point and its distance from the origin. Where an angle could be any, it is 0 and `valid` false. */
  xyzToThetaPhiR(xyz: XYAndZ): { thetaRadians: number; phiRadians: number; r: number; valid: boolean } {
    const { x, y, z } = xyz;
    const rho = Geometry.hypotenuseXY(x, y);
    const valid = rho !== 0;
    return {
      thetaRadians: valid ? Math.atan2(y, x) : 0,
      phiRadians: valid || z !== 0 ? Math.atan2(z, rho) : 0,
      r: Geometry.hypotenuseXYZ(x, y, z),
      valid,
    };
  }

  /** Sets the point of the unit sphere at two angles. */
  static radiansToUnitSphereXYZ(thetaRadians: number, phiRadians: number, xyz: WritableXYAndZ): void {
    const cosPhi = Math.cos(phiRadians);
    xyz.x = Math.cos(thetaRadians) * cosPhi;
    xyz.y = Math.sin(thetaRadians) * cosPhi;
    xyz.z = Math.sin(phiRadians);
  }

  /** Sets how the point at two angles moves with each of them. */
  evaluateDerivativesThetaPhi(thetaRadians: number, phiRadians: number, dxdTheta: Vector3d, dxdPhi: Vector3d): void {
    const cosTheta = Math.cos(thetaRadians);
    const sinTheta = Math.sin(thetaRadians);
    const cosPhi = this.radius * Math.cos(phiRadians);
    const sinPhi = this.radius * Math.sin(phiRadians);
    Vector3d.create(-sinTheta * cosPhi, cosTheta * cosPhi, 0, dxdTheta);
    Vector3d.create(-cosTheta * sinPhi, -sinTheta * sinPhi, cosPhi, dxdPhi);
  }
}
