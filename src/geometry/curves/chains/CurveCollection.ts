import type { VariantCurveExtendParameter } from "#geometry/curves/CurveExtendOptions.ts";
import { CurveLocationDetail } from "#geometry/curves/CurveLocationDetail.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import type { RecursiveCurveProcessor } from "#geometry/curves/queries/RecursiveCurveProcessor.ts";
import { SumLengthsContext } from "#geometry/curves/queries/SumLengthsContext.ts";
import { TransformInPlaceContext } from "#geometry/curves/queries/TransformInPlaceContext.ts";
import type { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";

/** What collections hold: single curves and further collections. */
export type AnyCurve = CurvePrimitive | CurveCollection;

export type CurveCollectionType = "path" | "loop" | "parityRegion" | "unionRegion" | "bagOfCurves";

/** Curves with a structure: a chain, a region, or just a bag. It holds its children themselves, not copies. */
export abstract class CurveCollection extends GeometryQuery {
  /** The collection's own array, which may be changed in place. */
  abstract readonly children: AnyCurve[];
  abstract readonly curveCollectionType: CurveCollectionType;
  /** The code of this kind of collection in binary geometry. */
  abstract readonly qvfBoundaryType: number;

  get geometryCategory(): "curveCollection" {
    return "curveCollection";
  }

  /** Appends a child. False, with nothing changed, for one that this kind of collection can't hold. */
  abstract tryAddChild(child: AnyCurve | undefined): boolean;

  /** An empty collection of the same kind. */
  abstract cloneEmptyPeer(): CurveCollection;

  /** A copy of the same kind whose chains each have one line string as their only curve. */
  abstract cloneStroked(options?: StrokeOptions): CurveCollection;

  /** Whether the collection bounds an area. */
  get isAnyRegionType(): boolean {
    return this.isAnyRegion();
  }

  isAnyRegion(): boolean {
    return false;
  }

  isPath(): boolean {
    return this.curveCollectionType === "path";
  }

  getChild(index: number): AnyCurve | undefined {
    return this.children[index];
  }

  abstract override clone(): CurveCollection;

  /** Adds copies of all children to an empty collection of the same kind. */
  protected copyChildrenTo<Peer extends CurveCollection>(peer: Peer): Peer {
    for (const child of this.children) peer.tryAddChild(child.clone());
    return peer;
  }

  /** Transforms all curves, or none when one of them can't take the transform. */
  tryTransformInPlace(transform: Transform): boolean {
    return TransformInPlaceContext.tryTransformInPlace(this, transform);
  }

  isAlmostEqual(other: GeometryQuery): boolean {
    return (
      other instanceof CurveCollection &&
      other.curveCollectionType === this.curveCollectionType &&
      other.children.length === this.children.length &&
      this.children.every((child, i) => child.isAlmostEqual(other.children[i]))
    );
  }

  extendRange(range: Range3d, transform?: Transform): void {
    for (const child of this.children) child.extendRange(range, transform);
  }

  /** Turns the direction of every chain round. */
  reverseInPlace(): void {
    for (const child of this.children) child.reverseInPlace();
  }

  /** The total length of all curves. */
  sumLengths(): number {
    return SumLengthsContext.sumLengths(this);
  }

  /** Appends all curves in order, and returns the array. For the options see `CurvePrimitive`. */
  collectCurvePrimitives(
    collectorArray: CurvePrimitive[] = [],
    smallestPossiblePrimitives: boolean = false,
    explodeLinestrings: boolean = false,
  ): CurvePrimitive[] {
    this.collectCurvePrimitivesGo(collectorArray, smallestPossiblePrimitives, explodeLinestrings);
    return collectorArray;
  }

  collectCurvePrimitivesGo(
    results: CurvePrimitive[],
    smallestPossiblePrimitives: boolean = false,
    explodeLinestrings: boolean = false,
  ): void {
    for (const child of this.children) {
      child.collectCurvePrimitivesGo(results, smallestPossiblePrimitives, explodeLinestrings);
    }
  }

  announceToCurveProcessor(processor: RecursiveCurveProcessor, _indexInParent: number = -1): void {
    processor.startCurveCollection(this);
    // The processor may change the children.
    for (const [i, child] of [...this.children].entries()) child.announceToCurveProcessor(processor, i);
    processor.endCurveCollection(this);
  }

  /**
   * The closest point of all curves, with its distance as `a`; `undefined` for an empty collection. Regions are never
   * extended, and chains only at their ends.
   */
  computeClosestPoint(
    spacePoint: XYAndZ,
    extend: VariantCurveExtendParameter = false,
    result?: CurveLocationDetail,
    xyOnly: boolean = false,
  ): CurveLocationDetail | undefined {
    const scratch = new CurveLocationDetail();
    let closest: CurveLocationDetail | undefined;
    for (const [i, child] of this.children.entries()) {
      const childExtend = this.getExtendOfChild(extend, i);
      const detail = xyOnly
        ? child.closestPointXY(spacePoint, childExtend, scratch)
        : child.closestPoint(spacePoint, childExtend, scratch);
      if (detail && CurveLocationDetail.chooseSmallerA(closest, detail) === detail) {
        closest = detail.clone(closest ?? result);
      }
    }
    return closest;
  }

  /** How a child may be extended when the collection may be extended like this. */
  protected getExtendOfChild(extend: VariantCurveExtendParameter, _index: number): VariantCurveExtendParameter {
    return !this.isAnyRegion() && extend;
  }

  closestPoint(
    spacePoint: XYAndZ,
    extend: VariantCurveExtendParameter = false,
    result?: CurveLocationDetail,
  ): CurveLocationDetail | undefined {
    return this.computeClosestPoint(spacePoint, extend, result);
  }

  closestPointXY(
    spacePoint: XYAndZ,
    extend: VariantCurveExtendParameter = false,
    result?: CurveLocationDetail,
  ): CurveLocationDetail | undefined {
    return this.computeClosestPoint(spacePoint, extend, result, true);
  }

  /** Whether there are children and all of them lie in the plane. Collections without children don't count. */
  isInPlane(plane: Plane3dByOriginAndUnitNormal): boolean {
    return (
      this.children.length > 0 && this.children.every((child) => isEmptyCollection(child) || child.isInPlane(plane))
    );
  }

  /** The collection, this one or one inside, that has the object itself among its children. */
  findParentOfDescendant(descendant: AnyCurve): CurveCollection | undefined {
    for (const child of this.children) {
      if (child === descendant) return this;
      const parent = child instanceof CurveCollection ? child.findParentOfDescendant(descendant) : undefined;
      if (parent) return parent;
    }
    return undefined;
  }

  /** The place at a fraction of the first curve that is found. */
  static createCurveLocationDetailOnAnyCurvePrimitive(
    source: AnyCurve | undefined,
    fraction: number = 0.5,
  ): CurveLocationDetail | undefined {
    if (!source) return undefined;
    if (source instanceof CurvePrimitive) return CurveLocationDetail.createCurveEvaluatedFraction(source, fraction);
    for (const child of source.children) {
      const detail = CurveCollection.createCurveLocationDetailOnAnyCurvePrimitive(child, fraction);
      if (detail) return detail;
    }
    return undefined;
  }
}

function isEmptyCollection(child: AnyCurve): boolean {
  return child instanceof CurveCollection && child.children.length === 0;
}
