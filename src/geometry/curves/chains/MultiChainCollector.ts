import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { findFrameOfPlanarCurves } from "#geometry/curves/queries/computeLocalRange.ts";
import type { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { bagUnlessSingle, type ChainEnd } from "./ChainCollectorContext.ts";
import type { AnyCurve } from "./CurveCollection.ts";
import { Loop } from "./Loop.ts";
import { Path } from "./Path.ts";

/**
 * Joins loose curves to chains wherever their ends meet, in the order in which they come. The curves themselves are
 * joined: their direction may be turned round, and the ends of straight ones are moved to where they meet.
 */
export class MultiChainCollector {
  private readonly chains: Chain[] = [];
  private readonly gapTolerance: number;
  private readonly planeTolerance: number | undefined;
  private readonly ends: ChainEndIndex;

  /**
   * @param gapTolerance the largest distance between ends that meet
   * @param planeTolerance how far a closed chain may be from a plane to become a loop; without it none does
   */
  constructor(gapTolerance: number, planeTolerance?: number) {
    this.gapTolerance = gapTolerance;
    this.planeTolerance = planeTolerance;
    this.ends = new ChainEndIndex(gapTolerance);
  }

  captureCurve(curve: CurvePrimitive): void {
    const meetsAtStart = this.findAnyChainToConnect(curve.startPoint());
    const connection = meetsAtStart ?? this.findAnyChainToConnect(curve.endPoint());
    if (!connection) {
      const chain = new Chain([curve], this.chains.length);
      this.chains.push(chain);
      this.ends.add(chain);
      return;
    }
    const { chainIndex, atEnd } = connection;
    const chain = this.chains[chainIndex];
    // The end of the curve that meets the chain becomes its start when it goes to the chain's end, else its end.
    if (atEnd === !meetsAtStart) curve.reverseInPlace();
    this.simpleEndPointMove(curve, !atEnd, atEnd ? chain.end : chain.start);
    if (atEnd) chain.curves.push(curve);
    else chain.curves.unshift(curve);
    this.refreshEnds(chain);
    this.searchAndMergeChainIndex(chainIndex);
  }

  private refreshEnds(chain: Chain): void {
    chain.refreshEnds();
    this.ends.add(chain);
  }

  /** The first chain that ends or starts at a point. */
  findAnyChainToConnect(xyz: Point3d, exceptChainIndex: number = -1): ChainEnd | undefined {
    return this.ends.find(xyz, exceptChainIndex);
  }

  /** Moves an end of a segment or a line string. False for any other curve. */
  simpleEndPointMove(curve: CurvePrimitive, atEnd: boolean, to: Point3d): boolean {
    if (curve instanceof LineSegment3d) {
      (atEnd ? curve.point1Ref : curve.point0Ref).setFromPoint3d(to);
      return true;
    }
    if (!(curve instanceof LineString3d) || curve.numPoints() === 0) return false;
    curve.packedPoints.setAtCheckedPointIndex(atEnd ? curve.numPoints() - 1 : 0, to);
    return true;
  }

  reverseChain(chainIndex: number): void {
    const chain = this.chains[chainIndex];
    chain.curves.reverse();
    for (const curve of chain.curves) curve.reverseInPlace();
    this.refreshEnds(chain);
  }

  /** Appends chain B to chain A. The last chain takes the place of B. */
  mergeChainsForwardForward(chainIndexA: number, chainIndexB: number): void {
    const chainA = this.chains[chainIndexA];
    const chainB = this.chains[chainIndexB];
    for (const curve of chainB.curves) chainA.curves.push(curve);
    chainB.curves.length = 0;
    chainB.index = -1;
    const last = this.chains.pop();
    if (last && last !== chainB) {
      this.chains[chainIndexB] = last;
      last.index = chainIndexB;
    }
    this.refreshEnds(chainA);
  }

  /** Merges a chain with another one that meets it, if there is one. */
  searchAndMergeChainIndex(chainIndex: number): void {
    const chain = this.chains[chainIndex];
    const before = this.findAnyChainToConnect(chain.start, chainIndex);
    if (before) {
      if (!before.atEnd) this.reverseChain(before.chainIndex);
      this.mergeChainsForwardForward(before.chainIndex, chainIndex);
      return;
    }
    const after = this.findAnyChainToConnect(chain.end, chainIndex);
    if (!after) return;
    if (after.atEnd) this.reverseChain(after.chainIndex);
    this.mergeChainsForwardForward(chainIndex, after.chainIndex);
  }

  private promoteChain({ curves, start, end }: Chain, makeLoopIfClosed: boolean): AnyCurve {
    const isLoop =
      makeLoopIfClosed &&
      this.planeTolerance !== undefined &&
      start.isAlmostEqual(end, this.gapTolerance) &&
      findFrameOfPlanarCurves(curves, this.planeTolerance) !== undefined;
    if (isLoop) return Loop.createArray(curves);
    return curves.length === 1 ? curves[0] : Path.createArray(curves);
  }

  /** One chain in its simplest form, or a bag of them; `undefined` without curves. */
  grabResult(makeLoopIfClosed: boolean = false): AnyCurve | undefined {
    return bagUnlessSingle(this.chains.map((chain) => this.promoteChain(chain, makeLoopIfClosed)));
  }

  /** The strokes of a chain, each joint only once; `undefined` for an empty chain. */
  chainToLineString3d(curves: readonly CurvePrimitive[], options?: StrokeOptions): LineString3d | undefined {
    if (curves.length === 0) return undefined;
    const strokes = LineString3d.create();
    for (const curve of curves) curve.emitStrokes(strokes, options);
    strokes.removeDuplicatePoints(this.gapTolerance);
    return strokes;
  }

  announceChainsAsLineString3d(announceChain: (chain: LineString3d) => void, options?: StrokeOptions): void {
    for (const { curves } of this.chains) {
      const strokes = this.chainToLineString3d(curves, options);
      if (strokes) announceChain(strokes);
    }
  }
}

class Chain {
  readonly curves: CurvePrimitive[];
  /** Where the chain is in the list; -1 when it has become part of another one. */
  index: number;
  start: Point3d;
  end: Point3d;

  constructor(curves: CurvePrimitive[], index: number) {
    this.curves = curves;
    this.index = index;
    this.start = curves[0].startPoint();
    this.end = curves[0].endPoint();
  }

  refreshEnds(): void {
    this.start = this.curves[0].startPoint();
    this.end = this.curves[this.curves.length - 1].endPoint();
  }
}

/**
 * Finds chains by their ends in about constant time. Space is divided into cells much larger than the tolerance, so that
 * a point mostly has to be looked for in one of them. Chains are removed from the place of a former end on the next look-up there.
 */
class ChainEndIndex {
  private readonly cells = new Map<number, Chain[]>();
  private readonly tolerance: number;
  private readonly cellSize: number;

  constructor(tolerance: number) {
    this.tolerance = Math.max(0, tolerance);
    this.cellSize = Math.max(1000 * this.tolerance, 1e-6);
  }

  add(chain: Chain): void {
    this.addAt(chain.start, chain);
    this.addAt(chain.end, chain);
  }

  private addAt({ x, y, z }: Point3d, chain: Chain): void {
    const key = this.cellKey(
      Math.floor(x / this.cellSize),
      Math.floor(y / this.cellSize),
      Math.floor(z / this.cellSize),
    );
    const cell = this.cells.get(key);
    if (!cell) this.cells.set(key, [chain]);
    else if (!cell.includes(chain)) cell.push(chain);
  }

  /** Cells may share a key: that only costs time. */
  private cellKey(i: number, j: number, k: number): number {
    return Math.imul(i, 73856093) ^ Math.imul(j, 19349663) ^ Math.imul(k, 83492791);
  }

  find(point: Point3d, exceptIndex: number): ChainEnd | undefined {
    const { tolerance, cellSize: size } = this;
    // Whole numbers that large can't be counted up.
    if (!(point.maxAbs() / size < Number.MAX_SAFE_INTEGER)) return undefined;
    let found: Chain | undefined;
    for (let i = Math.floor((point.x - tolerance) / size); i <= Math.floor((point.x + tolerance) / size); i++) {
      for (let j = Math.floor((point.y - tolerance) / size); j <= Math.floor((point.y + tolerance) / size); j++) {
        for (let k = Math.floor((point.z - tolerance) / size); k <= Math.floor((point.z + tolerance) / size); k++) {
          for (const chain of this.cells.get(this.cellKey(i, j, k)) ?? []) {
            const isBetter = chain.index >= 0 && chain.index !== exceptIndex && !(found && found.index < chain.index);
            if (isBetter && (this.isAt(chain.end, point) || this.isAt(chain.start, point))) found = chain;
          }
        }
      }
    }
    return found && { chainIndex: found.index, atEnd: this.isAt(found.end, point) };
  }

  private isAt(end: Point3d, point: Point3d): boolean {
    return end.isAlmostEqual(point, this.tolerance);
  }
}
