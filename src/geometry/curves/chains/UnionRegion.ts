/*
 * Keeps a list of loops and parity regions and copies, transforms or strokes them as a group. New
 * children pass the type check in one method, which the stroked copy goes through as well.
 */
import type { GeometryHandler } from "#geometry/curves/GeometryHandler.ts";
import type { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { type AnyCurve, CurveCollection } from "./CurveCollection.ts";
import { Loop } from "./Loop.ts";
import { ParityRegion } from "./ParityRegion.ts";

/** The area inside any of several regions. */
export class UnionRegion extends CurveCollection {
  /**
   * The array can't be replaced, but its contents grow as children are added.
   */
  override readonly children: (Loop | ParityRegion)[] = [];

  static create(): UnionRegion {
    return new UnionRegion();
  }

  get curveCollectionType(): "unionRegion" {
    return "unionRegion";
  }

  get qvfBoundaryType(): number {
    return 5;
  }

  override isAnyRegion(): boolean {
    return true;
  }

  /** Takes loops and parity regions only. */
  tryAddChild(child: AnyCurve | undefined): boolean {
    if (!(child instanceof Loop || child instanceof ParityRegion)) return false;
    // The child itself is stored, not a copy, so later changes to it show in the region.
    this.children.push(child);
    return true;
  }

  override getChild(index: number): Loop | ParityRegion | undefined {
    return this.children[index];
  }

  cloneEmptyPeer(): UnionRegion {
    return new UnionRegion();
  }

  clone(): UnionRegion {
    return this.copyChildrenTo(this.cloneEmptyPeer());
  }

  override cloneTransformed(transform: Transform): UnionRegion | undefined {
    // Only the copy is transformed, so a failure leaves this region and its children unchanged.
    const copy = this.clone();
    return copy.tryTransformInPlace(transform) ? copy : undefined;
  }

  cloneStroked(options?: StrokeOptions): UnionRegion {
    const region = new UnionRegion();
    // Children are stroked one by one, which keeps their areas apart instead of joining all
    // strokes into one curve.
    for (const child of this.children) region.tryAddChild(child.cloneStroked(options));
    return region;
  }

  dispatchToGeometryHandler<Result>(handler: GeometryHandler<Result>): Result | undefined {
    return handler.handleUnionRegion(this);
  }
}
