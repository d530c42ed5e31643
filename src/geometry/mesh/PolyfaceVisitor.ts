import type { GrowableXYArray } from "#geometry/arrays/GrowableXYArray.ts";
import type { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { Point2d } from "#geometry/foundation/Point2d.ts";
import type { Polyface } from "./IndexedPolyface.ts";
import type { PolyfaceAuxData } from "./PolyfaceAuxData.ts";

/**
 * Reads a mesh facet by facet. The arrays hold the corners of the current facet, with the first ones repeated at the end
 * as often as `setNumWrap` says.
 */
export interface PolyfaceVisitor {
  readonly point: GrowableXYZArray;
  readonly param?: GrowableXYArray;
  readonly normal?: GrowableXYZArray;
  readonly color?: number[];
  readonly edgeVisible: boolean[];
  /** The indices of the corners in the mesh, and so the other index arrays. */
  readonly pointIndex: number[];
  readonly normalIndex?: number[];
  readonly paramIndex?: number[];
  readonly colorIndex?: number[];
  /** The indices of the mesh, and the values of the corners in order. */
  readonly auxData?: PolyfaceAuxData;
  readonly twoSided: boolean;

  readonly pointCount: number;
  readonly normalCount: number;
  readonly paramCount: number;
  readonly colorCount: number;
  readonly indexCount: number;
  /** The number of corners without those repeated at the end. */
  readonly numEdgesThisFacet: number;
  /** Whether facets come with a normal at each corner. */
  readonly requireNormals: boolean;

  /** Goes back to before the first facet. */
  reset(): void;
  /** False after the last facet. */
  moveToNextFacet(): boolean;
  /** False, with nothing changed, when there is no such facet. */
  moveToReadIndex(facetIndex: number): boolean;
  /** The index of the current facet in the mesh; -1 before the first. */
  currentReadIndex(): number;
  setNumWrap(numWrap: number): void;
  clientPolyface(): Polyface | undefined;
  clientPointIndex(i: number): number;
  getParam(i: number, result?: Point2d): Point2d | undefined;

  // Building a facet from the corners of another one

  clearArrays(): void;
  pushDataFrom(other: PolyfaceVisitor, index: number): void;
  /** Adds a corner at a fraction of the way between two. */
  pushInterpolatedDataFrom(other: PolyfaceVisitor, index0: number, fraction: number, index1: number): void;

  /** The number of facets that the visitor comes to. */
  getVisitableFacetCount?(): number;
  /** A visitor of some facets of the mesh only, in this order. */
  createSubsetVisitor?(facetIndices: readonly number[], numWrap?: number): PolyfaceVisitor;
}
