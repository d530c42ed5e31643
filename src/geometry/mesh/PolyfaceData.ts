import { GrowableXYArray } from "#geometry/arrays/GrowableXYArray.ts";
import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { NumberArray } from "#geometry/arrays/NumberArray.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { type Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { FacetFaceData } from "./FacetFaceData.ts";
import { PolyfaceAuxData } from "./PolyfaceAuxData.ts";
import { TaggedNumericData } from "./TaggedNumericData.ts";

/** Corners as operations on large meshes leave them: much faster to make than plain arrays. */
interface PackedCorners {
  readonly pointIndex: Int32Array;
  readonly edgeVisible: Uint8Array;
}

/**
 * The arrays of a mesh. Facets share points, normals, parameters and colours, which their corners name by index: all index
 * arrays run over the corners of all facets, one facet after the other.
 *
 * An index array may be the same array as `pointIndex`, when normals, say, go with the points.
 */
export class PolyfaceData {
  /** Without room yet, as most who add points know their number. */
  readonly point: GrowableXYZArray = new GrowableXYZArray(0);
  private plainPointIndex: number[] = [];
  private plainEdgeVisible: boolean[] = [];
  /** Stand for the plain arrays until somebody asks for these. */
  private packedCorners: PackedCorners | undefined;
  normal?: GrowableXYZArray;
  normalIndex?: number[];
  param?: GrowableXYArray;
  paramIndex?: number[];
  /** Colours as 32-bit numbers. */
  color?: number[];
  colorIndex?: number[];
  face: FacetFaceData[] = [];
  auxData?: PolyfaceAuxData;
  taggedNumericData?: TaggedNumericData;
  /**
   * For each corner, the one at which the neighbour's side of its edge starts. `undefined` on the boundary and where more
   * than two facets meet.
   */
  edgeMateIndex?: (number | undefined)[];
  /** Whether facets are to be seen from behind. */
  twoSided: boolean;
  /** 0: not known; 1: an open sheet; 2: a closed volume. */
  expectedClosure: number = 0;

  constructor(
    needNormals: boolean = false,
    needParams: boolean = false,
    needColors: boolean = false,
    twoSided: boolean = true,
  ) {
    if (needNormals) {
      this.normal = new GrowableXYZArray(0);
      this.normalIndex = [];
    }
    if (needParams) {
      this.param = new GrowableXYArray(0);
      this.paramIndex = [];
    }
    if (needColors) {
      this.color = [];
      this.colorIndex = [];
    }
    this.twoSided = twoSided;
  }

  get pointIndex(): number[] {
    if (this.packedCorners) this.unpackCorners();
    return this.plainPointIndex;
  }
  set pointIndex(indices: number[]) {
    if (this.packedCorners) this.unpackCorners();
    this.plainPointIndex = indices;
  }

  /** For each corner, whether the edge from it to the next corner of the facet is drawn. */
  get edgeVisible(): boolean[] {
    if (this.packedCorners) this.unpackCorners();
    return this.plainEdgeVisible;
  }
  set edgeVisible(areVisible: boolean[]) {
    if (this.packedCorners) this.unpackCorners();
    this.plainEdgeVisible = areVisible;
  }

  /** `pointIndex` for reading only, which doesn't make a plain array of a packed one. */
  get pointIndexToRead(): ArrayLike<number> {
    return this.packedCorners?.pointIndex ?? this.plainPointIndex;
  }
  /** `edgeVisible` for reading only, which doesn't make a plain array of a packed one. */
  get edgeVisibleToRead(): ArrayLike<boolean | number> {
    return this.packedCorners?.edgeVisible ?? this.plainEdgeVisible;
  }

  /** Sets `pointIndex` and `edgeVisible`. Keeps the arrays themselves. */
  setPackedCorners(pointIndex: Int32Array, edgeVisible: Uint8Array): void {
    this.packedCorners = { pointIndex, edgeVisible };
  }

  private unpackCorners(): void {
    const { pointIndex, edgeVisible } = this.packedCorners ?? {};
    this.packedCorners = undefined;
    if (!pointIndex || !edgeVisible) return;
    const count = pointIndex.length;
    this.plainPointIndex = new Array<number>(count);
    this.plainEdgeVisible = new Array<boolean>(count);
    for (let i = 0; i < count; i++) {
      this.plainPointIndex[i] = pointIndex[i];
      this.plainEdgeVisible[i] = edgeVisible[i] === 1;
    }
  }

  get pointCount(): number {
    return this.point.length;
  }
  get normalCount(): number {
    return this.normal?.length ?? 0;
  }
  get paramCount(): number {
    return this.param?.length ?? 0;
  }
  get colorCount(): number {
    return this.color?.length ?? 0;
  }
  get faceCount(): number {
    return this.face.length;
  }
  /** The number of corners of all facets. */
  get indexCount(): number {
    return this.pointIndexToRead.length;
  }
  get requireNormals(): boolean {
    return this.normal !== undefined;
  }

  getPoint(i: number, result?: Point3d): Point3d | undefined {
    return this.point.getPoint3dAtCheckedPointIndex(i, result);
  }

  getNormal(i: number, result?: Vector3d): Vector3d | undefined {
    return this.normal?.getVector3dAtCheckedVectorIndex(i, result);
  }

  getParam(i: number, result?: Point2d): Point2d | undefined {
    const { param } = this;
    if (!param?.isIndexValid(i)) return undefined;
    return Point2d.create(param.getXAtUncheckedPointIndex(i), param.getYAtUncheckedPointIndex(i), result);
  }

  getColor(i: number): number | undefined {
    return this.color?.[i];
  }

  clone(): PolyfaceData {
    const copy = new PolyfaceData(false, false, false, this.twoSided);
    this.point.clone(copy.point);
    const packed = this.packedCorners;
    if (packed) copy.setPackedCorners(packed.pointIndex.slice(), packed.edgeVisible.slice());
    else copy.pointIndex = this.plainPointIndex.slice();
    copy.normal = this.normal?.clone();
    copy.normalIndex = this.normalIndex?.slice();
    copy.param = this.param?.clone();
    copy.paramIndex = this.paramIndex?.slice();
    copy.color = this.color?.slice();
    copy.colorIndex = this.colorIndex?.slice();
    copy.face = this.face.slice();
    copy.auxData = this.auxData?.clone();
    copy.taggedNumericData = this.taggedNumericData?.clone();
    if (!packed) copy.edgeVisible = this.plainEdgeVisible.slice();
    copy.edgeMateIndex = this.edgeMateIndex?.slice();
    copy.expectedClosure = this.expectedClosure;
    return copy;
  }

  isAlmostEqual(other: PolyfaceData): boolean {
    return (
      GrowableXYZArray.isAlmostEqual(this.point, other.point) &&
      NumberArray.isExactEqual(this.pointIndex, other.pointIndex) &&
      GrowableXYZArray.isAlmostEqual(this.normal, other.normal) &&
      NumberArray.isExactEqual(this.normalIndex, other.normalIndex) &&
      GrowableXYArray.isAlmostEqual(this.param, other.param) &&
      NumberArray.isExactEqual(this.paramIndex, other.paramIndex) &&
      NumberArray.isExactEqual(this.color, other.color) &&
      NumberArray.isExactEqual(this.colorIndex, other.colorIndex) &&
      PolyfaceAuxData.isAlmostEqual(this.auxData, other.auxData) &&
      TaggedNumericData.areAlmostEqual(this.taggedNumericData, other.taggedNumericData) &&
      NumberArray.isExactEqual(this.edgeVisible, other.edgeVisible) &&
      this.twoSided === other.twoSided &&
      this.expectedClosure === other.expectedClosure &&
      NumberArray.isExactEqual(this.edgeMateIndex, other.edgeMateIndex)
    );
  }

  isAlmostEqualParamIndexUV(i: number, u: number, v: number): boolean {
    const { param } = this;
    return (
      param?.isIndexValid(i) === true &&
      Geometry.isSameCoordinate(u, param.getXAtUncheckedPointIndex(i)) &&
      Geometry.isSameCoordinate(v, param.getYAtUncheckedPointIndex(i))
    );
  }

  extendRange(range: Range3d, transform?: Transform): void {
    this.point.extendRange(range, transform);
  }

  range(transform?: Transform, result?: Range3d): Range3d {
    return this.point.getRange(transform, result);
  }

  /** False, with nothing changed, when there are normals and the transform flattens space. */
  tryTransformInPlace(transform: Transform): boolean {
    const { matrix } = transform;
    if (this.normalCount > 0 && !matrix.computeCachedInverse(true)) return false;
    if (this.auxData && !this.auxData.tryTransformInPlace(transform)) return false;
    this.point.multiplyTransformInPlace(transform);
    if (this.normal) transformNormals(this.normal, matrix);
    return true;
  }

  // Index arrays

  /** Keeps only the first corners. */
  trimAllIndexArrays(length: number): void {
    PolyfaceData.trimArray(this.pointIndex, length);
    PolyfaceData.trimArray(this.paramIndex, length);
    PolyfaceData.trimArray(this.normalIndex, length);
    PolyfaceData.trimArray(this.colorIndex, length);
    PolyfaceData.trimArray(this.edgeVisible, length);
    PolyfaceData.trimArray(this.edgeMateIndex, length);
    this.auxData?.trim(length);
  }

  /** Keeps only these corners, given in their order. */
  keepCorners(corners: readonly number[]): void {
    const { pointIndex, normalIndex, paramIndex, colorIndex, auxData } = this;
    // Some may be the same array.
    for (const indices of new Set([pointIndex, normalIndex, paramIndex, colorIndex, auxData?.indices])) {
      if (indices) keepEntries(indices, corners);
    }
    keepEntries(this.edgeVisible, corners);
    this.edgeMateIndex = undefined;
  }

  static trimArray(data: unknown[] | undefined, length: number): void {
    if (data && data.length > length) data.length = length;
  }

  /** Whether the starts of facets are in order, without empty facets. */
  static isValidFacetStartIndexArray(facetStartArray: ArrayLike<number>): boolean {
    for (let i = 1; i < facetStartArray.length; i++) if (facetStartArray[i - 1] >= facetStartArray[i]) return false;
    return facetStartArray.length > 0;
  }

  /** Turns all facets over. */
  reverseIndices(facetStartArray: ArrayLike<number>): void {
    for (let facet = 0; facet + 1 < facetStartArray.length; facet++) {
      this.reverseIndicesSingleFacet(facet, facetStartArray);
    }
  }

  /** Turns a facet over. Its first corner stays first, and each edge keeps its visibility and its mate. */
  reverseIndicesSingleFacet(facetIndex: number, facetStartArray: ArrayLike<number>): void {
    const reverse = PolyfaceData.reverseIndicesSingleFacet;
    const { pointIndex, normalIndex, paramIndex, colorIndex } = this;
    reverse(facetIndex, facetStartArray, pointIndex, true);
    if (normalIndex !== pointIndex) reverse(facetIndex, facetStartArray, normalIndex, true);
    if (paramIndex !== pointIndex) reverse(facetIndex, facetStartArray, paramIndex, true);
    if (colorIndex !== pointIndex) reverse(facetIndex, facetStartArray, colorIndex, true);
    reverse(facetIndex, facetStartArray, this.auxData?.indices, true);
    reverse(facetIndex, facetStartArray, this.edgeVisible, false);
    this.reverseEdgeMates(facetStartArray[facetIndex], facetStartArray[facetIndex + 1]);
  }

  /** @param keepFirst for what belongs to corners; edges are reversed all together */
  static reverseIndicesSingleFacet(
    facetIndex: number,
    facetStartArray: ArrayLike<number>,
    array: unknown[] | undefined,
    keepFirst: boolean,
  ): void {
    if (!array) return;
    let i = facetStartArray[facetIndex] + (keepFirst ? 1 : 0);
    let j = facetStartArray[facetIndex + 1] - 1;
    for (; i < j; i++, j--) {
      const swapped = array[i];
      array[i] = array[j];
      array[j] = swapped;
    }
  }

  private reverseEdgeMates(start: number, end: number): void {
    const mates = this.edgeMateIndex;
    if (mates?.length !== this.indexCount) return;
    const moved = (corner: number) => (corner >= start && corner < end ? start + end - 1 - corner : corner);
    const old = mates.slice(start, end);
    old.forEach((mate, i) => {
      const corner = moved(start + i);
      mates[corner] = mate === undefined ? undefined : moved(mate);
      if (mate !== undefined) mates[moved(mate)] = corner;
    });
  }
}

/** @param kept in their order */
function keepEntries<T>(array: T[], kept: readonly number[]): void {
  for (let i = 0; i < kept.length; i++) array[i] = array[kept[i]];
  array.length = kept.length;
}

/** Normals stay at right angles to the transformed facets. */
function transformNormals(normals: GrowableXYZArray, matrix: Matrix3d): void {
  const normal = new Vector3d();
  for (let i = 0; i < normals.length; i++) {
    normals.getVector3dAtCheckedVectorIndex(i, normal);
    matrix.multiplyInverseTranspose(normal, normal);
    normal.normalizeInPlace();
    normals.setAtCheckedPointIndex(i, normal);
  }
}
