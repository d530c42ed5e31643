import { Cartographic } from "#common/geo/Cartographic.ts";
import { EcefLocation } from "#common/geo/EcefLocation.ts";
import { GeoCoordStatus } from "#common/geo/GeoCoordStatus.ts";
import type { GeographicCRSProps } from "#common/geo/GeographicCRSProps.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { getGcsConverterAvailable } from "#frontend/maps/ground/getGcsConverterAvailable.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { CRS } from "#pointcloud/crs/CRS.ts";
import { Registry } from "#pointcloud/crs/Registry.ts";
import { TarsiCrsTransform } from "#pointcloud/crs/TarsiCrsTransform.ts";
import type { Bounds } from "#pointcloud/space/Bounds.ts";
import { Coordinate } from "#pointcloud/space/Coordinate.ts";

/** Longitudes, latitudes, and heights above the sea. */
const seaLevelDatum: GeographicCRSProps = { horizontalCRS: { epsg: 4326 }, verticalCRS: { id: "GEOID" } };

/** Finds out where a cloud lies in a model. */
export class CloudPlacement {
  private readonly crs: CRS;
  private readonly varnix: VarnixConnection;
  /** The centre of the whole cloud. */
  private readonly center: Coordinate;
  private isProjected: Promise<boolean> | undefined;

  constructor(crs: CRS, varnix: VarnixConnection, cloud: Bounds) {
    this.crs = crs;
    this.varnix = varnix;
    this.center = cloud.getCenter();
  }

  /**
   * Returns what takes a part of the cloud to the model as a whole: exactly at its middle, to a few millimetres at the ends
   * of a kilometre. Coordinates count from the middle of the cloud.
   */
  async computeTransform(part: Bounds): Promise<Transform> {
    const middle = part.getCenter();
    const sizes = [part.high.x - part.low.x, part.high.y - part.low.y, part.high.z - part.low.z];
    // A step to both sides: so neighbours have the same error where they meet. Degrees are long.
    const smallest = this.crs.isGeographic() ? 1e-5 : 1;
    const steps = sizes.map((size, axis) => Math.max(size / 2, axis < 2 ? smallest : 1));
    const points = [middle];
    for (const [axis, step] of steps.entries()) {
      for (const distance of [step, -step]) {
        const [x, y, z] = [0, 1, 2].map((own) => (own === axis ? distance : 0));
        points.push(new Coordinate(middle.x + x, middle.y + y, middle.z + z));
      }
    }
    const placed = await this.toModel(points);
    const [x, y, z] = steps.map((step, axis) => placed[2 * axis + 2].vectorTo(placed[2 * axis + 1]).scale(0.5 / step));
    const { x: dx, y: dy, z: dz } = middle.subtract(this.center);
    const toMiddle = Transform.createTranslationXYZ(-dx, -dy, -dz);
    return Transform.createOriginAndMatrixColumns(placed[0], x, y, z).multiplyTransformTransform(toMiddle);
  }

  private async toModel(points: readonly Coordinate[]): Promise<Point3d[]> {
    const { varnix } = this;
    const places = this.toWgs84(points);
    this.isProjected ??= getGcsConverterAvailable(varnix);
    const hasSeaHeights = this.crs.hasVerticalComponent();
    // The backend also knows how high the sea is.
    const converter =
      hasSeaHeights || (await this.isProjected)
        ? varnix.geoServices.getConverter(hasSeaHeights ? seaLevelDatum : "WGS84")
        : undefined;
    if (converter) {
      const { varnixCoords } = await converter.getVarnixCoordinatesFromGeoCoordinates(places);
      if (varnixCoords.every(({ s: status }) => status === GeoCoordStatus.Success))
        return varnixCoords.map(({ p }) => Point3d.fromJSON(p));
    }
    const ecef = places.map(({ x, y, z }) =>
      Cartographic.fromDegrees({ longitude: x, latitude: y, height: z }).toEcef(),
    );
    return this.getEcefToDb().multiplyPoint3dArray(ecef);
  }

  /** A model that lies nowhere has the middle of the cloud at its origin, with the right side up. */
  private getEcefToDb(): Transform {
    if (this.varnix.isGeoLocated) return this.varnix.getMapEcefToDb(0);
    const [{ x: longitude, y: latitude, z: height }] = this.toWgs84([this.center]);
    const place = Cartographic.fromDegrees({ longitude, latitude, height });
    return EcefLocation.createFromCartographicOrigin(place).getTransform().inverse() ?? Transform.createIdentity();
  }

  /** Returns longitudes and latitudes. Heights stay above the sea if the system has them so. */
  private toWgs84(points: readonly Coordinate[]): Coordinate[] {
    const wgs84 = Registry.getCRS(CRS.WGS84_2D_CRS_CODE);
    return points.map((point) => {
      const place = new Coordinate();
      TarsiCrsTransform.transformCRS(this.crs, point, wgs84, place);
      return place;
    });
  }
}
