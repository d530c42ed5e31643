import type { Body } from "#native/tiles/bodies/Body.ts";
import type { IdPair } from "./TileBuilder.ts";

/** Which one of an element's bodies is seen where they lie in one plane, see `TileBuilder.rankBody`. */
export interface BodyRank {
  /** The area that it covers at most, in square metres. */
  readonly cover: number;
  /** From 0 to 7: each is four times as large as the one before. */
  readonly sizeClass: number;
  /** From 0 to 3, among those of the same class; absent where other elements may decide it. */
  readonly place?: number;
}

/** Ranks the bodies of one element, in their order: panes are hardly smaller than the frames in whose planes they lie. */
export function rankBodies(bodies: readonly Body[]): readonly BodyRank[] {
  const covers = bodies.map(({ cover, breadth }) => cover ?? breadth ** 2);
  if (covers.length === 1) return [{ cover: covers[0], sizeClass: findSizeClass(covers[0]) }];
  const sorted = covers.toSorted((a, b) => a - b);
  const places = new Map<number, number>();
  for (let start = 0, end = 0; start < sorted.length; start = end) {
    const sizeClass = findSizeClass(sorted[start]);
    while (end < sorted.length && findSizeClass(sorted[end]) === sizeClass) end++;
    if (sorted[start] === sorted[end - 1]) continue;
    for (let i = end - 1; i >= start; i--) places.set(sorted[i], Math.floor((4 * (i - start)) / (end - start)));
  }
  return covers.map((cover) => ({ cover, sizeClass: findSizeClass(cover), place: places.get(cover) }));
}

/** Returns a place by which one of some elements is seen that are as large. */
export function choosePlace({ lower }: IdPair): number {
  return Math.imul(lower, 0x9e3779b1) >>> 30;
}

function findSizeClass(cover: number): number {
  return Math.min(Math.max(Math.round(Math.log2(cover) / 2) + 2, 0), 7);
}
