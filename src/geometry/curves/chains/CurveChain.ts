import type { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import {
  CurveExtendMode,
  CurveExtendOptions,
  type VariantCurveExtendParameter,
} from "#geometry/curves/CurveExtendOptions.ts";
import { CurveLocationDetail } from "#geometry/curves/CurveLocationDetail.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { ProxyCurve } from "#geometry/curves/ProxyCurve.ts";
import type { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { Ray3d } from "#geometry/planes/Ray3d.ts";
import { type AnyCurve, CurveCollection } from "./CurveCollection.ts";

/** Curves in order, each of which starts where the one before it ends. */
export abstract class CurveChain extends CurveCollection {
  override readonly children: CurvePrimitive[];

  /** Adopts the array without copying. */
  constructor(children: CurvePrimitive[] = []) {
    super();
    this.children = children;
  }

  abstract override cloneEmptyPeer(): CurveChain;

  /** Takes single curves only. */
  tryAddChild(child: AnyCurve | undefined): boolean {
    if (!(child instanceof CurvePrimitive)) return false;
    this.children.push(child);
    return true;
  }

  override getChild(index: number): CurvePrimitive | undefined {
    return this.children[index];
  }

  /** The child at an index. With `cyclic`, the last one is followed by the first. */
  cyclicCurvePrimitive(index: number, cyclic: boolean = true): CurvePrimitive | undefined {
    const count = this.children.length;
    return this.children[cyclic && count > 0 ? Geometry.modulo(index, count) : index];
  }

  abstract override clone(): CurveChain;

  abstract override cloneStroked(options?: StrokeOptions): CurveChain;

  protected strokeChildren(options?: StrokeOptions): LineString3d {
    const strokes = LineString3d.create();
    for (const child of this.children) child.emitStrokes(strokes, options);
    return strokes;
  }

  /** The strokes of the whole chain; `undefined` for an empty one. */
  getPackedStrokes(options?: StrokeOptions): GrowableXYZArray | undefined {
    return this.children.length > 0 ? this.strokeChildren(options).packedPoints : undefined;
  }

  /** @param alsoSearchProxies whether to find a child whose geometry is the curve when none is the curve itself */
  childIndex(target: CurvePrimitive, alsoSearchProxies: boolean = false): number | undefined {
    let index = this.children.indexOf(target);
    if (index < 0 && alsoSearchProxies) {
      index = this.children.findIndex((child) => child instanceof ProxyCurve && child.proxyCurve === target);
    }
    return index < 0 ? undefined : index;
  }

  primitiveIndexAndFractionToCurveLocationDetailPointAndDerivative(
    index: number,
    fraction: number,
    cyclic: boolean = false,
    result?: CurveLocationDetail,
  ): CurveLocationDetail | undefined {
    const child = this.cyclicCurvePrimitive(index, cyclic);
    return child && CurveLocationDetail.createCurveEvaluatedFractionPointAndDerivative(child, fraction, result);
  }

  /** The first point, with the derivative of the first curve there. */
  startPointAndDerivative(): Ray3d | undefined {
    return this.children.at(0)?.fractionToPointAndDerivative(0);
  }

  /** The last point, with the derivative of the last curve there. */
  endPointAndDerivative(): Ray3d | undefined {
    return this.children.at(-1)?.fractionToPointAndDerivative(1);
  }

  /** Whether the last curve ends where the first one starts. */
  isPhysicallyClosedCurve(tolerance: number = Geometry.smallMetricDistance, xyOnly: boolean = false): boolean {
    const start = this.children[0]?.startPoint();
    const end = this.children.at(-1)?.endPoint();
    if (!start || !end) return false;
    return xyOnly ? start.isAlmostEqualXY(end, tolerance) : start.isAlmostEqual(end, tolerance);
  }

  /** Turns every curve and their order round. */
  reverseChildrenInPlace(): void {
    this.children.reverse();
    for (const child of this.children) child.reverseInPlace();
  }

  override reverseInPlace(): void {
    this.reverseChildrenInPlace();
  }

  protected override getExtendOfChild(extend: VariantCurveExtendParameter, index: number): VariantCurveExtendParameter {
    if (this.isAnyRegion()) return false;
    const modeAt = CurveExtendOptions.resolveVariantCurveExtendParameterToCurveExtendMode;
    return [
      index === 0 ? modeAt(extend, 0) : CurveExtendMode.None,
      index === this.children.length - 1 ? modeAt(extend, 1) : CurveExtendMode.None,
    ];
  }
}
