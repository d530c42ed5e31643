import type { Angle } from "#geometry/foundation/Angle.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";

/**
 * How finely curves become polylines and surfaces become facets, and what facets carry besides their positions.
 * A tolerance that is not set, or not positive, asks for nothing.
 */
export class StrokeOptions {
  /** The largest distance between a curve and its chord. */
  chordTol?: number;
  /** The largest turn from one stroke to the next. */
  angleTol?: Angle;
  /** The largest length of a stroke. */
  maxEdgeLength?: number;
  minStrokesPerPrimitive?: number;
  /** Triangles only, no quads. */
  shouldTriangulate = false;
  needColors = false;
  /** A count for full circles, for those who want one without tolerances. */
  defaultCircleStrokes = 16;
  needNormals = false;
  needTwoSided = false;
  needParams = false;
  /** Merge the triangles of flat regions into convex facets as large as possible. */
  maximizeConvexFacets = false;

  static createForCurves(): StrokeOptions {
    return new StrokeOptions();
  }

  static createForFacets(): StrokeOptions {
    return new StrokeOptions();
  }

  clone(): StrokeOptions {
    return Object.assign(new StrokeOptions(), this, { angleTol: this.angleTol?.clone() });
  }

  get hasMaxEdgeLength(): boolean {
    return this.maxEdgeLength !== undefined && this.maxEdgeLength > 0;
  }

  /**
   * The strokes for a turn: at least `minCount`, with steps no larger than the angle tolerance, or else the default.
   * Like all counts from a tolerance, no more than 101.
   */
  static applyAngleTol(
    options: StrokeOptions | undefined,
    minCount: number,
    sweepRadians: number,
    defaultStepRadians?: number,
  ): number {
    const tolerance = options?.angleTol?.radians ?? 0;
    const step = tolerance > 0 ? tolerance : defaultStepRadians || Math.PI / 8;
    const sweep = Math.abs(sweepRadians);
    return minCount * step < sweep ? Geometry.stepCount(step, sweep, minCount) : minCount;
  }

  applyAngleTol(minCount: number, sweepRadians: number, defaultStepRadians?: number): number {
    return StrokeOptions.applyAngleTol(this, minCount, sweepRadians, defaultStepRadians);
  }

  /** As the operation of an object, with at least 1 stroke. */
  static applyMaxEdgeLength(options: StrokeOptions | undefined, minCount: number, edgeLength: number): number {
    const count = Math.max(1, minCount);
    return options ? options.applyMaxEdgeLength(count, edgeLength) : count;
  }

  /** The strokes for a length: at least `minCount`, none longer than the largest edge length. */
  applyMaxEdgeLength(minCount: number, totalLength: number): number {
    const { maxEdgeLength } = this;
    const length = Math.abs(totalLength);
    if (maxEdgeLength === undefined || maxEdgeLength <= 0 || minCount * maxEdgeLength >= length) return minCount;
    return Geometry.stepCount(maxEdgeLength, length, minCount);
  }

  /** The strokes for a turn on a circle: at least `minCount`, with chords as close to it as the chord tolerance asks. */
  applyChordTol(minCount: number, radius: number, sweepRadians: number): number {
    const { chordTol } = this;
    if (chordTol === undefined || !(chordTol > 0 && chordTol < radius)) return minCount;
    return Geometry.stepCount(2 * Math.acos(1 - chordTol / radius), sweepRadians, minCount);
  }

  /** `applyChordTol` on the circle where this length turns by this angle. */
  applyChordTolToLengthAndRadians(minCount: number, length: number, sweepRadians: number): number {
    const radius = Geometry.conditionalDivideFraction(length, sweepRadians);
    return radius === undefined ? minCount : this.applyChordTol(minCount, radius, sweepRadians);
  }

  applyMinStrokesPerPrimitive(count: number): number {
    return Math.max(count, this.minStrokesPerPrimitive ?? count);
  }

  /** The strokes for an arc by all tolerances: steps of 45 degrees at most. */
  applyTolerancesToArc(radius: number, sweepRadians: number = 2 * Math.PI): number {
    let count = this.applyAngleTol(1, sweepRadians, Math.PI / 4);
    count = this.applyMaxEdgeLength(count, sweepRadians * radius);
    count = this.applyChordTol(count, radius, sweepRadians);
    return this.applyMinStrokesPerPrimitive(count);
  }
}
