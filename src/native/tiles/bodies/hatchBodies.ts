import { AreaPatternParams, type AreaPatternProps, HatchDefLine } from "#common/symbology/AreaPattern.ts";
import { GeometryClass } from "#common/symbology/GeometryClass.ts";
import { endOfPolyline } from "#common/tile/VxtlDocumentProps.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import {
  identityMatrix,
  type LineShape,
  type Matrix3x4,
  multiplyMatrices,
  type Shape,
  toMatrix3x4,
} from "#native/tiles/shapes/Shape.ts";
import type { Body, Look, PartReference } from "./Body.ts";
import { keepByTolerance } from "./simpleBodies.ts";

/** Lines that lie closer than this many pixels can't be told apart: a tint stands for them. */
const minSpacingPixels = 3;
/** How opaque that is. */
const tintOpacity = 0.4;
/** What no area needs, so that a wrong number in a model doesn't fill the memory. */
const maxLines = 50_000;
const maxSymbols = 10_000;

/** Adds a body of a geometry stream, with the pattern that fills it if it is an area. */
export function addBody(body: Body, props: AreaPatternProps | undefined, bodies: Body[], parts: PartReference[]): void {
  if (!props || !body.getOutline) {
    bodies.push(body);
    return;
  }
  const noOutline = () => ({ points: new Float64Array(0), lines: new Uint32Array(0), isPoints: false });
  bodies.push(props.invisibleBoundary ? { ...body, getOutline: noOutline } : body);
  const params = AreaPatternParams.fromJSON(props);
  const rotation = params.rotation?.toMatrix3d() ?? findRotation(body.matrix);
  const toStream = Transform.createOriginAndMatrix(params.origin ?? Point3d.create(), rotation);
  const look: Look = {
    ...body.look,
    geometryClass: GeometryClass.Pattern,
    color: params.color?.tbgr ?? body.look.color,
    weight: params.weight ?? body.look.weight,
    style: undefined,
    fill: undefined,
  };
  if (params.symbolId) {
    parts.push(...placeSymbols(body, params.symbolId, params, toStream, look));
    return;
  }
  const families = getLineFamilies(params);
  if (families.length === 0) return;
  const getShape = keepByTolerance((tolerance) => {
    const area = getArea(body, toStream, tolerance);
    return area && createHatchLines(area, families, toMatrix3x4(toStream), minSpacingPixels * tolerance);
  });
  bodies.push({ look, breadth: body.breadth, matrix: identityMatrix, isCurved: true, getShape });
  const closest = Math.min(...families.map(({ step }) => Math.abs(step[1])));
  bodies.push({
    look: { ...look, transparency: 1 - (1 - look.transparency) * tintOpacity },
    breadth: 0,
    matrix: body.matrix,
    isCurved: true,
    isUnlit: true,
    getShape: (tolerance) => (closest < minSpacingPixels * tolerance ? body.getShape(tolerance) : undefined),
  });
}

/** Patterns and gradients that don't say how they lie are level, or upright on what isn't. */
export function findRotation(m: Matrix3x4): Matrix3d {
  const normal = Vector3d.create(m[2], m[6], m[10]).normalize();
  return !normal || Math.abs(normal.z) > 0.9999 ? Matrix3d.createIdentity() : Matrix3d.createRigidHeadsUp(normal);
}

/** Parallel lines in the plane of the pattern. */
interface LineFamily {
  /** Along the lines. */
  readonly x: number;
  readonly y: number;
  /** From the origin to the first line, and from each line to the next: along and across. */
  readonly start: readonly [along: number, across: number];
  readonly step: readonly [along: number, across: number];
  /** Lengths of dashes, and of gaps as negative numbers. */
  readonly dashes: readonly number[];
}

function getLineFamilies({ defLines, space1, space2, angle1, angle2, scale = 1 }: AreaPatternParams): LineFamily[] {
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

/** An area as its pattern sees it. */
interface PatternArea {
  /** The corners of its triangles, x and y for each. */
  readonly corners: Float64Array;
  /** How far it lies above the plane of the pattern. */
  readonly height: number;
}

function getArea(region: Body, toStream: Transform, tolerance: number): PatternArea | undefined {
  const shape = region.getShape(tolerance);
  const toPattern = toStream.inverse();
  if (!shape || !toPattern || "lines" in shape) return undefined;
  const { points, triangles }: Shape = shape;
  const m = multiplyMatrices(toMatrix3x4(toPattern), region.matrix);
  const corners = new Float64Array(2 * triangles.length);
  for (let i = 0, at = 0; i < triangles.length; i++) {
    const [x, y, z] = points.subarray(3 * triangles[i], 3 * triangles[i] + 3);
    corners[at++] = m[0] * x + m[1] * y + m[2] * z + m[3];
    corners[at++] = m[4] * x + m[5] * y + m[6] * z + m[7];
  }
  const [x, y, z] = points;
  return { corners, height: m[8] * x + m[9] * y + m[10] * z + m[11] };
}

function createHatchLines(
  { corners, height }: PatternArea,
  families: readonly LineFamily[],
  toStream: Matrix3x4,
  minSpacing: number,
): LineShape | undefined {
  const points: number[] = [];
  const lines: number[] = [];
  const add = ({ x, y }: LineFamily, across: number, along: number) => {
    const [px, py] = [x * along - y * across, y * along + x * across];
    const m = toStream;
    for (let row = 0; row < 12; row += 4) points.push(m[row] * px + m[row + 1] * py + m[row + 2] * height + m[row + 3]);
    lines.push(points.length / 3 - 1);
  };
  for (const family of families) {
    const { start, step, dashes } = family;
    if (Math.abs(step[1]) < minSpacing) continue;
    for (const [number, stretches] of findStretches(corners, family)) {
      const across = start[1] + number * step[1];
      for (const [from, to] of cutDashes(joinStretches(stretches), start[0] + number * step[0], dashes, minSpacing)) {
        add(family, across, from);
        add(family, across, to);
        lines.push(endOfPolyline);
      }
    }
  }
  if (lines.length === 0) return undefined;
  return { points: Float64Array.from(points), lines: Uint32Array.from(lines), isPoints: false };
}

type Stretch = [from: number, to: number];

/** Returns where each line of a family, by its number, runs through triangles. */
function findStretches(corners: Float64Array, { x, y, start, step }: LineFamily): Map<number, Stretch[]> {
  const found = new Map<number, Stretch[]>();
  const along = [0, 0, 0];
  const across = [0, 0, 0];
  for (let i = 0; i < corners.length; i += 6) {
    for (let corner = 0; corner < 3; corner++) {
      const [px, py] = [corners[i + 2 * corner], corners[i + 2 * corner + 1]];
      along[corner] = px * x + py * y;
      // In numbers of lines.
      across[corner] = (py * x - px * y - start[1]) / step[1];
    }
    const last = Math.floor(Math.max(...across));
    for (let number = Math.ceil(Math.min(...across)); number <= last && found.size < maxLines; number++) {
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

/** Places a symbol at each point of a grid that lies within the area. */
function placeSymbols(
  region: Body,
  part: string,
  { space1 = 0, space2 = space1, angle1, scale = 1 }: AreaPatternParams,
  toStream: Transform,
  look: Look,
): PartReference[] {
  const area = getArea(region, toStream, 0.01);
  if (!area || !(space1 > 0 && space2 > 0)) return [];
  const turn = angle1?.radians ?? 0;
  const family = (space: number): LineFamily => {
    return { x: Math.cos(turn), y: Math.sin(turn), start: [0, 0], step: [0, space], dashes: [] };
  };
  const symbols: PartReference[] = [];
  const { x, y } = family(space2);
  for (const [row, stretches] of findStretches(area.corners, family(space2))) {
    for (const [from, to] of joinStretches(stretches)) {
      for (let column = Math.ceil(from / space1); column * space1 <= to && symbols.length < maxSymbols; column++) {
        const [along, across] = [column * space1, row * space2];
        const place = Transform.createOriginAndMatrix(
          Point3d.create(x * along - y * across, y * along + x * across, area.height),
          Matrix3d.createRowValues(x * scale, -y * scale, 0, y * scale, x * scale, 0, 0, 0, scale),
        );
        symbols.push({ part, look, matrix: toMatrix3x4(toStream.multiplyTransformTransform(place)) });
      }
    }
  }
  return symbols;
}
