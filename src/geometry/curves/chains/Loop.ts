import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { GeometryHandler } from "#geometry/curves/GeometryHandler.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import type { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { CurveChain } from "./CurveChain.ts";

/** A chain of curves that closes and bounds an area. */
export class Loop extends CurveChain {
  /** Marks a loop that was read as the boundary of a hole. */
  isInner = false;
  /** The signed area in xy, once a planar subdivision has found it. */
  computedAreaInPlanarSubdivision?: number = undefined;

  static create(...curves: CurvePrimitive[]): Loop {
    return new Loop(curves);
  }

  /** Adopts the array without copying. */
  static createArray(curves: CurvePrimitive[]): Loop {
    return new Loop(curves);
  }

  /** The polygon through the points, closed exactly whether or not the last point repeats the first. */
  static createPolygon(points: readonly XYAndZ[]): Loop {
    const packed = GrowableXYZArray.create(points);
    packed.forceClosure();
    return new Loop([LineString3d.createCapture(packed)]);
  }

  get curveCollectionType(): "loop" {
    return "loop";
  }

  get qvfBoundaryType(): number {
    return this.isInner ? 3 : 2;
  }

  override isAnyRegion(): boolean {
    return true;
  }

  cloneEmptyPeer(): Loop {
    const loop = new Loop();
    loop.isInner = this.isInner;
    return loop;
  }

  clone(): Loop {
    return this.copyChildrenTo(this.cloneEmptyPeer());
  }

  override cloneTransformed(transform: Transform): Loop | undefined {
    const copy = this.clone();
    return copy.tryTransformInPlace(transform) ? copy : undefined;
  }

  cloneStroked(options?: StrokeOptions): Loop {
    const loop = this.cloneEmptyPeer();
    loop.children.push(this.strokeChildren(options));
    return loop;
  }

  dispatchToGeometryHandler<Result>(handler: GeometryHandler<Result>): Result | undefined {
    return handler.handleLoop(this);
  }
}
