import { Cartographic } from "#common/geo/Cartographic.ts";

/** A place that is known exactly: each map service shows it there. */
export interface Mark {
  readonly id: number;
  readonly name: string;
  readonly kind: "corner" | "tree" | "well";
  /** In degrees. */
  readonly longitude: number;
  readonly latitude: number;
}

/** Where the sample building stands: its coordinates begin here, 520 m above the ellipsoid. */
export const buildingPlace = { longitude: 11.58, latitude: 48.14, height: 520 };

/** A mountain south of the building, 5,000 m high. */
export const summit = { longitude: 11.58, latitude: 48.02, height: 5000 };

const metresPerDegree = 111_200;
const metresPerDegreeEast = metresPerDegree * Math.cos((buildingPlace.latitude * Math.PI) / 180);

/** What stands around the building, by metres to the east and to the north of it. */
export const marks: readonly Mark[] = (
  [
    ["Corner 1", "corner", 0, 0],
    ["Corner 2", "corner", 30, 0],
    ["Corner 3", "corner", 0, 30],
    ["Old tree", "tree", -40, 15],
    ["Young tree", "tree", 55, -25],
    ["Well", "well", 20, -60],
    ["Far tree", "tree", 900, 400],
    ["Far well", "well", -700, -1200],
  ] as const
).map(([name, kind, east, north], index) => ({ id: index + 1, name, kind, ...offsetFromBuilding(east, north) }));

/** Returns longitude and latitude, in degrees, of a place this many metres away from the building. */
export function offsetFromBuilding(east: number, north: number): { longitude: number; latitude: number } {
  return {
    longitude: buildingPlace.longitude + east / metresPerDegreeEast,
    latitude: buildingPlace.latitude + north / metresPerDegree,
  };
}

/**
 * How high the ground lies, in metres above the ellipsoid. Longitude and latitude are in degrees. It is flat around the
 * building, with hills of 200 m beyond, and sinks to the height of the sea some 100 km away.
 */
export function groundHeight(longitude: number, latitude: number): number {
  const distance = getDistance(longitude, latitude, buildingPlace);
  const land = buildingPlace.height * Math.exp(-((distance / 60_000) ** 4));
  const beyond = Math.max(0, distance - 100);
  const hills =
    100 * (1 - Math.cos(beyond / 1500)) * Math.min(1, beyond / 1000) * Math.exp(-((distance / 20_000) ** 2));
  const ground = land + hills;
  return ground + (summit.height - ground) * Math.exp(-((getDistance(longitude, latitude, summit) / 3000) ** 2));
}

function getDistance(longitude: number, latitude: number, to: { longitude: number; latitude: number }): number {
  return Math.hypot(
    // The short way around the earth.
    (((longitude - to.longitude + 540) % 360) - 180) * metresPerDegreeEast,
    (latitude - to.latitude) * metresPerDegree,
  );
}

/** The place of the ground at a longitude and latitude in degrees. */
export function toGround(longitude: number, latitude: number): Cartographic {
  return Cartographic.fromDegrees({ longitude, latitude, height: groundHeight(longitude, latitude) });
}
