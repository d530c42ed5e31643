import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { IndexedXYZCollection } from "#geometry/arrays/IndexedXYZCollection.ts";
import { Point3dArrayCarrier } from "#geometry/arrays/Point3dArrayCarrier.ts";
import type { LineString3d } from "#geometry/curves/LineString3d.ts";
import { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { AxisOrder, Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { FrameBuilder } from "#geometry/frames/FrameBuilder.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { PolygonOps } from "#geometry/polygons/PolygonOps.ts";
import type { HalfEdge } from "#geometry/topology/HalfEdge.ts";
import type { HalfEdgeGraph } from "#geometry/topology/HalfEdgeGraph.ts";
import { HalfEdgeMask } from "#geometry/topology/HalfEdgeMask.ts";
import { InsertedVertexZOptions } from "#geometry/topology/InsertedVertexZOptions.ts";
import { Triangulator } from "#geometry/topology/Triangulator.ts";
import { triangulatePoints } from "#geometry/topology/triangulatePoints.ts";
import { compressPolyface } from "./compressPolyface.ts";
import { GreedyTriangulationBetweenLineStrings } from "./GreedyTriangulationBetweenLineStrings.ts";
import type { SortableEdge } from "./IndexedEdgeMatcher.ts";
import { IndexedPolyface } from "./IndexedPolyface.ts";
import type { PolyfaceData } from "./PolyfaceData.ts";
import type { PolyfaceVisitor } from "./PolyfaceVisitor.ts";

/** A corner whose data is in the mesh already. */
export interface FacetSector {
  readonly xyz: Point3d;
  readonly xyzIndex: number;
  readonly normalIndex?: number;
  readonly uvIndex?: number;
}

/** The places of an edge's two corners in the index arrays. */
export interface EdgeIndices {
  readonly edgeIndexA: number;
  readonly edgeIndexB: number;
}

/**
 * Builds a mesh from polygons, fans, strips, graphs and other meshes. `PolyfaceBuilder` adds sweeps and solids to these.
 *
 * The options say which data the mesh has besides points. What an operation is not given, it finds itself: the normal of
 * the facet, and distances within the facet as parameters. Facets without three different corners are left out.
 */
export class PolyfaceBuilderBase {
  readonly options: StrokeOptions;
  private _polyface: IndexedPolyface;
  private _isReversed = false;

  /** Keeps the options themselves. */
  protected constructor(options?: StrokeOptions) {
    this.options = options ?? createDefaultOptions();
    this._polyface = createMesh(this.options);
  }

  /** A builder with an empty mesh. Without options, facets have points only, and circles become polygons of 16 sides. */
  static create(options?: StrokeOptions): PolyfaceBuilderBase {
    return new PolyfaceBuilderBase(options);
  }

  // Whole meshes

  /** A mesh with a facet for each face of a graph that isn't `EXTERIOR`. */
  static graphToPolyface(graph: HalfEdgeGraph, options?: StrokeOptions): IndexedPolyface {
    const builder = new PolyfaceBuilderBase(options);
    builder.addInteriorGraphFaces(graph);
    builder.endFace();
    return builder.claimPolyface(false);
  }

  /**
   * Triangulates one polygon in space.
   * @param localToWorld the frame in whose xy plane the polygon lies; by default it is found
   * @returns `undefined` for a polygon that crosses itself or has no area
   */
  static polygonToTriangulatedPolyface(
    points: readonly Point3d[],
    localToWorld: Transform | undefined = FrameBuilder.createFrameWithCCWPolygon(points),
  ): IndexedPolyface | undefined {
    const worldToLocal = localToWorld?.inverse();
    if (!localToWorld || !worldToLocal) return undefined;
    const localPoints = worldToLocal.multiplyPoint3dArray(points);
    const graph = Triangulator.createTriangulatedGraphFromSingleLoop(localPoints);
    if (!graph) return undefined;
    const mesh = PolyfaceBuilderBase.graphToPolyface(graph);
    mesh.tryTransformInPlace(localToWorld);
    return mesh;
  }

  /**
   * Triangulates points as seen from above. Of points closer in xy than `chordTol` of the options, the highest is kept.
   * @returns `undefined` when all points lie on a line
   */
  static pointsToTriangulatedPolyface(
    points: readonly XYAndZ[] | GrowableXYZArray,
    options?: StrokeOptions,
  ): IndexedPolyface | undefined {
    const { coordinates, triangles } =
      triangulatePoints(packPoints(points), InsertedVertexZOptions.ReplaceIfLarger, options?.chordTol) ?? {};
    if (!coordinates || !triangles) return undefined;
    const mesh = createMesh(options ?? StrokeOptions.createForFacets());
    const { data } = mesh;
    data.point.pushFrom(coordinates);
    if (data.param)
      for (let i = 0; i < coordinates.length; i += 3) data.param.pushXY(coordinates[i], coordinates[i + 1]);
    if (data.normal) mesh.addNormalXYZ(0, 0, 1);
    for (let i = 0; i < triangles.length; i++) {
      mesh.addPointIndex(triangles[i]);
      if (data.paramIndex) mesh.addParamIndex(triangles[i]);
      if (data.normalIndex) mesh.addNormalIndex(0);
      if (data.colorIndex) mesh.addColorIndex(mesh.addColor(0));
      if (i % 3 === 2) mesh.terminateFacet(false);
    }
    mesh.setNewFaceData();
    return mesh;
  }

  /** Whether facets are turned over. */
  protected get isReversed(): boolean {
    return this._isReversed;
  }

  /** The mesh while it is being built. */
  protected get polyface(): IndexedPolyface {
    return this._polyface;
  }

  /** Turns over all facets that are added from now on. Call it a second time to end that. */
  toggleReversedFacetFlag(): void {
    this._isReversed = !this._isReversed;
  }

  /**
   * Hands over the mesh. The builder goes on with an empty one.
   * @param compress merge equal points, normals and parameters, which tells neighbours that they are
   */
  claimPolyface(compress: boolean = true): IndexedPolyface {
    const mesh = this._polyface;
    this._polyface = createMesh(this.options);
    if (compress) compressPolyface(mesh);
    return mesh;
  }

  /** Makes a face of the facets since the last one. False when there are none. */
  endFace(): boolean {
    return this._polyface.setNewFaceData();
  }

  // Data, each with its index in the mesh

  addPoint(point: XYAndZ): number {
    return this._polyface.addPointXYZ(point.x, point.y, point.z);
  }

  addPointXYZ(x: number, y: number, z: number): number {
    return this._polyface.addPointXYZ(x, y, z);
  }

  /** The index that the line string keeps for its point, or else that of a new point. The index into it is trusted. */
  findOrAddPointInLineStringUnchecked(lineString: LineString3d, index: number): number {
    const { pointIndices, packedPoints } = lineString;
    if (pointIndices && index < pointIndices.length) return pointIndices.atUncheckedIndex(index);
    return this._polyface.addPointXYZ(
      packedPoints.getXAtUncheckedPointIndex(index),
      packedPoints.getYAtUncheckedPointIndex(index),
      packedPoints.getZAtUncheckedPointIndex(index),
    );
  }

  /**
   * The index of a surface normal of the line string, turned by the transform if one is given. `undefined` when the line
   * string has none. The prior indices are those of normals that may be the same.
   */
  findOrAddNormalInLineString(
    lineString: LineString3d,
    index: number,
    transform?: Transform,
    priorIndexA?: number,
    priorIndexB?: number,
  ): number | undefined {
    const normal = lineString.packedSurfaceNormals?.getVector3dAtCheckedVectorIndex(index, workNormal);
    if (!normal) return undefined;
    transform?.multiplyVector(normal, normal);
    return this._polyface.addNormal(normal, priorIndexA, priorIndexB);
  }

  // Facets from indices. Those of points come last, and end the facet.

  addIndexedTrianglePointIndexes(indexA: number, indexB: number, indexC: number, terminateFacet: boolean = true): void {
    this._polyface.addPointIndex(indexA);
    this._polyface.addPointIndex(this._isReversed ? indexC : indexB);
    this._polyface.addPointIndex(this._isReversed ? indexB : indexC);
    if (terminateFacet) this.terminateFacet();
  }

  addIndexedTriangleNormalIndexes(indexA: number, indexB: number, indexC: number): void {
    this._polyface.addNormalIndex(indexA);
    this._polyface.addNormalIndex(this._isReversed ? indexC : indexB);
    this._polyface.addNormalIndex(this._isReversed ? indexB : indexC);
  }

  addIndexedTriangleParamIndexes(indexA: number, indexB: number, indexC: number): void {
    this._polyface.addParamIndex(indexA);
    this._polyface.addParamIndex(this._isReversed ? indexC : indexB);
    this._polyface.addParamIndex(this._isReversed ? indexB : indexC);
  }

  addIndexedTriangleColorIndexes(indexA: number, indexB: number, indexC: number): void {
    this._polyface.addColorIndex(indexA);
    this._polyface.addColorIndex(this._isReversed ? indexC : indexB);
    this._polyface.addColorIndex(this._isReversed ? indexB : indexC);
  }

  /** Adds the quad between two edges that run side by side, from A0 to A1 and from B0 to B1. */
  addIndexedQuadPointIndexes(
    indexA0: number,
    indexA1: number,
    indexB0: number,
    indexB1: number,
    terminate: boolean = true,
  ): void {
    this._polyface.addPointIndex(indexA0);
    this._polyface.addPointIndex(this._isReversed ? indexB0 : indexA1);
    this._polyface.addPointIndex(indexB1);
    this._polyface.addPointIndex(this._isReversed ? indexA1 : indexB0);
    if (terminate) this.terminateFacet();
  }

  addIndexedQuadNormalIndexes(indexA0: number, indexA1: number, indexB0: number, indexB1: number): void {
    this._polyface.addNormalIndex(indexA0);
    this._polyface.addNormalIndex(this._isReversed ? indexB0 : indexA1);
    this._polyface.addNormalIndex(indexB1);
    this._polyface.addNormalIndex(this._isReversed ? indexA1 : indexB0);
  }

  addIndexedQuadParamIndexes(indexA0: number, indexA1: number, indexB0: number, indexB1: number): void {
    this._polyface.addParamIndex(indexA0);
    this._polyface.addParamIndex(this._isReversed ? indexB0 : indexA1);
    this._polyface.addParamIndex(indexB1);
    this._polyface.addParamIndex(this._isReversed ? indexA1 : indexB0);
  }

  addIndexedQuadColorIndexes(indexA0: number, indexA1: number, indexB0: number, indexB1: number): void {
    this._polyface.addColorIndex(indexA0);
    this._polyface.addColorIndex(this._isReversed ? indexB0 : indexA1);
    this._polyface.addColorIndex(indexB1);
    this._polyface.addColorIndex(this._isReversed ? indexA1 : indexB0);
  }

  addSectorTriangle(sectorA0: FacetSector, sectorA1: FacetSector, sectorA2: FacetSector): void {
    const { xyz: a } = sectorA0;
    const { xyz: b } = sectorA1;
    const { xyz: c } = sectorA2;
    if (a.isAlmostEqual(b) || b.isAlmostEqual(c) || c.isAlmostEqual(a)) return;
    if (this.options.needNormals) {
      const { normalIndex: normalA } = sectorA0;
      const { normalIndex: normalB } = sectorA1;
      const { normalIndex: normalC } = sectorA2;
      if (normalA !== undefined && normalB !== undefined && normalC !== undefined) {
        this.addIndexedTriangleNormalIndexes(normalA, normalB, normalC);
      }
    }
    if (this.options.needParams) {
      const { uvIndex: uvA } = sectorA0;
      const { uvIndex: uvB } = sectorA1;
      const { uvIndex: uvC } = sectorA2;
      if (uvA !== undefined && uvB !== undefined && uvC !== undefined)
        this.addIndexedTriangleParamIndexes(uvA, uvB, uvC);
    }
    this.addIndexedTrianglePointIndexes(sectorA0.xyzIndex, sectorA1.xyzIndex, sectorA2.xyzIndex);
  }

  /** Adds what is between two edges that run side by side: a quad, or two triangles when the options want these. */
  addSectorQuadA01B01(
    sectorA0: FacetSector,
    sectorA1: FacetSector,
    sectorB0: FacetSector,
    sectorB1: FacetSector,
  ): void {
    const isAPoint = sectorA0.xyz.isAlmostEqual(sectorA1.xyz);
    const isBPoint = sectorB0.xyz.isAlmostEqual(sectorB1.xyz);
    if (isAPoint && isBPoint) return;
    if (this.options.shouldTriangulate) {
      this.addSectorTriangle(sectorA0, sectorA1, sectorB1);
      this.addSectorTriangle(sectorB1, sectorB0, sectorA0);
      return;
    }
    // A quad with a side of no length is a triangle.
    if (isAPoint) {
      this.addSectorTriangle(sectorA0, sectorB1, sectorB0);
      return;
    }
    if (isBPoint) {
      this.addSectorTriangle(sectorA0, sectorA1, sectorB0);
      return;
    }
    if (this.options.needNormals) {
      const [a0, a1, b0, b1] = [sectorA0.normalIndex, sectorA1.normalIndex, sectorB0.normalIndex, sectorB1.normalIndex];
      if (a0 !== undefined && a1 !== undefined && b0 !== undefined && b1 !== undefined) {
        this.addIndexedQuadNormalIndexes(a0, a1, b0, b1);
      }
    }
    if (this.options.needParams) {
      const [a0, a1, b0, b1] = [sectorA0.uvIndex, sectorA1.uvIndex, sectorB0.uvIndex, sectorB1.uvIndex];
      if (a0 !== undefined && a1 !== undefined && b0 !== undefined && b1 !== undefined) {
        this.addIndexedQuadParamIndexes(a0, a1, b0, b1);
      }
    }
    this.addIndexedQuadPointIndexes(sectorA0.xyzIndex, sectorA1.xyzIndex, sectorB0.xyzIndex, sectorB1.xyzIndex);
  }

  // Facets from coordinates

  /** Adds the triangles between a point and the segments of a line string. */
  addTriangleFan(conePoint: XYAndZ, lineString: LineString3d, reverse: boolean): void {
    const count = lineString.numPoints();
    if (count < 3) return;
    if (reverse) this.toggleReversedFacetFlag();
    const coneIndex = this.addPoint(conePoint);
    let last = this.findOrAddPointInLineStringUnchecked(lineString, 0);
    for (let i = 1; i < count; i++) {
      const index = this.findOrAddPointInLineStringUnchecked(lineString, i);
      this.addIndexedTrianglePointIndexes(coneIndex, last, index);
      last = index;
    }
    if (reverse) this.toggleReversedFacetFlag();
  }

  /** Adds one facet. The last points may repeat the first. */
  addPolygon(points: readonly Point3d[], numPointsToUse: number = points.length): void {
    this.addPolygonCollection(new Point3dArrayCarrier(points as Point3d[]), numPointsToUse);
  }

  addPolygonGrowableXYZArray(points: GrowableXYZArray): void {
    this.addPolygonCollection(points, points.length);
  }

  private addPolygonCollection(points: IndexedXYZCollection, numPointsToUse: number): void {
    let count = numPointsToUse;
    while (count > 1 && points.almostEqualUncheckedIndexIndex(count - 1, 0)) count--;
    if (count < 3) return;
    for (let i = 0; i < count; i++) {
      const j = this._isReversed ? count - 1 - i : i;
      this._polyface.addPointIndex(
        this._polyface.addPointXYZ(
          points.getXAtUncheckedPointIndex(j),
          points.getYAtUncheckedPointIndex(j),
          points.getZAtUncheckedPointIndex(j),
        ),
      );
    }
    this.terminateFacet();
  }

  /** Adds a triangle, with a parameter and a normal for each corner when they are given and wanted. */
  addTriangleFacet(
    points: readonly XYAndZ[] | IndexedXYZCollection,
    params?: readonly XAndY[],
    normals?: readonly XYAndZ[],
  ): void {
    const corners = listPoints(points);
    if (corners.length >= 3) this.addCorners([0, 1, 2], corners, params, normals);
  }

  /** Adds a quad by its corners in order, or two triangles when the options want these. */
  addQuadFacet(
    points: readonly XYAndZ[] | IndexedXYZCollection,
    params?: readonly XAndY[],
    normals?: readonly XYAndZ[],
  ): void {
    const corners = listPoints(points);
    if (corners.length < 4) return;
    if (!this.options.shouldTriangulate) {
      this.addCorners([0, 1, 2, 3], corners, params, normals);
    } else if (isFirstDiagonalBetter(corners)) {
      this.addCorners([0, 1, 2], corners, params, normals);
      this.addCorners([0, 2, 3], corners, params, normals);
    } else {
      this.addCorners([0, 1, 3], corners, params, normals);
      this.addCorners([1, 2, 3], corners, params, normals);
    }
  }

  private addCorners(
    order: readonly number[],
    points: readonly XYAndZ[],
    params?: readonly XAndY[],
    normals?: readonly XYAndZ[],
  ): void {
    const mesh = this._polyface;
    const distinct = order.filter((corner, i) => !isSamePoint(points[corner], points[order[(i + 1) % order.length]]));
    if (distinct.length < 3) return;
    if (this._isReversed) distinct.reverse();
    let param: number | undefined;
    let normal: number | undefined;
    for (const corner of distinct) {
      if (this.options.needParams && params) {
        param = mesh.addParamUV(params[corner].x, params[corner].y, param);
        mesh.addParamIndex(param);
      }
      if (this.options.needNormals && normals) {
        normal = mesh.addNormal(normals[corner], normal);
        mesh.addNormalIndex(normal);
      }
      mesh.addPointIndex(mesh.addPoint(points[corner]));
    }
    this.terminateFacet();
  }

  /**
   * Adds triangles and quads by their points, and skips all else.
   * @param paramArray for each facet the parameters of its corners
   * @param normalArray for each facet the normals of its corners
   * @param endFace make one face of them
   */
  addCoordinateFacets(
    pointArray: readonly (readonly XYAndZ[])[],
    paramArray?: readonly (readonly XAndY[])[],
    normalArray?: readonly (readonly XYAndZ[])[],
    endFace: boolean = false,
  ): void {
    pointArray.forEach((points, i) => {
      if (points.length === 3) this.addTriangleFacet(points, paramArray?.[i], normalArray?.[i]);
      else if (points.length === 4) this.addQuadFacet(points, paramArray?.[i], normalArray?.[i]);
    });
    if (endFace) this.endFace();
  }

  /** Fills the strip between two polylines with triangles. */
  addGreedyTriangulationBetweenLineStrings(
    pointsA: readonly Point3d[] | IndexedXYZCollection,
    pointsB: readonly Point3d[] | IndexedXYZCollection,
  ): void {
    const context = GreedyTriangulationBetweenLineStrings.createContext();
    context.emitTriangles(asCollection(pointsA), asCollection(pointsB), ({ points }) => this.addTriangleFacet(points));
  }

  /** Adds a facet for each face of a graph, given by one half-edge. */
  addGraphFaces(faces: Iterable<HalfEdge>): void {
    for (const seed of faces) {
      let node = seed;
      do {
        this._polyface.addPointIndex(this.addPointXYZ(node.x, node.y, node.z));
        node = node.faceSuccessor;
      } while (node !== seed);
      this.terminateFacet();
    }
  }

  /** Adds a facet for each face of a graph that isn't `EXTERIOR`. Facets share their points as the faces do. */
  protected addInteriorGraphFaces(graph: HalfEdgeGraph): void {
    const pointIndices = new Map<number, number>();
    graph.announceFaceLoops((_, seed) => {
      if (seed.isMaskSet(HalfEdgeMask.EXTERIOR)) return true;
      let node = seed;
      do {
        let index = pointIndices.get(node.id);
        if (index === undefined) {
          index = this.addPointXYZ(node.x, node.y, node.z);
          let other = node;
          do {
            pointIndices.set(other.id, index);
            other = other.vertexSuccessor;
          } while (other !== node);
        }
        this._polyface.addPointIndex(index);
        node = node.faceSuccessor;
      } while (node !== seed);
      this.terminateFacet();
      return true;
    });
  }

  /** Copies the visitor's current facet with its normals, parameters and colours. */
  addFacetFromVisitor(visitor: PolyfaceVisitor): void {
    const mesh = this._polyface;
    const { options } = this;
    const count = visitor.numEdgesThisFacet;
    const { point, normal, param, color, edgeVisible } = visitor;
    const sign = this._isReversed ? -1 : 1;
    for (let i = 0; i < count; i++) {
      const corner = this._isReversed && i > 0 ? count - i : i;
      const edge = this._isReversed ? count - 1 - i : i;
      if (options.needNormals && normal) {
        mesh.addNormalIndex(
          mesh.addNormalXYZ(
            sign * normal.getXAtUncheckedPointIndex(corner),
            sign * normal.getYAtUncheckedPointIndex(corner),
            sign * normal.getZAtUncheckedPointIndex(corner),
          ),
        );
      }
      if (options.needParams && param) {
        mesh.addParamIndex(
          mesh.addParamUV(param.getXAtUncheckedPointIndex(corner), param.getYAtUncheckedPointIndex(corner)),
        );
      }
      if (options.needColors && color) mesh.addColorIndex(mesh.addColor(color[corner]));
      const index = mesh.addPointXYZ(
        point.getXAtUncheckedPointIndex(corner),
        point.getYAtUncheckedPointIndex(corner),
        point.getZAtUncheckedPointIndex(corner),
      );
      mesh.addPointIndex(index, edgeVisible[edge]);
    }
    this.terminateFacet();
  }

  /**
   * Copies all facets of another mesh.
   * @param reversed turn them over, with their normals
   */
  addIndexedPolyface(polyface: IndexedPolyface, reversed: boolean, transform?: Transform): void {
    const source = transform ? polyface.cloneTransformed(transform) : polyface;
    if (!source) return;
    const isTurned = reversed !== this._isReversed;
    const mesh = this._polyface;
    const { data } = source;
    if (!isTurned && mesh.data.pointCount === 0 && hasPointsOnly(mesh.data) && hasPointsOnly(data)) {
      this._polyface = source.clone();
      this._polyface.twoSided = mesh.twoSided;
      return;
    }
    const { pointIndexToRead: corners, edgeVisibleToRead: areVisible } = data;
    const { needNormals, needParams, needColors } = this.options;
    const firstPoint = mesh.data.pointCount;
    const firstNormal = mesh.data.normalCount;
    const firstParam = mesh.data.paramCount;
    const firstColor = mesh.data.colorCount;
    mesh.data.point.pushFromGrowableXYZArray(data.point);
    if (needNormals && data.normal && mesh.data.normal) {
      const normals = mesh.data.normal;
      normals.pushFromGrowableXYZArray(data.normal);
      if (isTurned) {
        const { float64Data } = normals;
        for (let i = 3 * firstNormal; i < normals.float64Length; i++) float64Data[i] = 0 - float64Data[i];
      }
    }
    if (needParams && data.param) mesh.data.param?.pushFromGrowableXYArray(data.param);
    if (needColors && data.color && mesh.data.color) for (const color of data.color) mesh.data.color.push(color);
    for (let facet = 0; facet < source.facetCount; facet++) {
      const start = source.facetIndex0(facet);
      const end = source.facetIndex1(facet);
      for (let i = start; i < end; i++) {
        const corner = isTurned && i > start ? start + end - i : i;
        const edge = isTurned ? start + end - 1 - i : i;
        if (needNormals && data.normalIndex) mesh.addNormalIndex(firstNormal + data.normalIndex[corner]);
        if (needParams && data.paramIndex) mesh.addParamIndex(firstParam + data.paramIndex[corner]);
        if (needColors && data.colorIndex) mesh.addColorIndex(firstColor + data.colorIndex[corner]);
        mesh.addPointIndex(firstPoint + corners[corner], Boolean(areVisible[edge]));
      }
      this.terminateFacet();
    }
  }

  /** Ends a facet, after adding the data that the mesh has and the facet wasn't given. */
  protected terminateFacet(): void {
    const mesh = this._polyface;
    const { data } = mesh;
    const { normalIndex, paramIndex, colorIndex } = data;
    const count = data.pointIndex.length;
    const isComplete =
      (!normalIndex || normalIndex.length >= count) &&
      (!paramIndex || paramIndex.length >= count) &&
      (!colorIndex || colorIndex.length >= count);
    if (!isComplete) this.addMissingIndices();
    mesh.terminateFacet();
  }

  private addMissingIndices(): void {
    const mesh = this._polyface;
    const { point, pointIndex, normalIndex, paramIndex, colorIndex } = mesh.data;
    const start = mesh.facetCount > 0 ? mesh.facetIndex1(mesh.facetCount - 1) : 0;
    const end = pointIndex.length;
    const corners = new GrowableXYZArray(end - start);
    for (let i = start; i < end; i++) corners.pushFromGrowableXYZArray(point, pointIndex[i]);
    if (normalIndex && normalIndex.length < end) {
      normalIndex.length = start;
      const normal = PolygonOps.areaNormal(corners, workNormal);
      normal.normalizeInPlace();
      const index = mesh.addNormal(normal, mesh.data.normalCount - 1);
      for (let i = start; i < end; i++) normalIndex.push(index);
    }
    if (paramIndex && paramIndex.length < end) {
      paramIndex.length = start;
      const toWorld = FrameBuilder.createFrameWithCCWPolygon(corners.getPoint3dArray());
      const toLocal = toWorld?.inverse();
      for (let i = start; i < end; i++) {
        const corner = corners.getPoint3dAtUncheckedPointIndex(i - start, workPoint);
        toLocal?.multiplyPoint3d(corner, corner);
        paramIndex.push(mesh.addParamUV(corner.x, corner.y));
      }
    }
    if (colorIndex && colorIndex.length < end) {
      colorIndex.length = start;
      const index = mesh.addColor(mesh.data.color?.at(-1) ?? 0);
      for (let i = start; i < end; i++) colorIndex.push(index);
    }
  }

  // Queries

  /** Where the corners of an edge are in the index arrays. */
  getEdgeIndices(edge: SortableEdge): EdgeIndices | undefined {
    const mesh = this._polyface;
    if (!mesh.isValidFacetIndex(edge.facetIndex)) return undefined;
    let edgeIndexA: number | undefined;
    let edgeIndexB: number | undefined;
    for (let i = mesh.facetIndex0(edge.facetIndex); i < mesh.facetIndex1(edge.facetIndex); i++) {
      const index = mesh.data.pointIndex[i];
      if (index === edge.startVertex) edgeIndexA = i;
      else if (index === edge.endVertex) edgeIndexB = i;
    }
    return edgeIndexA === undefined || edgeIndexB === undefined ? undefined : { edgeIndexA, edgeIndexB };
  }

  /** The frame at A with its x axis towards B and C in its xy plane. `undefined` for points on a line. */
  getUVTransformForTriangleFacet(
    pointA: Point3d,
    pointB: Point3d,
    pointC: Point3d,
    result?: Transform,
  ): Transform | undefined {
    const toB = pointA.vectorTo(pointB);
    const toC = pointA.vectorTo(pointC);
    return Transform.createRigidFromOriginAndColumns(pointA, toB, toC, AxisOrder.XYZ, result);
  }
}

/** Whether a mesh has nothing but facets between points. */
function hasPointsOnly(data: PolyfaceData): boolean {
  const { normal, param, color, auxData, taggedNumericData, edgeMateIndex, face } = data;
  return !normal && !param && !color && !auxData && !taggedNumericData && !edgeMateIndex && face.length === 0;
}

function createDefaultOptions(): StrokeOptions {
  const options = StrokeOptions.createForFacets();
  options.angleTol = Angle.createRadians((2 * Math.PI) / options.defaultCircleStrokes);
  return options;
}

function createMesh(options: StrokeOptions): IndexedPolyface {
  return IndexedPolyface.create(options.needNormals, options.needParams, options.needColors, options.needTwoSided);
}

function packPoints(points: readonly XYAndZ[] | GrowableXYZArray): Float64Array {
  const packed = points instanceof GrowableXYZArray ? points : GrowableXYZArray.create(points);
  return packed.float64Data.slice(0, packed.float64Length);
}

function asCollection(points: readonly Point3d[] | IndexedXYZCollection): IndexedXYZCollection {
  return "getXAtUncheckedPointIndex" in points ? points : new Point3dArrayCarrier(points as Point3d[]);
}

function listPoints(points: readonly XYAndZ[] | IndexedXYZCollection): readonly XYAndZ[] {
  return "getXAtUncheckedPointIndex" in points ? Array.from(points) : points;
}

function isSamePoint(a: XYAndZ, b: XYAndZ): boolean {
  return (
    Geometry.isSameCoordinate(a.x, b.x) && Geometry.isSameCoordinate(a.y, b.y) && Geometry.isSameCoordinate(a.z, b.z)
  );
}

/** Whether a quad is better split from corner 0 to 2 than from 1 to 3: inside it, and if both are, the shorter one. */
function isFirstDiagonalBetter(corners: readonly XYAndZ[]): boolean {
  const [a, b, c, d] = corners.map((corner) => Point3d.create(corner.x, corner.y, corner.z));
  const isFirstInside = a.crossProductToPoints(b, c).dotProduct(a.crossProductToPoints(c, d)) > 0;
  const isSecondInside = b.crossProductToPoints(c, d).dotProduct(b.crossProductToPoints(d, a)) > 0;
  return isFirstInside === isSecondInside ? a.distance(c) <= b.distance(d) : isFirstInside;
}

/** Scratch space: each call overwrites these. */
const workNormal = new Vector3d();
const workPoint = new Point3d();
