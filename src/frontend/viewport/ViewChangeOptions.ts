import type { LookAtOptions } from "#frontend/view/ViewState.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";

/** How a viewport moves to where its view is now. */
export interface ViewChangeOptions extends LookAtOptions {
  /** Whether it can't be undone. */
  readonly noSaveInUndo?: boolean;
  /** Whether it flies there rather than jump. */
  readonly animateFrustumChange?: boolean;
  /** In milliseconds. */
  readonly animationTime?: number;
  /** Turns a view of the earth level at a point. */
  readonly globalAlignment?: { readonly target: Point3d; readonly transition: boolean };
}
