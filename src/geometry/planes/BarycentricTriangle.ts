import { Geometry, PolygonLocation } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";

/** Where a point projects to on the plane of a triangle. Without `isValid` the other members mean nothing. */
export class TriangleLocationDetail {
  /** Whether the triangle has a plane. */
  isValid = false;
  /** The distance from the point to its projection, negative against the triangle's normal. */
  a = 0;
  /** The projection. */
  readonly world: Point3d = Point3d.createZero();
  /** The projection in barycentric coordinates. */
  readonly local: Point3d = Point3d.createZero();
  /** Where the projection is: on a vertex or an edge within the metric tolerance, else inside or outside. */
  classify: PolygonLocation = PolygonLocation.Unknown;

  /** An invalid detail. */
  static create(result?: TriangleLocationDetail): TriangleLocationDetail {
    if (!result) return new TriangleLocationDetail();
    result.isValid = false;
    result.a = 0;
    result.world.setZero();
    result.local.setZero();
    result.classify = PolygonLocation.Unknown;
    return result;
  }
}

/**
 * A triangle in barycentric coordinates: (b0, b1, b2), which sum up to 1, represent the point b0·p0 + b1·p1 + b2·p2. Move
 * its vertices only with `set`, which keeps the edge lengths true.
 */
export class BarycentricTriangle {
  readonly points: readonly [Point3d, Point3d, Point3d];
  /** Squared length of the edge opposite each vertex. */
  readonly edgeLength2: [number, number, number] = [0, 0, 0];

  private static readonly workVector0 = Vector3d.createZero();
  private static readonly workVector1 = Vector3d.createZero();

  /** Keeps the points themselves, not copies. */
  constructor(point0: Point3d, point1: Point3d, point2: Point3d) {
    this.points = [point0, point1, point2];
    this.computeEdgeLengths();
  }

  static createXYZXYZXYZ(
    x0: number,
    y0: number,
    z0: number,
    x1: number,
    y1: number,
    z1: number,
    x2: number,
    y2: number,
    z2: number,
    result?: BarycentricTriangle,
  ): BarycentricTriangle {
    if (!result) {
      return new BarycentricTriangle(new Point3d(x0, y0, z0), new Point3d(x1, y1, z1), new Point3d(x2, y2, z2));
    }
    result.points[0].set(x0, y0, z0);
    result.points[1].set(x1, y1, z1);
    result.points[2].set(x2, y2, z2);
    result.computeEdgeLengths();
    return result;
  }

  /** Copies the points; a missing one counts as the origin. */
  set(point0?: XYAndZ, point1?: XYAndZ, point2?: XYAndZ): void {
    this.points[0].setFrom(point0);
    this.points[1].setFrom(point1);
    this.points[2].setFrom(point2);
    this.computeEdgeLengths();
  }

  /** The squared length of the edge opposite a vertex. */
  edgeLengthSquared(vertexIndex: number): number {
    return this.edgeLength2[Geometry.cyclic3dAxis(vertexIndex)];
  }

  /**
   * The vertex-to-edge regions outside the triangle, bounded by the extended edges: the index of the edge that a point
   * is beyond, or -1.
   */
  static isInRegionBeyondEdge(b0: number, b1: number, b2: number): -1 | 0 | 1 | 2 {
    if (b0 < 0 && b1 >= 0 && b2 >= 0) return 0;
    if (b0 >= 0 && b1 < 0 && b2 >= 0) return 1;
    return b0 >= 0 && b1 >= 0 && b2 < 0 ? 2 : -1;
  }

  /** The index of the vertex that a point is beyond, between the two edges extended over it, or -1. */
  static isInRegionBeyondVertex(b0: number, b1: number, b2: number): -1 | 0 | 1 | 2 {
    if (b1 < 0 && b2 < 0) return 0;
    if (b0 < 0 && b2 < 0) return 1;
    return b0 < 0 && b1 < 0 ? 2 : -1;
  }

  /** Projects a point onto the plane of the triangle. */
  pointToFraction(point: XYAndZ, result?: TriangleLocationDetail): TriangleLocationDetail {
    const detail = TriangleLocationDetail.create(result);
    const [p0, p1, p2] = this.points;
    const normal = p0.crossProductToPoints(p1, p2, BarycentricTriangle.workVector0);
    const area = normal.magnitude();
    if (this.isFlat(area)) return detail;
    normal.scaleInPlace(1 / area);
    const { world, local } = detail;
    detail.isValid = true;
    detail.a = normal.dotProductStartEnd(point, p0);
    world.set(point.x + detail.a * normal.x, point.y + detail.a * normal.y, point.z + detail.a * normal.z);
    // Each coordinate is the share of the area that the projection spans with the opposite edge.
    const product = BarycentricTriangle.workVector1;
    const b1 = normal.dotProduct(p0.crossProductToPoints(world, p2, product)) / area;
    const b2 = normal.dotProduct(p0.crossProductToPoints(p1, world, product)) / area;
    local.set(1 - b1 - b2, b1, b2);
    detail.classify = this.classify(local, world, area);
    return detail;
  }

  /** The squared distance between two points in barycentric coordinates. */
  distanceSquared(a0: number, a1: number, a2: number, b0: number, b1: number, b2: number): number {
    const d0 = b0 - a0;
    const d1 = b1 - a1;
    const d2 = b2 - a2;
    const squares = this.edgeLength2;
    return -squares[0] * d1 * d2 - squares[1] * d2 * d0 - squares[2] * d0 * d1;
  }

  /** The vertex nearest to a point in barycentric coordinates. */
  closestVertexIndex(b0: number, b1: number, b2: number): 0 | 1 | 2 {
    const to0 = this.distanceSquared(1, 0, 0, b0, b1, b2);
    const to1 = this.distanceSquared(0, 1, 0, b0, b1, b2);
    const to2 = this.distanceSquared(0, 0, 1, b0, b1, b2);
    if (to0 <= to1 && to0 <= to2) return 0;
    return to1 <= to2 ? 1 : 2;
  }

  /** The dot product of the two edges that leave a vertex, whose index is taken cyclically. */
  dotProductOfEdgeVectorsAtVertex(baseVertexIndex: number): number {
    const i = Geometry.cyclic3dAxis(baseVertexIndex);
    return this.points[i].dotVectorsToTargets(
      this.points[Geometry.cyclic3dAxis(i + 1)],
      this.points[Geometry.cyclic3dAxis(i + 2)],
    );
  }

  /** Positive when the normals of the two triangles point to the same side, 0 for perpendicular planes. */
  dotProductOfCrossProductsFromOrigin(other: BarycentricTriangle): number {
    const [p0, p1, p2] = this.points;
    const [q0, q1, q2] = other.points;
    const normal = p0.crossProductToPoints(p1, p2, BarycentricTriangle.workVector0);
    return normal.dotProduct(q0.crossProductToPoints(q1, q2, BarycentricTriangle.workVector1));
  }

  centroid(result?: Point3d): Point3d {
    const [p0, p1, p2] = this.points;
    return Point3d.create((p0.x + p1.x + p2.x) / 3, (p0.y + p1.y + p2.y) / 3, (p0.z + p1.z + p2.z) / 3, result);
  }

  /** The centre of the circle through the vertices; the origin when they are on a line. */
  circumcenter(result?: Point3d): Point3d {
    const [p0, p1, p2] = this.points;
    const normal = p0.crossProductToPoints(p1, p2, BarycentricTriangle.workVector0);
    const area = normal.magnitude();
    if (this.isFlat(area)) return Point3d.createZero(result);
    // Relative to vertex 0, so that it is as exact far from the origin as near it
    const to1 = this.edgeLength2[2] / (2 * area * area);
    const to2 = this.edgeLength2[1] / (2 * area * area);
    const x = (p2.x - p0.x) * to1 - (p1.x - p0.x) * to2;
    const y = (p2.y - p0.y) * to1 - (p1.y - p0.y) * to2;
    const z = (p2.z - p0.z) * to1 - (p1.z - p0.z) * to2;
    return Point3d.create(
      p0.x + y * normal.z - z * normal.y,
      p0.y + z * normal.x - x * normal.z,
      p0.z + x * normal.y - y * normal.x,
      result,
    );
  }

  /** The point with these barycentric coordinates. */
  fractionToPoint(b0: number, b1: number, b2: number, result?: Point3d): Point3d {
    const [p0, p1, p2] = this.points;
    return Point3d.createAdd3Scaled(p0, b0, p1, b1, p2, b2, result);
  }

  /** Whether the vertices are on a line, going by twice the area. */
  private isFlat(doubleArea: number): boolean {
    const longest = Math.sqrt(Math.max(this.edgeLength2[0], this.edgeLength2[1], this.edgeLength2[2]));
    return doubleArea <= longest * Geometry.smallMetricDistance;
  }

  private classify(local: Point3d, world: Point3d, doubleArea: number): PolygonLocation {
    for (const vertex of this.points) if (world.isAlmostEqual(vertex)) return PolygonLocation.OnPolygonVertex;
    for (let i = 0; i < 3; i++) {
      const isBetweenEnds = local.at((i + 1) % 3) >= 0 && local.at((i + 2) % 3) >= 0;
      const distance = (local.at(i) * doubleArea) / Math.sqrt(this.edgeLength2[i]);
      if (isBetweenEnds && Geometry.isSmallMetricDistance(distance)) return PolygonLocation.OnPolygonEdgeInterior;
    }
    const isInside = local.x > 0 && local.y > 0 && local.z > 0;
    return isInside ? PolygonLocation.InsidePolygon : PolygonLocation.OutsidePolygon;
  }

  private computeEdgeLengths(): void {
    const [p0, p1, p2] = this.points;
    this.edgeLength2[0] = p1.distanceSquared(p2);
    this.edgeLength2[1] = p0.distanceSquared(p2);
    this.edgeLength2[2] = p0.distanceSquared(p1);
  }
}
