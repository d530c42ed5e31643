import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { FacetList } from "./FacetList.ts";
import { IndexedPolyface, Polyface } from "./IndexedPolyface.ts";
import { PolyfaceData } from "./PolyfaceData.ts";
import type { PolyfaceVisitor } from "./PolyfaceVisitor.ts";
import type { PolyfaceSource } from "./polyfaceMeasures.ts";
import { Scratch } from "./Scratch.ts";

/** Makes a mesh of facets, with only those points that they use. */
export function packMesh(facets: FacetList, points: GrowableXYZArray, twoSided: boolean): IndexedPolyface {
  const { count, cornerCount, starts, corners, visible } = facets;
  const pointIndex = new Int32Array(cornerCount);
  const newIndices = indexScratch.take(points.length);
  let usedCount = 0;
  for (let i = 0; i < cornerCount; i++) {
    const vertex = corners[i];
    if (newIndices[vertex] === 0) newIndices[vertex] = ++usedCount;
    pointIndex[i] = newIndices[vertex] - 1;
  }
  const data = new PolyfaceData(false, false, false, twoSided);
  data.setPackedCorners(pointIndex, visible.slice(0, cornerCount));
  data.point.resize(usedCount);
  copyPoints(points, newIndices, 0, data.point);
  return new IndexedPolyface(data, starts.slice(0, count + 1));
}

/** The facets of a mesh or visitor, and a copy of the points that they name. */
export function listFacets(source: PolyfaceSource): [FacetList, GrowableXYZArray] {
  const mesh = source instanceof Polyface ? source : source.clientPolyface();
  const visitor = source instanceof Polyface ? source.createVisitor(0) : source;
  const points = mesh ? mesh.data.point.clone() : collectPoints(visitor);
  const facets =
    source instanceof IndexedPolyface ? FacetList.createFromMesh(source) : FacetList.createFromVisitor(visitor);
  return [facets, points];
}

/** The points of a visitor without a mesh, by the indices that it names. */
function collectPoints(visitor: PolyfaceVisitor): GrowableXYZArray {
  const points = new GrowableXYZArray();
  visitor.setNumWrap(0);
  visitor.reset();
  while (visitor.moveToNextFacet()) {
    for (let i = 0; i < visitor.numEdgesThisFacet; i++) {
      const index = visitor.clientPointIndex(i);
      if (index >= points.length) points.resize(index + 1, true);
      points.transferFromGrowableXYZArray(index, visitor.point, i);
    }
  }
  return points;
}

/** Copies the points that have a new index. Those of the source begin at `first` in the list of indices. */
export function copyPoints(
  source: GrowableXYZArray,
  newIndices: Int32Array,
  first: number,
  target: GrowableXYZArray,
): void {
  const from = source.float64Data;
  const to = target.float64Data;
  for (let i = 0; i < source.length; i++) {
    const k = 3 * (newIndices[first + i] - 1);
    if (k < 0) continue;
    to[k] = from[3 * i];
    to[k + 1] = from[3 * i + 1];
    to[k + 2] = from[3 * i + 2];
  }
}

/** Kept between calls. */
export const indexScratch: Scratch<Int32Array> = new Scratch((length) => new Int32Array(length));
