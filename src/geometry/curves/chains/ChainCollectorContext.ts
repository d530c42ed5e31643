import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { BagOfCurves } from "./BagOfCurves.ts";
import type { AnyCurve } from "./CurveCollection.ts";
import { Loop } from "./Loop.ts";
import { Path } from "./Path.ts";

/** The end of a chain that a point lies on. */
export interface ChainEnd {
  readonly chainIndex: number;
  /** False for the start of the chain. */
  readonly atEnd: boolean;
}

/** Divides a sequence of curves into chains, wherever one curve doesn't start at the end of the last or is cut there. */
export class ChainCollectorContext {
  private readonly chains: CurvePrimitive[][] = [];
  private readonly makeClones: boolean;
  private lastCandidate: CurvePrimitive | undefined = undefined;

  /** @param makeClones whether to collect copies of the curves */
  constructor(makeClones: boolean) {
    this.makeClones = makeClones;
  }

  announceCurvePrimitive(candidate: CurvePrimitive): void {
    const chain = this.chains.at(-1);
    // A copy has no cuts: the curves themselves are compared.
    const needsBreak = ChainCollectorContext.needBreakBetweenPrimitives(this.lastCandidate, candidate);
    const curve = this.makeClones ? candidate.clone() : candidate;
    if (chain && !needsBreak) chain.push(curve);
    else this.chains.push([curve]);
    this.lastCandidate = candidate;
  }

  /** The first chain that ends or starts at a point. */
  findAnyChainToConnect(xyz: Point3d): ChainEnd | undefined {
    for (const [chainIndex, chain] of this.chains.entries()) {
      if (chain[chain.length - 1].endPoint(pointA).isAlmostEqual(xyz)) return { chainIndex, atEnd: true };
      if (chain[0].startPoint(pointA).isAlmostEqual(xyz)) return { chainIndex, atEnd: false };
    }
    return undefined;
  }

  /** The simplest form of a chain: the curve itself for a single one. */
  promoteArrayToCurves(curves: CurvePrimitive[], makeLoopIfClosed: boolean): AnyCurve | undefined {
    if (curves.length === 0) return undefined;
    const isClosed =
      makeLoopIfClosed && curves[0].startPoint(pointA).isAlmostEqual(curves[curves.length - 1].endPoint(pointB));
    if (isClosed) return Loop.createArray(curves);
    return curves.length === 1 ? curves[0] : Path.createArray(curves);
  }

  /** One chain in its simplest form, or a bag of them; `undefined` without curves. */
  grabResult(makeLoopIfClosed: boolean = false): AnyCurve | undefined {
    return bagUnlessSingle(this.chains.map((chain) => this.promoteArrayToCurves(chain, makeLoopIfClosed)));
  }

  /** Whether there is a cut or a gap between two curves, or one is absent. */
  static needBreakBetweenPrimitives(
    primitiveA: CurvePrimitive | undefined,
    primitiveB: CurvePrimitive | undefined,
    isXYOnly: boolean = false,
  ): boolean {
    if (!primitiveA || !primitiveB || primitiveA.endCut || primitiveB.startCut) return true;
    const end = primitiveA.endPoint(pointA);
    const start = primitiveB.startPoint(pointB);
    return !(isXYOnly ? end.isAlmostEqualXY(start) : end.isAlmostEqual(start));
  }
}

/** The only curve, a bag of several, or `undefined` for none. */
export function bagUnlessSingle(curves: readonly (AnyCurve | undefined)[]): AnyCurve | undefined {
  if (curves.length < 2) return curves[0];
  const bag = BagOfCurves.create();
  for (const curve of curves) bag.tryAddChild(curve);
  return bag;
}

// Scratch space: each call overwrites these.
const pointA = new Point3d();
const pointB = new Point3d();
