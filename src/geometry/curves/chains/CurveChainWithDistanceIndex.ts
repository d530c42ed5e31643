import type { AnnounceCurveInterval, Clipper } from "#geometry/curves/Clipper.ts";
import {
  CurveExtendMode,
  CurveExtendOptions,
  type VariantCurveExtendParameter,
} from "#geometry/curves/CurveExtendOptions.ts";
import { CurveLocationDetail } from "#geometry/curves/CurveLocationDetail.ts";
import { CurveLocationDetailPair } from "#geometry/curves/CurveLocationDetailPair.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { GeometryHandler } from "#geometry/curves/GeometryHandler.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import type { LineString3d } from "#geometry/curves/LineString3d.ts";
import { OffsetOptions } from "#geometry/curves/OffsetOptions.ts";
import type { IStrokeHandler } from "#geometry/curves/strokes/IStrokeHandler.ts";
import { StrokeCountMap } from "#geometry/curves/strokes/StrokeCountMap.ts";
import type { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { Plane3d } from "#geometry/planes/Plane3d.ts";
import type { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import type { Plane3dByOriginAndVectors } from "#geometry/planes/Plane3dByOriginAndVectors.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import type { CurveChain } from "./CurveChain.ts";
import { Path } from "./Path.ts";
import { type PathFragment, PathFragmentBuilder } from "./PathFragment.ts";

/** What searches for closest points have done since the counts were last cleared. */
export interface ClosestPointTestCounts {
  readonly numCalls: number;
  /** The curves that were searched. */
  readonly numTested: number;
  /** How often that gave a closer point. */
  readonly numAssigned: number;
  /** The curves that would have been searched without looking at their boxes first. */
  readonly numCandidate: number;
}

/**
 * A path that acts as a single curve. Its fraction is proportional to the distance along the whole path, so that the
 * derivative is as long as the path everywhere.
 */
export class CurveChainWithDistanceIndex extends CurvePrimitive {
  private static _numCalls = 0;
  private static _numTested = 0;
  private static _numAssigned = 0;
  private static _numCandidate = 0;

  readonly path: Path;
  private fragments: PathFragment[];
  private totalLength = 0;
  /** For each curve the index of its first fragment. Made when first needed, like the boxes. */
  private firstFragments: Map<CurvePrimitive, number> | undefined;
  private childRanges: Range3d[] | undefined;

  /** Adopts a path, and the curves of a loop. The fragments are those of the chain's curves in order. */
  constructor(chain: CurveChain, fragments: PathFragment[]) {
    super();
    this.path = chain instanceof Path ? chain : Path.createArray([...chain.children]);
    this.fragments = fragments;
    this.refreshIndex(fragments);
  }

  /** Makes the index for a path or a loop. The curves are adopted, unless there are chains of this class among them. */
  static createCapture(chain: CurveChain): CurveChainWithDistanceIndex {
    const flat = CurveChainWithDistanceIndex.flattenNestedChains(chain);
    return new CurveChainWithDistanceIndex(flat, PathFragmentBuilder.createFragments(flat.children));
  }

  /** A copy in which chains of this class are replaced by their curves; the chain itself when there is none. */
  static flattenNestedChains(chain: CurveChain): CurveChain {
    if (!chain.children.some((child) => child instanceof CurveChainWithDistanceIndex)) return chain;
    const flat = chain.cloneEmptyPeer();
    for (const child of chain.children) {
      const copy = child.clone();
      flat.children.push(...(copy instanceof CurveChainWithDistanceIndex ? copy.path.children : [copy]));
    }
    return flat;
  }

  private refreshIndex(fragments: PathFragment[]): void {
    this.fragments = fragments;
    this.totalLength = fragments.at(-1)?.chainDistance1 ?? 0;
    this.firstFragments = undefined;
    this.childRanges = undefined;
  }

  get curvePrimitiveType(): "curveChainWithDistanceIndex" {
    return "curveChainWithDistanceIndex";
  }

  clone(): CurveChainWithDistanceIndex {
    const curves = this.path.children.map((child) => child.clone());
    return CurveChainWithDistanceIndex.createCapture(Path.createArray(curves));
  }

  override acceptsTransform(transform: Transform): boolean {
    return this.path.children.every((child) => child.acceptsTransform(transform));
  }

  tryTransformInPlace(transform: Transform): boolean {
    if (!this.path.tryTransformInPlace(transform)) return false;
    this.refreshIndex(PathFragmentBuilder.createFragments(this.path.children));
    return true;
  }

  reverseInPlace(): void {
    this.path.reverseChildrenInPlace();
    this.refreshIndex(PathFragmentBuilder.createFragments(this.path.children));
  }

  isAlmostEqual(other: GeometryQuery): boolean {
    return other instanceof CurveChainWithDistanceIndex && this.path.isAlmostEqual(other.path);
  }

  dispatchToGeometryHandler<Result>(handler: GeometryHandler<Result>): Result | undefined {
    return handler.handleCurveChainWithDistanceIndex(this);
  }

  // Distances, fragments and fractions

  /** The index of the fragment at a distance. Beyond an end that is the end's fragment, if extrapolation is allowed. */
  chainDistanceToFragmentIndex(distance: number, allowExtrapolation: boolean = false): number | undefined {
    const { fragments } = this;
    const last = fragments.length - 1;
    if (last < 0 || Number.isNaN(distance)) return undefined;
    if (distance < 0) return allowExtrapolation ? 0 : undefined;
    if (distance > this.totalLength) return allowExtrapolation ? last : undefined;
    let low = 0;
    let high = last;
    while (low < high) {
      const middle = (low + high) >> 1;
      if (fragments[middle].chainDistance1 < distance) low = middle + 1;
      else high = middle;
    }
    // A curve without length has no direction: the next one at the same place is better.
    while (low < last && fragments[low].chainDistance0 === fragments[low].chainDistance1) low++;
    return low;
  }

  chainDistanceToFragment(distance: number, allowExtrapolation: boolean = false): PathFragment | undefined {
    const index = this.chainDistanceToFragmentIndex(distance, allowExtrapolation);
    return index === undefined ? undefined : this.fragments[index];
  }

  /** The fragment with a place on one of the curves. Beyond an end of the curve, that is the fragment at this end. */
  curveAndChildFractionToFragment(curve: CurvePrimitive, fraction: number): PathFragment | undefined {
    const { fragments } = this;
    if (!this.firstFragments) {
      this.firstFragments = new Map();
      for (let i = fragments.length - 1; i >= 0; i--) this.firstFragments.set(fragments[i].childCurve, i);
    }
    let index = this.firstFragments.get(curve);
    if (index === undefined) return undefined;
    const { childIndex } = fragments[index];
    while (fraction > fragments[index].childFraction1 && fragments[index + 1]?.childIndex === childIndex) index++;
    return fragments[index];
  }

  /** 0 for a chain without length. */
  chainDistanceToChainFraction(distance: number): number {
    return Geometry.safeDivideFraction(distance, this.totalLength, 0);
  }

  /** The place on the chain for one on one of its curves; `undefined` when the curve is none of them. */
  computeChainDetail(childDetail: CurveLocationDetail, result?: CurveLocationDetail): CurveLocationDetail | undefined {
    const { curve, fraction, point, a } = childDetail;
    const fragment = curve && this.curveAndChildFractionToFragment(curve, fraction);
    if (!fragment) return undefined;
    // Only the first and the last curve have an extension that belongs to the chain.
    const isInner = fraction < 0 ? fragment.childIndex > 0 : fragment.childIndex < this.path.children.length - 1;
    const distance = fragment.childFractionToChainDistance(isInner ? Geometry.clamp(fraction, 0, 1) : fraction);
    const detail = CurveLocationDetail.createCurveFractionPoint(
      this,
      this.chainDistanceToChainFraction(distance),
      point,
      result,
    );
    detail.childDetail = childDetail;
    detail.a = a;
    return detail;
  }

  /** Replaces the details of a pair that are on curves of these chains by details on the chains. Returns the pair. */
  static convertChildDetailToChainDetailSingle(
    pair: CurveLocationDetailPair,
    chainA?: CurveChainWithDistanceIndex,
    chainB?: CurveChainWithDistanceIndex,
  ): CurveLocationDetailPair {
    pair.detailA = chainA?.computeChainDetail(pair.detailA) ?? pair.detailA;
    pair.detailB = chainB?.computeChainDetail(pair.detailB) ?? pair.detailB;
    return pair;
  }

  /**
   * Like `convertChildDetailToChainDetailSingle`, for all pairs from an index on.
   * @param compressAdjacent whether to return a new array without pairs that repeat the one before: a joint of two curves
   * is found on both
   */
  static convertChildDetailToChainDetail(
    pairs: CurveLocationDetailPair[],
    index0: number,
    chainA: CurveChainWithDistanceIndex | undefined,
    chainB: CurveChainWithDistanceIndex | undefined,
    compressAdjacent: boolean,
  ): CurveLocationDetailPair[] {
    for (let i = index0; i < pairs.length; i++) {
      CurveChainWithDistanceIndex.convertChildDetailToChainDetailSingle(pairs[i], chainA, chainB);
    }
    return compressAdjacent ? CurveLocationDetailPair.removeAdjacentDuplicates(pairs, index0) : pairs;
  }

  // Evaluation. An empty chain is at the origin.

  fractionToPoint(fraction: number, result?: Point3d): Point3d {
    const distance = fraction * this.totalLength;
    const fragment = this.chainDistanceToFragment(distance, true);
    if (!fragment) return Point3d.createZero(result);
    const childFraction = fragment.chainDistanceToAccurateChildFraction(distance, true);
    return fragment.childCurve.fractionToPoint(childFraction, result);
  }

  fractionToPointAndDerivative(fraction: number, result?: Ray3d): Ray3d {
    const ray = this.fractionToPointAndChildDerivative(fraction, result);
    ray.direction.scaleInPlace(Geometry.safeDivideFraction(this.totalLength, ray.direction.magnitude(), 0));
    return ray;
  }

  override fractionToPointAndUnitTangent(fraction: number, result?: Ray3d): Ray3d {
    const ray = this.fractionToPointAndChildDerivative(fraction, result);
    ray.direction.normalizeInPlace();
    return ray;
  }

  private fractionToPointAndChildDerivative(fraction: number, result?: Ray3d): Ray3d {
    const distance = fraction * this.totalLength;
    const fragment = this.chainDistanceToFragment(distance, true);
    if (!fragment) return Ray3d.createZero(result);
    const childFraction = fragment.chainDistanceToAccurateChildFraction(distance, true);
    return fragment.childCurve.fractionToPointAndDerivative(childFraction, result);
  }

  fractionToPointAnd2Derivatives(
    fraction: number,
    result?: Plane3dByOriginAndVectors,
  ): Plane3dByOriginAndVectors | undefined {
    const distance = fraction * this.totalLength;
    const fragment = this.chainDistanceToFragment(distance, true);
    if (!fragment) return undefined;
    const childFraction = fragment.chainDistanceToAccurateChildFraction(distance, true);
    const plane = fragment.childCurve.fractionToPointAnd2Derivatives(childFraction, result);
    if (!plane) return undefined;
    const { vectorU, vectorV } = plane;
    // At constant speed the second derivative is perpendicular to the first.
    const speedSquared = vectorU.magnitudeSquared();
    vectorV.addScaledInPlace(vectorU, -Geometry.safeDivideFraction(vectorU.dotProduct(vectorV), speedSquared, 0));
    const scale = Geometry.safeDivideFraction(this.totalLength, Math.sqrt(speedSquared), 0);
    vectorU.scaleInPlace(scale);
    vectorV.scaleInPlace(scale * scale);
    return plane;
  }

  override curveLength(): number {
    return this.totalLength;
  }

  override getFractionToDistanceScale(): number {
    return this.totalLength;
  }

  extendRange(range: Range3d, transform?: Transform): void {
    this.path.extendRange(range, transform);
  }

  // Parts

  clonePartialCurve(fractionA: number, fractionB: number): CurveChainWithDistanceIndex | undefined {
    const distance0 = Math.min(fractionA, fractionB) * this.totalLength;
    const distance1 = Math.max(fractionA, fractionB) * this.totalLength;
    const fragment0 = this.chainDistanceToFragment(distance0, true);
    const fragment1 = this.chainDistanceToFragment(distance1, true);
    if (!fragment0 || !fragment1) return undefined;
    const start = fragment0.chainDistanceToAccurateChildFraction(distance0, true);
    const end = fragment1.chainDistanceToAccurateChildFraction(distance1, true);
    const curves: CurvePrimitive[] = [];
    for (let i = fragment0.childIndex; i <= fragment1.childIndex; i++) {
      const childStart = i === fragment0.childIndex ? start : 0;
      const childEnd = i === fragment1.childIndex ? end : 1;
      // At a joint one of the neighbours contributes nothing.
      if (childStart === childEnd && fragment0.childIndex !== fragment1.childIndex) continue;
      const child = this.path.children[i];
      const part = childStart === 0 && childEnd === 1 ? child.clone() : child.clonePartialCurve(childStart, childEnd);
      if (!part) return undefined;
      curves.push(part);
    }
    const path = Path.createArray(curves);
    if (fractionB < fractionA) path.reverseChildrenInPlace();
    return CurveChainWithDistanceIndex.createCapture(path);
  }

  /** The offsets of the smallest pieces, in order. They are not joined. */
  constructOffsetXY(offsetDistanceOrOptions: number | OffsetOptions): CurvePrimitive[] {
    const options = OffsetOptions.create(offsetDistanceOrOptions);
    return this.collectCurvePrimitives(undefined, true, true).flatMap(
      (curve) => curve.constructOffsetXY(options) ?? [],
    );
  }

  override collectCurvePrimitivesGo(
    collectorArray: CurvePrimitive[],
    smallestPossiblePrimitives: boolean = false,
    explodeLinestrings: boolean = false,
  ): void {
    if (smallestPossiblePrimitives) this.path.collectCurvePrimitivesGo(collectorArray, true, explodeLinestrings);
    else collectorArray.push(this);
  }

  // Queries

  /** @param clear whether to start all counts but that of the calls again */
  static getClosestPointTestCounts(clear: boolean = true): ClosestPointTestCounts {
    const counts: ClosestPointTestCounts = {
      numCalls: CurveChainWithDistanceIndex._numCalls,
      numTested: CurveChainWithDistanceIndex._numTested,
      numAssigned: CurveChainWithDistanceIndex._numAssigned,
      numCandidate: CurveChainWithDistanceIndex._numCandidate,
    };
    if (clear) {
      CurveChainWithDistanceIndex._numTested = 0;
      CurveChainWithDistanceIndex._numAssigned = 0;
      CurveChainWithDistanceIndex._numCandidate = 0;
    }
    return counts;
  }

  override closestPoint(
    spacePoint: XYAndZ,
    extend: VariantCurveExtendParameter = false,
    result?: CurveLocationDetail,
  ): CurveLocationDetail | undefined {
    return this.findClosestPoint(spacePoint, extend, false, result);
  }

  override closestPointXY(
    spacePoint: XYAndZ,
    extend: VariantCurveExtendParameter = false,
    result?: CurveLocationDetail,
  ): CurveLocationDetail | undefined {
    return this.findClosestPoint(spacePoint, extend, true, result);
  }

  private findClosestPoint(
    spacePoint: XYAndZ,
    extend: VariantCurveExtendParameter,
    xyOnly: boolean,
    result?: CurveLocationDetail,
  ): CurveLocationDetail | undefined {
    const { children } = this.path;
    const last = children.length - 1;
    this.childRanges ??= children.map((child) => child.range());
    const ranges = this.childRanges;
    const distanceToBox = (i: number) =>
      xyOnly ? ranges[i].distanceToPointXY(spacePoint) : ranges[i].distanceToPoint(spacePoint);
    const modeAt = CurveExtendOptions.resolveVariantCurveExtendParameterToCurveExtendMode;
    const startMode = modeAt(extend, 0);
    const endMode = modeAt(extend, 1);
    let closest: CurveLocationDetail | undefined;
    let scratch = new CurveLocationDetail();
    const test = (i: number) => {
      const child = children[i];
      const childExtend = [
        i === 0 ? startMode : CurveExtendMode.None,
        i === last ? endMode : CurveExtendMode.None,
      ] as const;
      const detail = xyOnly
        ? child.closestPointXY(spacePoint, childExtend, scratch)
        : child.closestPoint(spacePoint, childExtend, scratch);
      CurveChainWithDistanceIndex._numTested++;
      if (!detail || (closest && detail.a >= closest.a)) return;
      CurveChainWithDistanceIndex._numAssigned++;
      scratch = closest ?? new CurveLocationDetail();
      closest = detail;
    };
    CurveChainWithDistanceIndex._numCalls++;
    CurveChainWithDistanceIndex._numCandidate += children.length;
    // The curve with the nearest box mostly is the right one, and then rules out the rest.
    let nearest = 0;
    let nearestDistance = Number.POSITIVE_INFINITY;
    for (let i = 0; i <= last; i++) {
      const distance = distanceToBox(i);
      if (distance >= nearestDistance) continue;
      nearest = i;
      nearestDistance = distance;
    }
    if (last >= 0) test(nearest);
    for (let i = 0; i <= last; i++) {
      const leavesBox =
        (i === 0 && startMode !== CurveExtendMode.None) || (i === last && endMode !== CurveExtendMode.None);
      if (i !== nearest && (leavesBox || !closest || distanceToBox(i) < closest.a)) test(i);
    }
    return closest && this.computeChainDetail(closest, result);
  }

  isInPlane(plane: Plane3dByOriginAndUnitNormal): boolean {
    return this.path.isInPlane(plane);
  }

  appendPlaneIntersectionPoints(plane: Plane3d, result: CurveLocationDetail[]): number {
    const numBefore = result.length;
    for (const child of this.path.children) {
      const childDetails: CurveLocationDetail[] = [];
      child.appendPlaneIntersectionPoints(plane, childDetails);
      for (const childDetail of childDetails) {
        const detail = this.computeChainDetail(childDetail);
        // A joint in the plane is found on both of its curves.
        if (!detail || (result.length > numBefore && result.at(-1)?.isSameCurveAndFraction(detail))) continue;
        detail.intervalRole = childDetail.intervalRole;
        result.push(detail);
      }
    }
    return result.length - numBefore;
  }

  /** Announces the stretches of each curve on its own: those that meet at a joint are not merged. */
  override announceClipIntervals(clipper: Clipper, announce?: AnnounceCurveInterval): boolean {
    const toChainFraction = (curve: CurvePrimitive, fraction: number) => {
      const distance = this.curveAndChildFractionToFragment(curve, fraction)?.childFractionToChainDistance(fraction);
      return this.chainDistanceToChainFraction(distance ?? 0);
    };
    let isAnyInside = false;
    for (const child of this.path.children) {
      const announceChild: AnnounceCurveInterval | undefined =
        announce &&
        ((fraction0, fraction1) =>
          announce(toChainFraction(child, fraction0), toChainFraction(child, fraction1), this));
      if (child.announceClipIntervals(clipper, announceChild)) isAnyInside = true;
    }
    return isAnyInside;
  }

  // Strokes: those of the curves

  computeStrokeCountForOptions(options?: StrokeOptions): number {
    return this.path.children.reduce((sum, child) => sum + child.computeStrokeCountForOptions(options), 0);
  }

  override emitStrokes(dest: LineString3d, options?: StrokeOptions): void {
    for (const child of this.path.children) child.emitStrokes(dest, options);
  }

  override emitStrokableParts(handler: IStrokeHandler, options?: StrokeOptions): void {
    for (const child of this.path.children) child.emitStrokableParts(handler, options);
  }

  override computeAndAttachRecursiveStrokeCounts(options?: StrokeOptions, parentStrokeMap?: StrokeCountMap): void {
    const map = StrokeCountMap.createWithCurvePrimitiveAndOptionalParent(this, parentStrokeMap);
    for (const child of this.path.children) child.computeAndAttachRecursiveStrokeCounts(options, map);
    CurvePrimitive.installStrokeCountMap(this, map, parentStrokeMap);
  }

  override addMappedStrokesToLineString3D(map: StrokeCountMap, lineString: LineString3d): number {
    const numBefore = lineString.numPoints();
    if (map.primitive !== this) return 0;
    for (const child of this.path.children) {
      if (child.strokeCountMap) child.addMappedStrokesToLineString3D(child.strokeCountMap, lineString);
    }
    return lineString.numPoints() - numBefore;
  }
}
