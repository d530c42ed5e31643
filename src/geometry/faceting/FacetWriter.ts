import type { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d, type Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { FacetBuffer } from "#geometry/mesh/FacetBuffer.ts";
import type { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import type { RegionFacets } from "#geometry/solids/RegionFacets.ts";

/** Corners side by side, by their indices in the mesh. Those of normals and parameters are there when the mesh has them. */
export interface FacetRow {
  readonly points: readonly number[];
  readonly normals?: readonly number[];
  readonly params?: readonly number[];
}

/**
 * Writes strips of facets between rows of corners, and caps, into a mesh. Facets share their points, so a closed surface
 * has no seams.
 *
 * Callers say on which side the surface's outside is. Normals are given as they point for a builder that isn't reversed.
 */
export class FacetWriter {
  readonly options: StrokeOptions;
  private readonly mesh: IndexedPolyface;
  private readonly isReversed: boolean;
  /** For each finished face, the number of facets in the mesh up to its last one. */
  private readonly faceEnds: number[] = [];

  constructor(mesh: IndexedPolyface, options: StrokeOptions, isReversed: boolean) {
    this.mesh = mesh;
    this.options = options;
    this.isReversed = isReversed;
    // There may be facets of a surface that failed.
    buffer.clear();
  }

  /** Puts the facets and faces into the mesh. Only one writer can have facets at a time. */
  flush(): void {
    if (buffer.facetCount > 0) this.mesh.addFacets(buffer);
    buffer.clear();
    for (const end of this.faceEnds) this.mesh.setNewFaceData(end);
    this.faceEnds.length = 0;
  }

  get needNormals(): boolean {
    return this.mesh.data.normal !== undefined;
  }
  get needParams(): boolean {
    return this.mesh.data.param !== undefined;
  }

  /** Makes a face of the facets since the last one. */
  endFace(): void {
    const end = this.mesh.facetCount + buffer.facetCount;
    if (end > 0) this.faceEnds.push(end);
  }

  // Data

  /** Makes room for this many more points, which is faster than growing. */
  reservePoints(count: number): void {
    const { point } = this.mesh.data;
    point.ensureCapacity(point.length + count, point.length > 0);
  }

  /**
   * Adds points, and returns the index of each.
   * @param previous the indices of a row whose points may be the same, as on the axis of a rotation
   */
  addPoints(coordinates: ArrayLike<number>, transform?: Transform, previous?: readonly number[]): number[] {
    const indices: number[] = [];
    const point = new Point3d();
    this.reservePoints(coordinates.length / 3);
    for (let i = 0; i < coordinates.length; i += 3) {
      point.set(coordinates[i], coordinates[i + 1], coordinates[i + 2]);
      transform?.multiplyPoint3d(point, point);
      indices.push(this.findOrAddPoint(point, indices.at(-1), previous?.[i / 3]));
    }
    return indices;
  }

  /** Either index may be that of a point in the same place. */
  findOrAddPoint(point: Point3d, priorIndexA?: number, priorIndexB?: number): number {
    if (priorIndexA !== undefined && this.isSamePoint(priorIndexA, point)) return priorIndexA;
    if (priorIndexB !== undefined && this.isSamePoint(priorIndexB, point)) return priorIndexB;
    return this.mesh.addPointXYZ(point.x, point.y, point.z);
  }

  private isSamePoint(index: number, { x, y, z }: Point3d): boolean {
    const data = this.mesh.data.point.float64Data;
    const i = 3 * index;
    return (
      Math.abs(data[i] - x) <= Geometry.smallMetricDistance &&
      Math.abs(data[i + 1] - y) <= Geometry.smallMetricDistance &&
      Math.abs(data[i + 2] - z) <= Geometry.smallMetricDistance
    );
  }

  /** Adds vectors of any length as normals. A zero vector takes the normal before it. */
  addNormals(vectors: ArrayLike<number>, transform?: Transform): number[] {
    const { normal: normals } = this.mesh.data;
    normals?.ensureCapacity(normals.length + vectors.length / 3, normals.length > 0);
    const indices: number[] = [];
    const coffs = transform?.matrix.coffs;
    let lastX = 0;
    let lastY = 0;
    let lastZ = 0;
    for (let i = 0; i < vectors.length; i += 3) {
      let x = vectors[i];
      let y = vectors[i + 1];
      let z = vectors[i + 2];
      if (coffs) {
        const [u, v, w] = [x, y, z];
        x = coffs[0] * u + coffs[1] * v + coffs[2] * w;
        y = coffs[3] * u + coffs[4] * v + coffs[5] * w;
        z = coffs[6] * u + coffs[7] * v + coffs[8] * w;
      }
      const length = Math.hypot(x, y, z);
      const scale = length > 0 ? (this.isReversed ? -1 : 1) / length : 0;
      x *= scale;
      y *= scale;
      z *= scale;
      const isNew = scale !== 0 && !(Math.abs(x - lastX) + Math.abs(y - lastY) + Math.abs(z - lastZ) < 1e-9);
      if (isNew || indices.length === 0) {
        this.mesh.addNormalXYZ(x, y, z);
        lastX = x;
        lastY = y;
        lastZ = z;
      }
      indices.push(this.mesh.data.normalCount - 1);
    }
    return indices;
  }

  addNormal(normal: Vector3d): number {
    return this.addNormals([normal.x, normal.y, normal.z])[0];
  }

  addParam(u: number, v: number): number {
    return this.mesh.addParamUV(u, v);
  }

  addParams(u: readonly number[], v: number): number[] {
    return u.map((value) => this.mesh.addParamUV(value, v));
  }

  // Facets

  /**
   * Adds the facets between two rows with the same number of corners. What has shrunk to a line or a point is left out.
   * @param flip the outside is where row A runs clockwise around the strip
   * @param mayBeSkew split quads whose corners are not in a plane
   */
  addStrip(rowA: FacetRow, rowB: FacetRow, flip: boolean = false, mayBeSkew: boolean = false): void {
    const isTurned = flip !== this.isReversed;
    const a = isTurned ? rowB : rowA;
    const b = isTurned ? rowA : rowB;
    const { points: pointsA } = a;
    const { points: pointsB } = b;
    const mustSplit = this.options.shouldTriangulate;
    const count = Math.min(pointsA.length, pointsB.length);
    for (let i = 0, j = 1; j < count; i = j++) {
      const a0 = pointsA[i];
      const a1 = pointsA[j];
      const b0 = pointsB[i];
      const b1 = pointsB[j];
      const isQuad = a0 !== a1 && b0 !== b1 && a0 !== b0 && a1 !== b1;
      if (!isQuad) {
        // With a side of no length, a triangle is left, or nothing.
        if ((a0 === a1 && b0 === b1) || (a0 === b0 && a1 === b1)) continue;
        if (a0 === a1) this.addTriangle(a, i, b, j, b, i);
        else this.addTriangle(a, i, a, j, b, b0 === b1 || a1 === b1 ? i : j);
      } else if (mustSplit || (mayBeSkew && !this.isPlanar(a0, a1, b0, b1))) {
        this.addTriangle(a, i, a, j, b, j, false);
        this.addTriangle(b, j, b, i, a, i, false);
      } else {
        this.addQuad(a, b, i, j);
      }
    }
  }

  private addQuad(a: FacetRow, b: FacetRow, i: number, j: number): void {
    addCorner(a, i, true);
    addCorner(a, j, true);
    addCorner(b, j, true);
    addCorner(b, i, true);
    buffer.endFacet();
  }

  /** @param isLastEdgeVisible false for the diagonal of a quad */
  private addTriangle(
    rowA: FacetRow,
    a: number,
    rowB: FacetRow,
    b: number,
    rowC: FacetRow,
    c: number,
    isLastEdgeVisible: boolean = true,
  ): void {
    addCorner(rowA, a, true);
    addCorner(rowB, b, true);
    addCorner(rowC, c, isLastEdgeVisible);
    buffer.endFacet();
  }

  private isPlanar(a0: number, a1: number, b0: number, b1: number): boolean {
    const { point } = this.mesh.data;
    const origin = point.getPoint3dAtUncheckedPointIndex(a0);
    const toA1 = origin.vectorTo(point.getPoint3dAtUncheckedPointIndex(a1));
    const toB0 = origin.vectorTo(point.getPoint3dAtUncheckedPointIndex(b0));
    const toB1 = origin.vectorTo(point.getPoint3dAtUncheckedPointIndex(b1));
    const volume = toA1.crossProduct(toB0).dotProduct(toB1);
    return Math.abs(volume) <= Geometry.smallMetricDistance * toA1.crossProductMagnitude(toB0);
  }

  /**
   * Adds the triangles of a convex polygon.
   * @param row its corners, counterclockwise as seen from outside unless `flip` is set; the last may repeat the first
   */
  addConvexPolygon(row: FacetRow, flip: boolean): void {
    const isTurned = flip !== this.isReversed;
    const { points } = row;
    let count = points.length;
    while (count > 1 && points[count - 1] === points[0]) count--;
    for (let i = 1; i + 1 < count; i++) {
      const b = isTurned ? i + 1 : i;
      const c = isTurned ? i : i + 1;
      if (points[b] === points[c]) continue;
      const isFirst = i === 1;
      const isLast = i + 2 === count;
      addCorner(row, 0, isTurned ? isLast : isFirst);
      addCorner(row, b, true);
      addCorner(row, c, isTurned ? isFirst : isLast);
      buffer.endFacet();
    }
  }

  /**
   * Adds the facets of a region.
   * @param points the indices of the vertices of all its loops
   * @param localToWorld the frame in which the region is seen from the tip of the z axis
   * @param flip the outside is behind the region
   */
  addRegion(region: RegionFacets, points: readonly number[], localToWorld: Transform, flip: boolean): void {
    const { data } = this.mesh;
    const isTurned = flip !== this.isReversed;
    const { vertices, facetStarts, nextVertices } = region;
    const normal = data.normal && this.addNormal(localToWorld.matrix.columnZ().scale(flip ? -1 : 1));
    const params = data.param && this.addLocalParams(points, localToWorld);
    const facetCount = facetStarts ? facetStarts.length - 1 : vertices.length / 3;
    for (let facet = 0; facet < facetCount; facet++) {
      const start = facetStarts ? facetStarts[facet] : 3 * facet;
      const end = facetStarts ? facetStarts[facet + 1] : start + 3;
      for (let i = start; i < end; i++) {
        const corner = isTurned ? start + end - 1 - i : i;
        const vertex = vertices[corner];
        const nextCorner = isTurned ? corner - 1 : corner + 1;
        const next = vertices[nextCorner < start ? end - 1 : nextCorner === end ? start : nextCorner];
        const isOutline = nextVertices[vertex] === next || nextVertices[next] === vertex;
        buffer.addCorner(points[vertex], isOutline, normal, params?.[vertex]);
      }
      buffer.endFacet();
    }
  }

  /** Coordinates in a frame as parameters. */
  private addLocalParams(points: readonly number[], localToWorld: Transform): number[] {
    const worldToLocal = localToWorld.inverse();
    const point = new Point3d();
    return points.map((index) => {
      this.mesh.data.point.getPoint3dAtUncheckedPointIndex(index, point);
      worldToLocal?.multiplyPoint3d(point, point);
      return this.mesh.addParamUV(point.x, point.y);
    });
  }
}

function addCorner({ points, normals, params }: FacetRow, i: number, isEdgeVisible: boolean): void {
  buffer.addCorner(points[i], isEdgeVisible, normals?.[i], params?.[i]);
}

/** Empty except while a surface is written. */
const buffer = new FacetBuffer();
