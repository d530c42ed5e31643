/*
 * Copies points and transforms of the point cloud library into the geometry types that the
 * projection of tiles calculates with.
 */
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { Coordinate } from "#pointcloud/space/Coordinate.ts";
import type { TarsiTransform } from "#pointcloud/space/TarsiTransform.ts";

export function pointFromTarsi({ x, y, z }: Coordinate): Point3d {
  return Point3d.create(x, y, z);
}

export function transformFromTarsi(transform: TarsiTransform, result?: Transform): Transform {
  const get = (row: number, column: number) => transform.getElement(row, column);
  // Column 3 holds the translation. The fourth row is not read, so a transform with a perspective
  // part would lose it.
  return Transform.createRowValues(
    ...([get(0, 0), get(0, 1), get(0, 2), get(0, 3)] as const),
    ...([get(1, 0), get(1, 1), get(1, 2), get(1, 3)] as const),
    ...([get(2, 0), get(2, 1), get(2, 2), get(2, 3)] as const),
    result,
  );
}
