import { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Ellipsoid } from "./Ellipsoid.ts";
import { LongitudeLatitudeNumber } from "./LongitudeLatitudeNumber.ts";

/** A position on an ellipsoid, with what it takes to find the latitude at which a path there runs straight. */
export class GeodesicPathPoint {
  // First values keep the engine from boxing the numbers.
  thetaRadians = 0;
  phiRadians = 0;

  // From the center; the normal is of no particular length. The other two are derivatives by the latitude.
  private readonly point = Vector3d.createZero();
  private readonly pointByPhi = Vector3d.createZero();
  private readonly normal = Vector3d.createZero();
  private readonly normalByPhi = Vector3d.createZero();

  constructor(thetaRadians: number = 0, phiRadians: number = 0) {
    this.thetaRadians = thetaRadians;
    this.phiRadians = phiRadians;
  }

  toAngles(result?: LongitudeLatitudeNumber): LongitudeLatitudeNumber {
    return LongitudeLatitudeNumber.createRadians(this.thetaRadians, this.phiRadians, 0, result);
  }

  evaluateDerivativesAtCurrentAngles(ellipsoid: Ellipsoid): void {
    const matrix = ellipsoid.transformRef.matrix;
    const cosTheta = Math.cos(this.thetaRadians);
    const sinTheta = Math.sin(this.thetaRadians);
    const cosPhi = Math.cos(this.phiRadians);
    const sinPhi = Math.sin(this.phiRadians);
    const onSphere = Vector3d.create(cosTheta * cosPhi, sinTheta * cosPhi, sinPhi, workVector);
    matrix.multiplyVector(onSphere, this.point);
    // A flat ellipsoid has no normals: they stay zero, and the path has no solution.
    matrix.multiplyInverseTranspose(onSphere, this.normal);
    const byPhi = Vector3d.create(-cosTheta * sinPhi, -sinTheta * sinPhi, cosPhi, workVector);
    matrix.multiplyVector(byPhi, this.pointByPhi);
    matrix.multiplyInverseTranspose(byPhi, this.normalByPhi);
  }

  /**
   * Measures how far a path bends sideways at its middle point: the volume between its two legs and the normal, which is
   * zero when all three lie in a plane.
   * @param values receives it, and its derivatives by the latitudes of the left, the center and the right point
   */
  static evaluateNewtonFunction(
    left: GeodesicPathPoint,
    center: GeodesicPathPoint,
    right: GeodesicPathPoint,
    values: Float64Array,
  ): void {
    const legIn = Vector3d.createStartEnd(left.point, center.point, workLegIn);
    const legOut = Vector3d.createStartEnd(center.point, right.point, workLegOut);
    const normal = center.normal;
    values[0] = normal.tripleProduct(legIn, legOut);
    values[1] = -normal.tripleProduct(left.pointByPhi, legOut);
    values[2] =
      center.normalByPhi.tripleProduct(legIn, legOut) +
      normal.tripleProduct(center.pointByPhi, legOut) -
      normal.tripleProduct(legIn, center.pointByPhi);
    values[3] = normal.tripleProduct(legIn, right.pointByPhi);
  }
}

// Scratch space: each call overwrites these.
const workVector = Vector3d.createZero();
const workLegIn = Vector3d.createZero();
const workLegOut = Vector3d.createZero();
