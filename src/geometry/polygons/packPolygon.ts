import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { IndexedXYZCollection } from "#geometry/arrays/IndexedXYZCollection.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";

/** The vertices of a polygon. Repeating the first one at the end is allowed and changes nothing. */
export type PolygonPoints = readonly XYAndZ[] | IndexedXYZCollection;

/** Scratch space: each call overwrites it. */
const scratch = new GrowableXYZArray();

/**
 * The points themselves if they are packed already, otherwise a copy that the next call overwrites.
 * Loops run over packed numbers twice as fast as over any kind of collection.
 */
export function packPolygon(points: PolygonPoints): GrowableXYZArray {
  if (points instanceof GrowableXYZArray) return points;
  scratch.clear();
  if ("getXAtUncheckedPointIndex" in points) scratch.pushFrom(points);
  else for (const point of points) scratch.push(point);
  return scratch;
}

/** The number of vertices without an exact copy of the first one at the end. */
export function countVertices(points: IndexedXYZCollection): number {
  const count = points.length;
  return count > 1 && points.almostEqualUncheckedIndexIndex(0, count - 1, 0) ? count - 1 : count;
}
