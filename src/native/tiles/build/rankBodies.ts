import type { Body } from "#native/tiles/bodies/Body.ts";

/** Which one of an element's bodies is seen where they lie in one plane, see `TileBuilder.rankBody`. */
export interface BodyRank {
  /** From 0 to 7: each is four times as large as the one before. */
  readonly sizeClass: number;
  /** From 0 to 3, by size among those of the same class; absent where all of them are as large. */
  readonly place?: number;
}

/** Ranks the bodies of one element, in their order: panes are hardly smaller than the frames in whose planes they lie. */
export function rankBodies(bodies: readonly Body[]): readonly BodyRank[] {
  const covers = bodies.map(({ cover, breadth }) => cover ?? breadth ** 2);
  if (covers.length === 1) return [{ sizeClass: findSizeClass(covers[0]) }];
  const sorted = covers.toSorted((a, b) => a - b);
  const ranks = new Map<number, BodyRank>();
  for (let start = 0, end = 0; start < sorted.length; start = end) {
    const sizeClass = findSizeClass(sorted[start]);
    while (end < sorted.length && findSizeClass(sorted[end]) === sizeClass) end++;
    const isUniform = sorted[start] === sorted[end - 1];
    for (let i = start; i < end; i++)
      if (!ranks.has(sorted[i]))
        ranks.set(sorted[i], {
          sizeClass,
          place: isUniform ? undefined : Math.floor((4 * (i - start)) / (end - start)),
        });
  }
  return covers.map((cover) => ranks.get(cover) ?? { sizeClass: findSizeClass(cover) });
}

/** @param cover the area that the body covers at most, in square metres */
function findSizeClass(cover: number): number {
  return Math.min(Math.max(Math.round(Math.log2(cover) / 2) + 2, 0), 7);
}
