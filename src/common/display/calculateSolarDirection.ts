import type { Cartographic } from "#common/geo/Cartographic.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";

/*
 * The position of the sun, by the equations of NOAA's solar calculator (after Jean Meeus, Astronomical Algorithms).
 * Times named `t` are Julian centuries since the year 2000. Angles are in degrees unless they say otherwise.
 */

/** Where the sun stands: clockwise from north, and above the horizon. */
export interface SolarAngles {
  readonly azimuth: number;
  readonly elevation: number;
}

const degree = Angle.radiansPerDegree;
const sin = (angle: number): number => Math.sin(angle * degree);
const cos = (angle: number): number => Math.cos(angle * degree);
const tan = (angle: number): number => Math.tan(angle * degree);
const millisecondsPerDay = 86_400_000;

/** The direction of sunlight at a time and a place: a unit vector from the sun towards the scene, x east, y north. */
export function calculateSolarDirection(date: Date, location: Cartographic): Vector3d {
  return calculateSolarDirectionFromAngles(calculateSolarAngles(date, location));
}

export function calculateSolarDirectionFromAngles({ azimuth, elevation }: SolarAngles): Vector3d {
  return Vector3d.create(-sin(azimuth) * cos(elevation), -cos(azimuth) * cos(elevation), -sin(elevation));
}

export function calculateSolarAngles(date: Date, location: Cartographic): SolarAngles {
  const minutes = date.getUTCHours() * 60 + date.getUTCMinutes() + date.getUTCSeconds() / 60;
  const zone = Math.floor(0.5 + location.longitudeDegrees / 15);
  const t = toJulianCenturies(calculateJulianDay(date) + minutes / 1440);
  return calcAzEl(t, minutes + zone * 60, location.latitudeDegrees, location.longitudeDegrees, zone);
}

/** The time on the date's day (UTC); an invalid date where the sun neither rises nor sets. */
export function calculateSunriseOrSunset(date: Date, location: Cartographic, sunrise: boolean): Date {
  const jDay = calculateJulianDay(date);
  const { latitudeDegrees: latitude, longitudeDegrees: longitude } = location;
  let minutes = calcSunriseUtcMinutes(sunrise, latitude, longitude, jDay);
  // The sun has moved on until the evening.
  if (!sunrise) minutes = calcSunriseUtcMinutes(sunrise, latitude, longitude, jDay + minutes / 1440);
  return new Date(startOfDay(date) + minutes * 60_000);
}

function startOfDay(date: Date): number {
  return Date.UTC(date.getUTCFullYear(), date.getUTCMonth(), date.getUTCDate());
}

/** The Julian day at the start of the date (UTC). */
function calculateJulianDay(date: Date): number {
  return startOfDay(date) / millisecondsPerDay + 2_440_587.5;
}

function toJulianCenturies(julianDay: number): number {
  return (julianDay - 2_451_545) / 36_525;
}

function meanLongitude(t: number): number {
  return 280.46646 + t * (36_000.76983 + t * 0.0003032);
}

function meanAnomaly(t: number): number {
  return 357.52911 + t * (35_999.05029 - t * 0.0001537);
}

function orbitEccentricity(t: number): number {
  return 0.016708634 - t * (0.000042037 + t * 0.0000001267);
}

/** The tilt of the earth's axis, with the main term of its nutation. */
function correctedObliquity(t: number): number {
  const seconds = 21.448 - t * (46.815 + t * (0.00059 - t * 0.001813));
  return 23 + (26 + seconds / 60) / 60 + 0.00256 * cos(125.04 - 1934.136 * t);
}

function declination(t: number): number {
  const anomaly = meanAnomaly(t);
  const center =
    sin(anomaly) * (1.914602 - t * (0.004817 + t * 0.000014)) +
    sin(2 * anomaly) * (0.019993 - t * 0.000101) +
    sin(3 * anomaly) * 0.000289;
  const apparentLongitude = meanLongitude(t) + center - 0.00569 - 0.00478 * sin(125.04 - 1934.136 * t);
  return Math.asin(sin(correctedObliquity(t)) * sin(apparentLongitude)) / degree;
}

/** How far a sundial is ahead of a clock, in minutes. */
function calcEquationOfTime(t: number): number {
  const y = tan(correctedObliquity(t) / 2) ** 2;
  const longitude = meanLongitude(t);
  const eccentricity = orbitEccentricity(t);
  const anomaly = meanAnomaly(t);
  const radians =
    y * sin(2 * longitude) -
    2 * eccentricity * sin(anomaly) +
    4 * eccentricity * y * sin(anomaly) * cos(2 * longitude) -
    0.5 * y * y * sin(4 * longitude) -
    1.25 * eccentricity * eccentricity * sin(2 * anomaly);
  return (radians / degree) * 4;
}

function calcAzEl(t: number, localMinutes: number, latitude: number, longitude: number, zone: number): SolarAngles {
  const sundialMinutes = localMinutes + calcEquationOfTime(t) + 4 * longitude - 60 * zone;
  const hourAngle = ((((sundialMinutes / 4) % 360) + 360) % 360) - 180;
  const tilt = declination(t);
  const cosZenith = sin(latitude) * sin(tilt) + cos(latitude) * cos(tilt) * cos(hourAngle);
  const elevation = 90 - Math.acos(Math.min(Math.max(cosZenith, -1), 1)) / degree;
  const azimuth = Math.atan2(
    -cos(tilt) * sin(hourAngle),
    sin(tilt) * cos(latitude) - cos(tilt) * sin(latitude) * cos(hourAngle),
  );
  return { azimuth: (azimuth / degree + 360) % 360, elevation: elevation + refraction(elevation) };
}

/** How much higher the sun seems to stand, because air bends its light. */
function refraction(elevation: number): number {
  if (elevation > 85) return 0;
  const tangent = tan(elevation);
  let seconds: number;
  if (elevation > 5) seconds = 58.1 / tangent - 0.07 / tangent ** 3 + 0.000086 / tangent ** 5;
  else if (elevation > -0.575)
    seconds = 1735 + elevation * (-518.2 + elevation * (103.4 + elevation * (-12.79 + elevation * 0.711)));
  else seconds = -20.774 / tangent;
  return seconds / 3600;
}

/** Minutes after midnight (UTC) at which the sun's upper edge is on the horizon; NaN when it never is. */
function calcSunriseUtcMinutes(rise: boolean, latitude: number, longitude: number, julianDay: number): number {
  const t = toJulianCenturies(julianDay);
  const tilt = declination(t);
  const hourAngle = Math.acos(cos(90.833) / (cos(latitude) * cos(tilt)) - tan(latitude) * tan(tilt)) / degree;
  return 720 - 4 * (longitude + (rise ? hourAngle : -hourAngle)) - calcEquationOfTime(t);
}
