/*
 * Reads a point from an array or a record, so that callers can refuse a geometry with one check.
 */
import { isRecord } from "#core/json/isRecord.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XYZProps } from "#geometry/foundation/XYZProps.ts";

/** `undefined` unless it has two or three finite numbers. */
export function readPoint(value: unknown): Point3d | undefined {
  if (!Array.isArray(value) && !isRecord(value)) return undefined;
  const point = Point3d.fromJSON(value as XYZProps);
  // One NaN or infinite coordinate spoils the sum, so a single test covers all three.
  return Number.isFinite(point.x + point.y + point.z) ? point : undefined;
}
