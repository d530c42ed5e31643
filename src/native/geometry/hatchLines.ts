import { type AreaPatternParams, HatchDefLine } from "#common/symbology/AreaPattern.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { AxisIndex } from "#geometry/foundation/Geometry.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import type { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";

/** Lines that lie closer than this many pixels can't be told apart: they are drawn as a tint. */
export const minSpacingPixels = 3;
/** What no area needs, so that a wrong number in a model doesn't fill the memory. */
const maxLines = 50_000;
const maxSymbols = 10_000;

/** Returns how a pattern lies that doesn't say it: level on level surfaces, and upright on others. */
export function findPatternRotation(planeNormal: Vector3d | undefined): Matrix3d {
  const normal = planeNormal?.normalize();
  return !normal || Math.abs(normal.z) > 0.9999 ? Matrix3d.createIdentity() : Matrix3d.createRigidHeadsUp(normal);
}

/** Where lines are looked for, in the plane of the pattern. */
export interface HatchPlace extends XAndY {
  readonly radius: number;
}

/**
 * Finds the lines that fill an area. Returns the x and y of both ends of each, in the plane of the pattern.
 * @param corners those of the area's triangles, x and y for each
 * @param minSpacing lines that lie closer are left out
 * @param near leaves out lines that don't come near this place
 */
export function findHatchLines(
  corners: Float64Array,
  families: readonly LineFamily[],
  minSpacing: number,
  near?: HatchPlace,
): number[] {
  const ends: number[] = [];
  for (const family of families) {
    const { x, y, start, step, dashes } = family;
    if (Math.abs(step[1]) < minSpacing) continue;
    for (const [number, stretches] of findStretches(corners, family, near)) {
      const across = start[1] + number * step[1];
      for (const [from, to] of cutDashes(joinStretches(stretches), start[0] + number * step[0], dashes, minSpacing))
        ends.push(x * from - y * across, y * from + x * across, x * to - y * across, y * to + x * across);
    }
  }
  return ends;
}

/**
 * Finds where the symbols of a pattern stand: at each point of a grid that lies within the area. Returns the x and y of each,
 * as `findHatchLines` does.
 */
export function findSymbolPlaces(
  corners: Float64Array,
  { space1 = 0, space2 = space1, angle1 }: AreaPatternParams,
  near?: HatchPlace,
): number[] {
  if (!(space1 > 0 && space2 > 0)) return [];
  const [x, y] = [Math.cos(angle1?.radians ?? 0), Math.sin(angle1?.radians ?? 0)];
  const [low, high] = near
    ? [-near.radius, near.radius].map((radius) => near.x * x + near.y * y + radius)
    : [Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY];
  const places: number[] = [];
  const rows = findStretches(corners, { x, y, start: [0, 0], step: [0, space2], dashes: [] }, near);
  for (const [row, stretches] of rows) {
    for (const [from, to] of joinStretches(stretches)) {
      const last = Math.min(to, high) / space1;
      for (let column = Math.ceil(Math.max(from, low) / space1); column <= last; column++) {
        if (places.length === 2 * maxSymbols) return places;
        const [along, across] = [column * space1, row * space2];
        places.push(x * along - y * across, y * along + x * across);
      }
    }
  }
  return places;
}

/** Returns how the symbols of a pattern are turned and scaled. */
export function getSymbolMatrix({ angle1, scale = 1 }: AreaPatternParams): Matrix3d {
  const matrix = Matrix3d.createRotationAroundAxisIndex(AxisIndex.Z, angle1 ?? Angle.createDegrees(0));
  matrix.scaleColumnsInPlace(scale, scale, scale);
  return matrix;
}

/** Parallel lines in the plane of the pattern. */
export interface LineFamily {
  /** Along the lines. */
  readonly x: number;
  readonly y: number;
  /** From the origin to the first line, and from each line to the next: along and across. */
  readonly start: readonly [along: number, across: number];
  readonly step: readonly [along: number, across: number];
  /** Lengths of dashes, and of gaps as negative numbers. */
  readonly dashes: readonly number[];
}

export function getLineFamilies({
  defLines,
  space1,
  space2,
  angle1,
  angle2,
  scale = 1,
}: AreaPatternParams): LineFamily[] {
  const spaced = (space: number | undefined, angle = Angle.createDegrees(0)): HatchDefLine[] => {
    if (!space) return [];
    const line = new HatchDefLine();
    line.angle = angle;
    line.offset = Point2d.create(-Math.sin(angle.radians) * space, Math.cos(angle.radians) * space);
    return [line];
  };
  const lines = defLines ?? [...spaced(space1, angle1), ...spaced(space2, angle2 ?? Angle.createDegrees(90))];
  return lines.flatMap(({ angle, through, offset, dashes }): LineFamily[] => {
    const [x, y] = [Math.cos(angle?.radians ?? 0), Math.sin(angle?.radians ?? 0)];
    const turn = (point: Point2d | undefined) => {
      const { x: px, y: py } = point ?? { x: 0, y: 0 };
      return [(px * x + py * y) * scale, (py * x - px * y) * scale] as const;
    };
    const step = turn(offset);
    if (!(Math.abs(step[1]) > 0)) return [];
    return [{ x, y, start: turn(through), step, dashes: (dashes ?? []).map((length) => length * scale) }];
  });
}

type Stretch = [from: number, to: number];

/** Returns where each line of a family, by its number, runs through triangles. */
function findStretches(corners: Float64Array, family: LineFamily, near?: HatchPlace): Map<number, Stretch[]> {
  const { x, y, start, step } = family;
  const found = new Map<number, Stretch[]>();
  const nearest = near ? (near.y * x - near.x * y - start[1]) / step[1] : 0;
  const reach = near ? near.radius / Math.abs(step[1]) : Number.POSITIVE_INFINITY;
  const along = [0, 0, 0];
  const across = [0, 0, 0];
  for (let i = 0; i < corners.length; i += 6) {
    for (let corner = 0; corner < 3; corner++) {
      const [px, py] = [corners[i + 2 * corner], corners[i + 2 * corner + 1]];
      along[corner] = px * x + py * y;
      // In numbers of lines.
      across[corner] = (py * x - px * y - start[1]) / step[1];
    }
    const last = Math.floor(Math.min(Math.max(...across), nearest + reach));
    const first = Math.ceil(Math.max(Math.min(...across), nearest - reach));
    for (let number = first; number <= last && found.size < maxLines; number++) {
      let [from, to] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
      for (let corner = 0; corner < 3; corner++) {
        const next = (corner + 1) % 3;
        const [a, b] = [across[corner] - number, across[next] - number];
        if (a * b > 0 || a === b) continue;
        const at = along[corner] + ((along[next] - along[corner]) * a) / (a - b);
        from = Math.min(from, at);
        to = Math.max(to, at);
      }
      if (!(to > from)) continue;
      const stretches = found.get(number);
      if (stretches) stretches.push([from, to]);
      else found.set(number, [[from, to]]);
    }
  }
  return found;
}

/** Joins the stretches of neighbouring triangles. */
function joinStretches(stretches: Stretch[]): Stretch[] {
  stretches.sort(([a], [b]) => a - b);
  const joined: Stretch[] = [];
  for (const [from, to] of stretches) {
    const last = joined.at(-1);
    if (last && from <= last[1] + 1e-6) last[1] = Math.max(last[1], to);
    else joined.push([from, to]);
  }
  return joined;
}

/** Returns the dashes that lie within the stretches. The pattern of dashes begins at `start`. */
function cutDashes(
  stretches: readonly Stretch[],
  start: number,
  dashes: readonly number[],
  minLength: number,
): readonly Stretch[] {
  const period = dashes.reduce((sum, length) => sum + Math.abs(length), 0);
  if (period < minLength) return stretches;
  const cut: Stretch[] = [];
  for (const [from, to] of stretches) {
    for (let at = start + Math.floor((from - start) / period) * period; at < to; ) {
      for (const length of dashes) {
        const [low, high] = [Math.max(at, from), Math.min(at + Math.abs(length), to)];
        if (length >= 0 && high >= low) cut.push([low, high]);
        at += Math.abs(length);
      }
    }
  }
  return cut;
}
