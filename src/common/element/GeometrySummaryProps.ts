import type { Id64String } from "#core/ids/Id64.ts";

/** How detailed the summary of each piece of geometry is. */
export const GeometrySummaryVerbosity = {
  /** Its kind. */
  Basic: 10,
  Detailed: 20,
  /** All of it, as JSON. */
  Full: 30,
} as const;
export type GeometrySummaryVerbosity = (typeof GeometrySummaryVerbosity)[keyof typeof GeometrySummaryVerbosity];

export interface GeometrySummaryOptions {
  readonly geometryVerbosity?: GeometrySummaryVerbosity;
  /** Adds where elements stand, and how large they are. */
  readonly includePlacement?: boolean;
  /** Names the geometry parts that elements show. */
  readonly includePartReferences?: boolean;
  /** Describes the appearance of the pieces as JSON. */
  readonly verboseSymbology?: boolean;
}

export interface GeometrySummaryRequestProps {
  /** Elements and geometry parts. */
  readonly elementIds: readonly Id64String[];
  readonly options?: GeometrySummaryOptions;
}
