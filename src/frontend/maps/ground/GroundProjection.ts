import { Cartographic } from "#common/geo/Cartographic.ts";
import type { MapCartoRectangle } from "#common/geo/MapCartoRectangle.ts";
import type { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { MapGeometry } from "./MapGeometry.ts";
import type { MapTileProjection } from "./MapTileProjection.ts";

/** How far the corners of a tile are moved: south-west, south-east, north-west, north-east. */
export type CornerShifts = readonly [Vector3d, Vector3d, Vector3d, Vector3d];

/** Places the points of one tile on the globe or the plane that its map lies on. */
export class GroundProjection implements MapTileProjection {
  private readonly geometry: MapGeometry;
  private readonly rectangle: MapCartoRectangle;
  private readonly shifts: CornerShifts | undefined;

  /** `shifts` take the tile to where the model's own coordinate system has it. */
  constructor(geometry: MapGeometry, rectangle: MapCartoRectangle, shifts?: CornerShifts) {
    this.geometry = geometry;
    this.rectangle = rectangle;
    this.shifts = shifts;
  }

  getPoint(u: number, v: number, height: number, result?: Point3d): Point3d {
    const { west, south, east, north } = this.rectangle;
    scratchPlace.longitude = west + u * (east - west);
    scratchPlace.latitude = Math.min(Math.max(south + v * (north - south), -Math.PI / 2), Math.PI / 2);
    scratchPlace.height = height;
    const point = this.geometry.cartographicToDb(scratchPlace, result);
    if (!this.shifts) return point;
    const [southWest, southEast, northWest, northEast] = this.shifts;
    const weights = [(1 - u) * (1 - v), u * (1 - v), (1 - u) * v];
    point.addScaledInPlace(southWest, weights[0]);
    point.addScaledInPlace(southEast, weights[1]);
    point.addScaledInPlace(northWest, weights[2]);
    point.addScaledInPlace(northEast, u * v);
    return point;
  }
}

const scratchPlace = new Cartographic();
