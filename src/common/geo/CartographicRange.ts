import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { Cartographic, type CartographicProps } from "./Cartographic.ts";
import { MapCartoRectangle } from "./MapCartoRectangle.ts";
import { meetsOnEarth } from "./meetsOnEarth.ts";

const turn = 2 * Math.PI;

/** The part of the earth above or below which the box of a model lies. Heights don't count. */
export class CartographicRange {
  /** Its `east` is more than π where it goes beyond the date line. Empty for a box without a place on the earth. */
  readonly area: MapCartoRectangle;

  /** @param spatialToEcef leads from the model's coordinates to those of the earth, as `EcefLocation.getTransform` returns it */
  constructor(range: Range3d, spatialToEcef: Transform) {
    const corners = range.isNull ? [] : range.corners();
    const places = corners.flatMap((corner) => Cartographic.fromEcef(spatialToEcef.multiplyPoint3d(corner)) ?? []);
    this.area = findArea(places);
  }

  contains({ longitude, latitude }: CartographicProps): boolean {
    return this.intersects({ area: MapCartoRectangle.fromRadians(longitude, latitude, longitude, latitude) });
  }

  intersects({ area }: Pick<CartographicRange, "area">): boolean {
    return !this.area.isNull && !area.isNull && meetsOnEarth(this.area, area, turn);
  }
}

/** Returns the smallest area with all places: the widest gap between their longitudes stays out of it. */
function findArea(places: readonly CartographicProps[]): MapCartoRectangle {
  if (places.length === 0) return new MapCartoRectangle();
  const latitudes = places.map(({ latitude }) => latitude);
  const [south, north] = [Math.min(...latitudes), Math.max(...latitudes)];
  const longitudes = places.map(({ longitude }) => longitude).sort((a, b) => a - b);
  const gaps = longitudes.map((west, i) => (longitudes[i + 1] ?? longitudes[0] + turn) - west);
  const widest = Math.max(...gaps);
  // Corners on all sides of a pole have the pole between them.
  if (widest < Math.PI) {
    const pole = Math.sign(north + south) * (Math.PI / 2);
    return MapCartoRectangle.fromRadians(-Math.PI, Math.min(south, pole), Math.PI, Math.max(north, pole));
  }
  const last = gaps.indexOf(widest);
  const west = longitudes[(last + 1) % longitudes.length];
  return MapCartoRectangle.fromRadians(west, south, longitudes[last] + (longitudes[last] < west ? turn : 0), north);
}
