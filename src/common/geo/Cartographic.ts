import { Angle } from "#geometry/foundation/Angle.ts";
import { Constant } from "#geometry/foundation/Constant.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { WritableXYAndZ, XYAndZ } from "#geometry/foundation/XYZProps.ts";

/** The half axes of the WGS84 ellipsoid, in metres: equatorial and polar. */
const equatorialRadius = Constant.earthRadiusWGS84.equator;
const polarRadius = 6_356_752.314_245_179;

export interface CartographicProps {
  readonly longitude: number;
  readonly latitude: number;
  readonly height: number;
}

/**
 * A place on the earth: longitude and latitude in radians, and metres above the WGS84 ellipsoid. Points given as ECEF
 * are in metres from the earth's centre, with x through longitude 0 on the equator and z through the north pole.
 */
export class Cartographic implements CartographicProps {
  longitude: number;
  latitude: number;
  height: number;

  constructor(longitude: number = 0, latitude: number = 0, height: number = 0) {
    this.longitude = longitude;
    this.latitude = latitude;
    this.height = height;
  }

  static createZero(): Cartographic {
    return new Cartographic();
  }

  static fromRadians({ longitude, latitude, height }: Partial<CartographicProps>): Cartographic {
    return new Cartographic(longitude, latitude, height);
  }

  static fromDegrees({ longitude = 0, latitude = 0, height }: Partial<CartographicProps>): Cartographic {
    return new Cartographic(longitude * Angle.radiansPerDegree, latitude * Angle.radiansPerDegree, height);
  }

  get longitudeDegrees(): number {
    return this.longitude / Angle.radiansPerDegree;
  }

  get latitudeDegrees(): number {
    return this.latitude / Angle.radiansPerDegree;
  }

  toJSON(): CartographicProps {
    return { longitude: this.longitude, latitude: this.latitude, height: this.height };
  }

  /** Whether no member differs by more than `epsilon`. */
  equalsEpsilon(other: CartographicProps, epsilon: number): boolean {
    return (
      Math.abs(this.longitude - other.longitude) <= epsilon &&
      Math.abs(this.latitude - other.latitude) <= epsilon &&
      Math.abs(this.height - other.height) <= epsilon
    );
  }

  /** `undefined` for a point at the earth's centre. */
  static fromEcef(point: XYAndZ, result?: Cartographic): Cartographic | undefined {
    if (!Cartographic.scalePointToGeodeticSurface(point, surface)) return undefined;
    Cartographic.multiplyComponents(surface, oneOverRadiiSquared, normal);
    Cartographic.normalize(normal, normal);
    const x = point.x - surface.x;
    const y = point.y - surface.y;
    const z = point.z - surface.z;
    const place = result ?? new Cartographic();
    place.longitude = Math.atan2(normal.y, normal.x);
    // The arcsine would be off by centimetres near the poles.
    place.latitude = Math.atan2(normal.z, Math.hypot(normal.x, normal.y));
    place.height = Math.sign(x * point.x + y * point.y + z * point.z) * Math.hypot(x, y, z);
    return place;
  }

  toEcef(result?: Point3d): Point3d {
    const level = Math.cos(this.latitude);
    normal.x = level * Math.cos(this.longitude);
    normal.y = level * Math.sin(this.longitude);
    normal.z = Math.sin(this.latitude);
    Cartographic.normalize(normal, normal);
    Cartographic.multiplyComponents(radiiSquared, normal, surface);
    const gamma = Math.sqrt(normal.x * surface.x + normal.y * surface.y + normal.z * surface.z);
    const point = result ?? new Point3d();
    Cartographic.scalePoint(surface, 1 / gamma, surface);
    Cartographic.scalePoint(normal, this.height, normal);
    Cartographic.addPoints(surface, normal, point);
    return point;
  }

  /** The point of the ellipsoid right below or above another; `undefined` near the earth's centre, where there is none. */
  static scalePointToGeodeticSurface<T extends WritableXYAndZ = Point3d>(point: XYAndZ, result?: T): T | undefined {
    const { x, y, z } = point;
    // The squares of the coordinates in units of the radii.
    const x2 = x * x * oneOverRadiiSquared.x;
    const y2 = y * y * oneOverRadiiSquared.y;
    const z2 = z * z * oneOverRadiiSquared.z;
    const squaredNorm = x2 + y2 + z2;
    if (!(squaredNorm >= centerToleranceSquared)) return undefined;
    // The wanted point is (x / (1 + t / rx²), …) with the t for which it lies on the ellipsoid. Newton's method finds
    // it, from the point where the ray from the centre meets the surface.
    const ratio = 1 / Math.sqrt(squaredNorm);
    const gradient = 2 * ratio * Math.hypot(x / radiiSquared.x, y / radiiSquared.y, z / radiiSquared.z);
    let t = ((1 - ratio) * Math.hypot(x, y, z)) / (0.5 * gradient);
    let scaleXY = 1;
    let scaleZ = 1;
    for (let step = 0; step < 50; step++) {
      scaleXY = 1 / (1 + t * oneOverRadiiSquared.x);
      scaleZ = 1 / (1 + t * oneOverRadiiSquared.z);
      const level = (x2 + y2) * scaleXY * scaleXY;
      const upright = z2 * scaleZ * scaleZ;
      const error = level + upright - 1;
      if (Math.abs(error) <= 1e-15) break;
      t += error / (2 * (level * scaleXY * oneOverRadiiSquared.x + upright * scaleZ * oneOverRadiiSquared.z));
    }
    const found = result ?? new Point3d();
    found.x = x * scaleXY;
    found.y = y * scaleXY;
    found.z = z * scaleZ;
    return found as T;
  }

  // Small helpers for triples, each of which writes into `result`

  static multiplyComponents<T extends WritableXYAndZ>(a: XYAndZ, b: XYAndZ, result: T): T {
    result.x = a.x * b.x;
    result.y = a.y * b.y;
    result.z = a.z * b.z;
    return result;
  }

  static normalize<T extends WritableXYAndZ>(vector: XYAndZ, result: T): T {
    return Cartographic.scalePoint(vector, 1 / Math.hypot(vector.x, vector.y, vector.z), result);
  }

  static scalePoint<T extends WritableXYAndZ>(point: XYAndZ, scale: number, result: T): T {
    result.x = point.x * scale;
    result.y = point.y * scale;
    result.z = point.z * scale;
    return result;
  }

  static addPoints<T extends WritableXYAndZ>(a: XYAndZ, b: XYAndZ, result: T): T {
    result.x = a.x + b.x;
    result.y = a.y + b.y;
    result.z = a.z + b.z;
    return result;
  }
}

const radiiSquared: XYAndZ = { x: equatorialRadius ** 2, y: equatorialRadius ** 2, z: polarRadius ** 2 };
const oneOverRadiiSquared: XYAndZ = { x: 1 / radiiSquared.x, y: 1 / radiiSquared.y, z: 1 / radiiSquared.z };
/** Nearer to the centre than this part of a radius, squared, no direction is "down". */
const centerToleranceSquared = 0.1 ** 2;
/** Scratch points that spare the conversions all allocations. */
const surface = { x: 0, y: 0, z: 0 };
const normal = { x: 0, y: 0, z: 0 };
