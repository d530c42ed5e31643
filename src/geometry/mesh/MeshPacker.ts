import type { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { FacetList } from "./FacetList.ts";
import { IndexedPolyface } from "./IndexedPolyface.ts";
import { PolyfaceData } from "./PolyfaceData.ts";
import { Scratch } from "./Scratch.ts";

/** Facets of a mesh that follow each other, in pairs: the first one, and the one after the last. */
export type FacetRuns = readonly number[];

/** Makes a mesh of facets that are copied one after the other, with only those points that they use. */
export class MeshPacker {
  private readonly pointIndex: Int32Array;
  private readonly edgeVisible: Uint8Array;
  private readonly facetStart: Int32Array;
  /** One more than the new index of each vertex, or 0 without one. */
  private readonly newIndices: Int32Array;
  private facetCount = 0;
  private cornerCount = 0;
  private pointCount = 0;

  /**
   * @param vertexCount one more than the highest index of a vertex
   * @param mesh for facets that will come from it
   */
  constructor(vertexCount: number, facets: FacetList, mesh?: IndexedPolyface, runs: FacetRuns = []) {
    let { count, cornerCount } = facets;
    for (let run = 0; mesh && run < runs.length; run += 2) {
      count += runs[run + 1] - runs[run];
      cornerCount += mesh.facetIndex0(runs[run + 1]) - mesh.facetIndex0(runs[run]);
    }
    this.pointIndex = new Int32Array(cornerCount);
    this.edgeVisible = new Uint8Array(cornerCount);
    this.facetStart = new Int32Array(count + 1);
    this.newIndices = indexScratch.take(vertexCount);
  }

  /** Copies facets from the first one up to but not including the last one. */
  addFacets({ corners, visible, starts }: FacetList, first: number, end: number): void {
    const shift = this.cornerCount - starts[first];
    this.addCorners(corners, visible, starts[first], starts[end]);
    for (let facet = first; facet < end; facet++) this.facetStart[++this.facetCount] = starts[facet + 1] + shift;
  }

  addFacetsOfMesh(mesh: IndexedPolyface, first: number, end: number): void {
    const { data } = mesh;
    const start = mesh.facetIndex0(first);
    const shift = this.cornerCount - start;
    this.addCorners(data.pointIndexToRead, data.edgeVisibleToRead, start, mesh.facetIndex0(end));
    for (let facet = first; facet < end; facet++) this.facetStart[++this.facetCount] = mesh.facetIndex1(facet) + shift;
  }

  private addCorners(
    corners: ArrayLike<number>,
    areVisible: ArrayLike<boolean | number>,
    start: number,
    end: number,
  ): void {
    const { pointIndex, edgeVisible, newIndices } = this;
    let { cornerCount, pointCount } = this;
    for (let i = start; i < end; i++) {
      const vertex = corners[i];
      let index = newIndices[vertex];
      if (index === 0) {
        index = ++pointCount;
        newIndices[vertex] = index;
      }
      pointIndex[cornerCount] = index - 1;
      edgeVisible[cornerCount++] = areVisible[i] ? 1 : 0;
    }
    this.cornerCount = cornerCount;
    this.pointCount = pointCount;
  }

  /** @param points of all vertices in order, in one or more arrays */
  createMesh(points: readonly GrowableXYZArray[], twoSided: boolean): IndexedPolyface {
    const data = new PolyfaceData(false, false, false, twoSided);
    data.setPackedCorners(this.pointIndex, this.edgeVisible);
    data.point.resize(this.pointCount);
    const to = data.point.float64Data;
    let vertex = 0;
    for (const { float64Data: from, length } of points) {
      for (let i = 0; i < length; i++) {
        const k = 3 * (this.newIndices[vertex++] - 1);
        if (k < 0) continue;
        to[k] = from[3 * i];
        to[k + 1] = from[3 * i + 1];
        to[k + 2] = from[3 * i + 2];
      }
    }
    return new IndexedPolyface(data, this.facetStart);
  }
}

/** Kept between calls. */
const indexScratch = new Scratch((length) => new Int32Array(length));
