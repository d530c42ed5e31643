import type { FeatureShape } from "./ArcGisFeatureReader.ts";

/** Whether a line or an area with absolute positions lies at a point, or no farther from it than `distance`. */
export function isNearShape(
  { kind, lengths, coordinates, stride }: FeatureShape,
  x: number,
  y: number,
  distance: number,
) {
  let isInside = false;
  let start = 0;
  for (const length of lengths) {
    for (let i = 1; i < length; i++) {
      const from = start + (i - 1) * stride;
      const to = from + stride;
      const [ax, ay, bx, by] = [coordinates[from], coordinates[from + 1], coordinates[to], coordinates[to + 1]];
      if (getDistance(x, y, ax, ay, bx, by) <= distance) return true;
      // Crossings of a ray to the right.
      if (ay > y !== by > y && x < ax + ((y - ay) / (by - ay)) * (bx - ax)) isInside = !isInside;
    }
    start += length * stride;
  }
  return kind === "area" && isInside;
}

function getDistance(x: number, y: number, ax: number, ay: number, bx: number, by: number): number {
  const [dx, dy] = [bx - ax, by - ay];
  const square = dx * dx + dy * dy;
  const fraction = square === 0 ? 0 : Math.min(Math.max(((x - ax) * dx + (y - ay) * dy) / square, 0), 1);
  return Math.hypot(ax + fraction * dx - x, ay + fraction * dy - y);
}
