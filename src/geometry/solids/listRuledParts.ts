import type { CurveChain } from "#geometry/curves/chains/CurveChain.ts";
import { listChains } from "./StrokedChain.ts";
import type { SweepContour } from "./SweepContour.ts";

/** Lists for each part of a ruled body its chains in each contour: as many in all, in an order in which they correspond. */
export function listRuledParts(contours: readonly SweepContour[]): (readonly CurveChain[])[][] {
  const parts = listParts(contours);
  const partCount = Math.min(...parts.map(({ length }) => length));
  return Array.from({ length: partCount }, (_, part) => {
    const loopCount = Math.min(...parts.map((list) => list[part].length));
    return matchLoops(parts.map((list) => keepLargest(list[part], loopCount)));
  });
}

/** Returns the chains of each contour, those of one part in one list. */
function listParts(contours: readonly SweepContour[]): CurveChain[][][] {
  const outlines = contours.every(({ curves }) => curves.isAnyRegion())
    ? contours.map((contour) => listChains(contour.outlines).flat())
    : [];
  // Where only some contours have loops that run along each other, the body has surfaces between these.
  const areAlike = outlines.length > 0 && outlines.every(({ length }) => length === outlines[0].length);
  return areAlike ? outlines.map((loops) => [loops]) : contours.map(({ curves }) => listChains(curves));
}

/** Leaves out the smallest loops, such as a hole that another contour lacks. The others stay in their order. */
function keepLargest(chains: readonly CurveChain[], count: number): readonly CurveChain[] {
  if (chains.length === count) return chains;
  const sizeOf = (chain: CurveChain) => chain.range().diagonal().magnitude();
  const largest = new Set(chains.toSorted((a, b) => sizeOf(b) - sizeOf(a)).slice(0, count));
  return chains.filter((chain) => largest.has(chain));
}

/** Lists the loops of all sections in the order of the first one: by where they lie in their section, and how large they are. */
function matchLoops(sections: readonly (readonly CurveChain[])[]): (readonly CurveChain[])[] {
  if (sections[0].length < 2) return [...sections];
  const places = sections.map(placeLoops);
  return sections.map((loops, section) => {
    const left = new Set(loops.keys());
    return places[0].map((place) => {
      let [next, least] = [0, Infinity];
      for (const loop of left) {
        const distance = measureDistance(places[section][loop], place);
        if (distance < least) [next, least] = [loop, distance];
      }
      left.delete(next);
      return loops[next];
    });
  });
}

/** Returns for each loop its middle and its size, in parts of the size of all and counted from their middle. */
function placeLoops(loops: readonly CurveChain[]): number[][] {
  const boxes = loops.map((loop) => loop.range());
  const all = boxes.reduce((sum, box) => sum.union(box));
  const size = all.diagonal().magnitude() || 1;
  return boxes.map((box) =>
    [...all.center.vectorTo(box.center).toArray(), box.diagonal().magnitude()].map((value) => value / size),
  );
}

function measureDistance(a: readonly number[], b: readonly number[]): number {
  return a.reduce((sum, value, i) => sum + (value - b[i]) ** 2, 0);
}
