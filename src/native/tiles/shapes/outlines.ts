import { uncrossLoops } from "#geometry/topology/uncrossLoops.ts";
import type { Outline } from "./prismShapes.ts";
import type { Shape } from "./Shape.ts";

/** A closed curve in a plane: straight and curved pieces, each beginning where the one before ends. */
export type FlatLoop = readonly FlatPiece[];

export type FlatPiece =
  /** x and y of the corners, the last one too. */
  { readonly xy: readonly number[] } | FlatArc;

/** center + vectorX cos a + vectorY sin a, for a from `start` to `start + sweep`, in radians. */
export interface FlatArc {
  readonly center: readonly [x: number, y: number];
  readonly vectorX: readonly [x: number, y: number];
  readonly vectorY: readonly [x: number, y: number];
  readonly start: number;
  readonly sweep: number;
}

export function isArc(piece: FlatPiece): piece is FlatArc {
  return "center" in piece;
}

/** The outline of a loop whose curves are off by at most the tolerance, without details that are smaller. */
export function createOutline(loop: FlatLoop, tolerance: number): Outline {
  const xy: number[] = [];
  const isSmooth: number[] = [];
  const add = (x: number, y: number, smooth: number) => {
    const last = xy.length - 2;
    if (last >= 0 && Math.abs(xy[last] - x) + Math.abs(xy[last + 1] - y) < 1e-9) return;
    xy.push(x, y);
    isSmooth.push(smooth);
  };
  for (const piece of loop) {
    if (isArc(piece)) strokeArc(piece, tolerance, add);
    else for (let i = 0; i < piece.xy.length; i += 2) add(piece.xy[i], piece.xy[i + 1], 0);
  }
  // The end is the start.
  const last = xy.length - 2;
  if (last > 0 && Math.abs(xy[last] - xy[0]) + Math.abs(xy[last + 1] - xy[1]) < 1e-9) {
    xy.length = last;
    isSmooth.pop();
  }
  return isSmooth.includes(1) ? { xy, isSmooth } : { xy: simplifyOutline(xy, tolerance) };
}

/**
 * Makes a shape of outlines that are off by at most a tolerance. Where a wall is thin, coarse ones may cross, and can't be
 * filled: then finer ones are taken. Loops that cross themselves become others, which touch there.
 */
export function createFromOutlines(
  loops: readonly FlatLoop[],
  tolerance: number,
  create: (outlines: readonly Outline[]) => Shape | undefined,
): Shape | undefined {
  for (let finer = tolerance; finer > tolerance / 100; finer /= 4) {
    const shape = create(loops.map((loop) => createOutline(loop, finer)));
    if (shape) return shape;
  }
  return create(uncrossOutlines(loops.map((loop) => createOutline(loop, tolerance / 100))));
}

/** Outlines around the same points, those inside an odd number of the given ones. */
function uncrossOutlines(outlines: readonly Outline[]): Outline[] {
  const smoothPoints = new Set<string>();
  const polygons = outlines.map(({ xy, isSmooth }) =>
    Array.from({ length: xy.length / 2 }, (_, i) => {
      const [x, y] = [xy[2 * i], xy[2 * i + 1]];
      if (isSmooth?.[i]) smoothPoints.add(`${x} ${y}`);
      return { x, y };
    }),
  );
  return uncrossLoops(polygons).map((polygon) => ({
    xy: polygon.flatMap(({ x, y }) => [x, y]),
    isSmooth: polygon.map(({ x, y }) => smoothPoints.has(`${x} ${y}`)),
  }));
}

function strokeArc(arc: FlatArc, tolerance: number, add: (x: number, y: number, smooth: number) => void): void {
  const { center, vectorX, vectorY, start, sweep } = arc;
  const radius = Math.max(Math.hypot(...vectorX), Math.hypot(...vectorY));
  const step = 2 * Math.acos(Math.max(0, 1 - tolerance / radius));
  const isFull = Math.abs(sweep) > 2 * Math.PI - 1e-9;
  const count = Math.max(isFull ? 3 : 1, Math.min(Math.ceil(Math.abs(sweep) / step), 128));
  for (let i = 0; i <= count; i++) {
    const angle = start + (sweep * i) / count;
    const [c, s] = [Math.cos(angle), Math.sin(angle)];
    const isInner = isFull || (i > 0 && i < count);
    add(
      center[0] + c * vectorX[0] + s * vectorY[0],
      center[1] + c * vectorX[1] + s * vectorY[1],
      isInner && count > 4 ? 1 : 0,
    );
  }
}

/** Leaves out corners that stand out less than the tolerance. What is small as a whole becomes the rectangle around it. */
function simplifyOutline(xy: readonly number[], tolerance: number): readonly number[] {
  if (xy.length <= 8) return xy;
  const [lowX, lowY, highX, highY] = measureOutline(xy);
  if (Math.max(highX - lowX, highY - lowY) < 4 * tolerance) return [lowX, lowY, highX, lowY, highX, highY, lowX, highY];
  let corners = xy;
  for (let i = 0; i < corners.length && corners.length > 8; ) {
    const before = (i + corners.length - 2) % corners.length;
    const after = (i + 2) % corners.length;
    if (distanceToLine(corners, i, before, after) >= tolerance) i += 2;
    else {
      corners = corners.toSpliced(i, 2);
      // The next corner has a new neighbour and is measured from there, so that errors don't add up.
      i += 2;
    }
  }
  return corners;
}

/** Low x and y, high x and y. */
export function measureOutline(xy: ArrayLike<number>): [number, number, number, number] {
  const range: [number, number, number, number] = [xy[0], xy[1], xy[0], xy[1]];
  for (let i = 2; i < xy.length; i += 2) {
    range[0] = Math.min(range[0], xy[i]);
    range[1] = Math.min(range[1], xy[i + 1]);
    range[2] = Math.max(range[2], xy[i]);
    range[3] = Math.max(range[3], xy[i + 1]);
  }
  return range;
}

function distanceToLine(xy: readonly number[], point: number, from: number, to: number): number {
  const [dx, dy] = [xy[to] - xy[from], xy[to + 1] - xy[from + 1]];
  const [px, py] = [xy[point] - xy[from], xy[point + 1] - xy[from + 1]];
  const length = Math.hypot(dx, dy);
  return length > 0 ? Math.abs(dx * py - dy * px) / length : Math.hypot(px, py);
}
