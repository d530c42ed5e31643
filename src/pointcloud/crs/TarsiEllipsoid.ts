import { Angle } from "#geometry/foundation/Angle.ts";
import { Coordinate } from "#pointcloud/space/Coordinate.ts";
import { Registry } from "./Registry.ts";
import { TarsiUnit } from "./TarsiUnit.ts";

/**
 * The shape of the earth that a coordinate system is based on. Geographic coordinates have the longitude as x, the latitude
 * as y and the height in metres as z; geocentric ones are in metres from the middle of the earth.
 */
export class TarsiEllipsoid {
  readonly code: number;
  readonly name: string;
  /** Half the larger diameter, in metres. */
  readonly a: number;
  /** Half the smaller diameter, in metres. */
  readonly b: number;
  /** About 300; infinite for a sphere. */
  readonly invF: number;
  readonly f: number;
  readonly e: number;
  readonly e2: number;

  /** @param invF and `b`: one of them may be 0, and follows from the other then. With both 0 it is a sphere. */
  constructor(code: number, name: string, unitCode: number, a: number, invF: number, b: number) {
    this.code = code;
    this.name = name;
    const toMetres = (value: number) =>
      unitCode === TarsiUnit.METER ? value : Registry.getUnit(unitCode).toStandard(value);
    const derived = b === 0 ? Infinity : a / (a - b);
    this.a = toMetres(a);
    this.invF = invF === 0 ? derived : invF;
    this.f = 1 / this.invF;
    this.b = b === 0 ? this.a * (1 - this.f) : toMetres(b);
    this.e2 = 2 * this.f - this.f ** 2;
    this.e = Math.sqrt(this.e2);
  }

  /** Returns the radius of curvature across the meridian, at a latitude in radians. */
  getPrimeVerticalRadius(latitude: number): number {
    return this.getPrimeVerticalRadiusOfSine(Math.sin(latitude));
  }

  getPrimeVerticalRadiusOfSine(sinLatitude: number): number {
    return this.a / Math.sqrt(1 - this.e2 * sinLatitude ** 2);
  }

  /** Takes radians. */
  toGeoCentric({ x: longitude, y: latitude, z: height }: Coordinate, geocentric: Coordinate): void {
    const sin = Math.sin(latitude);
    const radius = this.getPrimeVerticalRadiusOfSine(sin);
    const distance = (radius + height) * Math.cos(latitude);
    const z = ((1 - this.e2) * radius + height) * sin;
    geocentric.setXYZ(distance * Math.cos(longitude), distance * Math.sin(longitude), z);
  }

  toGeoCentricDeg({ x, y, z }: Coordinate, geocentric: Coordinate): void {
    this.toGeoCentric(new Coordinate(x / Angle.degreesPerRadian, y / Angle.degreesPerRadian, z), geocentric);
  }

  /** Returns radians. */
  toGeoGraphic({ x, y, z }: Coordinate, geographic: Coordinate): void {
    const distance = Math.hypot(x, y);
    let latitude = Math.atan2(z, distance);
    for (let i = 0; i < 7; i++) {
      const sin = Math.sin(latitude);
      latitude = Math.atan2(z + this.e2 * this.getPrimeVerticalRadiusOfSine(sin) * sin, distance);
    }
    const sin = Math.sin(latitude);
    // This form holds at the poles, too.
    const height = distance * Math.cos(latitude) + z * sin - this.a ** 2 / this.getPrimeVerticalRadiusOfSine(sin);
    geographic.setXYZ(Math.atan2(y, x), latitude, height);
  }

  toGeoGraphicDeg(geocentric: Coordinate, geographic: Coordinate): void {
    this.toGeoGraphic(geocentric, geographic);
    geographic.setXYZ(geographic.x * Angle.degreesPerRadian, geographic.y * Angle.degreesPerRadian, geographic.z);
  }

  /** Whether both have the same shape, to a millimetre. */
  isCompatible({ a, b }: TarsiEllipsoid): boolean {
    return Math.abs(a - this.a) < 1e-3 && Math.abs(b - this.b) < 1e-3;
  }

  toString(): string {
    return this.name;
  }
}
