import { Cartographic } from "#common/geo/Cartographic.ts";
import type {
  GeoCoordinatesRequestProps,
  GeoCoordinatesResponseProps,
  GeoDatum,
  PointWithStatus,
  VarnixCoordinatesRequestProps,
  VarnixCoordinatesResponseProps,
} from "#common/geo/coordinateConversion.ts";
import { EcefLocation } from "#common/geo/EcefLocation.ts";
import { GeoCoordStatus } from "#common/geo/GeoCoordStatus.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XYZProps } from "#geometry/foundation/XYZProps.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { readModelProps } from "./modelProps.ts";

/** Finds the spatial coordinates of places on the earth. */
export function toVarnixCoordinates(
  connection: SqliteConnection,
  { source, geoCoords }: VarnixCoordinatesRequestProps,
): VarnixCoordinatesResponseProps {
  const varnixCoords = convert(connection, source, geoCoords, ({ x, y, z }, transform) =>
    transform.multiplyInversePoint3d(Cartographic.fromDegrees({ longitude: x, latitude: y, height: z }).toEcef()),
  );
  return { varnixCoords };
}

/** Finds the places on the earth of spatial coordinates. */
export function toGeoCoordinates(
  connection: SqliteConnection,
  { target, varnixCoords }: GeoCoordinatesRequestProps,
): GeoCoordinatesResponseProps {
  const geoCoords = convert(connection, target, varnixCoords, (point, transform) => {
    const place = Cartographic.fromEcef(transform.multiplyPoint3d(point));
    return place && Point3d.create(place.longitudeDegrees, place.latitudeDegrees, place.height);
  });
  return { geoCoords };
}

/** A point that can't be converted comes back as it is, with the reason. */
function convert(
  connection: SqliteConnection,
  datum: GeoDatum,
  points: readonly XYZProps[],
  convertPoint: (point: Point3d, transform: Transform) => Point3d | undefined,
): PointWithStatus[] {
  const { ecefLocation } = readModelProps(connection);
  const location = ecefLocation && new EcefLocation(ecefLocation);
  if (!location?.isValid) return points.map((p) => ({ p, s: GeoCoordStatus.NoGCSDefined }));
  if (datum !== "" && datum !== "WGS84") return points.map((p) => ({ p, s: GeoCoordStatus.NoDatumConverter }));
  const transform = location.getTransform();
  return points.map((p) => {
    const converted = convertPoint(Point3d.fromJSON(p), transform);
    if (!converted || !Number.isFinite(converted.magnitude())) return { p, s: GeoCoordStatus.OutOfMathematicalDomain };
    return { p: converted.toJSON(), s: GeoCoordStatus.Success };
  });
}
