import { Angle } from "#geometry/foundation/Angle.ts";
import type { Position } from "./Coordinate.ts";

/** The mean radius of the earth, in metres. */
const earthRadius = 6_371_008.8;
const degree = Angle.radiansPerDegree;

/** Returns the angle between two positions as seen from the earth's centre, in degrees (haversine formula). */
export function calculateCoordinateAngle(first: Position, second: Position): number {
  const half = (i: 0 | 1) => Math.sin(((second[i] - first[i]) * degree) / 2) ** 2;
  const a = Math.min(half(1) + Math.cos(first[1] * degree) * Math.cos(second[1] * degree) * half(0), 1);
  return (2 * Math.atan2(Math.sqrt(a), Math.sqrt(1 - a))) / degree;
}

/** Returns the shortest way between two positions along the ground, in metres. */
export function calculateCoordinateDistance(first: Position, second: Position): number {
  return calculateCoordinateAngle(first, second) * degree * earthRadius;
}

export function metersToDegrees(meters: number): number {
  return meters / (earthRadius * degree);
}
