import { ClipShape } from "#geometry/clip/ClipPrimitive.ts";
import type { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Ray3d } from "#geometry/planes/Ray3d.ts";
import { PolygonOps } from "#geometry/polygons/PolygonOps.ts";

/** What is left of a clip is at least this thick, in metres. */
const leastThickness = 0.001;

/**
 * Returns a copy of a shape with a side moved outwards. The sides next to it keep their directions. `undefined` when
 * nothing would be left.
 * @param index the edge of the polygon, or one past them for an end
 * @param anchor a point of the side and the way out, in the coordinates of the shape
 */
export function moveShapeSide(
  shape: ClipShape,
  index: number,
  { origin, direction }: Pick<Ray3d, "origin" | "direction">,
  distance: number,
): ClipShape | undefined {
  const { polygon, transformFromClip, isMask, invisible } = shape;
  let { zLow, zHigh } = shape;
  let moved: readonly Point3d[] | undefined = polygon;
  if (index < polygon.length - 1) moved = moveEdge(polygon.slice(1), index, direction, distance);
  else if (direction.z < 0) zLow = origin.z - distance;
  else zHigh = origin.z + distance;
  if (!moved || (zLow !== undefined && zHigh !== undefined && zHigh - zLow < leastThickness)) return undefined;
  return ClipShape.createShape(moved, zLow, zHigh, transformFromClip, isMask, invisible);
}

/** @param corners the second one first, as the edge at `index` ends at the corner there */
function moveEdge(corners: Point3d[], index: number, out: Vector3d, distance: number): Point3d[] | undefined {
  const count = corners.length;
  const [before, start, end, after] = [-2, -1, 0, 1].map((step) => corners[(index + step + count) % count]);
  const slide = (corner: Point3d, neighbour: Point3d) => {
    const side = neighbour.vectorTo(corner);
    const rise = side.dotProduct(out);
    // Along a side that is nearly parallel the corner would go far away.
    return Math.abs(rise) > 0.1 * side.magnitude()
      ? corner.plusScaled(side, distance / rise)
      : corner.plusScaled(out, distance);
  };
  const [newStart, newEnd] = [slide(start, before), slide(end, after)];
  if (newStart.vectorTo(newEnd).dotProduct(start.vectorTo(end)) <= 0) return undefined;
  const moved = corners.map((corner) => (corner === start ? newStart : corner === end ? newEnd : corner));
  const [oldArea, newArea] = [corners, moved].map((points) => PolygonOps.areaXY(points));
  if (newArea * oldArea <= 0 || Math.abs(newArea) < leastThickness * start.distance(end)) return undefined;
  return [moved[count - 1], ...moved];
}
