import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { PolygonOps } from "#geometry/polygons/PolygonOps.ts";
import type { HalfEdge } from "#geometry/topology/HalfEdge.ts";
import type { HalfEdgeGraph } from "#geometry/topology/HalfEdgeGraph.ts";
import { HalfEdgeMask } from "#geometry/topology/HalfEdgeMask.ts";
import { compressPolyface } from "./compressPolyface.ts";
import type { IndexedPolyface } from "./IndexedPolyface.ts";
import type { OffsetMeshOptions } from "./OffsetMeshOptions.ts";
import type { PolyfaceBuilderBase } from "./PolyfaceBuilderBase.ts";
import { convertToHalfEdgeGraph } from "./polyfaceEdges.ts";

/**
 * Moves the facets of a mesh along their normals, and closes the gaps that open between them.
 *
 * Each half-edge of the graph represents a sector, the corner of one facet at one vertex. The sectors around a vertex form
 * runs that end at edges with a chamfer and at the boundary. All sectors of a run move to one point, where their moved
 * facets meet. What is then between the runs of an edge or a vertex becomes a facet.
 */
export class OffsetMeshContext {
  private readonly graph: HalfEdgeGraph;
  private readonly distance: number;
  private readonly smoothSingleCosine: number;
  private readonly chamferCosine: number;
  private readonly smoothAccumulatedCosine: number;
  /** Set on both sides of edges with a chamfer. */
  private readonly chamferMask: number;

  private constructor(graph: HalfEdgeGraph, distance: number, options: OffsetMeshOptions) {
    this.graph = graph;
    this.distance = distance;
    this.smoothSingleCosine = Math.cos(options.smoothSingleAngleBetweenNormals.radians) - angleNoise;
    this.chamferCosine = Math.cos(options.chamferAngleBetweenNormals.radians) - angleNoise;
    this.smoothAccumulatedCosine = Math.cos(options.smoothAccumulatedAngleBetweenNormals.radians) - angleNoise;
    this.chamferMask = graph.grabMask(true);
  }

  /** Adds the moved facets of the source to the builder. A positive distance moves them to the side of their normals. */
  static buildOffsetMeshWithEdgeChamfers(
    source: IndexedPolyface,
    builder: PolyfaceBuilderBase,
    signedDistance: number,
    options: OffsetMeshOptions,
  ): void {
    // Neighbours are known by their points.
    const mesh = source.clone();
    compressPolyface(mesh);
    const context = new OffsetMeshContext(convertToHalfEdgeGraph(mesh), signedDistance, options);
    context.setFacetNormals();
    context.markChamferEdges();
    context.graph.announceVertexLoops((_, vertex) => {
      context.moveSectorsAroundVertex(vertex);
      return true;
    });
    context.announceFacetsAroundFaces(builder);
    context.announceFacetsAroundEdges(builder);
    context.announceFacetsAroundVertices(builder);
  }

  /** The normal of each facet goes to the `faceTag` of its half-edges. Facets without area have none. */
  private setFacetNormals(): void {
    for (const face of this.graph.collectFaceLoops()) {
      if (face.isMaskSet(HalfEdgeMask.EXTERIOR)) continue;
      const points = new GrowableXYZArray();
      face.announceEdgesInFace((node) => points.push(node));
      const normal = new Vector3d();
      if (!PolygonOps.unitNormal(points, normal)) continue;
      face.announceEdgesInFace((node) => {
        node.faceTag = normal;
      });
    }
  }

  /** Only an edge that opens while its facets move can have a chamfer. */
  private markChamferEdges(): void {
    for (const node of this.graph.allHalfEdges) {
      const normal = getFacetNormal(node);
      const otherNormal = getFacetNormal(node.edgeMate);
      if (!normal || !otherNormal || normal.dotProduct(otherNormal) >= this.chamferCosine) continue;
      const opening = normal.tripleProduct(otherNormal, node.vectorToFaceSuccessor());
      if (opening * this.distance > 0) node.setMaskAroundEdge(this.chamferMask);
    }
  }

  // Vertices

  private moveSectorsAroundVertex(vertex: HalfEdge): void {
    // A run begins with the sector to the left of an edge that ends the one before.
    let start = vertex;
    do {
      if (this.isRunStart(start)) break;
      start = start.vertexSuccessor;
    } while (start !== vertex);
    let run: HalfEdge[] = [];
    let node = start;
    do {
      if (this.isRunStart(node) && run.length > 0) {
        this.moveRun(run);
        run = [];
      }
      if (!node.isMaskSet(HalfEdgeMask.EXTERIOR)) run.push(node);
      node = node.vertexSuccessor;
    } while (node !== start);
    if (run.length > 0) this.moveRun(run);
  }

  private isRunStart(node: HalfEdge): boolean {
    return node.isMaskSet(this.chamferMask | HalfEdgeMask.EXTERIOR) || node.edgeMate.isMaskSet(HalfEdgeMask.EXTERIOR);
  }

  /** Gives all sectors of a run one point. */
  private moveRun(run: readonly HalfEdge[]): void {
    const normals = this.listSmoothNormals(run);
    const point = run[0].getPoint3d();
    const average = sumVectors(normals).normalize();
    if (average && normals.every((normal) => normal.dotProduct(average) >= this.smoothAccumulatedCosine)) {
      point.addScaledInPlace(average, this.distance);
    } else {
      point.addInPlace(findMeetingPlace(normals, this.distance));
    }
    for (const node of run) node.edgeTag = point;
  }

  /** The normals of the run's facets, with one for neighbours that are turned but little. */
  private listSmoothNormals(run: readonly HalfEdge[]): Vector3d[] {
    const groups: Vector3d[][] = [];
    let last: Vector3d | undefined;
    for (const node of run) {
      const normal = getFacetNormal(node);
      if (!normal) continue;
      if (last && normal.dotProduct(last) >= this.smoothSingleCosine) groups[groups.length - 1].push(normal);
      else groups.push([normal]);
      last = normal;
    }
    return groups.flatMap((group) => sumVectors(group).normalize() ?? []);
  }

  // Facets

  private announceFacetsAroundFaces(builder: PolyfaceBuilderBase): void {
    for (const face of this.graph.collectFaceLoops()) {
      if (!face.isMaskSet(HalfEdgeMask.EXTERIOR)) addPolygon(builder, face.collectAroundFace(getSectorPoint));
    }
  }

  private announceFacetsAroundEdges(builder: PolyfaceBuilderBase): void {
    this.graph.announceEdges((_, node) => {
      if (!node.isMaskSet(this.chamferMask)) return true;
      const mate = node.edgeMate;
      const corners = [node.faceSuccessor, node, mate.faceSuccessor, mate];
      addPolygon(builder, corners.map(getSectorPoint));
      return true;
    });
  }

  private announceFacetsAroundVertices(builder: PolyfaceBuilderBase): void {
    this.graph.announceVertexLoops((_, vertex) => {
      if (!vertex.findMaskAroundVertex(HalfEdgeMask.EXTERIOR)) {
        addPolygon(builder, vertex.collectAroundVertex(getSectorPoint));
      }
      return true;
    });
  }
}

/** Cosines may be off by this much through rounding: an angle at the limit still counts as below it. */
const angleNoise = 1e-9;
/** Directions in which the normals of a vertex differ less than this, of 1, say nothing about where facets meet. */
const smallestSpread = 1e-4;

function getFacetNormal(node: HalfEdge): Vector3d | undefined {
  return node.faceTag instanceof Vector3d ? node.faceTag : undefined;
}

function getSectorPoint(node: HalfEdge): Point3d {
  return node.edgeTag instanceof Point3d ? node.edgeTag : node.getPoint3d();
}

function sumVectors(vectors: readonly Vector3d[]): Vector3d {
  return vectors.reduce((sum, vector) => sum.plus(vector), Vector3d.createZero());
}

/**
 * The shortest vector that leads to planes at a distance along these normals: to all of three or fewer, and as close as it
 * can to more.
 */
function findMeetingPlace(normals: readonly Vector3d[], distance: number): Vector3d {
  const products = new Matrix3d();
  for (const normal of normals) products.addScaledOuterProductInPlace(normal, normal, 1);
  const axes = Matrix3d.createIdentity();
  const spreads = Vector3d.createZero();
  const place = Vector3d.createZero();
  if (!products.symmetricEigenvectors(axes, spreads)) return place;
  const target = sumVectors(normals);
  for (const [i, spread] of spreads.toArray().entries()) {
    if (spread < smallestSpread * normals.length) continue;
    const axis = axes.getColumn(i);
    place.addScaledInPlace(axis, (distance * target.dotProduct(axis)) / spread);
  }
  return place;
}

/** Adds the points that differ from their neighbours, if they make a polygon. */
function addPolygon(builder: PolyfaceBuilderBase, points: readonly Point3d[]): void {
  const distinct = points.filter((point, i) => !isSamePoint(point, points[(i + 1) % points.length]));
  if (distinct.length > 2) builder.addPolygon(distinct);
}

function isSamePoint(a: Point3d, b: Point3d): boolean {
  return a === b || a.distance(b) <= Geometry.smallMetricDistance;
}
