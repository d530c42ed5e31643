import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { CurveChainWithDistanceIndex } from "#geometry/curves/chains/CurveChainWithDistanceIndex.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { BoxXY } from "./findBoxPairs.ts";

/** A place in the plane with the direction of the curve there: the derivative by the parameter of the piece. */
export interface PlaceXY {
  x: number;
  y: number;
  dx: number;
  dy: number;
}

export function createPlaceXY(): PlaceXY {
  return { x: 0, y: 0, dx: 0, dy: 0 };
}

/** A piece cut into straight strokes. */
export interface PieceStrokes {
  /** The parameter, x and y of each point. */
  readonly points: Float64Array;
  readonly count: number;
  /** How far the curve may be from its strokes. */
  readonly error: number;
}

/** Where a curve is closest to a point. */
export interface FootXY {
  parameter: number;
  distance: number;
}

/** A stroke turns by about eight times this. */
const largestSagitta = 0.02;
/** How often a stroke is halved at most. */
const mostHalvings = 8;

/**
 * A smooth part of a curve as seen in a plane, with a parameter from 0 to 1: an edge of a line string, an arc, a span of a
 * B-spline, or a whole curve of another kind.
 */
export abstract class CurvePiece implements BoxXY {
  /** The curve that details name. */
  readonly curve: CurvePrimitive;
  /** The chain of which the curve is a part, when that counts as one curve. */
  readonly chain: CurveChainWithDistanceIndex | undefined;
  /** The fractions of the curve at which the piece begins and ends. */
  readonly fraction0: number;
  readonly fraction1: number;
  /** Whether the piece goes on before its start and beyond its end. */
  extends0 = false;
  extends1 = false;
  lowX = Number.NEGATIVE_INFINITY;
  lowY = Number.NEGATIVE_INFINITY;
  highX = Number.POSITIVE_INFINITY;
  highY = Number.POSITIVE_INFINITY;
  private strokes: PieceStrokes | undefined = undefined;

  constructor(
    curve: CurvePrimitive,
    chain: CurveChainWithDistanceIndex | undefined,
    fraction0: number,
    fraction1: number,
  ) {
    this.curve = curve;
    this.chain = chain;
    this.fraction0 = fraction0;
    this.fraction1 = fraction1;
  }

  abstract evaluate(parameter: number, result: PlaceXY): PlaceXY;

  /** The longest derivative, roughly: to turn distances into parameters. */
  abstract readonly speed: number;

  /** Whether the piece itself comes back to its start. */
  get isClosed(): boolean {
    const { points, count } = this.getStrokes();
    const last = 3 * count - 3;
    const gap = Geometry.hypotenuseXY(points[last + 1] - points[1], points[last + 2] - points[2]);
    return gap <= 1e-9 * this.speed;
  }

  toCurveFraction(parameter: number): number {
    return Geometry.interpolate(this.fraction0, parameter, this.fraction1);
  }

  /**
   * The parameter itself where the piece has it, the end for one that is no farther from it than the tolerance, and else
   * not a number.
   */
  fitParameter(parameter: number, tolerance: number): number {
    if (parameter < 0 && !this.extends0) return -parameter * this.speed <= tolerance ? 0 : Number.NaN;
    if (parameter > 1 && !this.extends1) return (parameter - 1) * this.speed <= tolerance ? 1 : Number.NaN;
    return parameter;
  }

  setBox(lowX: number, lowY: number, highX: number, highY: number): void {
    this.lowX = lowX;
    this.lowY = lowY;
    this.highX = highX;
    this.highY = highY;
  }

  isInBox(x: number, y: number, margin: number): boolean {
    return x >= this.lowX - margin && x <= this.highX + margin && y >= this.lowY - margin && y <= this.highY + margin;
  }

  getStrokes(): PieceStrokes {
    this.strokes ??= strokePiece(this);
    return this.strokes;
  }

  /** The closest place on the piece without its extensions: near it, exactly. */
  project(x: number, y: number, result: FootXY): FootXY {
    const { points, count } = this.getStrokes();
    let best = 0;
    let bestSquared = Number.POSITIVE_INFINITY;
    for (let i = 0; i + 1 < count; i++) {
      const from = 3 * i;
      const ux = points[from + 4] - points[from + 1];
      const uy = points[from + 5] - points[from + 2];
      const px = x - points[from + 1];
      const py = y - points[from + 2];
      const length = ux * ux + uy * uy;
      const along = length > 0 ? Geometry.clamp((ux * px + uy * py) / length, 0, 1) : 0;
      const squared = (px - along * ux) ** 2 + (py - along * uy) ** 2;
      if (squared >= bestSquared) continue;
      bestSquared = squared;
      best = Geometry.interpolate(points[from], along, points[from + 3]);
    }
    return this.refineFoot(best, x, y, result);
  }

  /** Walks along the tangent to the foot of the point. */
  protected refineFoot(start: number, x: number, y: number, result: FootXY): FootXY {
    let parameter = start;
    for (let i = 0; i < 30; i++) {
      const place = this.evaluate(parameter, scratchPlace);
      const square = place.dx * place.dx + place.dy * place.dy;
      if (!(square > 0)) break;
      const step = ((x - place.x) * place.dx + (y - place.y) * place.dy) / square;
      const next = Geometry.clamp(parameter + step, 0, 1);
      const change = Math.abs(next - parameter);
      parameter = next;
      if (change < 1e-15) break;
    }
    const { x: footX, y: footY } = this.evaluate(parameter, scratchPlace);
    result.parameter = parameter;
    result.distance = Geometry.hypotenuseXY(x - footX, y - footY);
    return result;
  }
}

/** Halves strokes until each is nearly straight. */
function strokePiece(piece: CurvePiece): PieceStrokes {
  const points: number[] = [];
  let error = 0;
  const add = (parameter: number) => {
    const { x, y } = piece.evaluate(parameter, scratchPlace);
    points.push(parameter, x, y);
  };
  const halve = (t0: number, x0: number, y0: number, t1: number, x1: number, y1: number, depth: number) => {
    const t = 0.5 * (t0 + t1);
    const { x, y } = piece.evaluate(t, scratchPlace);
    const sagitta = Geometry.hypotenuseXY(x - 0.5 * (x0 + x1), y - 0.5 * (y0 + y1));
    if (depth < mostHalvings && sagitta > largestSagitta * Geometry.hypotenuseXY(x1 - x0, y1 - y0)) {
      halve(t0, x0, y0, t, x, y, depth + 1);
      halve(t, x, y, t1, x1, y1, depth + 1);
      return;
    }
    error = Math.max(error, sagitta);
    points.push(t1, x1, y1);
  };
  add(0);
  const numFirst = 4;
  for (let i = 1; i <= numFirst; i++) {
    const last = points.length - 3;
    const { x, y } = piece.evaluate(i / numFirst, scratchPlace);
    halve(points[last], points[last + 1], points[last + 2], i / numFirst, x, y, 0);
  }
  return { points: Float64Array.from(points), count: points.length / 3, error: 1.5 * error };
}

/** Scratch space: each call overwrites it. */
const scratchPlace = createPlaceXY();
