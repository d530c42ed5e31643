/*
 * Gathers curves and nested collections in the order they were added, without testing whether they
 * touch or repeat. Copies are built by filling an empty peer, and transformed copies start from
 * such a clone.
 */
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { GeometryHandler } from "#geometry/curves/GeometryHandler.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import type { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { type AnyCurve, CurveCollection } from "./CurveCollection.ts";

/** Curves and collections that have nothing to do with each other. */
export class BagOfCurves extends CurveCollection {
  override readonly children: AnyCurve[] = [];

  static create(...children: AnyCurve[]): BagOfCurves {
    const bag = new BagOfCurves();
    bag.children.push(...children);
    return bag;
  }

  get curveCollectionType(): "bagOfCurves" {
    return "bagOfCurves";
  }

  get qvfBoundaryType(): number {
    return 0;
  }

  /**
   * An absent child is refused with `false` and leaves the bag as it was, which lets
   * `bagUnlessSingle` pass in results that may be `undefined`.
   */
  tryAddChild(child: AnyCurve | undefined): boolean {
    if (!child) return false;
    this.children.push(child);
    return true;
  }

  cloneEmptyPeer(): BagOfCurves {
    return new BagOfCurves();
  }

  clone(): BagOfCurves {
    return this.copyChildrenTo(this.cloneEmptyPeer());
  }

  override cloneTransformed(transform: Transform): BagOfCurves | undefined {
    const copy = this.clone();
    // The transform works on the clone, which is dropped if the transform fails.
    return copy.tryTransformInPlace(transform) ? copy : undefined;
  }

  /** Each single curve becomes a line string of its own. */
  cloneStroked(options?: StrokeOptions): BagOfCurves {
    return BagOfCurves.create(
      ...this.children.map((child) => {
        // Nested collections stroke themselves, so the result has the same number of children in
        // the same order.
        if (!(child instanceof CurvePrimitive)) return child.cloneStroked(options);
        // A shared line string would put an edge between the end of one curve and the start of the
        // next.
        const strokes = LineString3d.create();
        child.emitStrokes(strokes, options);
        return strokes;
      }),
    );
  }

  dispatchToGeometryHandler<Result>(handler: GeometryHandler<Result>): Result | undefined {
    return handler.handleBagOfCurves(this);
  }
}
