import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { ParityRegion } from "#geometry/curves/chains/ParityRegion.ts";
import { UnionRegion } from "#geometry/curves/chains/UnionRegion.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { PolygonCarrier } from "#geometry/polygons/PolygonCarrier.ts";
import { SortablePolygon } from "#geometry/polygons/SortablePolygon.ts";
import { LoopCarrier } from "./LoopCarrier.ts";

export type AnyRegion = Loop | ParityRegion | UnionRegion;

/** An entry for `sortAsAnyRegion`. The loop is kept, not copied. */
export function createSortableLoop(loop: Loop): SortablePolygon {
  return new SortablePolygon(new LoopCarrier(loop), loop.range());
}

/** Makes one region of loops that don't cross, whichever way they go: what lies in a hole is a boundary again. */
export function sortAsAnyRegion(loops: SortablePolygon[]): AnyRegion {
  SortablePolygon.assignParentsAndDepth(loops);
  return uniteRegions(assembleLoopSet(loops));
}

/** One region for each boundary, with the holes in it, from loops that know their parents. */
export function assembleLoopSet(loops: readonly SortablePolygon[]): (Loop | ParityRegion)[] {
  return SortablePolygon.assembleLoopSets(loops).map((set) => createRegion(set.map(toLoop)));
}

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

function toLoop({ loopCarrier }: SortablePolygon): Loop {
  if (loopCarrier instanceof LoopCarrier) return loopCarrier.loop;
  if (!(loopCarrier instanceof PolygonCarrier)) return Loop.create();
  const points = GrowableXYZArray.create(loopCarrier.data);
  points.forceClosure();
  return Loop.create(LineString3d.createCapture(points));
}
