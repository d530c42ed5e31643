import type { IDisposable } from "#core/disposal/dispose.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";

/** A plane that keeps the points where `normal · point ≥ distance`. */
export interface ClipPlaneLike {
  readonly inwardNormalRef: XYAndZ;
  readonly distance: number;
}

/** Keeps the points that any of its convex sets keeps. A convex set keeps what all its planes keep. */
export interface ClipUnionLike {
  readonly convexSets: readonly { readonly planes: readonly ClipPlaneLike[] }[];
}

/** What a render system reads of a `ClipVector`: it keeps the points that each of its primitives keeps. */
export interface ClipVectorLike {
  readonly isValid: boolean;
  readonly clips: readonly { fetchClipPlanesRef(): ClipUnionLike | undefined }[];
}

/** A clip that a render system has made ready for drawing. The caller disposes of it. */
export interface RenderClipVolume extends IDisposable {
  readonly clipVector: ClipVectorLike;
}
