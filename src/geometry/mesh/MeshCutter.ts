import { ClusterableArray } from "#geometry/arrays/clustering/ClusterableArray.ts";
import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { ClipPlane } from "#geometry/clip/ClipPlane.ts";
import type { ConvexClipPlaneSet } from "#geometry/clip/ConvexClipPlaneSet.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { type Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { coverSection, getEdgeEnds, getEdgeKey, mergeVertices, SectionEdges } from "./coverSection.ts";
import { FacetList } from "./FacetList.ts";
import { IndexedPolyface } from "./IndexedPolyface.ts";
import { listFacets } from "./listFacets.ts";
import { type FacetRuns, MeshPacker } from "./MeshPacker.ts";
import type { PolyfaceSource } from "./polyfaceMeasures.ts";
import { type FacetsAside, setAside } from "./setAside.ts";

/** The tags of facets that cover cuts. Those of the source have their index as tag. */
const Cover = {
  /** Between what is inside and what is outside. */
  Visible: -1,
  /** The same on an `interior` plane. It closes what later planes cut, and doesn't get into results. */
  Hidden: -2,
  /** The same two, within the convex set that is being cut out. */
  NewVisible: -3,
  NewHidden: -4,
} as const;

/** Where a facet of the source has parts. */
const Part = { Inside: 1, Outside: 2 } as const;

/**
 * Cuts a mesh by convex sets, one after the other, and keeps what is inside any of them and the rest. Facets are taken to be
 * convex.
 *
 * All facets go on sharing their vertices by index, and an edge that is cut for one facet gets the same new vertex for its
 * neighbour. So a closed mesh gives closed meshes when its cuts are covered.
 */
export class MeshCutter {
  private readonly points: GrowableXYZArray;
  private readonly source: FacetList;
  /** Facets that are neither in the source nor cut. */
  private readonly aside: FacetsAside | undefined;
  private readonly coversCuts: boolean;
  private readonly twoSided: boolean;
  private inside = new FacetList();
  /** What is in none of the sets so far, with covers where they were cut out. */
  private outside: FacetList;
  /** The vertex that splits an edge, by the key of the edge. */
  private readonly splits = new Map<number, number>();
  private planeCount = 0;
  /** For the current plane and each vertex: 1 inside, 0 on the plane, -1 outside. */
  private sides = new Int8Array(0);
  private _hasSeparateVertices = false;

  /**
   * @param coversCuts close the parts of a closed mesh where it is cut
   * @param mergesVertices have facets share the vertices that are at the same place
   * @param setsToCut all sets that will be cut out, which makes cutting a large mesh faster
   */
  constructor(
    source: PolyfaceSource,
    coversCuts: boolean,
    mergesVertices: boolean = false,
    setsToCut?: readonly ConvexClipPlaneSet[],
  ) {
    this.aside = setsToCut && source instanceof IndexedPolyface ? setAside(source, setsToCut) : undefined;
    if (this.aside) [this.source, this.points] = [this.aside.near, this.aside.mesh.data.point.clone()];
    else [this.source, this.points] = listFacets(source);
    if (mergesVertices) {
      const clusters = ClusterableArray.clusterGrowablePoint3dArray(this.points);
      clusters.growablePackedPoints.clone(this.points);
      this.source = this.source.cloneWithVertices(clusters.oldToNew);
    }
    this.coversCuts = coversCuts;
    this.twoSided = source.twoSided;
    this.outside = this.source;
  }

  /** Whether cuts met at different vertices at the same place. The parts are closed only if such vertices are merged. */
  get hasSeparateVertices(): boolean {
    return this._hasSeparateVertices;
  }

  /** Takes what is inside the set from the rest. */
  cutOut(set: ConvexClipPlaneSet): void {
    const outside = new FacetList(this.outside.count, this.outside.cornerCount);
    let current = this.insertSplits(this.outside);
    for (const plane of set.planes) {
      if (current.count === 0) break;
      const next = new FacetList(current.count, current.cornerCount);
      this.split(current, plane, next, outside);
      current = next;
    }
    if (!this.coversCuts && this.inside.count === 0) {
      this.inside = current;
    } else {
      for (let facet = 0; facet < current.count; facet++) {
        const tag = current.tags[facet];
        if (tag >= 0) this.inside.addFacet(current, facet);
        // The covers of earlier sets are between two sets now, and so gone.
        else if (tag === Cover.NewVisible) outside.addReversedFacet(current, facet, Cover.Visible);
        else if (tag === Cover.NewHidden) outside.addReversedFacet(current, facet, Cover.Hidden);
      }
    }
    this.outside = outside;
  }

  /** A mesh with the points and facets of one side. A facet of the source that is there as a whole comes in one piece. */
  createMesh(isInside: boolean): IndexedPolyface {
    let facets = isInside ? this.inside : this.outside;
    if (this.coversCuts || this.planeCount > 1) {
      const parts = this.findParts();
      const whole = isInside ? Part.Inside : Part.Outside;
      const result = new FacetList(facets.count, facets.cornerCount);
      for (let facet = 0; facet < facets.count; facet++) {
        const tag = facets.tags[facet];
        if (tag === Cover.Visible) result.addFacet(facets, facet);
        if (tag < 0 || parts[tag] === 0) continue;
        if (parts[tag] !== whole) {
          result.addFacet(facets, facet);
          continue;
        }
        result.addFacet(this.source, tag);
        parts[tag] = 0;
      }
      if (isInside) {
        for (let facet = 0; facet < this.outside.count; facet++) {
          if (this.outside.tags[facet] === Cover.Visible) result.addReversedFacet(this.outside, facet, Cover.Visible);
        }
      }
      facets = this.planeCount > 1 ? this.insertSplits(result, true) : result;
    }
    const { aside } = this;
    return this.packMesh(facets, aside && (isInside ? aside.inside : aside.outside));
  }

  /** What closes the cuts, facing out of what is inside. */
  createCovers(): IndexedPolyface {
    const covers = new FacetList();
    for (let facet = 0; facet < this.outside.count; facet++) {
      if (this.outside.tags[facet] === Cover.Visible) covers.addReversedFacet(this.outside, facet, Cover.Visible);
    }
    return this.packMesh(covers);
  }

  /** @param runs of the facets aside */
  private packMesh(facets: FacetList, runs: FacetRuns = []): IndexedPolyface {
    const mesh = this.aside?.mesh;
    const packer = new MeshPacker(this.points.length, facets, mesh, runs);
    for (let run = 0; mesh && run < runs.length; run += 2) packer.addFacetsOfMesh(mesh, runs[run], runs[run + 1]);
    packer.addFacets(facets, 0, facets.count);
    return packer.createMesh([this.points], this.twoSided);
  }

  /** The parts of each facet of the source on one side, by the index of the facet. */
  groupParts(isInside: boolean): Map<number, GrowableXYZArray[]> {
    const groups = new Map<number, GrowableXYZArray[]>();
    const { count, starts, corners, tags } = isInside ? this.inside : this.outside;
    for (let facet = 0; facet < count; facet++) {
      if (tags[facet] < 0) continue;
      const polygon = new GrowableXYZArray(starts[facet + 1] - starts[facet]);
      for (let i = starts[facet]; i < starts[facet + 1]; i++) {
        polygon.pushFromGrowableXYZArray(this.points, corners[i]);
      }
      const group = groups.get(tags[facet]);
      if (group) group.push(polygon);
      else groups.set(tags[facet], [polygon]);
    }
    return groups;
  }

  /** Announces each segment in which the facets meet a plane once. Facets in the plane give their outline. */
  static announceSection(
    source: PolyfaceSource,
    plane: ClipPlane,
    announce: (start: Point3d, end: Point3d) => void,
  ): void {
    const cutter = new MeshCutter(source, false);
    const { points } = cutter;
    const facets = new FacetList();
    cutter.split(cutter.source, plane, facets);
    const segments: { start: number; end: number; isFlat: boolean }[] = [];
    const { starts, corners } = facets;
    for (let facet = 0; facet < facets.count; facet++) {
      let isFlat = true;
      const first = segments.length;
      for (let i = starts[facet]; i < starts[facet + 1]; i++) {
        const start = corners[i];
        const end = corners[i + 1 < starts[facet + 1] ? i + 1 : starts[facet]];
        if (cutter.sides[start] !== 0) isFlat = false;
        else if (cutter.sides[end] === 0) segments.push({ start, end, isFlat: true });
      }
      if (!isFlat) for (const segment of segments.slice(first)) segment.isFlat = false;
    }
    // Edges between two facets in the plane are no part of the outline.
    const { merged } = mergeVertices(points, [...new Set(segments.flatMap(({ start, end }) => [start, end]))]);
    const flatCounts = new Map<number, number>();
    for (const { start, end, isFlat } of segments) {
      const key = getEdgeKey(merged.get(start) ?? start, merged.get(end) ?? end);
      flatCounts.set(key, isFlat ? (flatCounts.get(key) ?? 0) + 1 : Number.NEGATIVE_INFINITY);
    }
    for (const [key, flatCount] of flatCounts) {
      const [start, end] = getEdgeEnds(key);
      if (start === end || flatCount > 1) continue;
      announce(points.getPoint3dAtUncheckedPointIndex(start), points.getPoint3dAtUncheckedPointIndex(end));
    }
  }

  // Splitting

  private split(facets: FacetList, plane: ClipPlane, inside: FacetList, outside?: FacetList): void {
    const section = this.coversCuts ? new SectionEdges() : undefined;
    this.planeCount++;
    this.findSides(plane);
    const { starts, corners, tags } = facets;
    for (let facet = 0; facet < facets.count; facet++) {
      const { sides } = this;
      let hasInside = false;
      let hasOutside = false;
      let isTouching = false;
      for (let i = starts[facet]; i < starts[facet + 1]; i++) {
        const side = sides[corners[i]];
        if (side > 0) hasInside = true;
        else if (side < 0) hasOutside = true;
        else isTouching = true;
      }
      if (hasInside && hasOutside) {
        this.splitFacet(facets, facet, plane, inside, outside);
      } else if (hasOutside || (!hasInside && section && this.measureAcross(facets, facet, plane) > 0)) {
        if (outside && tags[facet] > Cover.NewVisible) outside.addFacet(facets, facet);
        continue;
      } else {
        inside.addFacet(facets, facet);
        if (!isTouching) continue;
      }
      if (section) this.addSectionEdges(inside, inside.count - 1, section);
    }
    if (!section) return;
    const hasMerged = coverSection(section, plane, this.points, (a, b, c, boundary) => {
      inside.addCorner(a, boundary & 1);
      inside.addCorner(b, (boundary >> 1) & 1);
      inside.addCorner(c, (boundary >> 2) & 1);
      inside.endFacet(Cover.NewVisible);
      // A facet without width can't be seen, but joins others along a line.
      const facet = inside.count - 1;
      if (plane.interior && this.measureAcross(inside, facet, plane) < 0) inside.tags[facet] = Cover.NewHidden;
    });
    if (hasMerged) this._hasSeparateVertices = true;
  }

  private findSides(plane: ClipPlane): void {
    const count = this.points.length;
    if (this.sides.length < count) this.sides = new Int8Array(count + (count >> 1) + 16);
    const { sides } = this;
    const xyz = this.points.float64Data;
    const { x, y, z } = plane.inwardNormalRef;
    const { distance } = plane;
    const tolerance = Geometry.smallMetricDistance;
    for (let i = 0, k = 0; i < count; i++, k += 3) {
      const altitude = x * xyz[k] + y * xyz[k + 1] + z * xyz[k + 2] - distance;
      sides[i] = altitude > tolerance ? 1 : altitude < -tolerance ? -1 : 0;
    }
  }

  /** The size of a facet in the plane: positive when it is the surface of what is outside, 0 when it has no width. */
  private measureAcross(facets: FacetList, facet: number, plane: ClipPlane): number {
    const { starts, corners } = facets;
    const first = corners[starts[facet]];
    const normal = Vector3d.createZero();
    let length = 0;
    for (let i = starts[facet] + 1; i < starts[facet + 1]; i++) {
      this.points.accumulateCrossProductIndexIndexIndex(first, corners[i - 1], corners[i], normal);
      length = Math.max(length, this.points.distanceUncheckedIndexIndex(first, corners[i]));
    }
    const size = plane.velocity(normal);
    return Math.abs(size) > Geometry.smallMetricDistance * length ? size : 0;
  }

  private splitFacet(facets: FacetList, facet: number, plane: ClipPlane, inside: FacetList, outside?: FacetList): void {
    const { starts, corners, visible, tags } = facets;
    const start = starts[facet];
    const end = starts[facet + 1];
    for (let i = start; i < end; i++) {
      const vertex = corners[i];
      const next = corners[i + 1 < end ? i + 1 : start];
      const side = this.sides[vertex];
      const nextSide = this.sides[next];
      // Where a part leaves the boundary of the facet, the cut begins. It is drawn.
      if (side >= 0) inside.addCorner(vertex, side === 0 && nextSide < 0 ? 1 : visible[i]);
      if (side <= 0) outside?.addCorner(vertex, side === 0 && nextSide > 0 ? 1 : visible[i]);
      if (side * nextSide >= 0) continue;
      const middle = side > 0 ? this.splitEdge(vertex, next, plane) : this.splitEdge(next, vertex, plane);
      inside.addCorner(middle, side > 0 ? 1 : visible[i]);
      outside?.addCorner(middle, side < 0 ? 1 : visible[i]);
    }
    inside.endFacet(tags[facet]);
    // Covers end where the set ends.
    if (tags[facet] > Cover.NewVisible) outside?.endFacet(tags[facet]);
    else outside?.dropCorners();
  }

  /** The vertex at which an edge passes through the plane. */
  private splitEdge(insideVertex: number, outsideVertex: number, plane: ClipPlane): number {
    const { points } = this;
    const key = getEdgeKey(insideVertex, outsideVertex);
    const known = this.splits.get(key);
    if (known !== undefined) {
      // An earlier plane may have split an edge that a cover has again. Its part that passes through this plane is split.
      const side = this.sides[known];
      if (side === 0) return known;
      const [vertex, end] =
        side > 0
          ? [this.splitEdge(known, outsideVertex, plane), insideVertex]
          : [this.splitEdge(insideVertex, known, plane), outsideVertex];
      this.splits.set(getEdgeKey(vertex, end), known);
      return vertex;
    }
    const altitude = points.evaluateUncheckedIndexPlaneAltitude(insideVertex, plane);
    const fraction = altitude / (altitude - points.evaluateUncheckedIndexPlaneAltitude(outsideVertex, plane));
    const vertex = points.length;
    points.pushInterpolatedFromGrowableXYZArray(points, insideVertex, fraction, outsideVertex);
    this.splits.set(key, vertex);
    if (vertex >= this.sides.length) {
      const sides = new Int8Array(2 * vertex + 16);
      sides.set(this.sides);
      this.sides = sides;
    }
    this.sides[vertex] = 0;
    return vertex;
  }

  private addSectionEdges(facets: FacetList, facet: number, section: SectionEdges): void {
    const { starts, corners } = facets;
    const { sides } = this;
    let start = corners[starts[facet + 1] - 1];
    for (let i = starts[facet]; i < starts[facet + 1]; i++) {
      const end = corners[i];
      if (sides[start] === 0 && sides[end] === 0) section.add(start, end);
      start = end;
    }
  }

  // Results

  private findParts(): Uint8Array {
    const parts = new Uint8Array(this.source.count);
    for (const [{ count, tags }, part] of [
      [this.inside, Part.Inside],
      [this.outside, Part.Outside],
    ] as const) {
      for (let facet = 0; facet < count; facet++) if (tags[facet] >= 0) parts[tags[facet]] |= part;
    }
    return parts;
  }

  /**
   * Facets that were not cut may have neighbours that were: these get the new vertices on their common edges too.
   * @param usedOnly insert only vertices that are corners of some facet in the list
   */
  private insertSplits(facets: FacetList, usedOnly: boolean = false): FacetList {
    const { splits } = this;
    if (splits.size === 0) return facets;
    const { count, cornerCount, starts, corners, visible, tags } = facets;
    const isUsed = new Uint8Array(this.points.length).fill(usedOnly ? 0 : 1);
    for (let i = 0; i < cornerCount; i++) isUsed[corners[i]] = 1;
    const isSplitEnd = new Uint8Array(this.points.length);
    for (const key of splits.keys()) for (const vertex of getEdgeEnds(key)) isSplitEnd[vertex] = 1;

    const result = new FacetList(count, cornerCount);
    const insert = (start: number, end: number, isVisible: number) => {
      if (isSplitEnd[start] === 0 || isSplitEnd[end] === 0) return;
      const middle = splits.get(getEdgeKey(start, end));
      if (middle === undefined) return;
      insert(start, middle, isVisible);
      if (isUsed[middle] === 1) result.addCorner(middle, isVisible);
      insert(middle, end, isVisible);
    };
    for (let facet = 0; facet < count; facet++) {
      for (let i = starts[facet]; i < starts[facet + 1]; i++) {
        result.addCorner(corners[i], visible[i]);
        insert(corners[i], corners[i + 1 < starts[facet + 1] ? i + 1 : starts[facet]], visible[i]);
      }
      result.endFacet(tags[facet]);
    }
    return result;
  }
}
