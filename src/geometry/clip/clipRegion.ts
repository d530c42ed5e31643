import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { ParityRegion } from "#geometry/curves/chains/ParityRegion.ts";
import { UnionRegion } from "#geometry/curves/chains/UnionRegion.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { Vector3d } from "#geometry/foundation/Point3d.ts";
import { PolygonOps } from "#geometry/polygons/PolygonOps.ts";
import { type BooleanClipChild, BooleanClipNode } from "./BooleanClipNode.ts";
import { ClipPlane, findCurveCrossings } from "./ClipPlane.ts";
import { ClipPrimitive } from "./ClipPrimitive.ts";
import { ClipVector } from "./ClipVector.ts";
import { ConvexClipPlaneSet } from "./ConvexClipPlaneSet.ts";
import { createComplementaryClips } from "./createComplementaryClips.ts";
import { UnionOfConvexClipPlaneSets } from "./UnionOfConvexClipPlaneSets.ts";

export type AnyRegion = Loop | ParityRegion | UnionRegion;

export function isAnyRegion(curve: unknown): curve is AnyRegion {
  return curve instanceof Loop || curve instanceof ParityRegion || curve instanceof UnionRegion;
}

/** The area inside an odd number of loops. */
type ParityLoops = readonly Loop[];

/**
 * The part of a planar region inside a clipper. Curves stay what they are; straight edges close them along the cuts.
 * `undefined` when nothing is inside.
 */
export function clipRegion(region: AnyRegion, clipper: BooleanClipChild): AnyRegion | undefined {
  const parts = keepSide(toParityLoops(region), clipper, true).map((loops) =>
    loops.length === 1 ? loops[0] : ParityRegion.createLoops(loops),
  );
  if (parts.length < 2) return parts[0];
  const union = UnionRegion.create();
  for (const part of parts) union.tryAddChild(part);
  return union;
}

function toParityLoops(region: AnyRegion): ParityLoops[] {
  if (region instanceof Loop) return [[region]];
  return region instanceof ParityRegion ? [region.children] : region.children.flatMap(toParityLoops);
}

function keepSide(parts: readonly ParityLoops[], clipper: BooleanClipChild, inside: boolean): readonly ParityLoops[] {
  const keepAll = (clippers: readonly BooleanClipChild[]) =>
    clippers.reduce((rest, child) => keepSide(rest, child, inside), parts);
  const keepAny = (clippers: readonly BooleanClipChild[]) =>
    clippers.flatMap((child) => keepSide(parts, child, inside));

  if (clipper instanceof ClipPlane) {
    const plane = inside ? clipper : clipper.cloneNegated();
    return parts.map((loops) => clipLoops(loops, plane)).filter((loops) => loops.length > 0);
  }
  if (clipper instanceof ConvexClipPlaneSet) {
    return inside ? keepAll(clipper.planes) : keepSide(parts, createComplementaryClips(clipper), true);
  }
  if (clipper instanceof UnionOfConvexClipPlaneSets) {
    return inside ? keepAny(clipper.convexSets) : keepAll(clipper.convexSets);
  }
  if (clipper instanceof ClipPrimitive) {
    const planes = clipper.fetchClipPlanesRef();
    if (planes) return keepSide(parts, planes, inside);
    return inside ? parts : [];
  }
  if (clipper instanceof ClipVector) return inside ? keepAll(clipper.clips) : keepAny(clipper.clips);
  if (!(clipper instanceof BooleanClipNode)) return [];

  const { children, operationName } = clipper;
  switch (operationName) {
    case "OR":
      return inside ? keepAny(children) : keepAll(children);
    case "AND":
      return inside ? keepAll(children) : keepAny(children);
    case "NOR":
      return children.reduce((rest, child) => keepSide(rest, child, !inside), parts);
    case "NAND":
      return children.flatMap((child) => keepSide(parts, child, !inside));
    default:
      return keepParity(parts, children, inside === (operationName === "XOR"));
  }
}

function keepParity(
  parts: readonly ParityLoops[],
  children: readonly BooleanClipChild[],
  isOdd: boolean,
): readonly ParityLoops[] {
  let odd: readonly ParityLoops[] = [];
  let even = parts;
  for (const child of children) {
    [odd, even] = [
      [...keepSide(even, child, true), ...keepSide(odd, child, false)],
      [...keepSide(even, child, false), ...keepSide(odd, child, true)],
    ];
  }
  return isOdd ? odd : even;
}

/** Curves in a row on the inside of a plane, from one place on the plane to another. */
interface Chain {
  readonly curves: CurvePrimitive[];
  isUsed: boolean;
  /** The indices of its ends, in the order along the cut */
  startIndex: number;
  endIndex: number;
}

/** Where a chain meets the plane. */
interface ChainEnd {
  readonly chain: Chain;
  readonly isStart: boolean;
  /** Along the cut */
  readonly position: number;
}

/** The part of the area inside an odd number of loops that is inside a plane. */
function clipLoops(loops: ParityLoops, plane: ClipPlane): ParityLoops {
  const cutDirection = findCutDirection(loops, plane);
  const kept: Loop[] = [];
  const ends: ChainEnd[] = [];
  for (const loop of loops) {
    const chains = findChains(loop, plane);
    if (chains === "inside") kept.push(loop);
    if (typeof chains === "string" || !cutDirection) continue;
    for (const chain of chains) {
      const start = chain.curves[0].startPoint();
      const end = chain.curves[chain.curves.length - 1].endPoint();
      ends.push(
        { chain, isStart: true, position: cutDirection.dotProduct(start) },
        { chain, isStart: false, position: cutDirection.dotProduct(end) },
      );
    }
  }
  return [...kept, ...joinChains(ends)];
}

/** `undefined` when the region is parallel to the plane. */
function findCutDirection(loops: ParityLoops, plane: ClipPlane): Vector3d | undefined {
  for (const loop of loops) {
    const strokes = loop.getPackedStrokes();
    const normal = strokes && PolygonOps.areaNormal(strokes).normalize();
    if (normal) return normal.crossProduct(plane.inwardNormalRef).normalize();
  }
  return undefined;
}

/** The chains into which a plane cuts a loop, or on which side of it the whole loop is. */
function findChains(loop: Loop, plane: ClipPlane): Chain[] | "inside" | "outside" {
  const chains: Chain[] = [];
  let current: Chain | undefined;
  let isStartInside = false;
  let isCut = false;
  let isAnyOutside = false;
  for (const curve of loop.children) {
    const fractions = findCurveCrossings(curve, [plane]);
    fractions.push(0);
    fractions.push(1);
    fractions.sort();
    fractions.compressAdjacentDuplicates(Geometry.smallFraction);
    for (let i = 1; i < fractions.length; i++) {
      const [fraction0, fraction1] = [fractions.atUncheckedIndex(i - 1), fractions.atUncheckedIndex(i)];
      const altitude = plane.altitude(curve.fractionToPoint(0.5 * (fraction0 + fraction1)));
      if (altitude > Geometry.smallMetricDistance) {
        const piece = fraction0 <= 0 && fraction1 >= 1 ? curve : curve.clonePartialCurve(fraction0, fraction1);
        if (!piece) continue;
        if (!current) {
          current = { curves: [], isUsed: false, startIndex: -1, endIndex: -1 };
          chains.push(current);
          if (!isCut) isStartInside = true;
        }
        current.curves.push(piece);
      } else {
        current = undefined;
        isCut = true;
        if (altitude < -Geometry.smallMetricDistance) isAnyOutside = true;
      }
    }
  }
  // A loop that only touches the plane is inside, even if it lies in it as a whole.
  if (!isAnyOutside) return "inside";
  if (chains.length === 0) return "outside";
  // The loop runs on from its end to its start.
  if (current && isStartInside && chains.length > 1) {
    current.curves.push(...chains[0].curves);
    chains.shift();
  }
  return chains;
}

/** Closes chains along the cut. Sorted along it, the ends lie in pairs on both sides of the area. */
function joinChains(ends: ChainEnd[]): Loop[] {
  ends.sort((a, b) => a.position - b.position);
  ends.forEach(({ chain, isStart }, i) => {
    if (isStart) chain.startIndex = i;
    else chain.endIndex = i;
  });
  const loops: Loop[] = [];
  for (const { chain, isStart } of ends) {
    if (chain.isUsed || !isStart) continue;
    const curves: CurvePrimitive[] = [];
    let current = chain;
    let isForward = true;
    while (!current.isUsed) {
      current.isUsed = true;
      const pieces = isForward ? current.curves : current.curves.map(cloneReversed).reverse();
      addSegment(curves, pieces[0]);
      curves.push(...pieces);
      const exit: number = isForward ? current.endIndex : current.startIndex;
      const partner: ChainEnd | undefined = ends[exit % 2 === 0 ? exit + 1 : exit - 1];
      if (!partner) break;
      current = partner.chain;
      isForward = partner.isStart;
    }
    addSegment(curves, curves[0]);
    loops.push(Loop.createArray(curves));
  }
  return loops;
}

/** Appends the straight edge from the end of the curves to the start of the next one, unless they meet. */
function addSegment(curves: CurvePrimitive[], next: CurvePrimitive): void {
  const end = curves.at(-1)?.endPoint();
  const start = next.startPoint();
  if (end && !end.isAlmostEqual(start)) curves.push(LineSegment3d.create(end, start));
}

function cloneReversed(curve: CurvePrimitive): CurvePrimitive {
  const copy = curve.clone();
  copy.reverseInPlace();
  return copy;
}
