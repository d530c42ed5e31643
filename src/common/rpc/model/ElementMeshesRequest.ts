import type { Id64String } from "#core/ids/Id64.ts";

/** Asks for the facets of an element. */
export interface ElementMeshesRequest {
  readonly element: Id64String;
  /** How much curved things may turn from one facet to the next, in degrees; 10 unless given. */
  readonly angleTolerance?: number;
}
