import type { CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";

export type SolidPrimitiveType =
  "box" | "cone" | "sphere" | "torusPipe" | "linearSweep" | "rotationalSweep" | "ruledSweep";

/** How a constructive frame is chosen. Some solids have options of their own. */
// biome-ignore lint/suspicious/noEmptyInterface: the options that all solids share, of which there are none so far
export interface SolidPrimitiveConstructiveFrameOptions {}

/** A body given by its exact shape: a box, a cone, a swept contour. `PolyfaceBuilder` turns it into facets. */
export abstract class SolidPrimitive extends GeometryQuery {
  protected _capped: boolean;

  protected constructor(capped: boolean) {
    super();
    this._capped = capped;
  }

  get geometryCategory(): "solid" {
    return "solid";
  }

  abstract readonly solidPrimitiveType: SolidPrimitiveType;

  /** Whether planar faces close the ends. */
  get capped(): boolean {
    return this._capped;
  }
  set capped(capped: boolean) {
    this._capped = capped;
  }

  /** Whether the local axes aren't at right angles to each other. */
  get isSkew(): boolean {
    return false;
  }

  /** Whether the surface has no boundary. */
  abstract get isClosedVolume(): boolean;

  /** The section at a fraction of the way along the solid. */
  abstract constantVSection(vFraction: number): CurveCollection | undefined;

  /** A right-handed frame with unit axes in which the solid is simple to describe. */
  abstract getConstructiveFrame(options?: SolidPrimitiveConstructiveFrameOptions): Transform | undefined;

  abstract override clone(): SolidPrimitive;

  override cloneTransformed(transform: Transform): SolidPrimitive | undefined {
    const copy = this.clone();
    return copy.tryTransformInPlace(transform) ? copy : undefined;
  }
}
