import { CurveChain } from "./CurveChain.ts";
import type { CurvePrimitive } from "./CurvePrimitive.ts";
import type { GeometryHandler } from "./GeometryHandler.ts";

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

  dispatchToGeometryHandler<Result>(handler: GeometryHandler<Result>): Result | undefined {
    return handler.handlePath(this);
  }
}
