import type { IndexedPolyface } from "./IndexedPolyface.ts";
import { createIndexedEdges } from "./polyfaceMeasures.ts";

/** How the facets of one connected part are turned against its first one. */
class OrientedComponentData {
  numPositive = 0;
  numNegative = 0;

  recordOrientation(orientation: number): void {
    if (orientation > 0) this.numPositive++;
    else if (orientation < 0) this.numNegative++;
  }
}

/**
 * Turns facets over until neighbours go around their shared edge in opposite directions. In each connected part, most
 * facets stay as they are. Edges of more than two facets connect nothing.
 */
export class FacetOrientationFixup {
  private readonly mesh: IndexedPolyface;
  /** For each edge the only other one between its vertices, or -1. */
  private readonly partners: Int32Array;
  /** 1 for facets that keep their orientation, -1 for the others. */
  private readonly orientations: Int8Array;

  /** Works on the mesh itself, which must not change until the reversals. */
  constructor(mesh: IndexedPolyface) {
    this.mesh = mesh;
    const edges = createIndexedEdges(mesh);
    this.partners = new Int32Array(edges.edgeCount).fill(-1);
    edges.announceClusters((order, begin, end) => {
      if (end !== begin + 2) return;
      this.partners[order[begin]] = order[begin + 1];
      this.partners[order[begin + 1]] = order[begin];
    });
    this.orientations = new Int8Array(mesh.facetCount);
    for (let facet = 0; facet < mesh.facetCount; facet++) {
      if (this.orientations[facet] === 0) this.orientComponent(facet);
    }
  }

  private orientComponent(firstFacet: number): void {
    const mesh = this.mesh;
    const { pointIndex } = mesh.data;
    const orientations = this.orientations;
    const component = new OrientedComponentData();
    const facets = [firstFacet];
    orientations[firstFacet] = 1;
    // Grows while it is walked.
    for (const facet of facets) {
      component.recordOrientation(orientations[facet]);
      for (let edge = mesh.facetIndex0(facet); edge < mesh.facetIndex1(facet); edge++) {
        const partner = this.partners[edge];
        const neighbor = partner < 0 ? undefined : mesh.edgeIndexToFacetIndex(partner);
        if (neighbor === undefined || orientations[neighbor] !== 0) continue;
        const isOpposite = pointIndex[edge] !== pointIndex[partner];
        orientations[neighbor] = isOpposite ? orientations[facet] : -orientations[facet];
        facets.push(neighbor);
      }
    }
    if (component.numNegative <= component.numPositive) return;
    for (const facet of facets) orientations[facet] = -orientations[facet];
  }

  /** Returns the number of facets turned over. */
  doFacetReversals(): number {
    let count = 0;
    this.orientations.forEach((orientation, facet) => {
      if (orientation >= 0) return;
      this.mesh.reverseSingleFacet(facet);
      count++;
    });
    return count;
  }
}

/** Turns facets over until neighbours go around their shared edge in opposite directions, and returns their number. */
export function fixFacetOrientation(mesh: IndexedPolyface): number {
  return new FacetOrientationFixup(mesh).doFacetReversals();
}
