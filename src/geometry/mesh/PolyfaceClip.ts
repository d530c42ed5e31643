import type { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { ClipPlane } from "#geometry/clip/ClipPlane.ts";
import { ConvexClipPlaneSet } from "#geometry/clip/ConvexClipPlaneSet.ts";
import type { AnyRegion } from "#geometry/clip/clipRegion.ts";
import { UnionOfConvexClipPlaneSets } from "#geometry/clip/UnionOfConvexClipPlaneSets.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { UnionRegion } from "#geometry/curves/chains/UnionRegion.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { FrameBuilder } from "#geometry/frames/FrameBuilder.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { ChainMergeContext } from "#geometry/topology/ChainMergeContext.ts";
import type { ClippedPolyfaceBuilders } from "./ClippedPolyfaceBuilders.ts";
import type { IndexedPolyface } from "./IndexedPolyface.ts";
import { keepInside } from "./keepInside.ts";
import { MeshCutter } from "./MeshCutter.ts";
import { PolyfaceBuilderBase } from "./PolyfaceBuilderBase.ts";
import type { PolyfaceSource } from "./polyfaceMeasures.ts";
import { uniteConvexPolygons } from "./uniteConvexPolygons.ts";

export type MeshClipper = ClipPlane | ConvexClipPlaneSet | UnionOfConvexClipPlaneSets;

/** A planar region that has facets, such as a `SweepContour`. */
export interface FacetedContour {
  announceFacets(announce: (facets: IndexedPolyface) => void): void;
}

/**
 * Cuts meshes. Facets are taken to be convex. Results have points only, no normals, parameters or colours. Parts of a closed
 * mesh that are closed where they were cut are closed meshes again; planes that are `interior` leave them open.
 */
export const PolyfaceClip = {
  /** The part of a mesh inside a plane or convex set; `undefined` for other clippers. */
  clipPolyface(source: PolyfaceSource, clipper: MeshClipper): IndexedPolyface | undefined {
    if (clipper instanceof ClipPlane) return PolyfaceClip.clipPolyfaceClipPlane(source, clipper);
    if (clipper instanceof ConvexClipPlaneSet) {
      return PolyfaceClip.clipPolyfaceConvexClipPlaneSet(source, clipper);
    }
    return undefined;
  },

  /** @param insideClip false for the part outside */
  clipPolyfaceClipPlane(
    source: PolyfaceSource,
    clipper: ClipPlane,
    insideClip: boolean = true,
    buildClosureFaces: boolean = false,
  ): IndexedPolyface {
    return insideClip && !buildClosureFaces
      ? keepInside(source, [clipper])
      : cutMesh(source, clipper, buildClosureFaces).createMesh(insideClip);
  },

  clipPolyfaceConvexClipPlaneSet(source: PolyfaceSource, clipper: ConvexClipPlaneSet): IndexedPolyface {
    return keepInside(source, clipper.planes);
  },

  /** @param outputSelect see `clipPolyfaceUnionOfConvexClipPlaneSetsToBuilders` */
  clipPolyfaceInsideOutside(
    source: PolyfaceSource,
    clipper: MeshClipper,
    destination: ClippedPolyfaceBuilders,
    outputSelect: 0 | 1 = 0,
  ): void {
    if (clipper instanceof UnionOfConvexClipPlaneSets) {
      PolyfaceClip.clipPolyfaceUnionOfConvexClipPlaneSetsToBuilders(source, clipper, destination, outputSelect);
    } else {
      addBothSides(cutMesh(source, clipper, destination.buildClosureFaces), destination);
    }
  },

  clipPolyfaceClipPlaneToBuilders(
    source: PolyfaceSource,
    clipper: ClipPlane,
    destination: ClippedPolyfaceBuilders,
  ): void {
    PolyfaceClip.clipPolyfaceInsideOutside(source, clipper, destination);
  },

  clipPolyfaceConvexClipPlaneSetToBuilders(
    source: PolyfaceSource,
    clipper: ConvexClipPlaneSet,
    destination: ClippedPolyfaceBuilders,
  ): void {
    PolyfaceClip.clipPolyfaceInsideOutside(source, clipper, destination);
  },

  /**
   * Where sets overlap, the first one counts, so that no facet comes twice.
   * @param outputSelect 1 to unite the pieces of each facet again as far as they stay convex. Cuts are not closed then.
   */
  clipPolyfaceUnionOfConvexClipPlaneSetsToBuilders(
    source: PolyfaceSource,
    clipper: UnionOfConvexClipPlaneSets,
    destination: ClippedPolyfaceBuilders,
    outputSelect: 0 | 1 = 0,
  ): void {
    const cutter = cutMesh(source, clipper, destination.buildClosureFaces && outputSelect === 0);
    if (outputSelect === 0) {
      addBothSides(cutter, destination);
      return;
    }
    for (const [builder, isInside] of [
      [destination.builderA, true],
      [destination.builderB, false],
    ] as const) {
      if (!builder) continue;
      for (const shards of cutter.groupParts(isInside).values()) {
        const frame = FrameBuilder.createFrameWithCCWPolygon(shards[0].getPoint3dArray());
        PolyfaceClip.cleanupAndAddRegion(builder, shards, frame?.inverse(), frame);
      }
    }
  },

  // Covers of cuts, for callers that cut the facets themselves

  buildClosureFacesForPlane(source: PolyfaceSource, plane: ClipPlane, destination: ClippedPolyfaceBuilders): void {
    addCovers(cutMesh(source, plane, true).createCovers(), destination);
  },

  /** Planes that are `interior` get none. */
  buildClosureFacesForConvexSet(
    source: PolyfaceSource,
    clipper: ConvexClipPlaneSet,
    destination: ClippedPolyfaceBuilders,
  ): void {
    addCovers(cutMesh(source, clipper, true).createCovers(), destination);
  },

  /** Adds the region in a contour as a cover, as far as it is inside the clipper. */
  addClippedContour(
    contour: FacetedContour,
    clipper: ConvexClipPlaneSet | undefined,
    destination: ClippedPolyfaceBuilders,
  ): void {
    contour.announceFacets((facets) => {
      addCovers(clipper ? keepInside(facets, clipper.planes) : facets, destination);
    });
  },

  /** Returns for each plane that isn't `interior` where to gather the edges of its cover. */
  createChainContextsForConvexClipPlaneSet(clipper: ConvexClipPlaneSet): ChainMergeContext<ConvexClipPlaneSet>[] {
    return clipper.planes
      .filter((plane) => !plane.interior)
      .map((plane) => {
        const chains = ChainMergeContext.create<ConvexClipPlaneSet>();
        chains.plane = plane;
        chains.convexClipper = clipper;
        return chains;
      });
  },

  /** Adds the edges of a polygon that lie in the plane. */
  collectEdgesOnPlane(points: GrowableXYZArray, clipper: ClipPlane, chains: ChainMergeContext): void {
    let start = points.getPoint3dAtCheckedPointIndex(points.length - 1);
    for (const end of points) {
      if (start && clipper.isPointOn(start) && clipper.isPointOn(end)) chains.addSegment(start, end);
      start = end;
    }
  },

  /** The lines in which a plane cuts a mesh, joined to chains. Closed chains repeat their first point at the end. */
  sectionPolyfaceClipPlane(source: PolyfaceSource, clipPlane: ClipPlane): LineString3d[] {
    const chains = ChainMergeContext.create();
    MeshCutter.announceSection(source, clipPlane, (start, end) => chains.addSegment(start, end));
    chains.clusterAndMergeVerticesXYZ();
    return chains.collectMaximalChains();
  },

  /** Adds a polygon for each loop that is a single line string. Other regions are left out. */
  addRegion(builder: PolyfaceBuilderBase | undefined, region: AnyRegion | undefined): void {
    if (!builder) return;
    if (region instanceof UnionRegion) {
      for (const child of region.children) PolyfaceClip.addRegion(builder, child);
    } else if (region instanceof Loop && region.children.length === 1) {
      const [child] = region.children;
      if (child instanceof LineString3d) builder.addPolygonGrowableXYZArray(child.packedPoints);
    }
  },

  /**
   * Adds what convex polygons in one plane cover, in as few convex facets as easily found.
   * @param worldToLocal to the frame in whose xy plane the polygons lie; by default they lie in that of the world
   */
  cleanupAndAddRegion(
    builder: PolyfaceBuilderBase | undefined,
    shards: readonly GrowableXYZArray[],
    worldToLocal?: Transform,
    localToWorld?: Transform,
  ): void {
    if (!builder || shards.length === 0) return;
    const polygons = shards.map((shard) => {
      const polygon = shard.clone();
      if (worldToLocal) polygon.multiplyTransformInPlace(worldToLocal);
      return polygon;
    });
    const graph = uniteConvexPolygons(polygons);
    if (graph) builder.addIndexedPolyface(PolyfaceBuilderBase.graphToPolyface(graph), false, localToWorld);
  },
};

function cutMesh(source: PolyfaceSource, clipper: MeshClipper, coversCuts: boolean): MeshCutter {
  const sets = toConvexSets(clipper);
  const cut = (mergesVertices: boolean) => {
    const cutter = new MeshCutter(source, coversCuts, mergesVertices, coversCuts && !mergesVertices ? sets : undefined);
    for (const set of sets) cutter.cutOut(set);
    return cutter;
  };
  const cutter = cut(false);
  return cutter.hasSeparateVertices ? cut(true) : cutter;
}

function toConvexSets(clipper: MeshClipper): readonly ConvexClipPlaneSet[] {
  if (clipper instanceof ClipPlane) return [ConvexClipPlaneSet.createPlanes([clipper])];
  return clipper instanceof ConvexClipPlaneSet ? [clipper] : clipper.convexSets;
}

function addBothSides(cutter: MeshCutter, { builderA, builderB }: ClippedPolyfaceBuilders): void {
  builderA?.addIndexedPolyface(cutter.createMesh(true), false);
  builderB?.addIndexedPolyface(cutter.createMesh(false), false);
}

/** What is inside and what is outside get the same facets, which face opposite ways. */
function addCovers(covers: IndexedPolyface, { builderA, builderB }: ClippedPolyfaceBuilders): void {
  builderA?.addIndexedPolyface(covers, false);
  builderB?.addIndexedPolyface(covers, true);
}
