import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";

/** Points for tests in one short line: "0,0 4,0 4,3,1". A missing z is 0. */
export function pointsFromText(text: string): Point3d[] {
  return text.split(" ").flatMap((point) => (point ? Point3d.create(...point.split(",").map(Number)) : []));
}

/** The other way round, without heights of 0. */
export function pointsToText(points: Iterable<XYAndZ>): string {
  return Array.from(points, ({ x, y, z }) => (z === 0 ? `${x},${y}` : `${x},${y},${z}`)).join(" ");
}
