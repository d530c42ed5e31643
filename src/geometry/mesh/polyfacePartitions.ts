import { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import type { IndexedPolyface, Polyface } from "./IndexedPolyface.ts";
import { OffsetMeshContext } from "./OffsetMeshContext.ts";
import { OffsetMeshOptions } from "./OffsetMeshOptions.ts";
import { PolyfaceBuilderBase } from "./PolyfaceBuilderBase.ts";
import type { PolyfaceVisitor } from "./PolyfaceVisitor.ts";
import { type PolyfaceSource, startVisitor } from "./polyfaceMeasures.ts";

/** A mesh for each list of facets, with these in its order. Unknown facets are left out. */
export function clonePartitions(source: PolyfaceSource, partitions: readonly (readonly number[])[]): IndexedPolyface[] {
  const visitor = startVisitor(source, 0);
  const options = createOptions(visitor);
  return partitions.map((facetIndices) => {
    const builder = PolyfaceBuilderBase.create(options);
    visitor.reset();
    for (const facetIndex of facetIndices) {
      if (visitor.moveToReadIndex(facetIndex)) builder.addFacetFromVisitor(visitor);
    }
    return builder.claimPolyface(true);
  });
}

/** A mesh of the facets that the filter accepts. */
export function cloneFiltered(source: PolyfaceSource, filter: (visitor: PolyfaceVisitor) => boolean): IndexedPolyface {
  const visitor = startVisitor(source, 0);
  const builder = PolyfaceBuilderBase.create(createOptions(visitor));
  while (visitor.moveToNextFacet()) if (filter(visitor)) builder.addFacetFromVisitor(visitor);
  return builder.claimPolyface(true);
}

/**
 * A mesh whose facets are moved along their normals, with the gaps between them closed.
 * @param signedOffsetDistance negative to move them to the other side
 */
export function cloneOffset(
  source: IndexedPolyface,
  signedOffsetDistance: number,
  offsetOptions: OffsetMeshOptions = OffsetMeshOptions.create(),
): IndexedPolyface {
  const builder = PolyfaceBuilderBase.create();
  OffsetMeshContext.buildOffsetMeshWithEdgeChamfers(source, builder, signedOffsetDistance, offsetOptions);
  return builder.claimPolyface();
}

/** Options for facets with the data that the visitor has. */
function createOptions(visitor: PolyfaceVisitor): StrokeOptions {
  const options = StrokeOptions.createForFacets();
  options.needNormals = visitor.normal !== undefined;
  options.needParams = visitor.param !== undefined;
  options.needColors = visitor.color !== undefined;
  options.needTwoSided = visitor.twoSided;
  return options;
}

// Facets that are there more than once

/** Sorts by length, then by all entries but the first, which is the index of the facet. */
export function compareFacetIndexAndVertexIndices(arrayA: readonly number[], arrayB: readonly number[]): number {
  if (arrayA.length !== arrayB.length) return arrayA.length - arrayB.length;
  for (let i = 1; i < arrayA.length; i++) if (arrayA[i] !== arrayB[i]) return arrayA[i] - arrayB[i];
  return 0;
}

/** Announces the indices of facets around the same vertices, in one direction or the other. Most come alone. */
export function announceDuplicateFacetIndices(
  polyface: Polyface,
  announceCluster: (clusterFacetIndices: number[]) => void,
): void {
  const facets: number[][] = [];
  const visitor = polyface.createVisitor(0);
  while (visitor.moveToNextFacet()) {
    facets.push([visitor.currentReadIndex(), ...listFromLowest(visitor.pointIndex)]);
  }
  facets.sort(compareFacetIndexAndVertexIndices);
  for (let start = 0, end = 1; start < facets.length; start = end++) {
    while (end < facets.length && compareFacetIndexAndVertexIndices(facets[start], facets[end]) === 0) end++;
    announceCluster(facets.slice(start, end).map(([facetIndex]) => facetIndex));
  }
}

/** @param includeSingletons with facets that are there only once */
export function collectDuplicateFacetIndices(polyface: Polyface, includeSingletons: boolean = false): number[][] {
  const clusters: number[][] = [];
  announceDuplicateFacetIndices(polyface, (cluster) => {
    if (includeSingletons || cluster.length > 1) clusters.push(cluster);
  });
  return clusters;
}

/** The indices from the lowest one on, towards the lower of its neighbours. */
function listFromLowest(indices: readonly number[]): number[] {
  const count = indices.length;
  let lowest = 0;
  for (let i = 1; i < count; i++) if (indices[i] < indices[lowest]) lowest = i;
  const isForward = indices[(lowest + 1) % count] <= indices[(lowest + count - 1) % count];
  return indices.map((_, i) => indices[(lowest + (isForward ? i : count - i)) % count]);
}
