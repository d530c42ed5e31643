import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { IndexedReadWriteXYZCollection } from "#geometry/arrays/IndexedReadWriteXYZCollection.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import type { ParityRegion } from "#geometry/curves/chains/ParityRegion.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import { PolygonCarrier } from "#geometry/polygons/PolygonCarrier.ts";
import { LoopCarrier } from "./LoopCarrier.ts";
import { type AnyRegion, createRegion, uniteRegions } from "./uniteRegions.ts";

/** A loop that finds its place among others: which one it lies in, and whether it bounds an area or a hole. */
export class SortablePolygon {
  readonly range: Range3d;
  /** The size of the area. */
  readonly sortKey: number;
  isHole = false;
  /** The smallest loop around this one, by its place in the sorted array. */
  parentIndex: number | undefined;
  /** The set of `assembleLoopSets` that this one is in. */
  outputSetIndex: number | undefined;
  readonly loopCarrier: LoopCarrier | PolygonCarrier;

  /**
   * @param loop curves or a polygon. It is kept, not copied.
   * @param range of the loop
   */
  constructor(loop: Loop | IndexedReadWriteXYZCollection, range: Range3d) {
    this.loopCarrier = loop instanceof Loop ? new LoopCarrier(loop) : new PolygonCarrier(loop);
    this.range = range;
    this.sortKey = Math.abs(this.loopCarrier.signedArea);
  }

  /** Makes one region of loops that don't cross, whichever way they go: what lies in a hole is a boundary again. */
  static sortAsAnyRegion(loops: SortablePolygon[]): AnyRegion {
    SortablePolygon.assignParentsAndDepth(loops);
    return uniteRegions(SortablePolygon.assembleLoopSet(loops));
  }

  /** Sorts the loops by area, the largest first, and finds the parent of each. The loops don't cross. */
  static assignParentsAndDepth(loops: SortablePolygon[]): void {
    loops.sort((a, b) => b.sortKey - a.sortKey);
    for (let i = loops.length - 1; i >= 0; i--) {
      const loop = loops[i];
      const point = loop.loopCarrier.getAnyInteriorPoint();
      if (!point) continue;
      loop.outputSetIndex = undefined;
      loop.parentIndex = undefined;
      for (let k = i - 1; k >= 0 && loop.parentIndex === undefined; k--) {
        const { range, loopCarrier } = loops[k];
        if (range.containsXY(point.x, point.y) && loopCarrier.classifyPointXY(point) === 1) loop.parentIndex = k;
      }
    }
  }

  /** One region for each boundary, with the holes in it, from loops that know their parents. */
  static assembleLoopSet(loops: readonly SortablePolygon[]): (Loop | ParityRegion)[] {
    return SortablePolygon.assembleLoopSets(loops).map((set) => createRegion(set.map(toLoop)));
  }

  /**
   * Groups loops that know their parents: each set is a boundary followed by its holes. What lies in a hole is a
   * boundary again.
   */
  static assembleLoopSets(loops: readonly SortablePolygon[]): SortablePolygon[][] {
    const sets: SortablePolygon[][] = [];
    for (const loop of loops) loop.outputSetIndex = undefined;
    for (const loop of loops) {
      // A parent is larger, so it has its set already.
      const parent = loop.parentIndex === undefined ? undefined : loops[loop.parentIndex];
      const parentSet = parent?.isHole ? undefined : parent?.outputSetIndex;
      loop.isHole = parentSet !== undefined;
      loop.outputSetIndex = parentSet ?? sets.length;
      if (parentSet === undefined) sets.push([loop]);
      else sets[parentSet].push(loop);
    }
    return sets;
  }
}

function toLoop({ loopCarrier }: SortablePolygon): Loop {
  if (loopCarrier instanceof LoopCarrier) return loopCarrier.loop;
  const points = GrowableXYZArray.create(loopCarrier.data);
  points.forceClosure();
  return Loop.create(LineString3d.createCapture(points));
}
