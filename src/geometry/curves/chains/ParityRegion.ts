/*
 * Treats a group of loops as one region, whose copies, strokes and transforms are made loop by
 * loop.
 */
import type { GeometryHandler } from "#geometry/curves/GeometryHandler.ts";
import type { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { type AnyCurve, CurveCollection } from "./CurveCollection.ts";
import { Loop } from "./Loop.ts";

/** The area inside an odd number of loops: a boundary with holes. */
export class ParityRegion extends CurveCollection {
  /**
   * Code that changes this array directly must put in nothing but loops, since only `tryAddChild`
   * checks the kind at run time.
   */
  override readonly children: Loop[] = [];

  static create(): ParityRegion {
    return new ParityRegion();
  }

  /**
   * The array is copied but the loops aren't, so a later change to one of them changes the region
   * too.
   */
  static createLoops(loops: readonly Loop[]): ParityRegion {
    const region = new ParityRegion();
    region.children.push(...loops);
    return region;
  }

  get curveCollectionType(): "parityRegion" {
    return "parityRegion";
  }

  get qvfBoundaryType(): number {
    return 4;
  }

  override isAnyRegion(): boolean {
    return true;
  }

  /** Takes loops only. */
  tryAddChild(child: AnyCurve | undefined): boolean {
    // `instanceof` is false for `undefined` as well, so a missing child is refused like one of the
    // wrong kind.
    if (!(child instanceof Loop)) return false;
    this.children.push(child);
    return true;
  }

  override getChild(index: number): Loop | undefined {
    return this.children[index];
  }

  cloneEmptyPeer(): ParityRegion {
    return new ParityRegion();
  }

  clone(): ParityRegion {
    return this.copyChildrenTo(this.cloneEmptyPeer());
  }

  /**
   * Only the copy is transformed, so this region stays as it was even when a curve refuses.
   */
  override cloneTransformed(transform: Transform): ParityRegion | undefined {
    const copy = this.clone();
    return copy.tryTransformInPlace(transform) ? copy : undefined;
  }

  cloneStroked(options?: StrokeOptions): ParityRegion {
    const region = new ParityRegion();
    // Each loop strokes itself and so keeps its `isInner` mark.
    for (const loop of this.children) region.tryAddChild(loop.cloneStroked(options));
    return region;
  }

  dispatchToGeometryHandler<Result>(handler: GeometryHandler<Result>): Result | undefined {
    return handler.handleParityRegion(this);
  }
}
