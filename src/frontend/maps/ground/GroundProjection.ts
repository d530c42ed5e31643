import { Cartographic } from "#common/geo/Cartographic.ts";
import type { MapCartoRectangle } from "#common/geo/MapCartoRectangle.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { MapGeometry } from "./MapGeometry.ts";
import type { MapTileProjection } from "./MapTileProjection.ts";

/** Places the points of one tile on the globe or the plane that its map lies on. */
export class GroundProjection implements MapTileProjection {
  private readonly geometry: MapGeometry;
  private readonly rectangle: MapCartoRectangle;

  constructor(geometry: MapGeometry, rectangle: MapCartoRectangle) {
    this.geometry = geometry;
    this.rectangle = rectangle;
  }

  getPoint(u: number, v: number, height: number, result?: Point3d): Point3d {
    const { west, south, east, north } = this.rectangle;
    scratchPlace.longitude = west + u * (east - west);
    scratchPlace.latitude = Math.min(Math.max(south + v * (north - south), -Math.PI / 2), Math.PI / 2);
    scratchPlace.height = height;
    return this.geometry.cartographicToDb(scratchPlace, result);
  }
}

const scratchPlace = new Cartographic();
