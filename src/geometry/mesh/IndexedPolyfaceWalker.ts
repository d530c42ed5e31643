import type { IndexedPolyface } from "./IndexedPolyface.ts";
import { createIndexedEdges } from "./polyfaceMeasures.ts";

/**
 * Stands on an edge of a mesh, and steps around the facet or across to the neighbour. An edge is named by the corner at
 * which it starts. Each step fills the walker that it is given, which may be this one, or makes a new one; a step to
 * nowhere gives a walker without an edge.
 */
export class IndexedPolyfaceWalker {
  private _polyface: IndexedPolyface;
  private _edgeIndex: number | undefined;

  private constructor(polyface: IndexedPolyface, edgeIndex: number | undefined) {
    this._polyface = polyface;
    this._edgeIndex = edgeIndex;
  }

  static createAtFacetIndex(
    polyface: IndexedPolyface,
    facetIndex: number,
    offsetWithinFacet: number = 0,
  ): IndexedPolyfaceWalker {
    const isValid =
      polyface.isValidFacetIndex(facetIndex) &&
      offsetWithinFacet >= 0 &&
      offsetWithinFacet < polyface.numEdgeInFacet(facetIndex);
    return new IndexedPolyfaceWalker(
      polyface,
      isValid ? polyface.facetIndex0(facetIndex) + offsetWithinFacet : undefined,
    );
  }

  static createAtEdgeIndex(polyface: IndexedPolyface, edgeIndex: number | undefined): IndexedPolyfaceWalker {
    const isValid = edgeIndex !== undefined && edgeIndex >= 0 && edgeIndex < polyface.data.indexCount;
    return new IndexedPolyfaceWalker(polyface, isValid ? edgeIndex : undefined);
  }

  /** The place of the corner in the index arrays. */
  get edgeIndex(): number | undefined {
    return this._edgeIndex;
  }
  get isUndefined(): boolean {
    return this._edgeIndex === undefined;
  }
  get polyface(): IndexedPolyface {
    return this._polyface;
  }
  get facetIndex(): number | undefined {
    return this._edgeIndex === undefined ? undefined : this._polyface.edgeIndexToFacetIndex(this._edgeIndex);
  }

  clone(): IndexedPolyfaceWalker {
    return new IndexedPolyfaceWalker(this._polyface, this._edgeIndex);
  }

  nextAroundFacet(result?: IndexedPolyfaceWalker): IndexedPolyfaceWalker {
    const { _edgeIndex: edge, facetIndex: facet, _polyface: polyface } = this;
    if (edge === undefined || facet === undefined) return this.moveTo(undefined, result);
    return this.moveTo(edge + 1 < polyface.facetIndex1(facet) ? edge + 1 : polyface.facetIndex0(facet), result);
  }

  previousAroundFacet(result?: IndexedPolyfaceWalker): IndexedPolyfaceWalker {
    const { _edgeIndex: edge, facetIndex: facet, _polyface: polyface } = this;
    if (edge === undefined || facet === undefined) return this.moveTo(undefined, result);
    return this.moveTo(edge > polyface.facetIndex0(facet) ? edge - 1 : polyface.facetIndex1(facet) - 1, result);
  }

  /** Steps to the neighbour's side of the edge. */
  edgeMate(result?: IndexedPolyfaceWalker): IndexedPolyfaceWalker {
    const edge = this._edgeIndex;
    return this.moveTo(edge === undefined ? undefined : this._polyface.data.edgeMateIndex?.[edge], result);
  }

  /** Steps to the next edge that starts at the same vertex, counterclockwise as seen from outside. */
  nextAroundVertex(result?: IndexedPolyfaceWalker): IndexedPolyfaceWalker {
    const walker = this.previousAroundFacet(result);
    return walker.edgeMate(walker);
  }

  /** Steps to the next edge that starts at the same vertex, clockwise as seen from outside. */
  previousAroundVertex(result?: IndexedPolyfaceWalker): IndexedPolyfaceWalker {
    const walker = this.edgeMate(result);
    return walker.nextAroundFacet(walker);
  }

  private moveTo(edgeIndex: number | undefined, result?: IndexedPolyfaceWalker): IndexedPolyfaceWalker {
    if (!result) return new IndexedPolyfaceWalker(this._polyface, edgeIndex);
    result._polyface = this._polyface;
    result._edgeIndex = edgeIndex;
    return result;
  }

  /** Fills `edgeMateIndex` of the mesh, which the steps across edges need. */
  static buildEdgeMateIndices(polyface: IndexedPolyface): void {
    // Edges are in the order of their corners.
    const matcher = createIndexedEdges(polyface);
    polyface.data.edgeMateIndex = Array.from(matcher.findMates(), (mate) => (mate < 0 ? undefined : mate));
  }
}
