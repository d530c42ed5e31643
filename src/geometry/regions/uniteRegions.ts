import type { Loop } from "#geometry/curves/chains/Loop.ts";
import { ParityRegion } from "#geometry/curves/chains/ParityRegion.ts";
import { UnionRegion } from "#geometry/curves/chains/UnionRegion.ts";

export type AnyRegion = Loop | ParityRegion | UnionRegion;

/** A loop for a boundary without holes. */
export function createRegion(loops: readonly Loop[]): Loop | ParityRegion {
  return loops.length === 1 ? loops[0] : ParityRegion.createLoops(loops);
}

/** The only region, or a union of several or none. */
export function uniteRegions(regions: readonly (Loop | ParityRegion)[]): AnyRegion {
  if (regions.length === 1) return regions[0];
  const union = UnionRegion.create();
  for (const region of regions) union.tryAddChild(region);
  return union;
}
