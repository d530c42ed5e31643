import { GrowableXYArray } from "#geometry/arrays/GrowableXYArray.ts";
import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { NumberArray } from "#geometry/arrays/NumberArray.ts";
import type { GeometryHandler } from "#geometry/curves/GeometryHandler.ts";
import { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { FacetBuffer } from "./FacetBuffer.ts";
import { FacetFaceData } from "./FacetFaceData.ts";
import { IndexedPolyfaceVisitor } from "./IndexedPolyfaceVisitor.ts";
import { PolyfaceData } from "./PolyfaceData.ts";
import type { PolyfaceVisitor } from "./PolyfaceVisitor.ts";

/** A mesh: flat or nearly flat facets of any number of corners. */
export abstract class Polyface extends GeometryQuery {
  data: PolyfaceData;

  /** Keeps the data itself. */
  protected constructor(data: PolyfaceData) {
    super();
    this.data = data;
  }

  get geometryCategory(): "polyface" {
    return "polyface";
  }

  get twoSided(): boolean {
    return this.data.twoSided;
  }
  set twoSided(value: boolean) {
    this.data.twoSided = value;
  }

  /** 0: not known; 1: an open sheet; 2: a closed volume. */
  get expectedClosure(): number {
    return this.data.expectedClosure;
  }
  set expectedClosure(value: number) {
    this.data.expectedClosure = value;
  }

  /** The number of facets, when it is known without visiting them. */
  get facetCount(): number | undefined {
    return undefined;
  }

  abstract createVisitor(numWrap?: number): PolyfaceVisitor;
}

/** The edge mates of a mesh that has them for all its corners. */
export interface PolyfaceEdgeMates {
  readonly parent: IndexedPolyface;
  readonly edgeMateIndex: (number | undefined)[];
}

/**
 * A mesh whose facets share points, normals, parameters and colours by index. To build one, add data, then for each facet
 * the indices of its corners, and end it with `terminateFacet`. `PolyfaceBuilder` does that for whole shapes.
 */
export class IndexedPolyface extends Polyface {
  /** Where each facet starts in the index arrays, and the end of the last one. */
  private facetStart: number[] | Int32Array;
  /** For each facet its place in `data.face`; facets of an unfinished face have none. */
  private facetToFaceData: number[];

  /** Keeps the data itself, and copies the arrays. */
  constructor(data: PolyfaceData, facetStart?: readonly number[] | Int32Array, facetToFaceData?: readonly number[]) {
    super(data);
    this.facetStart = facetStart?.slice() ?? [0];
    this.facetToFaceData = facetToFaceData?.slice() ?? [];
  }

  static create(
    needNormals: boolean = false,
    needParams: boolean = false,
    needColors: boolean = false,
    twoSided: boolean = true,
  ): IndexedPolyface {
    return new IndexedPolyface(new PolyfaceData(needNormals, needParams, needColors, twoSided));
  }

  // Geometry

  clone(): IndexedPolyface {
    return new IndexedPolyface(this.data.clone(), this.facetStart, this.facetToFaceData);
  }

  override cloneTransformed(transform: Transform): IndexedPolyface | undefined {
    const copy = this.clone();
    return copy.tryTransformInPlace(transform) ? copy : undefined;
  }

  /**
   * A mirror also turns all facets over, so that what was outside stays outside. False, with nothing changed, when there
   * are normals and the transform flattens space.
   */
  tryTransformInPlace(transform: Transform): boolean {
    if (!this.data.tryTransformInPlace(transform)) return false;
    if (transform.matrix.determinant() < 0) this.reverseIndices();
    return true;
  }

  extendRange(range: Range3d, transform?: Transform): void {
    this.data.extendRange(range, transform);
  }

  isAlmostEqual(other: GeometryQuery): boolean {
    return (
      other instanceof IndexedPolyface &&
      this.data.isAlmostEqual(other.data) &&
      NumberArray.isExactEqual(this.facetStart, other.facetStart) &&
      NumberArray.isExactEqual(this.facetToFaceData, other.facetToFaceData)
    );
  }

  dispatchToGeometryHandler<Result>(handler: GeometryHandler<Result>): Result | undefined {
    return handler.handleIndexedPolyface(this);
  }

  // Facets

  override get facetCount(): number {
    return this.facetStart.length - 1;
  }
  get isEmpty(): boolean {
    return this.facetCount === 0;
  }

  isValidFacetIndex(index: number): boolean {
    return index >= 0 && index < this.facetCount;
  }

  /** Where the corners of a facet begin in the index arrays. */
  facetIndex0(index: number): number {
    return this.facetStart[index];
  }

  /** The place after the last corner of a facet in the index arrays. */
  facetIndex1(index: number): number {
    return this.facetStart[index + 1];
  }

  numEdgeInFacet(index: number): number {
    return this.facetStart[index + 1] - this.facetStart[index];
  }

  /** The facet that a place in the index arrays belongs to. */
  edgeIndexToFacetIndex(edgeIndex: number): number | undefined {
    return NumberArray.searchStrictlyIncreasingNumbers(this.facetStart, edgeIndex);
  }

  createVisitor(numWrap: number = 0): IndexedPolyfaceVisitor {
    return IndexedPolyfaceVisitor.create(this, numWrap);
  }

  reverseIndices(): void {
    this.data.reverseIndices(this.facetStart);
  }

  reverseSingleFacet(facetIndex: number): void {
    if (this.isValidFacetIndex(facetIndex)) this.data.reverseIndicesSingleFacet(facetIndex, this.facetStart);
  }

  /** The edge mates of a mesh, or of the one that a visitor reads. */
  static hasEdgeMateIndex(source: Polyface | PolyfaceVisitor): PolyfaceEdgeMates | undefined {
    const parent = source instanceof Polyface ? source : source.clientPolyface();
    if (!(parent instanceof IndexedPolyface)) return undefined;
    const { edgeMateIndex, indexCount } = parent.data;
    return edgeMateIndex && edgeMateIndex.length > 0 && edgeMateIndex.length === indexCount
      ? { parent, edgeMateIndex }
      : undefined;
  }

  // Data, each with the index of what was added or found

  /** @param priorIndex the index of a point that may be the same */
  addPoint(point: XYAndZ, priorIndex?: number): number {
    if (priorIndex !== undefined && isSameEntry(this.data.point, priorIndex, point)) return priorIndex;
    return this.addPointXYZ(point.x, point.y, point.z);
  }

  addPointXYZ(x: number, y: number, z: number): number {
    this.data.point.pushXYZ(x, y, z);
    return this.data.point.length - 1;
  }

  addParam(param: XAndY): number {
    return this.addParamUV(param.x, param.y);
  }

  /** The prior indices are those of parameters that may be the same. */
  addParamUV(u: number, v: number, priorIndexA?: number, priorIndexB?: number): number {
    const { data } = this;
    if (priorIndexA !== undefined && data.isAlmostEqualParamIndexUV(priorIndexA, u, v)) return priorIndexA;
    if (priorIndexB !== undefined && data.isAlmostEqualParamIndexUV(priorIndexB, u, v)) return priorIndexB;
    data.param ??= new GrowableXYArray();
    data.param.pushXY(u, v);
    return data.param.length - 1;
  }

  /** The prior indices are those of normals that may be the same; if one is given, the last normal may be it too. */
  addNormal(normal: XYAndZ, priorIndexA?: number, priorIndexB?: number): number {
    const { normal: normals } = this.data;
    if (normals && (priorIndexA !== undefined || priorIndexB !== undefined)) {
      if (priorIndexA !== undefined && isSameEntry(normals, priorIndexA, normal)) return priorIndexA;
      if (priorIndexB !== undefined && isSameEntry(normals, priorIndexB, normal)) return priorIndexB;
      const last = normals.length - 1;
      if (isSameEntry(normals, last, normal)) return last;
    }
    return this.addNormalXYZ(normal.x, normal.y, normal.z);
  }

  addNormalXYZ(x: number, y: number, z: number): number {
    this.data.normal ??= new GrowableXYZArray();
    this.data.normal.pushXYZ(x, y, z);
    return this.data.normal.length - 1;
  }

  /** Adds a colour unless it is the last one. */
  addColor(color: number): number {
    this.data.color ??= [];
    const colors = this.data.color;
    if (colors.at(-1) !== color) colors.push(color);
    return colors.length - 1;
  }

  // Corners of the facet that is being added

  /** @param isEdgeVisible whether the edge from this corner to the next one is drawn */
  addPointIndex(index: number, isEdgeVisible: boolean = true): void {
    this.data.pointIndex.push(index);
    this.data.edgeVisible.push(isEdgeVisible);
  }

  addNormalIndex(index: number): void {
    this.data.normalIndex ??= [];
    this.data.normalIndex.push(index);
  }

  addParamIndex(index: number): void {
    this.data.paramIndex ??= [];
    this.data.paramIndex.push(index);
  }

  addColorIndex(index: number): void {
    this.data.colorIndex ??= [];
    this.data.colorIndex.push(index);
  }

  /** Ends a facet. If something is wrong with its indices, the messages say what, and the facet is gone. */
  terminateFacet(validateAllIndices: boolean = true): string[] | undefined {
    const { data } = this;
    const start = this.facetStart[this.facetStart.length - 1];
    const end = data.pointIndex.length;
    if (validateAllIndices && !isFacetValid(data, start, end)) {
      const messages = describeFacetFaults(data, start, end);
      data.trimAllIndexArrays(start);
      return messages;
    }
    this.getPlainFacetStart().push(end);
    return undefined;
  }

  /** Operations on large meshes leave a packed array, which can't grow. */
  private getPlainFacetStart(): number[] {
    if (!Array.isArray(this.facetStart)) this.facetStart = Array.from(this.facetStart);
    return this.facetStart;
  }

  /** Adds whole facets, whose indices aren't checked. They get the last colour if the mesh has colours. */
  addFacets(facets: FacetBuffer): void {
    const { facetCount, cornerCount, facetEnds } = facets;
    const { data } = this;
    const first = data.pointIndex.length;
    data.pointIndex = append(data.pointIndex, facets.pointIndex, cornerCount);
    if (data.normalIndex) data.normalIndex = append(data.normalIndex, facets.normalIndex, cornerCount);
    if (data.paramIndex) data.paramIndex = append(data.paramIndex, facets.paramIndex, cornerCount);
    const areVisible = first > 0 ? data.edgeVisible : new Array<boolean>(cornerCount);
    for (let i = 0; i < cornerCount; i++) areVisible[first + i] = facets.edgeVisible[i] === 1;
    data.edgeVisible = areVisible;
    if (data.colorIndex) {
      const color = this.addColor(data.color?.at(-1) ?? 0);
      for (let i = 0; i < cornerCount; i++) data.colorIndex.push(color);
    }
    const countBefore = this.facetCount;
    const facetStart = countBefore > 0 ? this.getPlainFacetStart() : new Array<number>(facetCount + 1);
    facetStart[0] = 0;
    for (let facet = 0; facet < facetCount; facet++) facetStart[countBefore + facet + 1] = first + facetEnds[facet];
    this.facetStart = facetStart;
  }

  /** Leaves out corners at the same point as the next one, and facets with fewer than three others. */
  dropRepeatedCorners(): void {
    const { data, facetCount } = this;
    const { pointIndex } = data;
    const isRepeated = (i: number, start: number, end: number) =>
      pointIndex[i] === pointIndex[i + 1 < end ? i + 1 : start];
    const hasRepeated = (facet: number) => {
      const [start, end] = [this.facetStart[facet], this.facetStart[facet + 1]];
      for (let i = start; i < end; i++) if (isRepeated(i, start, end)) return true;
      return false;
    };
    let facet = 0;
    while (facet < facetCount && !hasRepeated(facet)) facet++;
    if (facet === facetCount) return;

    const corners: number[] = [];
    const facetStart = [0];
    const facetToFaceData: number[] = [];
    for (facet = 0; facet < facetCount; facet++) {
      const [start, end] = [this.facetStart[facet], this.facetStart[facet + 1]];
      const first = corners.length;
      for (let i = start; i < end; i++) if (!isRepeated(i, start, end)) corners.push(i);
      if (corners.length - first < 3) {
        corners.length = first;
        continue;
      }
      facetStart.push(corners.length);
      if (facet < this.facetToFaceData.length) facetToFaceData.push(this.facetToFaceData[facet]);
    }
    data.keepCorners(corners);
    this.facetStart = facetStart;
    this.facetToFaceData = facetToFaceData;
  }

  // Faces

  /**
   * Makes a face of the facets since the last one. False when there are none.
   * @param endFacetIndex the facet after the last one of the face; 0 for all
   */
  setNewFaceData(endFacetIndex: number = 0): boolean {
    const { data, facetCount } = this;
    const first = this.facetToFaceData.length;
    const end = endFacetIndex === 0 ? facetCount : Math.min(endFacetIndex, facetCount);
    if (first >= end) return false;
    const face = FacetFaceData.createNull();
    const { param, paramIndex } = data;
    if (param && paramIndex && param.length > 0) {
      for (let i = this.facetStart[first]; i < this.facetStart[end]; i++) {
        const index = paramIndex[i];
        face.paramRange.extendXY(param.getXAtUncheckedPointIndex(index), param.getYAtUncheckedPointIndex(index));
      }
      face.setParamDistanceRangeFromNewFaceData(this, first, end);
    }
    data.face.push(face);
    for (let facet = first; facet < end; facet++) this.facetToFaceData.push(data.face.length - 1);
    return true;
  }

  tryGetFaceData(facetIndex: number): FacetFaceData | undefined {
    return this.data.face[this.facetToFaceData[facetIndex]];
  }
}

/** Returns the array itself, or one of the right length for the first numbers: arrays that grow take longer. */
function append(indices: number[], added: Int32Array, count: number): number[] {
  const first = indices.length;
  const result = first > 0 ? indices : new Array<number>(count);
  for (let i = 0; i < count; i++) result[first + i] = added[i];
  return result;
}

function isSameEntry(array: GrowableXYZArray, index: number, entry: XYAndZ): boolean {
  const distance = array.distanceIndexToPoint(index, entry);
  return distance !== undefined && Geometry.isSmallMetricDistance(distance);
}

function isFacetValid(data: PolyfaceData, start: number, end: number): boolean {
  return (
    end - start >= 3 &&
    areIndicesValid(data.pointIndex, data.pointCount, start, end) &&
    (!data.normalIndex || areIndicesValid(data.normalIndex, data.normalCount, start, end)) &&
    (!data.paramIndex || areIndicesValid(data.paramIndex, data.paramCount, start, end)) &&
    (!data.colorIndex || areIndicesValid(data.colorIndex, data.colorCount, start, end))
  );
}

function areIndicesValid(indices: readonly number[], count: number, start: number, end: number): boolean {
  if (indices.length !== end) return false;
  for (let i = start; i < end; i++) if (!(indices[i] >= 0 && indices[i] < count)) return false;
  return true;
}

function describeFacetFaults(data: PolyfaceData, start: number, end: number): string[] {
  const messages = end - start < 3 ? ["Less than 3 indices in the last facet"] : [];
  const check = (name: string, indices: readonly number[] | undefined, count: number) => {
    if (!indices) return;
    if (indices.length !== end) messages.push(`${indices.length} indices of ${name}s for ${end} of points`);
    const wrong = indices.slice(start, end).find((index) => !(index >= 0 && index < count));
    if (wrong !== undefined) messages.push(`Index ${wrong} in the last facet, but there are ${count} ${name}s`);
  };
  check("point", data.pointIndex, data.pointCount);
  check("normal", data.normalIndex, data.normalCount);
  check("parameter", data.paramIndex, data.paramCount);
  check("color", data.colorIndex, data.colorCount);
  return messages;
}
