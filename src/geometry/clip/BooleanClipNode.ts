/*
 * Combines the answers of several clippers into one by OR, XOR or AND, or by the opposite of
 * these. The base class puts points, segments, arcs, curves and polygons to its children, and the
 * subclasses supply only the rule that joins the answers. For curves, each child's intervals are
 * collected, sorted and folded into a running list. Polygons are cut into fragments by the step
 * functions of `polygonFragments.ts` instead. The opposite is applied once, in the base class,
 * after or around the subclass's rule, so subclasses needn't allow for it. As a node is itself a
 * possible child, nodes nest to any depth.
 */
import type { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { GrowableXYZArrayCache } from "#geometry/arrays/GrowableXYZArrayCache.ts";
import { Range1dArray } from "#geometry/arrays/Range1dArray.ts";
import type { Arc3d } from "#geometry/curves/Arc3d.ts";
import type { AnnounceCurveInterval, AnnounceInterval, Clipper } from "#geometry/curves/Clipper.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { PolygonClipper } from "./PolygonClipper.ts";
import { ClipStepAction, doPolygonClipParitySequence, doPolygonClipSequence } from "./polygonFragments.ts";

/** What a boolean node combines. */
export type BooleanClipChild = Clipper & PolygonClipper & { toJSON?(): unknown };

/** Combines clippers of any kind, other nodes too, and keeps what they say or all the rest. */
export abstract class BooleanClipNode implements Clipper, PolygonClipper {
  protected readonly _clippers: BooleanClipChild[] = [];
  protected readonly _keepInside: boolean;

  /** @param keepInside false to keep what is outside of the combination */
  constructor(keepInside: boolean) {
    this._keepInside = keepInside;
  }

  /** The name in JSON. */
  abstract get operationName(): string;
  /**
   * Answers for the combination alone: `isPointOnOrInside` applies `_keepInside` afterwards.
   */
  protected abstract isPointOnOrInsideChildren(point: XYAndZ, tolerance?: number): boolean;
  /** Both lists are sorted. */
  protected abstract combineIntervals(a: Range1d[], b: Range1d[]): Range1d[];
  /**
   * Here inside and outside are those of the combination, not of the node; `appendPolygonClip`
   * swaps the lists where the node keeps the rest.
   */
  protected abstract splitPolygon(
    xyz: GrowableXYZArray,
    inside: GrowableXYZArray[],
    outside: GrowableXYZArray[],
    arrayCache: GrowableXYZArrayCache,
  ): void;

  /** Holds the child itself, not a copy. */
  captureChild(child: BooleanClipChild): void {
    // Duplicates aren't filtered out. Under parity a child captured twice cancels itself, while a
    // union or an intersection stays the same.
    this._clippers.push(child);
  }

  /**
   * This is the node's own array, so children captured later show up in it.
   */
  get children(): readonly BooleanClipChild[] {
    return this._clippers;
  }

  /** Children that have no JSON form are left out. */
  toJSON(): { [operationName: string]: unknown[] } {
    return { [this.operationName]: this._clippers.flatMap((child) => (child.toJSON ? [child.toJSON()] : [])) };
  }

  isPointOnOrInside(point: XYAndZ, tolerance?: number): boolean {
    // Comparing with `_keepInside` negates the answer when it is false: a point inside a child of
    // a NOR gives true === false, so it is not inside the node.
    return this.isPointOnOrInsideChildren(point, tolerance) === this._keepInside;
  }

  announceClippedSegmentIntervals(
    fraction0: number,
    fraction1: number,
    pointA: Point3d,
    pointB: Point3d,
    announce?: AnnounceInterval,
  ): boolean {
    const intervals = this.findIntervals(fraction0, fraction1, (child, add) => {
      child.announceClippedSegmentIntervals(fraction0, fraction1, pointA, pointB, add);
    });
    for (const { low, high } of intervals) announce?.(low, high);
    return intervals.length > 0;
  }

  announceClippedArcIntervals(arc: Arc3d, announce?: AnnounceCurveInterval): boolean {
    const intervals = this.findIntervals(0, 1, (child, add) => child.announceClippedArcIntervals(arc, add));
    for (const { low, high } of intervals) announce?.(low, high, arc);
    return intervals.length > 0;
  }

  announceClippedCurveIntervals(curve: CurvePrimitive, announce?: AnnounceCurveInterval): boolean {
    // A child without this method adds no intervals, so it counts as having nothing inside: a
    // union ignores it, an intersection becomes empty.
    const intervals = this.findIntervals(0, 1, (child, add) => child.announceClippedCurveIntervals?.(curve, add));
    for (const { low, high } of intervals) announce?.(low, high, curve);
    return intervals.length > 0;
  }

  /** The sorted stretches that the node keeps. Those without length are left out. */
  private findIntervals(
    start: number,
    end: number,
    clip: (child: BooleanClipChild, add: AnnounceInterval) => void,
  ): Range1d[] {
    // Undefined means that no child has been seen yet, which differs from an empty combination.
    // Starting with an empty list would leave every intersection empty.
    let combined: Range1d[] | undefined;
    for (const child of this._clippers) {
      const intervals: Range1d[] = [];
      clip(child, (fraction0, fraction1) => intervals.push(Range1d.createXX(fraction0, fraction1)));
      // Works on the list in place. A child may announce its intervals in any order, but
      // `combineIntervals` needs them sorted.
      Range1dArray.simplifySortUnion(intervals);
      combined = combined ? this.combineIntervals(combined, intervals) : intervals;
    }
    const inside = combined ?? [];
    // The rest is taken within start and end only. For a NOR over 0 to 1 whose children give 0.2
    // to 0.5 and 0.4 to 0.7, the union is 0.2 to 0.7, and 0 to 0.2 and 0.7 to 1 are kept.
    const kept = this._keepInside ? inside : Range1dArray.differenceSorted([new Range1d(start, end)], inside);
    return kept.filter(({ low, high }) => low < high);
  }

  appendPolygonClip(
    xyz: GrowableXYZArray,
    insideFragments: GrowableXYZArray[],
    outsideFragments: GrowableXYZArray[],
    arrayCache: GrowableXYZArrayCache,
  ): void {
    if (this._keepInside) this.splitPolygon(xyz, insideFragments, outsideFragments, arrayCache);
    else this.splitPolygon(xyz, outsideFragments, insideFragments, arrayCache);
  }
}

/** Inside is what any child has inside. */
export class BooleanClipNodeUnion extends BooleanClipNode {
  /**
   * `BooleanClipFactory` looks nodes up by these names, so both places must change together.
   */
  get operationName(): "OR" | "NOR" {
    return this._keepInside ? "OR" : "NOR";
  }

  protected isPointOnOrInsideChildren(point: XYAndZ, tolerance?: number): boolean {
    return this._clippers.some((child) => child.isPointOnOrInside(point, tolerance));
  }

  protected combineIntervals(a: Range1d[], b: Range1d[]): Range1d[] {
    return Range1dArray.unionSorted(a, b);
  }

  protected splitPolygon(
    xyz: GrowableXYZArray,
    inside: GrowableXYZArray[],
    outside: GrowableXYZArray[],
    arrayCache: GrowableXYZArrayCache,
  ): void {
    const { acceptIn, passToNextStep, acceptOut } = ClipStepAction;
    // The actions are for pieces inside a child, pieces outside it, and what is left after the
    // last child. One child suffices to accept a piece; only what lies outside goes on to the
    // next.
    const actions = [acceptIn, passToNextStep, acceptOut] as const;
    doPolygonClipSequence(xyz, this._clippers, inside, outside, undefined, ...actions, arrayCache);
  }
}

/** Inside is what an odd number of children has inside. */
export class BooleanClipNodeParity extends BooleanClipNode {
  get operationName(): "XOR" | "NXOR" {
    return this._keepInside ? "XOR" : "NXOR";
  }

  protected isPointOnOrInsideChildren(point: XYAndZ, tolerance?: number): boolean {
    return this._clippers.filter((child) => child.isPointOnOrInside(point, tolerance)).length % 2 === 1;
  }

  protected combineIntervals(a: Range1d[], b: Range1d[]): Range1d[] {
    // Folding pair by pair keeps the odd count: 0 to 0.6 with 0.4 to 1 gives 0 to 0.4 and 0.6 to
    // 1. A third child with 0 to 1 turns that into 0.4 to 0.6, where all three overlap.
    return Range1dArray.paritySorted(a, b);
  }

  protected splitPolygon(
    xyz: GrowableXYZArray,
    inside: GrowableXYZArray[],
    outside: GrowableXYZArray[],
    arrayCache: GrowableXYZArrayCache,
  ): void {
    doPolygonClipParitySequence(xyz, this._clippers, inside, outside, arrayCache);
  }
}

/** Inside is what all children have inside. */
export class BooleanClipNodeIntersection extends BooleanClipNode {
  get operationName(): "AND" | "NAND" {
    return this._keepInside ? "AND" : "NAND";
  }

  protected isPointOnOrInsideChildren(point: XYAndZ, tolerance?: number): boolean {
    return this._clippers.every((child) => child.isPointOnOrInside(point, tolerance));
  }

  protected combineIntervals(a: Range1d[], b: Range1d[]): Range1d[] {
    return Range1dArray.intersectSorted(a, b);
  }

  protected splitPolygon(
    xyz: GrowableXYZArray,
    inside: GrowableXYZArray[],
    outside: GrowableXYZArray[],
    arrayCache: GrowableXYZArrayCache,
  ): void {
    const { acceptIn, passToNextStep, acceptOut } = ClipStepAction;
    // The mirror image of the union: a piece outside one child is out at once, and only what has
    // passed every child is in.
    const actions = [passToNextStep, acceptOut, acceptIn] as const;
    doPolygonClipSequence(xyz, this._clippers, inside, outside, undefined, ...actions, arrayCache);
  }
}
