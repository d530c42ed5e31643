import type { VarnixProps } from "#common/element/VarnixProps.ts";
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
import type { EcefLocationProps } from "#common/geo/EcefLocationProps.ts";
import { GeoCoordStatus } from "#common/geo/GeoCoordStatus.ts";
import { GeographicCRS } from "#common/geo/GeographicCRS.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ, XYZProps } from "#geometry/foundation/XYZProps.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { CoordinateSystem } from "./CoordinateSystem.ts";
import { readModelProps } from "./modelProps.ts";

/** Converts between some coordinates and longitude, latitude and height on WGS84. */
interface Converter {
  toGeographic(point: XYAndZ): Point3d | GeoCoordStatus;
  fromGeographic(point: XYAndZ): Point3d | GeoCoordStatus;
  /** In metres; see `CoordinateSystem`. */
  readonly accuracy?: number | undefined;
}

/** Finds the spatial coordinates of places on the earth. */
export function toVarnixCoordinates(
  connection: SqliteConnection,
  { source, geoCoords }: VarnixCoordinatesRequestProps,
): VarnixCoordinatesResponseProps {
  return { varnixCoords: convert(findConverter(source), findModelConverter(connection), geoCoords) };
}

/** Finds the places on the earth of spatial coordinates. */
export function toGeoCoordinates(
  connection: SqliteConnection,
  { target, varnixCoords }: GeoCoordinatesRequestProps,
): GeoCoordinatesResponseProps {
  return { geoCoords: convert(findModelConverter(connection), findConverter(target), varnixCoords) };
}

/** A point that can't be converted comes back as it is, with the reason. */
function convert(
  from: Converter | GeoCoordStatus,
  to: Converter | GeoCoordStatus,
  points: readonly XYZProps[],
): PointWithStatus[] {
  return points.map((p) => {
    if (typeof from === "number") return { p, s: from };
    if (typeof to === "number") return { p, s: to };
    const geographic = from.toGeographic(Point3d.fromJSON(p));
    const converted = typeof geographic === "number" ? geographic : to.fromGeographic(geographic);
    if (typeof converted === "number") return { p, s: converted };
    if (!Number.isFinite(converted.magnitude())) return { p, s: GeoCoordStatus.OutOfMathematicalDomain };
    return { p: converted.toJSON(), s: GeoCoordStatus.Success };
  });
}

const unchanged: Converter = { toGeographic: Point3d.createFrom, fromGeographic: Point3d.createFrom };

function findConverter(datum: GeoDatum): Converter | GeoCoordStatus {
  if (datum === "" || datum === "WGS84") return unchanged;
  if (typeof datum === "string") return GeoCoordStatus.NoDatumConverter;
  return CoordinateSystem.find(datum) ?? GeoCoordStatus.NoDatumConverter;
}

/** Finds a converter for the coordinate reference system of the model, or else for its place on the earth. */
function findModelConverter(connection: SqliteConnection): Converter | GeoCoordStatus {
  const props = readModelProps(connection);
  const system = createSystemConverter(props);
  const location = props.ecefLocation && new EcefLocation(props.ecefLocation);
  if (typeof system === "object")
    return location?.isValid ? fitToLocation(system, location, findCenter(props)) : system;
  if (!location?.isValid) return system ?? GeoCoordStatus.NoGCSDefined;
  const transform = location.getTransform();
  return {
    toGeographic: (point) => {
      const place = Cartographic.fromEcef(transform.multiplyPoint3d(point));
      if (!place) return GeoCoordStatus.OutOfMathematicalDomain;
      return Point3d.create(place.longitudeDegrees, place.latitudeDegrees, place.height);
    },
    fromGeographic: (place) =>
      transform.multiplyInversePoint3d(toEcef(place)) ?? GeoCoordStatus.OutOfMathematicalDomain,
  };
}

/**
 * Corrects a system whose places are known to some metres only, by the place of a model: a program with a grid of corrections
 * may have computed that. Where the two are further apart, somebody has put the model elsewhere.
 */
function fitToLocation(system: Converter, location: EcefLocation, center: Point3d): Converter {
  const place = system.accuracy ? system.toGeographic(center) : undefined;
  if (!place || typeof place === "number") return system;
  const offset = Vector3d.createStartEnd(toEcef(place), location.getTransform().multiplyPoint3d(center));
  const up = EcefLocation.createFromCartographicOrigin(toCartographic(place)).getTransform().matrix.columnZ();
  offset.addScaledInPlace(up, -offset.dotProduct(up));
  const distance = offset.magnitude();
  if (distance < 0.001 || distance > getTolerance(system)) return system;
  const move = (point: Point3d | GeoCoordStatus, scale: number): Point3d | GeoCoordStatus => {
    if (typeof point === "number") return point;
    const moved = Cartographic.fromEcef(toEcef(point).plusScaled(offset, scale));
    return moved ? Point3d.create(moved.longitudeDegrees, moved.latitudeDegrees, point.z) : point;
  };
  return {
    toGeographic: (point) => move(system.toGeographic(point), 1),
    fromGeographic: (point) => {
      const moved = move(Point3d.createFrom(point), -1);
      return typeof moved === "number" ? moved : system.fromGeographic(moved);
    },
  };
}

/** How far a place that another program has computed may be off ours, in metres. */
const getTolerance = ({ accuracy = 0 }: Converter) => Math.max(1, 3 * accuracy);

/** Takes degrees. */
const toCartographic = ({ x, y, z }: XYAndZ) => Cartographic.fromDegrees({ longitude: x, latitude: y, height: z });
const toEcef = (place: XYAndZ) => toCartographic(place).toEcef();

function findCenter({ projectExtents }: Partial<VarnixProps>): Point3d {
  const extents = Range3d.fromJSON(projectExtents);
  return extents.isNull ? Point3d.createZero() : extents.center;
}

/** Coordinates of the system count from the model's global origin. */
function createSystemConverter(props: Partial<VarnixProps>): Converter | GeoCoordStatus | undefined {
  const found = props.geographicCoordinateSystem && CoordinateSystem.find(props.geographicCoordinateSystem, true);
  if (!found || typeof found === "number") return found;
  const origin = Point3d.fromJSON(props.globalOrigin);
  const system = found.around(findCenter(props).minus(origin));
  return {
    accuracy: system.accuracy,
    toGeographic: (point) => system.toGeographic(Point3d.createFrom(point).minus(origin)),
    fromGeographic: (point) => {
      const coordinates = system.fromGeographic(point);
      return typeof coordinates === "number" ? coordinates : coordinates.plus(origin);
    },
  };
}

/**
 * Returns the place of a model on the earth, which maps and the sun need: the one that somebody has set, or else where its
 * coordinate reference system says that it lies.
 */
export function findEcefLocation(props: VarnixProps): EcefLocationProps | undefined {
  const { ecefLocation: stored } = props;
  if (!props.geographicCoordinateSystem || (stored && !isComputed(stored))) return stored;
  const center = findCenter(props);
  const converter = createSystemConverter(props);
  if (typeof converter !== "object") return stored;
  const location = computeEcefLocation(converter, center);
  if (!location || !stored) return location?.toJSON() ?? stored;
  // Versions that convert worse may have computed it, but also programs with a grid of corrections.
  const [before, now] = [new EcefLocation(stored), location].map((it) => it.getTransform().multiplyPoint3d(center));
  return before.distance(now) > getTolerance(converter) ? location.toJSON() : stored;
}

/** Only places that were computed have axes and no origin. */
function isComputed({ xVector, cartographicOrigin }: EcefLocationProps): boolean {
  return xVector !== undefined && cartographicOrigin === undefined;
}

/**
 * Whether a change of a model gives it another coordinate reference system, and still has the place that was computed by the
 * last one.
 */
export function hasPlaceOfLastSystem(last: VarnixProps, changed: Partial<VarnixProps>): boolean {
  const { ecefLocation: place, geographicCoordinateSystem: system } = last;
  const { geographicCoordinateSystem, ecefLocation = place } = changed;
  if (!place || !ecefLocation || !system || !geographicCoordinateSystem || !isComputed(place)) return false;
  return (
    new EcefLocation(ecefLocation).isAlmostEqual(new EcefLocation(place)) &&
    !new GeographicCRS(system).equals(new GeographicCRS(geographicCoordinateSystem))
  );
}

/**
 * Says what is wrong with a coordinate reference system that gives a model no place on the earth: no map shows the model
 * then.
 */
export function explainMissingLocation(props: VarnixProps): string {
  const { geographicCoordinateSystem, globalOrigin } = props;
  const { id, epsg } = geographicCoordinateSystem?.horizontalCRS ?? {};
  const name = id ?? (epsg === undefined ? "without a name" : `EPSG:${epsg}`);
  const known = CoordinateSystem.find(geographicCoordinateSystem ?? {});
  if (!(known instanceof CoordinateSystem))
    return (
      `Coordinates of the system "${name}" can't be converted: it isn't known by this name, or needs a grid of ` +
      "corrections. Systems are known by their numbers in the EPSG registry, such as EPSG:25832"
    );
  const { x, y } = findCenter(props).minus(Point3d.fromJSON(globalOrigin));
  return (
    `The model lies outside of the area of ${name}, at ${x}, ${y}. ` +
    "These are its own coordinates minus its global origin, which is negative for large eastings and northings"
  );
}

/** `undefined` when the coordinate reference system doesn't say where `center` lies. */
function computeEcefLocation(converter: Converter, center: Point3d): EcefLocation | undefined {
  const find = (dx: number, dy: number) => {
    const place = converter.toGeographic({ x: center.x + dx, y: center.y + dy, z: 0 });
    return typeof place === "number" ? undefined : toEcef(place);
  };
  // Metres of a projection aren't quite as long as on the ground.
  const step = 10;
  const [middle, east, north] = [find(0, 0), find(step, 0), find(0, step)];
  if (!middle || !east || !north) return undefined;
  const [xVector, yVector] = [east, north].map((end) => Vector3d.createStartEnd(middle, end).scale(1 / step));
  const origin = middle.plus2Scaled(xVector, -center.x, yVector, -center.y);
  return new EcefLocation({
    origin: origin.toJSON(),
    orientation: {},
    xVector: xVector.toJSON(),
    yVector: yVector.toJSON(),
  });
}
