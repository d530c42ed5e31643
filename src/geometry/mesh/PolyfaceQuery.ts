/*
 * Gathers the functions of seven modules under one object, so that callers need a single import.
 * Apart from three members, the entries are plain references taken when the object is built:
 * nothing wraps them, and arguments and results go straight to and from the module's function. The
 * three exceptions deal with asynchronous sweeps. They keep nothing here but read and write
 * `drape.sweepProgress`, an object that all callers share, so a limit set by one caller is the
 * limit that the others see.
 */
import { buildAverageNormals } from "./buildAverageNormals.ts";
import * as drape from "./drapeLineString.ts";
import { fixFacetOrientation } from "./FacetOrientationFixup.ts";
import { intersectRay3d } from "./intersectRay3d.ts";
import * as edges from "./polyfaceEdges.ts";
import * as measures from "./polyfaceMeasures.ts";
import * as partitions from "./polyfacePartitions.ts";

/** Questions to meshes, and operations on them. None keeps the mesh or the visitor that it is given. */
export const PolyfaceQuery = {
  // Measures
  sumFacetAreas: measures.sumFacetAreas,
  sumTetrahedralVolumes: measures.sumTetrahedralVolumes,
  sumFacetSecondAreaMomentProducts: measures.sumFacetSecondAreaMomentProducts,
  sumFacetSecondVolumeMomentProducts: measures.sumFacetSecondVolumeMomentProducts,
  computePrincipalAreaMoments: measures.computePrincipalAreaMoments,
  computePrincipalVolumeMoments: measures.computePrincipalVolumeMoments,
  collectRangeLengthData: measures.collectRangeLengthData,
  visitorClientPointCount: measures.visitorClientPointCount,
  visitorClientFacetCount: measures.visitorClientFacetCount,

  // Tests
  areFacetsConvex: measures.areFacetsConvex,
  isSubsetVisitor: measures.isSubsetVisitor,
  isPolyfaceManifoldFast: measures.isPolyfaceManifoldFast,
  isPolyfaceManifold: measures.isPolyfaceManifold,
  isPolyfaceClosedByEdgePairing: measures.isPolyfaceClosedByEdgePairing,

  // Edges
  createIndexedEdges: measures.createIndexedEdges,
  announceBoundaryEdges: edges.announceBoundaryEdges,
  boundaryEdges: edges.boundaryEdges,
  collectBoundaryEdges: edges.collectBoundaryEdges,
  announceBoundaryChainsAsLineString3d: edges.announceBoundaryChainsAsLineString3d,
  announceSilhouetteEdges: edges.announceSilhouetteEdges,
  collectSilhouetteEdges: edges.collectSilhouetteEdges,
  partitionFacetIndicesByVisibilityVector: edges.partitionFacetIndicesByVisibilityVector,
  boundaryOfVisibleSubset: edges.boundaryOfVisibleSubset,
  setEdgeVisibility: edges.setEdgeVisibility,
  setSingleEdgeVisibility: edges.setSingleEdgeVisibility,
  getSingleEdgeVisibility: edges.getSingleEdgeVisibility,

  // Facets
  computeFacetUnitNormal: edges.computeFacetUnitNormal,
  indexedPolyfaceToLoops: edges.indexedPolyfaceToLoops,
  convertToHalfEdgeGraph: edges.convertToHalfEdgeGraph,
  clonePartitions: partitions.clonePartitions,
  cloneFiltered: partitions.cloneFiltered,
  cloneOffset: partitions.cloneOffset,
  compareFacetIndexAndVertexIndices: partitions.compareFacetIndexAndVertexIndices,
  announceDuplicateFacetIndices: partitions.announceDuplicateFacetIndices,
  collectDuplicateFacetIndices: partitions.collectDuplicateFacetIndices,
  buildAverageNormals,
  fixFacetOrientation,

  // Lines
  intersectRay3d,
  announceSweepLinestringToConvexPolyfaceXY: drape.announceSweepLinestringToConvexPolyfaceXY,
  continueAnnounceSweepLinestringToConvexPolyfaceXY: drape.continueAnnounceSweepLinestringToConvexPolyfaceXY,
  asyncAnnounceSweepLinestringToConvexPolyfaceXY: drape.asyncAnnounceSweepLinestringToConvexPolyfaceXY,
  sweepLineStringToFacets: drape.sweepLineStringToFacets,
  sweepLineStringToFacetsXYReturnSweptFacets: drape.sweepLineStringToFacetsXYReturnSweptFacets,
  sweepLinestringToFacetsXYReturnLines: drape.sweepLinestringToFacetsXYReturnLines,
  asyncSweepLinestringToFacetsXYReturnChains: drape.asyncSweepLinestringToFacetsXYReturnChains,

  /** How many pairs of segments and edges an asynchronous sweep looks at before others can go on. */
  get asyncWorkLimit(): number {
    // Read anew at each access. A plain property would copy the number when the object is built
    // and miss later calls of `setAsyncWorkLimit`.
    return drape.sweepProgress.asyncWorkLimit;
  },

  // The way to change the limit: `asyncWorkLimit` has a getter only, so assigning to it throws a
  // TypeError in a module.
  setAsyncWorkLimit(limit: number): void {
    // This has to set a property of an exported object, because the bindings of an imported module
    // can't be assigned from outside. The number is stored as it comes, without rounding or a
    // bound.
    drape.sweepProgress.asyncWorkLimit = limit;
  },

  /** How many blocks of work the last asynchronous sweep took. */
  get awaitBlockCount(): number {
    // One counter serves all callers, so copy the value before another sweep starts if it is
    // needed later.
    return drape.sweepProgress.awaitBlockCount;
  },
};
