import type { Body } from "#native/tiles/bodies/Body.ts";
import type { IdPair } from "./TileBuilder.ts";

/** From 0 to 7: each is four times as large as the one before. `cover` is in square metres. */
export function findSizeClass(cover: number): number {
  return Math.min(Math.max(Math.round(Math.log2(cover) / 2) + 2, 0), 7);
}

/** Says that other elements may decide the place of a body. */
export const openPlace = -1;

/** Returns a place by which one of some elements is seen that are as large. */
export function choosePlace({ lower }: IdPair): number {
  return Math.imul(lower, 0x9e3779b1) >>> 30;
}

/** The area that a body covers at most, in square metres. */
export function coverOf(body: Body): number {
  return body.cover ?? body.breadth ** 2;
}

/**
 * Returns a place from 0 to 3 for each body of an element, by size among those of the same class: panes are hardly smaller than the
 * frames in whose planes they lie. `openPlace` where all of a class are as large.
 */
export function placeBodies(bodies: readonly Body[]): readonly number[] {
  const covers = bodies.map(coverOf);
  const sorted = covers.toSorted((a, b) => a - b);
  const places = new Map<number, number>();
  for (let start = 0, end = 0; start < sorted.length; start = end) {
    const sizeClass = findSizeClass(sorted[start]);
    while (end < sorted.length && findSizeClass(sorted[end]) === sizeClass) end++;
    if (sorted[start] === sorted[end - 1]) continue;
    for (let i = end - 1; i >= start; i--) places.set(sorted[i], Math.floor((4 * (i - start)) / (end - start)));
  }
  return covers.map((cover) => places.get(cover) ?? openPlace);
}
