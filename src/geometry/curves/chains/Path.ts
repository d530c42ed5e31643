/*
 * Holds an ordered row of curves and hands out new paths made from it: plain, transformed or
 * stroked. The base class keeps the children and does the copying and transforming, and the
 * methods here settle which class the result has.
 */
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { GeometryHandler } from "#geometry/curves/GeometryHandler.ts";
import type { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { CurveChain } from "./CurveChain.ts";

/** An open chain of curves. */
export class Path extends CurveChain {
  static create(...curves: CurvePrimitive[]): Path {
    return new Path(curves);
  }

  /** Adopts the array without copying. */
  static createArray(curves: CurvePrimitive[]): Path {
    return new Path(curves);
  }

  get curveCollectionType(): "path" {
    return "path";
  }

  get qvfBoundaryType(): number {
    return 1;
  }

  /** Whether the path ends elsewhere than it starts. */
  get isOpenPath(): boolean {
    return !this.isPhysicallyClosedCurve();
  }

  cloneEmptyPeer(): Path {
    return new Path();
  }

  clone(): Path {
    return this.copyChildrenTo(this.cloneEmptyPeer());
  }

  override cloneTransformed(transform: Transform): Path | undefined {
    // The transform works in place, so it is given a copy: when it fails, the copy is dropped and
    // this path is as before.
    const copy = this.clone();
    return copy.tryTransformInPlace(transform) ? copy : undefined;
  }

  cloneStroked(options?: StrokeOptions): Path {
    // The strokes of all children arrive as one curve, so the new path has a single child.
    return Path.create(this.strokeChildren(options));
  }

  dispatchToGeometryHandler<Result>(handler: GeometryHandler<Result>): Result | undefined {
    return handler.handlePath(this);
  }
}
