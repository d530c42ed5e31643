import type { IndexedPolyface } from "./IndexedPolyface.ts";
import type { PolyfaceVisitor } from "./PolyfaceVisitor.ts";

/** Facets in packed arrays, by the indices of their corners. */
export class FacetList {
  count = 0;
  cornerCount = 0;
  /** Where each facet starts in `corners`, and the end of the last one. */
  starts: Int32Array;
  corners: Int32Array;
  /** For each corner, whether the edge to the next one is drawn. */
  visible: Uint8Array;
  /** For each facet, a number of the caller's. */
  tags: Int32Array;

  constructor(facetCapacity: number = 64, cornerCapacity: number = 4 * facetCapacity) {
    this.starts = new Int32Array(facetCapacity + 1);
    this.corners = new Int32Array(cornerCapacity);
    this.visible = new Uint8Array(cornerCapacity);
    this.tags = new Int32Array(facetCapacity);
  }

  /** The facets of a mesh, each with its index as tag. */
  static createFromMesh(mesh: IndexedPolyface): FacetList {
    const { pointIndexToRead: pointIndex, edgeVisibleToRead: edgeVisible } = mesh.data;
    const list = new FacetList(mesh.facetCount, pointIndex.length);
    const { starts, corners, visible, tags } = list;
    for (let i = 0; i < pointIndex.length; i++) {
      corners[i] = pointIndex[i];
      visible[i] = edgeVisible[i] ? 1 : 0;
    }
    for (let facet = 0; facet < tags.length; facet++) {
      starts[facet + 1] = mesh.facetIndex1(facet);
      tags[facet] = facet;
    }
    list.count = tags.length;
    list.cornerCount = pointIndex.length;
    return list;
  }

  /** The facets that a visitor comes to, each with its place in their order as tag. */
  static createFromVisitor(visitor: PolyfaceVisitor): FacetList {
    const list = new FacetList();
    visitor.setNumWrap(0);
    visitor.reset();
    while (visitor.moveToNextFacet()) {
      for (let i = 0; i < visitor.numEdgesThisFacet; i++) {
        list.addCorner(visitor.clientPointIndex(i), visitor.edgeVisible[i] ? 1 : 0);
      }
      list.endFacet(list.count);
    }
    return list;
  }

  /** The same facets with other vertices. Corners that repeat the one before are left out, and so are facets without area. */
  cloneWithVertices(newIndices: ArrayLike<number>): FacetList {
    const list = new FacetList(this.count, this.cornerCount);
    for (let facet = 0; facet < this.count; facet++) {
      const start = this.starts[facet];
      const end = this.starts[facet + 1];
      for (let i = start; i < end; i++) {
        const vertex = newIndices[this.corners[i]];
        if (vertex !== newIndices[this.corners[i + 1 < end ? i + 1 : start]]) list.addCorner(vertex, this.visible[i]);
      }
      if (list.cornerCount - list.starts[list.count] > 2) list.endFacet(list.count);
      else list.dropCorners();
    }
    return list;
  }

  /** Adds a corner to the facet that `endFacet` will end. */
  addCorner(vertex: number, isVisible: number): void {
    if (this.cornerCount === this.corners.length) this.growCorners(1);
    this.corners[this.cornerCount] = vertex;
    this.visible[this.cornerCount++] = isVisible;
  }

  endFacet(tag: number): void {
    if (this.count === this.tags.length) {
      this.tags = grow(this.tags, this.count + 1);
      this.starts = grow(this.starts, this.tags.length + 1);
    }
    this.tags[this.count++] = tag;
    this.starts[this.count] = this.cornerCount;
  }

  /** Removes the corners since the last facet. */
  dropCorners(): void {
    this.cornerCount = this.starts[this.count];
  }

  /** Copies a facet of another list. */
  addFacet(source: FacetList, facet: number, tag: number = source.tags[facet]): void {
    const start = source.starts[facet];
    const end = source.starts[facet + 1];
    const { corners, visible } = source;
    if (this.cornerCount + end - start > this.corners.length) this.growCorners(end - start);
    let at = this.cornerCount;
    for (let i = start; i < end; i++) {
      this.corners[at] = corners[i];
      this.visible[at++] = visible[i];
    }
    this.cornerCount = at;
    this.endFacet(tag);
  }

  /** Copies a facet of another list and turns it over. */
  addReversedFacet(source: FacetList, facet: number, tag: number): void {
    const start = source.starts[facet];
    for (let i = source.starts[facet + 1] - 1; i >= start; i--) {
      const edge = i > start ? i - 1 : source.starts[facet + 1] - 1;
      this.addCorner(source.corners[i], source.visible[edge]);
    }
    this.endFacet(tag);
  }

  private growCorners(extra: number): void {
    const length = Math.max(2 * this.corners.length, this.cornerCount + extra);
    this.corners = grow(this.corners, length);
    const visible = new Uint8Array(length);
    visible.set(this.visible);
    this.visible = visible;
  }
}

function grow(numbers: Int32Array, minLength: number): Int32Array {
  const larger = new Int32Array(Math.max(2 * numbers.length, minLength));
  larger.set(numbers);
  return larger;
}
