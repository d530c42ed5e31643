/*
 * Runs the solver between positions on an earth-sized ellipsoid and compares the summed edges of
 * each path with a known length. Positions go in as geographic degrees, which `at` converts to the
 * ellipsoid's own angles; the angles that come back pass through `toPoints` before anything is
 * measured. The last test covers input that has no result.
 */
import { describe, expect, test } from "vitest";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Ellipsoid } from "./Ellipsoid.ts";
import type { GeodesicPathPoint } from "./GeodesicPathPoint.ts";
import { GeodesicPathSolver } from "./GeodesicPathSolver.ts";

const earth = Ellipsoid.createCenterMatrixRadii(
  Point3d.create(1e6, 2e6, 3e6),
  undefined,
  6378137,
  6378137,
  6356752.3142,
);

/** A position on the earth from geographic degrees. */
function at(longitude: number, latitude: number) {
  const longitudeRadians = Angle.degreesToRadians(longitude);
  const latitudeRadians = Angle.degreesToRadians(latitude);
  const angles = { longitudeRadians, latitudeRadians };
  // Geographic latitude is the angle of the surface normal, while the solver takes latitude on the
  // unit sphere that the ellipsoid's matrix stretches.
  return earth.otherEllipsoidAnglesToThisEllipsoidAngles(undefined, angles) ?? angles;
}

function toPoints(path: GeodesicPathPoint[] | undefined): Point3d[] {
  // A missing path becomes an empty list, so its length sums to 0 and the length check fails.
  return (path ?? []).map((point) => earth.radiansToPoint(point.thetaRadians, point.phiRadians));
}

describe("createGeodesicPath", () => {
  // Lengths as geodesists publish them.
  test.each([
    ["New York to London", at(-73.8, 40.6), at(-0.5, 51.6), 5551759.4],
    ["nearly to the other side of the earth", at(0, 0), at(179.5, 0.5), 19936288.579],
    ["along a meridian to the pole", at(20, 0), at(20, 90), 10001965.729],
    ["along the equator", at(170, 0), at(-170, 0), (6378137 * Math.PI) / 9],
  ])("is the shortest: %s", (_, start, end, length) => {
    const points = toPoints(GeodesicPathSolver.createGeodesicPath(earth, start, end, 5000));
    const edges = points.slice(1).map((point, i) => point.distance(points[i]));
    // Chords fall short of the curve: 20,000 km in 5000 edges of 4 km loses about a third of a
    // metre in all, hence 0.4.
    expect(Math.abs(edges.reduce((sum, edge) => sum + edge, 0) - length)).toBeLessThan(0.4);
    expect(points[0].distance(earth.radiansToPoint(start.longitudeRadians, start.latitudeRadians))).toBeLessThan(1e-7);
    expect(points[5000].distance(earth.radiansToPoint(end.longitudeRadians, end.latitudeRadians))).toBeLessThan(1e-7);

    // A few points lie close to the same path.
    const coarse = toPoints(GeodesicPathSolver.createGeodesicPath(earth, start, end, 100));
    // Points are spread evenly by fraction, so point i of 100 belongs to point 50 * i of 5000.
    for (const [i, point] of coarse.entries()) expect(point.distance(points[50 * i])).toBeLessThan(1e-4 * length);
  });

  test("has at least two edges, however short", () => {
    const path = GeodesicPathSolver.createGeodesicPath(earth, at(10, 10), at(10.00001, 10), 1);
    expect(path?.length).toBe(3);
  });

  test("gives nothing when many paths are the shortest, or none", () => {
    const sphere = Ellipsoid.create();
    const flat = Ellipsoid.create(Matrix3d.createScale(1, 1, 0));
    // Here and in the next two cases both directions from the center lie on one line, so no turned
    // frame exists and no iteration starts.
    expect(GeodesicPathSolver.createGeodesicPath(earth, at(10, 20), at(-170, -20))).toBeUndefined();
    expect(GeodesicPathSolver.createGeodesicPath(sphere, at(0, 0), at(180, 0))).toBeUndefined();
    expect(GeodesicPathSolver.createGeodesicPath(sphere, at(1, 2), at(1, 2))).toBeUndefined();
    // These positions do differ; it is the iteration on the flattened surface that fails.
    expect(GeodesicPathSolver.createGeodesicPath(flat, at(1, 2), at(3, 4))).toBeUndefined();
  });
});
