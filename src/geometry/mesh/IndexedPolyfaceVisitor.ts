/*
 * Walks a mesh one facet at a time and copies the corners of the facet, with whatever normals,
 * parameters, colours, edge mates and auxiliary data there are, into small arrays of the visitor.
 * Callers loop on `moveToNextFacet`, which goes through `moveToReadIndex` to `loadFacet`. The next
 * load overwrites the same arrays, so data that must outlast a step has to be copied. After
 * `clearArrays`, the arrays can instead be filled corner by corner with the push methods. The
 * subset visitor takes the next facet from a list and shares the loading.
 */
import type { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { Point2d } from "#geometry/foundation/Point2d.ts";
import type { FacetFaceData } from "./FacetFaceData.ts";
import type { IndexedPolyface } from "./IndexedPolyface.ts";
import { PolyfaceData } from "./PolyfaceData.ts";
import type { PolyfaceVisitor } from "./PolyfaceVisitor.ts";

/** Reads an `IndexedPolyface` facet by facet into arrays of its own. */
export class IndexedPolyfaceVisitor extends PolyfaceData implements PolyfaceVisitor {
  protected readonly _polyface: IndexedPolyface;
  /**
   * How many corners from the start of the facet are repeated after its last one. It must not
   * exceed the facet's edge count, because the copy functions step back by one round only.
   */
  private numWrap: number;
  private numEdges = 0;
  /** The corners that the arrays hold of the current facet, or -1 when they hold something else. */
  private loadedCount = -1;
  private currentFacetIndex = -1;
  private nextFacetIndex = 0;

  protected constructor(polyface: IndexedPolyface, numWrap: number) {
    const { data } = polyface;
    super(data.normalCount > 0, data.paramCount > 0, data.colorCount > 0, data.twoSided);
    this._polyface = polyface;
    this.numWrap = numWrap;
    this.auxData = data.auxData?.createForVisitor();
    // Decided once, here: edge mates that the mesh gets after the visitor was made are not read by
    // `loadFacet`.
    if (data.edgeMateIndex) this.edgeMateIndex = [];
  }

  static create(polyface: IndexedPolyface, numWrap: number = 0): IndexedPolyfaceVisitor {
    return new IndexedPolyfaceVisitor(polyface, numWrap);
  }

  /** A visitor of the given facets only, in their order. */
  createSubsetVisitor(facetIndices: readonly number[], numWrap: number = 0): IndexedPolyfaceSubsetVisitor {
    return IndexedPolyfaceSubsetVisitor.createSubsetVisitor(this._polyface, facetIndices, numWrap);
  }

  get numEdgesThisFacet(): number {
    return this.numEdges;
  }

  clientPolyface(): IndexedPolyface {
    return this._polyface;
  }

  getVisitableFacetCount(): number {
    return this._polyface.facetCount;
  }

  setNumWrap(numWrap: number): void {
    // Takes effect at the next move. The changed corner count then differs from `loadedCount`, so
    // even the current facet is loaded again.
    this.numWrap = numWrap;
  }

  // Moving

  reset(): void {
    // The arrays and the current facet stay as they are until the next move.
    this.nextFacetIndex = 0;
  }

  moveToNextFacet(): boolean {
    return this.moveToReadIndex(this.nextFacetIndex);
  }

  moveToReadIndex(facetIndex: number): boolean {
    const polyface = this._polyface;
    // A failed move changes nothing: the last facet stays loaded, and `moveToNextFacet` goes on
    // returning false until `reset` or a successful move.
    if (!polyface.isValidFacetIndex(facetIndex)) return false;
    // Set before the early return below, so that iteration goes on after this facet even when
    // nothing has to be loaded.
    this.nextFacetIndex = facetIndex + 1;
    const start = polyface.facetIndex0(facetIndex);
    const edgeCount = polyface.facetIndex1(facetIndex) - start;
    const cornerCount = edgeCount + this.numWrap;
    // The arrays already hold this facet with the same wrap. After `clearArrays` the count is -1,
    // which matches no facet, so the facet is read afresh.
    if (facetIndex === this.currentFacetIndex && cornerCount === this.loadedCount) return true;
    this.currentFacetIndex = facetIndex;
    this.numEdges = edgeCount;
    this.loadedCount = cornerCount;
    this.loadFacet(start, edgeCount);
    return true;
  }

  currentReadIndex(): number {
    return this.currentFacetIndex;
  }

  private loadFacet(start: number, edgeCount: number): void {
    const { data } = this._polyface;
    const count = edgeCount + this.numWrap;
    // The indices come first, because `copyTriples` takes both the corner count and the places to
    // read from `pointIndex`. With start 10, 3 edges and a wrap of 1, it gets the entries 10, 11,
    // 12 and 10 again.
    copyIndices(data.pointIndexToRead, this.pointIndex, start, edgeCount, count);
    copyFlags(data.edgeVisibleToRead, this.edgeVisible, start, edgeCount, count);
    copyTriples(data.point, this.point, this.pointIndex);
    // An attribute is copied only if both the visitor and the mesh have its values and its
    // indices.
    if (this.normal && this.normalIndex && data.normal && data.normalIndex) {
      copyIndices(data.normalIndex, this.normalIndex, start, edgeCount, count);
      copyTriples(data.normal, this.normal, this.normalIndex);
    }
    if (this.param && this.paramIndex && data.param && data.paramIndex) {
      copyIndices(data.paramIndex, this.paramIndex, start, edgeCount, count);
      this.param.resize(count);
      for (let i = 0; i < count; i++) this.param.transferFromGrowableXYArray(i, data.param, this.paramIndex[i]);
    }
    if (this.color && this.colorIndex && data.color && data.colorIndex) {
      copyIndices(data.colorIndex, this.colorIndex, start, edgeCount, count);
      this.color.length = count;
      for (let i = 0; i < count; i++) this.color[i] = data.color[this.colorIndex[i]];
    }
    if (this.edgeMateIndex && data.edgeMateIndex) {
      copyIndices(data.edgeMateIndex, this.edgeMateIndex, start, edgeCount, count);
    }
    if (this.auxData && data.auxData) {
      const { indices } = this.auxData;
      copyIndices(data.auxData.indices, indices, start, edgeCount, count);
      // Channels and their data are paired by position, so the visitor's auxiliary data must keep
      // the layout of the mesh's.
      data.auxData.channels.forEach((channel, k) => {
        channel.data.forEach((entry, j) => {
          const target = this.auxData?.channels[k].data[j];
          if (!target) return;
          // The values are flat: 4 corners with 3 entries each need a length of 12.
          target.values.length = count * channel.entriesPerValue;
          for (let i = 0; i < count; i++) entry.copyValues(target, indices[i], i, channel.entriesPerValue);
        });
      });
    }
  }

  // Indices of the corners in the mesh

  clientPointIndex(i: number): number {
    return this.pointIndex[i];
  }

  clientNormalIndex(i: number): number {
    // -1 stands both for a mesh without normals and for a corner out of range.
    return this.normalIndex?.[i] ?? -1;
  }

  clientParamIndex(i: number): number {
    return this.paramIndex?.[i] ?? -1;
  }

  clientColorIndex(i: number): number {
    return this.colorIndex?.[i] ?? -1;
  }

  clientAuxIndex(i: number): number {
    return this.auxData?.indices[i] ?? -1;
  }

  // Parameters by the face that the facet belongs to

  /** The parameter of a corner as distances in metres. `undefined` when the mesh has no faces or parameters. */
  tryGetDistanceParameter(index: number, result?: Point2d): Point2d | undefined {
    // Without a face, `result` is left untouched. Otherwise the parameter is read into it and then
    // converted in place.
    const face = this.findFaceOfParam(index);
    const param = face && this.getParam(index, result);
    return param && face.convertParamXYToDistance(param.x, param.y, param);
  }

  /** The parameter of a corner as fractions of the face. `undefined` when the mesh has no faces or parameters. */
  tryGetNormalizedParameter(index: number, result?: Point2d): Point2d | undefined {
    const face = this.findFaceOfParam(index);
    const param = face && this.getParam(index, result);
    return param && face.convertParamXYToNormalized(param.x, param.y, param);
  }

  private findFaceOfParam(index: number): FacetFaceData | undefined {
    // Wrapped corners are refused: in a triangle, index 3 gives `undefined` even with a wrap of 1.
    // Before the first move `numEdges` is 0, so no index passes and the facet index -1 is not
    // looked up.
    if (index < 0 || index >= this.numEdges) return undefined;
    return this._polyface.tryGetFaceData(this.currentFacetIndex);
  }

  // Building a facet

  clearArrays(): void {
    // Marks the arrays as no longer holding a facet. The push methods don't do this, so call
    // `clearArrays` before them; otherwise a move to the current facet could take the pushed
    // corners for loaded ones. The index arrays are not emptied.
    this.loadedCount = -1;
    this.point.clear();
    this.edgeVisible.length = 0;
    this.param?.clear();
    this.normal?.clear();
    if (this.color) this.color.length = 0;
  }

  pushDataFrom(other: PolyfaceVisitor, index: number): void {
    this.point.pushFromGrowableXYZArray(other.point, index);
    this.edgeVisible.push(other.edgeVisible[index]);
    if (other.param) this.param?.pushFromGrowableXYArray(other.param, index);
    if (other.normal) this.normal?.pushFromGrowableXYZArray(other.normal, index);
    if (other.color && index < other.colorCount) this.color?.push(other.color[index]);
  }

  pushInterpolatedDataFrom(other: PolyfaceVisitor, index0: number, fraction: number, index1: number): void {
    // What is between two corners is the same from either side, to the last bit.
    const isReversed = index0 > index1;
    const a = isReversed ? index1 : index0;
    const b = isReversed ? index0 : index1;
    // The fraction is measured from the lower corner now: from 3 to 1 at 0.25 becomes from 1 to 3
    // at 0.75.
    const f = isReversed ? 1 - fraction : fraction;
    this.point.pushInterpolatedFromGrowableXYZArray(other.point, a, f, b);
    this.edgeVisible.push(isEdgeVisible(other, a, b));
    if (other.param) this.param?.pushInterpolatedFromGrowableXYArray(other.param, a, f, b);
    if (other.normal && this.normal) {
      this.normal.pushInterpolatedFromGrowableXYZArray(other.normal, a, f, b);
    }
    // Testing `b` is enough, since `a` is not greater.
    if (other.color && b < other.colorCount) {
      this.color?.push(Geometry.interpolateColor(other.color[a], f, other.color[b]));
    }
  }
}

/** Reads only some facets of a mesh. */
export class IndexedPolyfaceSubsetVisitor extends IndexedPolyfaceVisitor {
  private readonly facetIndices: readonly number[];
  /**
   * A position in `facetIndices`, not a facet index. `moveToReadIndex` doesn't change it, so a
   * direct move to some facet leaves the iteration where it was.
   */
  private nextPosition = 0;

  private constructor(polyface: IndexedPolyface, facetIndices: readonly number[], numWrap: number) {
    super(polyface, numWrap);
    this.facetIndices = facetIndices;
  }

  /** Copies the indices. Those that name no facet are left out. */
  static createSubsetVisitor(
    polyface: IndexedPolyface,
    facetIndices: readonly number[],
    numWrap: number = 0,
  ): IndexedPolyfaceSubsetVisitor {
    // Duplicates stay and are visited each time. An invalid index would make `moveToNextFacet`
    // return false and end a loop before the rest of the list.
    const valid = facetIndices.filter((index) => polyface.isValidFacetIndex(index));
    return new IndexedPolyfaceSubsetVisitor(polyface, valid, numWrap);
  }

  override reset(): void {
    this.nextPosition = 0;
  }

  override moveToNextFacet(): boolean {
    if (this.nextPosition >= this.facetIndices.length) return false;
    return this.moveToReadIndex(this.facetIndices[this.nextPosition++]);
  }

  override getVisitableFacetCount(): number {
    return this.facetIndices.length;
  }
}

/** Whether two corners are neighbours with a visible edge between them, which may be the one that closes the facet. */
function isEdgeVisible(visitor: PolyfaceVisitor, a: number, b: number): boolean {
  const count = visitor.edgeVisible.length;
  // A flag belongs to the edge that starts at its corner. This relies on `a` being less than `b`.
  if (b === a + 1) return visitor.edgeVisible[a];
  // The closing edge starts at the last corner. Of 4 corners, 0 and 3 take flag 3, while 0 and 2
  // are a diagonal and give false.
  return a === 0 && b === count - 1 && visitor.edgeVisible[b];
}

function copyIndices<T>(source: ArrayLike<T>, target: T[], start: number, edgeCount: number, count: number): void {
  target.length = count;
  for (let i = 0; i < count; i++) target[i] = source[start + (i < edgeCount ? i : i - edgeCount)];
}

function copyFlags(
  source: ArrayLike<boolean | number>,
  target: boolean[],
  start: number,
  edgeCount: number,
  count: number,
): void {
  target.length = count;
  for (let i = 0; i < count; i++) target[i] = Boolean(source[start + (i < edgeCount ? i : i - edgeCount)]);
}

function copyTriples(source: GrowableXYZArray, target: GrowableXYZArray, indices: readonly number[]): void {
  const count = indices.length;
  target.resize(count);
  // Fetched after the resize, since a typed array can't grow in place and `target` may have a new
  // one.
  const from = source.float64Data;
  const to = target.float64Data;
  for (let i = 0, k = 0; i < count; i++) {
    const j = 3 * indices[i];
    to[k++] = from[j];
    to[k++] = from[j + 1];
    to[k++] = from[j + 2];
  }
}
