/*
 * Classifies points against planes first, then facets by combining the bits of their corners. A
 * point has one bit per plane in each of two arrays, inside and outside, and neither bit when it
 * lies within the tolerance. A facet whose corners agree on a side of every plane goes into a run
 * of inside or outside facets; the others are copied corner by corner to `near`.
 */
import type { ConvexClipPlaneSet } from "#geometry/clip/ConvexClipPlaneSet.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { FacetList } from "./FacetList.ts";
import type { IndexedPolyface } from "./IndexedPolyface.ts";
import type { FacetRuns } from "./MeshPacker.ts";
import { Scratch } from "./Scratch.ts";

/** Planes are told apart by the bits of a number. */
const mostPlanes = 31;

export interface FacetsAside {
  readonly mesh: IndexedPolyface;
  /**
   * Flat pairs of a first facet and the one after the last: with facets 0 to 2 and 4 of five
   * inside, this is 0, 3, 4, 5.
   */
  readonly inside: FacetRuns;
  readonly outside: FacetRuns;
  /** The other facets. */
  readonly near: FacetList;
}

/**
 * Sets facets aside that no plane touches: in a large mesh, nearly all. They are inside when any of the sets has them
 * inside. `undefined` for too many planes.
 */
export function setAside(mesh: IndexedPolyface, sets: readonly ConvexClipPlaneSet[]): FacetsAside | undefined {
  // The order here fixes the bit of each plane; `bitsOfSets` counts through the sets in the same
  // order.
  const planes = sets.flatMap((set) => set.planes);
  if (planes.length > mostPlanes) return undefined;
  const { pointCount, point, pointIndexToRead: corners, edgeVisibleToRead: areVisible } = mesh.data;
  const insideBits = insideScratch.take(pointCount);
  const outsideBits = outsideScratch.take(pointCount);
  const xyz = point.float64Data;
  planes.forEach(({ inwardNormalRef: { x, y, z }, distance }, plane) => {
    const bit = 1 << plane;
    for (let i = 0, k = 0; i < pointCount; i++, k += 3) {
      const altitude = x * xyz[k] + y * xyz[k + 1] + z * xyz[k + 2] - distance;
      if (altitude > Geometry.smallMetricDistance) insideBits[i] |= bit;
      else if (altitude < -Geometry.smallMetricDistance) outsideBits[i] |= bit;
    }
  });

  // Shifts take their count modulo 32, so no planes would give all bits instead of none. With at
  // most 31 planes the mask stays positive and can be compared with results of `&`.
  const allBits = planes.length === 0 ? 0 : -1 >>> (32 - planes.length);
  let usedBits = 0;
  const bitsOfSets = sets.map((set) => {
    // Sets of 6 and 2 planes get 63 and 3 << 6 = 192. A set without planes gets 0, which the test
    // below always meets, so it has all facets that aren't near inside.
    const bits = set.planes.length === 0 ? 0 : (-1 >>> (32 - set.planes.length)) << usedBits;
    usedBits += set.planes.length;
    return bits;
  });
  const near = new FacetList();
  const inside: number[] = [];
  const outside: number[] = [];
  let run: number[] | undefined;
  for (let facet = 0, i = 0; facet < mesh.facetCount; facet++) {
    const start = i;
    const end = mesh.facetIndex1(facet);
    let commonInside = allBits;
    let commonOutside = allBits;
    for (; i < end; i++) {
      commonInside &= insideBits[corners[i]];
      commonOutside &= outsideBits[corners[i]];
    }
    // A plane missing from both masks has corners on both sides or within the tolerance.
    const isNear = (commonInside | commonOutside) !== allBits;
    const isInside = !isNear && bitsOfSets.some((bits) => (commonInside & bits) === bits);
    const nextRun = isNear ? undefined : isInside ? inside : outside;
    if (nextRun !== run) {
      run?.push(facet);
      nextRun?.push(facet);
      run = nextRun;
    }
    if (!isNear) continue;
    for (let corner = start; corner < end; corner++) near.addCorner(corners[corner], areVisible[corner] ? 1 : 0);
    near.endFacet(near.count);
  }
  // Closes the run that reaches the last facet.
  run?.push(mesh.facetCount);
  return { mesh, inside, outside, near };
}

/** Kept between calls. */
const insideScratch = new Scratch((length) => new Int32Array(length));
/**
 * Separate from the inside bits because both arrays are in use at once.
 */
const outsideScratch = new Scratch((length) => new Int32Array(length));
