import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { ClipPlane } from "#geometry/clip/ClipPlane.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { getEdgeKey } from "./coverSection.ts";
import { FacetList } from "./FacetList.ts";
import { IndexedPolyface } from "./IndexedPolyface.ts";
import { listFacets } from "./listFacets.ts";
import { MeshPacker } from "./MeshPacker.ts";
import type { PolyfaceSource } from "./polyfaceMeasures.ts";
import { Scratch } from "./Scratch.ts";

/** The planes that have a bit of their own. The last bit is for all others. */
const ownBitCount = 7;
const ownBits = (1 << ownBitCount) - 1;

/**
 * Returns the part of a mesh inside all of some planes, open where it is cut. Facets are taken to be convex. They go on
 * sharing their vertices, new ones too.
 */
export function keepInside(source: PolyfaceSource, planes: readonly ClipPlane[]): IndexedPolyface {
  return new InsideClip(source instanceof IndexedPolyface ? source : copyFacets(source), planes).createMesh();
}

function copyFacets(source: PolyfaceSource): IndexedPolyface {
  const [facets, points] = listFacets(source);
  const packer = new MeshPacker(points.length, facets);
  packer.addFacets(facets, 0, facets.count);
  return packer.createMesh([points], source.twoSided);
}

/** Most facets of a large mesh are inside or outside as a whole, which a few bits for each point tell. */
class InsideClip {
  private readonly mesh: IndexedPolyface;
  private readonly planes: readonly ClipPlane[];
  /** The number of points in the mesh. The vertices where edges are cut follow them. */
  private readonly pointCount: number;
  private readonly newPoints = new GrowableXYZArray();
  /** For each point of the mesh, a bit for each plane that it is outside of. */
  private readonly outsideBits: Uint8Array;
  /** Where each run of facets that stay whole begins, and the facet after its last one. */
  private readonly wholeRuns: number[] = [];
  /** What is left of facets that were cut, with the index of the facet as tag. */
  private readonly cutFacets = new FacetList();
  /** The vertex that splits an edge, by the key of the edge. */
  private readonly splits = new Map<number, number>();
  /** One facet while it is cut. */
  private polygon = new FacetList(1);
  private rest = new FacetList(1);

  constructor(mesh: IndexedPolyface, planes: readonly ClipPlane[]) {
    this.mesh = mesh;
    this.planes = planes;
    this.pointCount = mesh.data.pointCount;
    this.outsideBits = pointScratch.take(this.pointCount);
  }

  createMesh(): IndexedPolyface {
    this.planes.forEach((plane, i) => {
      this.markOutside(plane, 1 << Math.min(i, ownBitCount));
    });
    this.sortFacets();
    return this.packMesh();
  }

  private markOutside(plane: ClipPlane, bit: number): void {
    const { outsideBits, pointCount } = this;
    const { x, y, z } = plane.inwardNormalRef;
    const { distance } = plane;
    const xyz = this.mesh.data.point.float64Data;
    for (let i = 0, k = 0; i < pointCount; i++, k += 3) {
      const altitude = x * xyz[k] + y * xyz[k + 1] + z * xyz[k + 2] - distance;
      if (altitude < -Geometry.smallMetricDistance) outsideBits[i] |= bit;
    }
  }

  private sortFacets(): void {
    const { mesh, outsideBits, wholeRuns } = this;
    const { facetCount } = mesh;
    const corners = mesh.data.pointIndexToRead;
    let isInRun = false;
    for (let facet = 0, i = 0; facet < facetCount; facet++) {
      const end = mesh.facetIndex1(facet);
      let anyBits = 0;
      let commonBits = ownBits;
      for (; i < end; i++) {
        const bits = outsideBits[corners[i]];
        anyBits |= bits;
        commonBits &= bits;
      }
      const isWhole = anyBits === 0;
      if (isWhole !== isInRun) {
        wholeRuns.push(facet);
        isInRun = isWhole;
      }
      if (!isWhole && commonBits === 0) this.cutFacet(facet);
    }
    if (isInRun) wholeRuns.push(facetCount);
  }

  // Facets that planes cut

  private cutFacet(facet: number): void {
    const { mesh, cutFacets } = this;
    const { pointIndexToRead: corners, edgeVisibleToRead: areVisible } = mesh.data;
    this.polygon.cornerCount = 0;
    for (let i = mesh.facetIndex0(facet); i < mesh.facetIndex1(facet); i++) {
      this.polygon.addCorner(corners[i], areVisible[i] ? 1 : 0);
    }
    for (const plane of this.planes) {
      this.rest.cornerCount = 0;
      if (!this.cutPolygon(this.polygon, plane, this.rest)) return;
      [this.polygon, this.rest] = [this.rest, this.polygon];
    }
    const { polygon } = this;
    for (let i = 0; i < polygon.cornerCount; i++) cutFacets.addCorner(polygon.corners[i], polygon.visible[i]);
    cutFacets.endFacet(facet);
  }

  /** Adds the corners inside a plane to the rest. Returns whether there is a rest. */
  private cutPolygon({ corners, visible, cornerCount }: FacetList, plane: ClipPlane, rest: FacetList): boolean {
    const firstSide = this.findSide(corners[0], plane);
    let side = firstSide;
    let hasInside = false;
    let hasOutside = false;
    for (let i = 0; i < cornerCount; i++) {
      const isLast = i + 1 === cornerCount;
      const vertex = corners[i];
      const next = isLast ? corners[0] : corners[i + 1];
      const nextSide = isLast ? firstSide : this.findSide(next, plane);
      if (side > 0) hasInside = true;
      else if (side < 0) hasOutside = true;
      // Where the facet leaves the inside, the cut begins. It is drawn.
      if (side >= 0) rest.addCorner(vertex, side === 0 && nextSide < 0 ? 1 : visible[i]);
      if (side * nextSide < 0) {
        if (side > 0) rest.addCorner(this.splitEdge(vertex, next, plane), 1);
        else rest.addCorner(this.splitEdge(next, vertex, plane), visible[i]);
      }
      side = nextSide;
    }
    return hasInside || !hasOutside;
  }

  /** 1 inside, 0 on the plane, -1 outside */
  private findSide(vertex: number, plane: ClipPlane): number {
    const altitude = this.measureAltitude(vertex, plane);
    return altitude > Geometry.smallMetricDistance ? 1 : altitude < -Geometry.smallMetricDistance ? -1 : 0;
  }

  private measureAltitude(vertex: number, plane: ClipPlane): number {
    const { pointCount, newPoints } = this;
    return vertex < pointCount
      ? this.mesh.data.point.evaluateUncheckedIndexPlaneAltitude(vertex, plane)
      : newPoints.evaluateUncheckedIndexPlaneAltitude(vertex - pointCount, plane);
  }

  /**
   * The vertex at which an edge passes through the plane. The same plane is the first to cut the edge for both of its
   * facets, so they share the vertex.
   */
  private splitEdge(insideVertex: number, outsideVertex: number, plane: ClipPlane): number {
    const key = getEdgeKey(insideVertex, outsideVertex);
    let vertex = this.splits.get(key);
    if (vertex !== undefined) return vertex;
    const altitude = this.measureAltitude(insideVertex, plane);
    const fraction = altitude / (altitude - this.measureAltitude(outsideVertex, plane));
    vertex = this.pointCount + this.newPoints.length;
    this.newPoints.push(this.getPoint(insideVertex).interpolate(fraction, this.getPoint(outsideVertex)));
    this.splits.set(key, vertex);
    return vertex;
  }

  private getPoint(vertex: number): Point3d {
    const { pointCount, newPoints } = this;
    return vertex < pointCount
      ? this.mesh.data.point.getPoint3dAtUncheckedPointIndex(vertex)
      : newPoints.getPoint3dAtUncheckedPointIndex(vertex - pointCount);
  }

  // The result

  /** Facets stay in their order. */
  private packMesh(): IndexedPolyface {
    const { mesh, pointCount, newPoints, wholeRuns, cutFacets } = this;
    const packer = new MeshPacker(pointCount + newPoints.length, cutFacets, mesh, wholeRuns);
    let cut = 0;
    for (let run = 0; run < wholeRuns.length; run += 2) {
      const first = cut;
      while (cut < cutFacets.count && cutFacets.tags[cut] < wholeRuns[run]) cut++;
      packer.addFacets(cutFacets, first, cut);
      packer.addFacetsOfMesh(mesh, wholeRuns[run], wholeRuns[run + 1]);
    }
    packer.addFacets(cutFacets, cut, cutFacets.count);
    return packer.createMesh([mesh.data.point, newPoints], mesh.twoSided);
  }
}

/** Kept between calls. */
const pointScratch = new Scratch((length) => new Uint8Array(length));
