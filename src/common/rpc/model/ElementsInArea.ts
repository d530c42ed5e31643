import type { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { Id64String } from "#core/ids/Id64.ts";

/** Asks which elements of some models a view shows in a rectangle. */
export interface ElementsInAreaRequest {
  /** Takes points of the world to view coordinates, whose depth goes from 0 to 1: 16 numbers, row after row. */
  readonly worldToView: readonly number[];
  /** In view coordinates. */
  readonly rectangle: { readonly left: number; readonly top: number; readonly right: number; readonly bottom: number };
  readonly models: readonly Id64String[];
  /** Whether elements that reach out of the rectangle count too. */
  readonly isOverlapping: boolean;
  /** The JSON of the `ClipVector` that cuts the models open. What it cuts away isn't found. */
  readonly clip?: unknown;
}

/** Elements that belong to one category and one model. */
export interface ElementGroup {
  readonly model: Id64String;
  readonly category: Id64String;
  readonly elements: CompressedId64Set;
}
