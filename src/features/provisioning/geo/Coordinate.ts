/*
 * Holds a longitude and a latitude, and converts between this class, plain records and number
 * pairs. Pairs have the longitude first. The static methods take plain records as well as
 * instances and don't use `this`, so they can be handed directly to `map`.
 */
import type { CoordinateDto } from "#clients/site/siteRecords.ts";
import { approximatelyEqual } from "./approximatelyEqual.ts";

/** [longitude, latitude] in degrees. */
export type Position = readonly [longitude: number, latitude: number];

/** Degrees. About a centimetre. */
const tolerance = 1e-7;

/** A position on the earth, in degrees. */
export class Coordinate implements CoordinateDto {
  readonly longitude: number;
  readonly latitude: number;

  /**
   * Takes two numbers or one array, whose entries after the second are ignored: `[8.5, 47.4, 400]`
   * gives 8.5 and 47.4. Missing values and NaN become 0.
   */
  constructor(longitude?: number | readonly number[], latitude?: number) {
    const [x, y] = typeof longitude === "object" ? longitude : [longitude, latitude];
    this.longitude = x || 0;
    this.latitude = y || 0;
  }

  ToArray(): [longitude: number, latitude: number] {
    return [this.longitude, this.latitude];
  }

  toString(): string {
    return `[${this.longitude},${this.latitude}]`;
  }

  static DtoToArray({ longitude, latitude }: CoordinateDto): [longitude: number, latitude: number] {
    return [longitude, latitude];
  }

  /** Whether the last position is exactly the first one. */
  static IsClosedLoop(coordinates: readonly CoordinateDto[]): boolean {
    // An empty list isn't closed, but a single position is, being both first and last.
    const [first, last] = [coordinates.at(0), coordinates.at(-1)];
    return (
      first !== undefined &&
      last !== undefined &&
      first.longitude === last.longitude &&
      first.latitude === last.latitude
    );
  }

  /**
   * Two missing positions are equal; a missing one never equals a present one.
   */
  static AreEqual(first: CoordinateDto | undefined, second: CoordinateDto | undefined): boolean {
    if (!first || !second) return first === second;
    return (
      approximatelyEqual(first.longitude, second.longitude, tolerance) &&
      approximatelyEqual(first.latitude, second.latitude, tolerance)
    );
  }

  static FromDto({ longitude, latitude }: CoordinateDto): Coordinate {
    return new Coordinate(longitude, latitude);
  }

  static ToDto({ longitude, latitude }: CoordinateDto): CoordinateDto {
    return { longitude, latitude };
  }
}
