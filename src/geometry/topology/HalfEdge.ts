import { Angle } from "#geometry/foundation/Angle.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point2d, Vector2d } from "#geometry/foundation/Point2d.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { SmallSystem } from "#geometry/numerics/SmallSystem.ts";
import { HalfEdgeMask } from "./HalfEdgeMask.ts";

/** Something done with a half-edge. */
export type NodeFunction<T = unknown> = (node: HalfEdge) => T;

/**
 * One side of an edge in a planar graph, with the vertex at which that side starts. Following `faceSuccessor` walks around
 * the face on its left; following `vertexSuccessor` turns counterclockwise around its vertex. All half-edges of a vertex
 * carry the same coordinates.
 *
 * Geometry is judged in xy; z goes along.
 */
export class HalfEdge {
  private static totalNodesCreated = 0;

  x: number = 0;
  y: number = 0;
  z: number = 0;
  /** A number of the caller for the vertex. */
  i: number = 0;
  /** A set of `HalfEdgeMask` bits. */
  maskBits: number = 0;
  /** Where the half-edge comes in a sort around its vertex. */
  sortAngle: number | undefined = undefined;
  sortData: number | undefined = undefined;
  /** Anything of the caller that belongs to this side of the edge. */
  edgeTag: unknown = undefined;
  /** Anything of the caller that belongs to the face. */
  faceTag: unknown = undefined;
  /** A number that no other half-edge has. */
  readonly id: number;

  private _facePredecessor: HalfEdge = this;
  private _faceSuccessor: HalfEdge = this;
  private _edgeMate: HalfEdge = this;

  constructor(x: number = 0, y: number = 0, z: number = 0, i: number = 0) {
    this.x = x;
    this.y = y;
    this.z = z;
    this.i = i;
    this.id = HalfEdge.totalNodesCreated;
    HalfEdge.totalNodesCreated = this.id < Number.MAX_SAFE_INTEGER ? this.id + 1 : 0;
  }

  get facePredecessor(): HalfEdge {
    return this._facePredecessor;
  }
  get faceSuccessor(): HalfEdge {
    return this._faceSuccessor;
  }
  /** The other side of the edge. */
  get edgeMate(): HalfEdge {
    return this._edgeMate;
  }
  get vertexSuccessor(): HalfEdge {
    return this._facePredecessor._edgeMate;
  }
  get vertexPredecessor(): HalfEdge {
    return this._edgeMate._faceSuccessor;
  }
  /** Whether the edge touches no other one. */
  get isIsolatedEdge(): boolean {
    return this._faceSuccessor === this._edgeMate && this._facePredecessor === this._edgeMate;
  }

  // Creation and links

  /** Creates an edge that touches nothing, and returns its first side. */
  static createHalfEdgePair(array?: HalfEdge[]): HalfEdge {
    return HalfEdge.createHalfEdgePairWithCoordinates(0, 0, 0, 0, 0, 0, 0, 0, array);
  }

  /** Creates an edge that touches nothing, and returns the side that starts at A. */
  static createHalfEdgePairWithCoordinates(
    xA: number = 0,
    yA: number = 0,
    zA: number = 0,
    iA: number = 0,
    xB: number = 0,
    yB: number = 0,
    zB: number = 0,
    iB: number = 0,
    array?: HalfEdge[],
  ): HalfEdge {
    const a = new HalfEdge(xA, yA, zA, iA);
    const b = new HalfEdge(xB, yB, zB, iB);
    HalfEdge.setFaceLinks(a, b);
    HalfEdge.setFaceLinks(b, a);
    HalfEdge.setEdgeMates(a, b);
    array?.push(a, b);
    return a;
  }

  static createEdgeXYXY(x0: number, y0: number, x1: number, y1: number): HalfEdge {
    return HalfEdge.createHalfEdgePairWithCoordinates(x0, y0, 0, 0, x1, y1, 0, 0);
  }

  /** Makes `b` the face successor of `a`. */
  static setFaceLinks(a: HalfEdge, b: HalfEdge): void {
    a._faceSuccessor = b;
    b._facePredecessor = a;
  }

  static setEdgeMates(a: HalfEdge, b: HalfEdge): void {
    a._edgeMate = b;
    b._edgeMate = a;
  }

  /**
   * Exchanges the face predecessors. This joins two vertices into one or splits one in two, and does the same to faces. A
   * second time undoes it.
   */
  static pinch(a: HalfEdge, b: HalfEdge): void {
    if (a === b) return;
    const predecessorOfA = a._facePredecessor;
    HalfEdge.setFaceLinks(b._facePredecessor, a);
    HalfEdge.setFaceLinks(predecessorOfA, b);
  }

  /** Leaves this end of the edge alone at a vertex of its own. */
  yankFromVertexLoop(): void {
    HalfEdge.pinch(this, this.vertexPredecessor);
  }

  /** Puts a second edge beside an edge, with a face of two edges between them, and returns the new side inside that. */
  static splitEdgeCreateSliverFace(baseA: HalfEdge, array?: HalfEdge[]): HalfEdge {
    const baseB = baseA._edgeMate;
    const newA = HalfEdge.createHalfEdgePairWithCoordinates(
      baseA.x,
      baseA.y,
      baseA.z,
      baseA.i,
      baseB.x,
      baseB.y,
      baseB.z,
      baseB.i,
      array,
    );
    const newB = newA._faceSuccessor;
    HalfEdge.setEdgeMates(newA, baseB);
    HalfEdge.setEdgeMates(newB, baseA);
    return newA;
  }

  /**
   * Removes a vertex between two edges, which become one, and returns the side of it that ran up to the vertex.
   * The removed half-edges are left as an isolated edge, with their tags. `undefined` for a vertex with another number of
   * edges.
   */
  static healEdge(node: HalfEdge): HalfEdge | undefined {
    const other = node.vertexSuccessor;
    if (other === node || other.vertexSuccessor !== node) return undefined;
    const predecessor = node._facePredecessor;
    const mate = node._edgeMate;
    // An edge that runs back on itself at the vertex has no other side to go on to.
    if (predecessor === mate) return undefined;
    HalfEdge.setFaceLinks(predecessor, node._faceSuccessor);
    HalfEdge.setFaceLinks(mate, other._faceSuccessor);
    HalfEdge.setEdgeMates(predecessor, mate);
    HalfEdge.setFaceLinks(node, other);
    HalfEdge.setFaceLinks(other, node);
    HalfEdge.setEdgeMates(node, other);
    return predecessor;
  }

  // Marks

  isMaskSet(mask: number): boolean {
    return (this.maskBits & mask) !== 0;
  }

  /** The bits of the mask that are set here. */
  getMask(mask: number): number {
    return this.maskBits & mask;
  }

  setMask(mask: number): void {
    this.maskBits |= mask;
  }

  clearMask(mask: number): void {
    this.maskBits &= ~mask;
  }

  setMaskAroundFace(mask: number): void {
    let node: HalfEdge = this;
    do {
      node.maskBits |= mask;
      node = node._faceSuccessor;
    } while (node !== this);
  }

  clearMaskAroundFace(mask: number): void {
    let node: HalfEdge = this;
    do {
      node.maskBits &= ~mask;
      node = node._faceSuccessor;
    } while (node !== this);
  }

  setMaskAroundVertex(mask: number): void {
    let node: HalfEdge = this;
    do {
      node.maskBits |= mask;
      node = node.vertexSuccessor;
    } while (node !== this);
  }

  setMaskAroundEdge(mask: number): void {
    this.maskBits |= mask;
    this._edgeMate.maskBits |= mask;
  }

  clearMaskAroundEdge(mask: number): void {
    this.maskBits &= ~mask;
    this._edgeMate.maskBits &= ~mask;
  }

  /** Sets the mask and the edge tag on all half-edges of the face, and on their mates if asked. */
  setMaskAndEdgeTagAroundFace(mask: number, tag: unknown, applyToMate: boolean = false): void {
    this.announceEdgesInFace((node) => {
      node.setMask(mask);
      node.edgeTag = tag;
      if (!applyToMate) return;
      node._edgeMate.setMask(mask);
      node._edgeMate.edgeTag = tag;
    });
  }

  /** Whether all half-edges of the face have the mask, or with `value` false, whether none has. */
  isMaskedAroundFace(mask: number, value: boolean = true): boolean {
    let node: HalfEdge = this;
    do {
      if (node.isMaskSet(mask) !== value) return false;
      node = node._faceSuccessor;
    } while (node !== this);
    return true;
  }

  countMaskAroundFace(mask: number, value: boolean = true): number {
    return this.sumAroundFace((node) => (node.isMaskSet(mask) === value ? 1 : 0));
  }

  countMaskAroundVertex(mask: number, value: boolean = true): number {
    return this.sumAroundVertex((node) => (node.isMaskSet(mask) === value ? 1 : 0));
  }

  collectMaskedEdgesAroundFace(mask: number, value: boolean = true, result: HalfEdge[] = []): HalfEdge[] {
    result.length = 0;
    this.announceEdgesInFace((node) => {
      if (node.isMaskSet(mask) === value) result.push(node);
    });
    return result;
  }

  collectMaskedEdgesAroundVertex(mask: number, value: boolean = true, result: HalfEdge[] = []): HalfEdge[] {
    result.length = 0;
    this.announceEdgesAroundVertex((node) => {
      if (node.isMaskSet(mask) === value) result.push(node);
    });
    return result;
  }

  /** The first half-edge around the vertex that has the mask. */
  findMaskAroundVertex(mask: number): HalfEdge | undefined {
    let node: HalfEdge = this;
    do {
      if (node.isMaskSet(mask)) return node;
      node = node.vertexSuccessor;
    } while (node !== this);
    return undefined;
  }

  // Walks

  /** The other half-edge if it starts at the same vertex. */
  findAroundVertex(other: HalfEdge): HalfEdge | undefined {
    let node: HalfEdge = this;
    do {
      if (node === other) return node;
      node = node.vertexSuccessor;
    } while (node !== this);
    return undefined;
  }

  countEdgesAroundFace(): number {
    let count = 0;
    let node: HalfEdge = this;
    do {
      count++;
      node = node._faceSuccessor;
    } while (node !== this);
    return count;
  }

  countEdgesAroundVertex(): number {
    let count = 0;
    let node: HalfEdge = this;
    do {
      count++;
      node = node.vertexSuccessor;
    } while (node !== this);
    return count;
  }

  announceEdgesInFace(f: NodeFunction): void {
    let node: HalfEdge = this;
    do {
      f(node);
      node = node._faceSuccessor;
    } while (node !== this);
  }

  announceEdgesAroundVertex(f: NodeFunction): void {
    let node: HalfEdge = this;
    do {
      f(node);
      node = node.vertexSuccessor;
    } while (node !== this);
  }

  /**
   * Calls `f` for each half-edge around several faces that count as one, from this one on.
   * @param isInside tells the half-edges between two of these faces, which the walk crosses
   * @returns false when it doesn't come back
   */
  announceEdgesInSuperFace(isInside: NodeFunction<boolean>, f: NodeFunction): boolean {
    let node: HalfEdge = this;
    do {
      f(node);
      const start = node._faceSuccessor;
      node = start;
      while (isInside(node)) {
        node = node.vertexPredecessor;
        if (node === start) return false;
      }
    } while (node !== this);
    return true;
  }

  sumAroundFace(f: NodeFunction<number>): number {
    let sum = 0;
    let node: HalfEdge = this;
    do {
      sum += f(node);
      node = node._faceSuccessor;
    } while (node !== this);
    return sum;
  }

  sumAroundVertex(f: NodeFunction<number>): number {
    let sum = 0;
    let node: HalfEdge = this;
    do {
      sum += f(node);
      node = node.vertexSuccessor;
    } while (node !== this);
    return sum;
  }

  collectAroundFace<T>(f: NodeFunction<T>): T[] {
    const results: T[] = [];
    this.announceEdgesInFace((node) => results.push(f(node)));
    return results;
  }

  collectAroundVertex<T>(f: NodeFunction<T>): T[] {
    const results: T[] = [];
    this.announceEdgesAroundVertex((node) => results.push(f(node)));
    return results;
  }

  // Geometry

  getPoint3d(result?: Point3d): Point3d {
    return Point3d.create(this.x, this.y, this.z, result);
  }

  setXYZ(xyz: XYAndZ): void {
    this.x = xyz.x;
    this.y = xyz.y;
    this.z = xyz.z;
  }

  setXYZAroundVertex(x: number, y: number, z: number): void {
    let node: HalfEdge = this;
    do {
      node.x = x;
      node.y = y;
      node.z = z;
      node = node.vertexSuccessor;
    } while (node !== this);
  }

  /** Returns the vector from here to the end of the edge. */
  vectorToFaceSuccessor(result?: Vector3d): Vector3d {
    const end = this._faceSuccessor;
    return Vector3d.create(end.x - this.x, end.y - this.y, end.z - this.z, result);
  }

  distanceXY(other: XAndY): number {
    return Geometry.hypotenuseXY(other.x - this.x, other.y - this.y);
  }

  distanceXYZ(other: XYAndZ): number {
    return Geometry.hypotenuseXYZ(other.x - this.x, other.y - this.y, other.z - this.z);
  }

  fractionToX(fraction: number): number {
    return Geometry.interpolate(this.x, fraction, this._faceSuccessor.x);
  }

  fractionToY(fraction: number): number {
    return Geometry.interpolate(this.y, fraction, this._faceSuccessor.y);
  }

  fractionToPoint3d(fraction: number, result?: Point3d): Point3d {
    const end = this._faceSuccessor;
    return Point3d.create(
      Geometry.interpolate(this.x, fraction, end.x),
      Geometry.interpolate(this.y, fraction, end.y),
      Geometry.interpolate(this.z, fraction, end.z),
      result,
    );
  }

  /** The place given by fractions along the edge and, in lengths of the edge, to its left. */
  fractionAlongAndPerpendicularToPoint2d(
    fractionAlong: number,
    fractionPerpendicular: number,
    result?: Point2d,
  ): Point2d {
    const dx = this._faceSuccessor.x - this.x;
    const dy = this._faceSuccessor.y - this.y;
    return Point2d.create(
      this.x + fractionAlong * dx - fractionPerpendicular * dy,
      this.y + fractionAlong * dy + fractionPerpendicular * dx,
      result,
    );
  }

  /** The area of the face in xy: positive for a counterclockwise one. */
  signedFaceArea(): number {
    const x0 = this.x;
    const y0 = this.y;
    let sum = 0;
    let node: HalfEdge = this;
    do {
      const next = node._faceSuccessor;
      sum += (node.x - x0 - (next.x - x0)) * (node.y - y0 + (next.y - y0));
      node = next;
    } while (node !== this);
    return 0.5 * sum;
  }

  /** Whether the path a, b, c turns left. With a tolerance for twice the area of the triangle, going straight counts too. */
  static isSectorConvex(a: XAndY, b: XAndY, c: XAndY, signedAreaTol: number = 0): boolean {
    const cross = Geometry.crossProductXYXY(b.x - a.x, b.y - a.y, c.x - b.x, c.y - b.y);
    return cross > 0 || (signedAreaTol > 0 && cross >= -signedAreaTol);
  }

  /** Whether the corner between the edge before this one and this one is convex. */
  isSectorConvex(signedAreaTol: number = 0): boolean {
    return HalfEdge.isSectorConvex(this._facePredecessor, this, this._faceSuccessor, signedAreaTol);
  }

  /** @param tolerance a part of the area of the face by which a corner may fail to turn left */
  isFaceConvex(tolerance: number = Geometry.smallMetricDistanceSquared): boolean {
    const signedAreaTol = tolerance > 0 ? tolerance * this.signedFaceArea() : 0;
    let node: HalfEdge = this;
    do {
      if (!node.isSectorConvex(signedAreaTol)) return false;
      node = node._faceSuccessor;
    } while (node !== this);
    return true;
  }

  /** The angle of the face's corner at the node, as seen against the normal: from 0 up to a full turn. */
  static sectorSweepRadiansXYZ(node: HalfEdge, normal: Vector3d): number {
    const { _faceSuccessor: next, _facePredecessor: previous } = node;
    return Angle.orientedRadiansBetweenVectorsXYZ(
      next.x - node.x,
      next.y - node.y,
      next.z - node.z,
      previous.x - node.x,
      previous.y - node.y,
      previous.z - node.z,
      normal.x,
      normal.y,
      normal.z,
      true,
    );
  }

  /** Whether the direction to the node goes into the face's corner at the sector node, not along its edges. */
  static isNodeVisibleInSector(node: HalfEdge, sectorNode: HalfEdge): boolean {
    const { _faceSuccessor: next, _facePredecessor: previous } = sectorNode;
    const afterNext = crossToTargets(sectorNode, next, node);
    const beforePrevious = crossToTargets(sectorNode, node, previous);
    if (crossToTargets(sectorNode, next, previous) > 0) return afterNext > 0 && beforePrevious > 0;
    // Around the free end of an edge, all directions are in the corner but the one along it.
    const isFreeEnd = previous._edgeMate === sectorNode;
    if (isFreeEnd && afterNext === 0) return !isAhead(sectorNode, next, node);
    return afterNext > 0 || beforePrevious > 0;
  }

  /** The fractions at which two edges cross, `x` along the first. They may be beyond the ends; `undefined` if parallel. */
  static transverseIntersectionFractions(a0: HalfEdge, b0: HalfEdge, result?: Vector2d): Vector2d | undefined {
    const a1 = a0._faceSuccessor;
    const b1 = b0._faceSuccessor;
    const fractions = result ?? new Vector2d();
    const isSolved = SmallSystem.linearSystem2d(
      a1.x - a0.x,
      b0.x - b1.x,
      a1.y - a0.y,
      b0.y - b1.y,
      b0.x - a0.x,
      b0.y - a0.y,
      fractions,
    );
    return isSolved ? fractions : undefined;
  }

  /**
   * The fraction at which the edge has a height, also beyond its ends. The node itself for an edge at that height, and
   * `undefined` for another horizontal edge.
   */
  static horizontalScanFraction(node0: HalfEdge, y: number): number | HalfEdge | undefined {
    const node1 = node0._faceSuccessor;
    const dy = node1.y - node0.y;
    if (Geometry.isSameCoordinate(y, node0.y) && Geometry.isSameCoordinate(y, node1.y)) return node0;
    if (Geometry.isSameCoordinate(dy, 0)) return undefined;
    return Geometry.conditionalDivideFraction(y - node0.y, dy);
  }

  /** The fraction at which the edge has a height; `undefined` for a horizontal edge and beyond the ends. */
  static horizontalScanFraction01(node0: HalfEdge, y: number): number | undefined {
    const dy = node0._faceSuccessor.y - node0.y;
    if (Geometry.isSameCoordinate(dy, 0)) return undefined;
    const fraction = Geometry.conditionalDivideFraction(y - node0.y, dy);
    return fraction !== undefined && Geometry.isIn01(fraction) ? fraction : undefined;
  }

  // Data

  static transferEdgeProperties(source: HalfEdge, dest: HalfEdge): void {
    dest.maskBits = source.maskBits;
    dest.edgeTag = source.edgeTag;
  }

  copyDataFrom(
    source: HalfEdge,
    copyXYZ: boolean,
    copyVertexData: boolean,
    copyEdgeData: boolean,
    copyFaceData: boolean,
  ): void {
    if (copyXYZ) this.setXYZ(source);
    if (copyVertexData) this.i = source.i;
    if (copyEdgeData) HalfEdge.transferEdgeProperties(source, this);
    if (copyFaceData) this.faceTag = source.faceTag;
  }

  /** Whether the face has bridges, and both sides of each belong to it: a ring with cuts through it. */
  isSplitWasherFace(bridgeMask: number = HalfEdgeMask.BRIDGE_EDGE): boolean {
    const bridges = new Set(this.collectMaskedEdgesAroundFace(bridgeMask));
    if (bridges.size === 0) return false;
    for (const node of bridges) if (!bridges.has(node._edgeMate)) return false;
    return true;
  }

  /** For debugging: returns a letter for each of the marks B, P, X and N that is set. */
  static nodeToMaskString(node: HalfEdge): string {
    return letters.map(([mask, letter]) => (node.isMaskSet(mask) ? letter : "")).join("");
  }

  static nodeToIdXYZString(node: HalfEdge): string {
    return `[${node.id}: ${node.x},${node.y},${node.z}]`;
  }
}

const letters: readonly (readonly [number, string])[] = [
  [HalfEdgeMask.BOUNDARY_EDGE, "B"],
  [HalfEdgeMask.PRIMARY_EDGE, "P"],
  [HalfEdgeMask.EXTERIOR, "X"],
  [HalfEdgeMask.NULL_FACE, "N"],
];

/** Positive when `b` is counterclockwise of `a`, as seen from the base. */
function crossToTargets(base: XAndY, a: XAndY, b: XAndY): number {
  return (a.x - base.x) * (b.y - base.y) - (a.y - base.y) * (b.x - base.x);
}

function isAhead(base: XAndY, a: XAndY, b: XAndY): boolean {
  return (a.x - base.x) * (b.x - base.x) + (a.y - base.y) * (b.y - base.y) > 0;
}
