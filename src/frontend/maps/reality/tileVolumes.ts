import { Cartographic } from "#common/geo/Cartographic.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { TileVolumeProps } from "./tilesetSchema.ts";

export interface TileVolume {
  readonly range: Range3d;
  /** The corners of an oriented box, in the order of `Npc`. */
  readonly corners?: readonly Point3d[];
}

/**
 * Reads what encloses a tile; `undefined` if that is damaged.
 * @param toRoot is applied to boxes and spheres
 * @param ecefToRoot is applied to areas on the earth, whatever the transform of the tile is
 */
export function readTileVolume(
  { box, sphere, region }: TileVolumeProps = {},
  toRoot: Transform | undefined,
  ecefToRoot: Transform | undefined,
): TileVolume | undefined {
  if (isList(box, 12)) {
    const corners = Array.from({ length: 8 }, (_, corner) => {
      const get = (axis: number) =>
        [0, 1, 2].reduce((sum, i) => sum + ((corner >> i) & 1 ? 1 : -1) * box[3 + 3 * i + axis], box[axis]);
      const point = Point3d.create(get(0), get(1), get(2));
      return toRoot?.multiplyPoint3d(point) ?? point;
    });
    return { range: Range3d.createArray(corners), corners };
  }
  if (isList(sphere, 4)) {
    const [x, y, z, radius] = sphere;
    const range = Range3d.create(Point3d.create(x, y, z));
    range.expandInPlace(radius);
    return { range: toRoot?.multiplyRange(range) ?? range };
  }
  if (!isList(region, 6)) return undefined;
  const points = getRegionPoints(region);
  return { range: Range3d.createArray(ecefToRoot?.multiplyPoint3dArray(points) ?? points) };
}

const isList = (values: readonly number[] | undefined, length: number): values is readonly number[] =>
  values?.length === length && values.every(Number.isFinite);

/** Returns points on the earth around an area: enough for one that spans a continent. */
function getRegionPoints([west, south, east, north, low, high]: readonly number[]): Point3d[] {
  const width = east < west ? east - west + 2 * Math.PI : east - west;
  const numSteps = Math.max(2, Math.ceil(Math.max(width, north - south) / 0.2));
  const points: Point3d[] = [];
  for (let i = 0; i <= numSteps; i++) {
    for (let j = 0; j <= numSteps; j++) {
      const [longitude, latitude] = [west + (width * i) / numSteps, south + ((north - south) * j) / numSteps];
      for (const height of [low, high]) points.push(Cartographic.fromRadians({ longitude, latitude, height }).toEcef());
    }
  }
  return points;
}
