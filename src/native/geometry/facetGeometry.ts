import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import { PolyfaceBuilder } from "#geometry/faceting/PolyfaceBuilder.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";

/**
 * Returns the facets of a surface or a body, each of which turns by an angle at most; `undefined` for a curve.
 * @param tolerance how far facets may be off, in metres; by default, only the angle counts
 * @param maxEdgeLength how long their edges may be, in metres
 */
export function facetGeometry(
  geometry: GeometryQuery,
  degrees: number,
  tolerance?: number,
  maxEdgeLength?: number,
): IndexedPolyface | undefined {
  if (geometry instanceof IndexedPolyface) return geometry;
  const options = createStrokeOptions(degrees, tolerance);
  options.maxEdgeLength = maxEdgeLength;
  const builder = PolyfaceBuilder.create(options);
  return builder.addGeometryQuery(geometry) ? builder.claimPolyface() : undefined;
}

export function createStrokeOptions(degrees: number, tolerance?: number): StrokeOptions {
  const options = StrokeOptions.createForFacets();
  options.angleTol = Angle.createDegrees(degrees);
  if (tolerance) options.chordTol = tolerance;
  return options;
}
