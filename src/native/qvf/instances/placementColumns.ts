import { Angle } from "#geometry/foundation/Angle.ts";
import { Range2d } from "#geometry/foundation/Range2d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { AngleProps, Range2dProps, Range3dProps } from "#geometry/foundation/XYZProps.ts";
import { YawPitchRollAngles } from "#geometry/matrices/YawPitchRollAngles.ts";
import type { ClassModel } from "#native/schema/FileSchemas.ts";
import { unfit, writePoint } from "./columnValues.ts";

/** Where an element lies and how large it is, then the range in the world that follows from it. Angles are in degrees. */
export const placement3dColumns = [
  ...["Origin_X", "Origin_Y", "Origin_Z", "Yaw", "Pitch", "Roll"],
  ...["BoxLow_X", "BoxLow_Y", "BoxLow_Z", "BoxHigh_X", "BoxHigh_Y", "BoxHigh_Z"],
  ...["Low_X", "Low_Y", "Low_Z", "High_X", "High_Y", "High_Z"],
];
export const placement2dColumns = [
  ...["Origin_X", "Origin_Y", "Rotation", "BoxLow_X", "BoxLow_Y", "BoxHigh_X", "BoxHigh_Y"],
  ...["Low_X", "Low_Y", "High_X", "High_Y"],
];
export const boxColumns = placement3dColumns.slice(6, 12);
/** Where geometry parts have these columns, among other definitions that lack them. */
export const partTable = "fundo_DefinitionElement";

export function isGeometryPart({ properties }: ClassModel): boolean {
  return properties.get("boxlow")?.definedBy.name === "GeometryPart";
}

/** Fills `values` from `at` on, in the order of `placement3dColumns`. */
export function writePlacement3d(name: string, value: unknown, values: unknown[], at: number): void {
  if (typeof value !== "object" || value === null) throw unfit(name, value, "a placement");
  const { origin, angles, bbox } = value as Record<string, unknown>;
  writePoint(`${name}.origin`, origin, 3, values, at);
  const { yaw, pitch, roll } = (angles ?? {}) as Record<string, AngleProps | undefined>;
  values[at + 3] = toDegrees(`${name}.angles`, yaw);
  values[at + 4] = toDegrees(`${name}.angles`, pitch);
  values[at + 5] = toDegrees(`${name}.angles`, roll);
  writeBox3d(`${name}.bbox`, bbox, values, at + 6);
  writeWorldRange(values as number[], at, 3);
}

/** Fills `values` from `at` on, in the order of `placement2dColumns`. */
export function writePlacement2d(name: string, value: unknown, values: unknown[], at: number): void {
  if (typeof value !== "object" || value === null) throw unfit(name, value, "a placement");
  const { origin, angle, bbox } = value as Record<string, unknown>;
  writePoint(`${name}.origin`, origin, 2, values, at);
  values[at + 2] = toDegrees(`${name}.angle`, angle as AngleProps | undefined);
  writeBox(`${name}.bbox`, bbox, Range2d.fromJSON(bbox as Range2dProps | undefined), 2, values, at + 3);
  writeWorldRange(values as number[], at, 2);
}

/**
 * Sets the box of a placement, and the range in the world that follows from it. An element without a place lies at the
 * origin. `at` is where its columns begin in `values`, and `size` the number of axes.
 */
export function writePlacementBox(box: Range3d, size: 2 | 3, values: unknown[], at: number): void {
  const start = at + (size === 3 ? 6 : 3);
  for (let i = at; i < start; i++) values[i] ??= 0;
  writeMeasuredBox(box, size, values, start);
  writeWorldRange(values as number[], at, size);
}

/** Fills `values` from `at` on with the corners of a box; a null box leaves none. */
export function writeMeasuredBox({ low, high, isNull }: Range3d, size: 2 | 3, values: unknown[], at: number): void {
  const numbers = size === 3 ? [low.x, low.y, low.z, high.x, high.y, high.z] : [low.x, low.y, high.x, high.y];
  for (const [i, number] of numbers.entries()) values[at + i] = isNull ? null : number;
}

/** The box that the columns from `at` on have. */
export function readBox(values: readonly unknown[], size: 2 | 3, at: number): Range3d {
  if (typeof values[at] !== "number") return new Range3d();
  const [low, high] = [at, at + size].map((start) => values.slice(start, start + size) as number[]);
  return new Range3d(low[0], low[1], low[2] ?? 0, high[0], high[1], high[2] ?? 0);
}

/** Fills `values` from `at` on, in the order of `boxColumns`. */
export function writeBox3d(name: string, bbox: unknown, values: unknown[], at: number): void {
  writeBox(name, bbox, Range3d.fromJSON(bbox as Range3dProps | undefined), 3, values, at);
}

/** `range` is the box as read from its JSON, which puts corners the right way round. */
function writeBox(
  name: string,
  bbox: unknown,
  range: Range2d | Range3d,
  size: 2 | 3,
  values: unknown[],
  at: number,
): void {
  if (range.isNull) {
    values.fill(null, at, at + 2 * size);
    return;
  }
  const { low, high } = (Array.isArray(bbox) ? range : bbox) as Record<string, unknown>;
  writePoint(name, low, size, values, at);
  writePoint(name, high, size, values, at + size);
  for (let i = at; i < at + size; i++)
    if ((values[i] as number) > (values[i + size] as number))
      throw unfit(name, bbox, "a box with its low corner first");
}

function toDegrees(name: string, angle: AngleProps | undefined): number {
  const degrees = typeof angle === "number" ? angle : Angle.fromJSON(angle).degrees;
  if (!Number.isFinite(degrees)) throw unfit(name, angle, "an angle");
  return degrees;
}

/** The box along the world's axes around the turned one; none without a box. `size` is the number of axes. */
function writeWorldRange(values: (number | null)[], at: number, size: 2 | 3): void {
  const low = at + (size === 3 ? 6 : 3);
  const high = low + size;
  const world = high + size;
  const number = (index: number) => values[index] ?? 0;
  if (values[low] === null) {
    values.fill(null, world, world + 2 * size);
    return;
  }
  const [yaw, pitch, roll] = size === 3 ? [number(at + 3), number(at + 4), number(at + 5)] : [number(at + 2), 0, 0];
  if (yaw === 0 && pitch === 0 && roll === 0) {
    for (let i = 0; i < size; i++) {
      values[world + i] = number(at + i) + number(low + i);
      values[world + size + i] = number(at + i) + number(high + i);
    }
    return;
  }
  const { coffs } = YawPitchRollAngles.createDegrees(yaw, pitch, roll).toMatrix3d();
  for (let row = 0; row < size; row++) {
    let least = number(at + row);
    let most = least;
    for (let column = 0; column < size; column++) {
      const one = coffs[3 * row + column] * number(low + column);
      const other = coffs[3 * row + column] * number(high + column);
      least += Math.min(one, other);
      most += Math.max(one, other);
    }
    values[world + row] = least;
    values[world + size + row] = most;
  }
}
