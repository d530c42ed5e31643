import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { Arc3d } from "./Arc3d.ts";
import { CurveLocationDetail } from "./CurveLocationDetail.ts";
import { CurveLocationDetailPair } from "./CurveLocationDetailPair.ts";
import type { CurveChain } from "./chains/CurveChain.ts";
import { Loop } from "./chains/Loop.ts";
import { Path } from "./chains/Path.ts";
import { createTangentArcs } from "./createTangentArcs.ts";
import { EllipticalArcApproximationOptions, EllipticalArcSampleMethod } from "./EllipticalArcApproximationOptions.ts";

/** The places on an elliptic arc, within one quadrant of its ellipse, where circular arcs meet it. */
export interface QuadrantFractions {
  /** 1 to 4, counterclockwise from the first axis. */
  readonly quadrant: number;
  /** Fractions of the elliptic arc, growing. The first and the last are the ends of its part in this quadrant. */
  readonly fractions: readonly number[];
}

/** Receives the circular arcs that replace an elliptic one, in its direction. */
export interface QuadrantFractionsProcessor {
  /** False to leave the quadrant out. */
  announceQuadrantBegin?(quadrant: number): boolean;
  /**
   * An arc, and the fractions of the elliptic arc between which it replaces that.
   * @param fractionPrev where the arc before it begins; for the first one of a quadrant, where it begins itself
   */
  announceArc(arc: Arc3d, fractionPrev: number, fraction0: number, fraction1: number): void;
  announceQuadrantEnd?(quadrant: number): void;
}

/**
 * Replaces an elliptic arc by circular ones that join smoothly. Between two places on the ellipse there are two arcs,
 * which have the point and the tangent of the ellipse at both. The places are the same in all quadrants.
 */
export class EllipticalArcApproximationContext {
  /** The arc with the axes of its ellipse as vectors. */
  readonly ellipticalArc: Arc3d;
  /** The frame of the ellipse: its center and axes. */
  readonly localToWorld: Transform;
  /** False for a circle and for an arc without length or area: nothing replaces these. */
  readonly isValidEllipticalArc: boolean;

  private constructor(arc: Arc3d) {
    const { center, axes, r0, r90, sweep } = arc.toScaledMatrix3d();
    this.localToWorld = Transform.createRefs(center, axes);
    this.ellipticalArc = replaceArc(arc, center, axes.columnX().scale(r0), axes.columnY().scale(r90), sweep);
    this.isValidEllipticalArc =
      !sweep.isEmpty &&
      !Geometry.isSmallMetricDistance(r0) &&
      !Geometry.isSmallMetricDistance(r90) &&
      !Geometry.isSameCoordinate(r0, r90);
  }

  static create(arc: Arc3d): EllipticalArcApproximationContext {
    return new EllipticalArcApproximationContext(arc);
  }

  /**
   * The arc in the frame of its ellipse.
   * @param fullSweep whether to go on to a full turn
   */
  cloneLocalArc(fullSweep: boolean = false): Arc3d | undefined {
    const { ellipticalArc: arc } = this;
    if (!this.isValidEllipticalArc) return undefined;
    const { startRadians, isCCW } = arc.sweep;
    const sweep = fullSweep
      ? AngleSweep.createStartEndRadians(startRadians, startRadians + (isCCW ? 2 : -2) * Math.PI)
      : arc.sweep;
    const vector0 = Vector3d.create(arc.matrixRef.columnXMagnitude());
    const vector90 = Vector3d.create(0, arc.matrixRef.columnYMagnitude());
    return replaceArc(arc, Point3d.createZero(), vector0, vector90, sweep);
  }

  /** The places for the arcs; with `structured` those of each quadrant on their own, in the direction of the arc. */
  computeSampleFractions(options: EllipticalArcApproximationOptions, structured: true): QuadrantFractions[];
  computeSampleFractions(options: EllipticalArcApproximationOptions, structured: false): number[];
  computeSampleFractions(
    options: EllipticalArcApproximationOptions,
    structured: boolean,
  ): QuadrantFractions[] | number[] {
    if (!this.isValidEllipticalArc) return [];
    const quadrants = this.divideByQuadrants(this.computeRadiansStrictlyInsideQuadrant1(options));
    if (structured) return quadrants;
    return [0, ...quadrants.flatMap(({ fractions }) => fractions.slice(1))];
  }

  /** The angles at which arcs meet the ellipse between its two axes, growing. */
  private computeRadiansStrictlyInsideQuadrant1(options: EllipticalArcApproximationOptions): number[] {
    const { samplingMethod, numSamplesInQuadrant, curvatureFractionMapper: mapper } = options;
    if (samplingMethod === EllipticalArcSampleMethod.AdaptiveSubdivision) return this.subdivideQuadrant1(options);
    const fractions = Array.from(
      { length: Math.max(0, numSamplesInQuadrant - 2) },
      (_, i) => (i + 1) / (numSamplesInQuadrant - 1),
    );
    if (samplingMethod === EllipticalArcSampleMethod.UniformParameter) {
      return fractions.map((fraction) => (fraction * Math.PI) / 2);
    }
    const isMapped = samplingMethod === EllipticalArcSampleMethod.NonUniformCurvature;
    return fractions
      .map((fraction) => this.radiansAtCurvatureFraction(isMapped ? mapper(fraction) : fraction))
      .filter((radians) => radians > 0 && radians < Math.PI / 2)
      .sort((a, b) => a - b);
  }

  /** Where in the first quadrant the curvature is at a fraction of the way from that at its start to that at its end. */
  private radiansAtCurvatureFraction(fraction: number): number {
    const r0 = this.ellipticalArc.matrixRef.columnXMagnitude();
    const r90 = this.ellipticalArc.matrixRef.columnYMagnitude();
    const curvature = Geometry.interpolate(r0 / (r90 * r90), fraction, r90 / (r0 * r0));
    const speedSquared = ((r0 * r90) / curvature) ** (2 / 3);
    return Math.asin(Math.sqrt(Geometry.clamp((speedSquared - r90 * r90) / (r0 * r0 - r90 * r90), 0, 1)));
  }

  private subdivideQuadrant1({ maxApproximationDistance }: EllipticalArcApproximationOptions): number[] {
    const quarter = this.cloneLocalArc();
    if (!quarter) return [];
    quarter.sweep.setStartEndRadians(0, Math.PI / 2);
    const tolerance = maxApproximationDistance ?? 0.0001 * quarter.maxVectorLength();
    const radians: number[] = [];
    const subdivide = (fraction0: number, fraction1: number, depth: number) => {
      const error = new ArcChainErrorProcessor(quarter);
      EllipticalArcApproximationContext.processQuadrantFractions(
        quarter,
        [{ quadrant: 1, fractions: [fraction0, fraction1] }],
        error,
      );
      if (depth === 0 || (error.maxPerpendicular?.detailA.a ?? 0) <= tolerance) return;
      const middle = 0.5 * (fraction0 + fraction1);
      subdivide(fraction0, middle, depth - 1);
      radians.push((middle * Math.PI) / 2);
      subdivide(middle, fraction1, depth - 1);
    };
    subdivide(0, 1, 10);
    return radians;
  }

  private divideByQuadrants(radiansInQuadrant1: readonly number[]): QuadrantFractions[] {
    const { sweep } = this.ellipticalArc;
    const quarter = Math.PI / 2;
    const low = Math.min(sweep.startRadians, sweep.endRadians);
    const high = Math.max(sweep.startRadians, sweep.endRadians);
    const pieces: QuadrantFractions[] = [];
    for (let k = Math.floor(low / quarter); k * quarter < high; k++) {
      const isMirrored = Geometry.isOdd(k);
      const inside = radiansInQuadrant1.map((radians) =>
        isMirrored ? (k + 1) * quarter - radians : k * quarter + radians,
      );
      const fractions = [k * quarter, ...inside, (k + 1) * quarter]
        .map((radians) => (Geometry.clamp(radians, low, high) - sweep.startRadians) / sweep.sweepRadians)
        .sort((a, b) => a - b)
        .filter((fraction, i, all) => i === 0 || fraction - all[i - 1] > Geometry.smallFraction);
      if (fractions.length > 1) pieces.push({ quadrant: Geometry.modulo(k, 4) + 1, fractions });
    }
    return sweep.isCCW ? pieces : pieces.reverse();
  }

  /** Hands the circular arcs for places on an elliptic arc to a processor. */
  static processQuadrantFractions(
    arc: Arc3d,
    samples: readonly QuadrantFractions[],
    processor: QuadrantFractionsProcessor,
  ): void {
    for (const { quadrant, fractions } of samples) {
      if (processor.announceQuadrantBegin?.(quadrant) === false) continue;
      let previous = fractions[0];
      for (let i = 1; i < fractions.length; i++) {
        const [start, end] = [fractions[i - 1], fractions[i]];
        const [first, second] = createTangentArcs(arc, start, end);
        const middle = arc.closestPoint(first.endPoint()).fraction;
        processor.announceArc(first, previous, start, middle);
        processor.announceArc(second, start, middle, end);
        previous = middle;
      }
      processor.announceQuadrantEnd?.(quadrant);
    }
  }

  /** The longest line between the arc and the circular arcs for these places, perpendicular to both. */
  computeApproximationError(samples: readonly QuadrantFractions[]): CurveLocationDetailPair | undefined {
    const localArc = this.cloneLocalArc();
    if (!localArc) return undefined;
    const processor = new ArcChainErrorProcessor(localArc);
    EllipticalArcApproximationContext.processQuadrantFractions(localArc, samples, processor);
    const { maxPerpendicular } = processor;
    maxPerpendicular?.detailA.tryTransformInPlace(this.localToWorld);
    maxPerpendicular?.detailB.tryTransformInPlace(this.localToWorld);
    return maxPerpendicular;
  }

  /** A loop for a full ellipse, unless a path is asked for, and a path for any other arc. */
  constructCircularArcChainApproximation(
    options: EllipticalArcApproximationOptions = EllipticalArcApproximationOptions.create(),
  ): CurveChain | undefined {
    if (!this.isValidEllipticalArc) return undefined;
    const isLoop = this.ellipticalArc.sweep.isFullCircle && !options.forcePath;
    const chain = isLoop ? Loop.create() : Path.create();
    EllipticalArcApproximationContext.processQuadrantFractions(
      this.ellipticalArc,
      this.computeSampleFractions(options, true),
      {
        announceArc: (arc) => chain.tryAddChild(arc),
      },
    );
    return chain;
  }
}

/** Keeps the longest perpendicular between an elliptic arc and the circular ones. */
class ArcChainErrorProcessor implements QuadrantFractionsProcessor {
  maxPerpendicular: CurveLocationDetailPair | undefined = undefined;
  private readonly _ellipticalArc: Arc3d;

  constructor(ellipticalArc: Arc3d) {
    this._ellipticalArc = ellipticalArc;
  }

  announceArc(arc: Arc3d, _fractionPrev: number, fraction0: number, fraction1: number): void {
    const { _ellipticalArc: ellipticalArc } = this;
    // Perpendiculars of a circle go through its center.
    for (const radians of ellipticalArc.allPerpendicularAngles(arc.centerRef)) {
      const fraction = ellipticalArc.sweep.radiansToSignedPeriodicFraction(radians);
      if (fraction < fraction0 || fraction > fraction1) continue;
      const onEllipse = CurveLocationDetail.createCurveEvaluatedFraction(ellipticalArc, fraction);
      const onCircle = arc.closestPoint(onEllipse.point);
      if (this.maxPerpendicular && onCircle.a <= this.maxPerpendicular.detailA.a) continue;
      onEllipse.a = onCircle.a;
      this.maxPerpendicular = CurveLocationDetailPair.createCapture(onEllipse, onCircle);
    }
  }
}

function replaceArc(arc: Arc3d, center: Point3d, vector0: Vector3d, vector90: Vector3d, sweep: AngleSweep): Arc3d {
  const copy = arc.clone();
  copy.center = center;
  copy.setVector0Vector90(vector0, vector90);
  copy.sweep.setFrom(sweep);
  return copy;
}
