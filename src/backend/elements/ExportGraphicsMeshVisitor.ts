/*
 * Presents the flat arrays of an exported mesh as a visitor that holds one triangle at a time. A
 * move copies the triangle's vertices into growable arrays, which the getters then read; the mesh
 * itself is kept by reference and not written to. The same arrays can instead be filled from
 * another visitor, with clearArrays and the push methods, to build a new facet. Until the first
 * successful move or push they are empty.
 */
import { GrowableXYArray } from "#geometry/arrays/GrowableXYArray.ts";
import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { Point2d } from "#geometry/foundation/Point2d.ts";
import type { PolyfaceVisitor } from "#geometry/mesh/PolyfaceVisitor.ts";

/** The triangles that an element is shown with. All arrays of vertices have one entry each. */
export interface ExportGraphicsMesh {
  /** Three vertices for each triangle. */
  readonly indices: ArrayLike<number>;
  /** x, y and z. */
  readonly points: ArrayLike<number>;
  /** x, y and z; may be empty. */
  readonly normals: ArrayLike<number>;
  /** Texture coordinates u and v; may be empty. */
  readonly params: ArrayLike<number>;
  readonly isTwoSided: boolean;
}

/** Reads an exported mesh triangle by triangle, so that operations on meshes work with it. It has no colours. */
export class ExportGraphicsMeshVisitor implements PolyfaceVisitor {
  readonly point: GrowableXYZArray = new GrowableXYZArray();
  /**
   * Exists only if the mesh has texture coordinates, as `normal` does for normals. The optional
   * calls below rely on this to skip what the mesh lacks.
   */
  readonly param?: GrowableXYArray;
  readonly normal?: GrowableXYZArray;
  readonly pointIndex: number[] = [];
  /** Nothing says which edges are meant to be seen: all are. */
  readonly edgeVisible: boolean[] = [];
  private readonly mesh: ExportGraphicsMesh;
  /**
   * How many vertices are repeated after the third, so that a loop over edges needn't wrap its
   * index.
   */
  private numWrap: number;
  /**
   * The facet that was read last, or -1 before the first successful move.
   */
  private readIndex = -1;
  /**
   * Kept apart from readIndex, so that reset can start over without dropping the facet that is
   * loaded.
   */
  private nextIndex = 0;

  private constructor(mesh: ExportGraphicsMesh, numWrap: number) {
    this.mesh = mesh;
    this.numWrap = numWrap;
    if (mesh.params.length > 0) this.param = new GrowableXYArray();
    if (mesh.normals.length > 0) this.normal = new GrowableXYZArray();
  }

  static create(mesh: ExportGraphicsMesh, numWrap: number = 0): ExportGraphicsMeshVisitor {
    return new ExportGraphicsMeshVisitor(mesh, numWrap);
  }

  get twoSided(): boolean {
    return this.mesh.isTwoSided;
  }
  get requireNormals(): boolean {
    return this.normal !== undefined;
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
    return 0;
  }
  get indexCount(): number {
    return this.pointIndex.length;
  }
  /**
   * Stays 3 whatever numWrap is, while pointCount includes the repeated vertices: 4 with a numWrap
   * of 1.
   */
  get numEdgesThisFacet(): number {
    return this.readIndex < 0 ? 0 : 3;
  }

  /**
   * Rounds down, so one or two indices left over at the end don't count as a facet.
   */
  getVisitableFacetCount(): number {
    return Math.floor(this.mesh.indices.length / 3);
  }

  clientPolyface(): undefined {
    return undefined;
  }

  clientPointIndex(i: number): number {
    return this.pointIndex[i];
  }

  /**
   * The range is tested here because the array's own accessor doesn't check the index.
   */
  getParam(i: number, result?: Point2d): Point2d | undefined {
    return i >= 0 && i < this.paramCount ? this.param?.getPoint2dAtUncheckedPointIndex(i, result) : undefined;
  }

  /**
   * Takes effect with the next move; a facet that is already loaded keeps its number of vertices.
   */
  setNumWrap(numWrap: number): void {
    this.numWrap = numWrap;
  }

  /**
   * Only the next call of moveToNextFacet is affected: the arrays and currentReadIndex stay as
   * they are.
   */
  reset(): void {
    this.nextIndex = 0;
  }

  currentReadIndex(): number {
    return this.readIndex;
  }

  /**
   * After the last facet this returns false on each call until reset or a successful
   * moveToReadIndex, and the last facet stays loaded.
   */
  moveToNextFacet(): boolean {
    return this.moveToReadIndex(this.nextIndex);
  }

  /**
   * An index out of range returns false before anything is changed. Otherwise moveToNextFacet goes
   * on from the facet after this one.
   */
  moveToReadIndex(facetIndex: number): boolean {
    if (facetIndex < 0 || facetIndex >= this.getVisitableFacetCount()) return false;
    const { indices, points, normals, params } = this.mesh;
    this.readIndex = facetIndex;
    this.nextIndex = facetIndex + 1;
    // The loop below only appends, so without this the vertices of the previous facet would stay
    // in front.
    this.clearArrays();
    // The remainder leads back to the first vertex: for facet 1 with a numWrap of 1 the positions
    // read are 3, 4, 5 and 3.
    for (let i = 0; i < 3 + this.numWrap; i++) {
      const vertex = indices[3 * facetIndex + (i % 3)];
      this.pointIndex.push(vertex);
      this.edgeVisible.push(true);
      this.point.pushXYZ(points[3 * vertex], points[3 * vertex + 1], points[3 * vertex + 2]);
      this.normal?.pushXYZ(normals[3 * vertex], normals[3 * vertex + 1], normals[3 * vertex + 2]);
      this.param?.pushXY(params[2 * vertex], params[2 * vertex + 1]);
    }
    return true;
  }

  /**
   * Empties the arrays but leaves the read position, so numEdgesThisFacet still answers for the
   * facet read last.
   */
  clearArrays(): void {
    this.point.clear();
    this.normal?.clear();
    this.param?.clear();
    this.pointIndex.length = 0;
    this.edgeVisible.length = 0;
  }

  /**
   * Appends one vertex of the other visitor. Indices and edge flags aren't extended, so pointCount
   * can exceed indexCount afterwards. Normals and params are copied only where both visitors have
   * them.
   */
  pushDataFrom(other: PolyfaceVisitor, index: number): void {
    this.point.pushFromGrowableXYZArray(other.point, index);
    if (other.param && index < other.paramCount) this.param?.pushFromGrowableXYArray(other.param, index);
    if (other.normal && index < other.normalCount) this.normal?.pushFromGrowableXYZArray(other.normal, index);
  }

  pushInterpolatedDataFrom(other: PolyfaceVisitor, index0: number, fraction: number, index1: number): void {
    this.point.pushInterpolatedFromGrowableXYZArray(other.point, index0, fraction, index1);
    // Both ends must exist in the other array, and testing the larger index covers the two.
    const last = Math.max(index0, index1);
    if (other.param && last < other.paramCount)
      this.param?.pushInterpolatedFromGrowableXYArray(other.param, index0, fraction, index1);
    if (other.normal && last < other.normalCount)
      this.normal?.pushInterpolatedFromGrowableXYZArray(other.normal, index0, fraction, index1);
  }
}
