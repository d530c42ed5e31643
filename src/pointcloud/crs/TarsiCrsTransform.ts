/*
 * Chooses a path between two coordinate systems and moves a point along it. Each conversion that
 * changes the point goes through longitude and latitude in degrees on the datum of the source. If
 * the datums agree and projections link the systems, those degrees are handed straight to the
 * target; otherwise they pass through geocentric coordinates on WGS 84. Systems with a vertical
 * component are reduced to their horizontal ones, which then go through the same choice again.
 */
import { Angle } from "#geometry/foundation/Angle.ts";
import { ASystem } from "#pointcloud/base/ASystem.ts";
import { Coordinate } from "#pointcloud/space/Coordinate.ts";
import { CRS } from "./CRS.ts";
import type { Datum } from "./Datum.ts";
import { Registry } from "./Registry.ts";
import type { TarsiEllipsoid } from "./TarsiEllipsoid.ts";

/**
 * The three projection paths are computed alike, and so are _TO_WGS, _FROM_WGS and
 * _FULL_TRANSFORM, which share the default branch below.
 */
const Path = {
  _SAME_CRS: 1,
  _FORWARD_PROJECTION: 2,
  _INVERSE_PROJECTION: 3,
  _TWO_PROJECTIONS: 4,
  _TO_WGS: 6,
  _FROM_WGS: 7,
  _FULL_TRANSFORM: 8,
  _VERTICAL: 9,
} as const;
type Path = (typeof Path)[keyof typeof Path];

/** Converts coordinates from one system to another. Those of geographic systems have the longitude first, in degrees. */
export const TarsiCrsTransform = {
  ...Path,

  /** Says how to get from one system to the other. */
  getTransformPath(sourceCRS: CRS, targetCRS: CRS): Path {
    if (sourceCRS.getCode() === targetCRS.getCode() || targetCRS.isCompatible(sourceCRS)) return Path._SAME_CRS;
    // Must come before the comparison of datums, since the paths below deal with horizontal
    // positions only.
    if (sourceCRS.hasVerticalComponent() || targetCRS.hasVerticalComponent()) return Path._VERTICAL;
    const [sourceDatum, targetDatum] = [sourceCRS.getDatum(), targetCRS.getDatum()];
    if (sourceDatum && targetDatum?.isCompatible(sourceDatum)) {
      if (targetCRS.isProjectionOf(sourceCRS)) return Path._FORWARD_PROJECTION;
      if (sourceCRS.isProjectionOf(targetCRS)) return Path._INVERSE_PROJECTION;
      const [sourceBase, targetBase] = [sourceCRS.getBaseCRS(), targetCRS.getBaseCRS()];
      // Both are projections on compatible bases, so going back to degrees and projecting anew is
      // enough, without a shift of datum.
      if (sourceBase && targetBase?.isCompatible(sourceBase)) return Path._TWO_PROJECTIONS;
    }
    if (targetCRS.getCode() === CRS.WGS84_2D_CRS_CODE) return Path._TO_WGS;
    return sourceCRS.getCode() === CRS.WGS84_2D_CRS_CODE ? Path._FROM_WGS : Path._FULL_TRANSFORM;
  },

  /** Finds the systems by their names or codes. The same text twice needs no known system. */
  transform(source: string, from: Coordinate, target: string, to: Coordinate): void {
    // Only case is ignored here. "EPSG:25832" and "25832" differ as texts, so both are looked up,
    // and their equal codes then lead to _SAME_CRS.
    if (source.toLowerCase() === target.toLowerCase()) to.set(from);
    else TarsiCrsTransform.transformCRS(Registry.getCRS2(source), from, Registry.getCRS2(target), to);
  },

  /** Both points may be the same object. */
  transformCRS(sourceCRS: CRS, from: Coordinate, targetCRS: CRS, to: Coordinate): void {
    transformWithPath(TarsiCrsTransform.getTransformPath(sourceCRS, targetCRS), sourceCRS, from, targetCRS, to);
  },
};

function transformWithPath(path: Path, source: CRS, from: Coordinate, target: CRS, to: Coordinate): void {
  switch (path) {
    case Path._SAME_CRS:
      to.set(from);
      return;
    case Path._FORWARD_PROJECTION:
    case Path._INVERSE_PROJECTION:
    case Path._TWO_PROJECTIONS:
      // A geographic side needs no projection in these helpers, so one line serves all three
      // paths.
      to.set(fromGeographic(target, toGeographic(source, from)));
      return;
    case Path._VERTICAL: {
      // Two systems that differ only in their heights have the same horizontal part, and the
      // second choice of a path then just copies the point.
      const [horizontalSource, horizontalTarget] = [getHorizontal(source), getHorizontal(target)];
      // Heights stay as they are: the difference between two levels is known to whoever has a model of the sea.
      TarsiCrsTransform.transformCRS(horizontalSource, from, horizontalTarget, to);
      return;
    }
    default: {
      // The source's own degrees become geocentric WGS 84 coordinates, then degrees on the
      // target's datum, and last the target's own coordinates.
      const place = toGeocentricWgs84(source, toGeographic(source, from));
      to.set(fromGeographic(target, fromGeocentricWgs84(target, place)));
    }
  }
}

function getHorizontal(crs: CRS): CRS {
  // A system without a separate horizontal part stands for itself, which a purely vertical one
  // can't do.
  const horizontal = crs.horizontalComponent ?? crs;
  ASystem.assertNot(horizontal.isVertical(), `CRS is not horizontal: ${crs}`);
  return horizontal;
}

/** Returns degrees on the datum of the system itself. */
function toGeographic(crs: CRS, point: Coordinate): Coordinate {
  if (crs.isProjected()) return crs.fromProjected(point);
  // The steps below work in place, so they get a copy and the caller's point stays as it is.
  const place = point.copy();
  if (crs.type === CRS.GEOCENTRIC) {
    crs.coordinateSystem?.localToStandard(place, place);
    getDatum(crs).ellipsoid.toGeoGraphicDeg(place, place);
  } else {
    ASystem.assert0(crs.isGeographic(), `CRS has no place on the earth: ${crs}`);
    if (crs.coordinateSystem) {
      crs.coordinateSystem.localToStandard(place, place);
      // The standard unit of angles is the radian, while this function returns degrees: 100 grad
      // become π/2 above and 90 here. Without a coordinate system the values are in degrees
      // already.
      place.setXYZ(place.x * Angle.degreesPerRadian, place.y * Angle.degreesPerRadian, place.z);
    }
  }
  return place;
}

function fromGeographic(crs: CRS, place: Coordinate): Coordinate {
  if (crs.isProjected()) return crs.toProjected(place);
  const point = place.copy();
  if (crs.type === CRS.GEOCENTRIC) {
    getDatum(crs).ellipsoid.toGeoCentricDeg(point, point);
  } else {
    ASystem.assert0(crs.isGeographic(), `CRS has no place on the earth: ${crs}`);
    // Undoes toGeographic in the opposite order: radians have to be there before standardToLocal
    // turns them into the system's own unit.
    if (crs.coordinateSystem) point.setXYZ(point.x / Angle.degreesPerRadian, point.y / Angle.degreesPerRadian, point.z);
  }
  crs.coordinateSystem?.standardToLocal(point, point);
  return point;
}

function toGeocentricWgs84(crs: CRS, { x, y, z }: Coordinate): Coordinate {
  const datum = getDatum(crs);
  // Longitudes count from the datum's prime meridian. With one at 2.5 degrees, a longitude of 1
  // becomes 3.5 here, and fromGeocentricWgs84 takes the 2.5 away again.
  const point = new Coordinate(x + datum.meridian, y, z);
  datum.ellipsoid.toGeoCentricDeg(point, point);
  // Without a transformation the datum is treated as if it lay like WGS 84.
  getTransformation(crs)?.forward(point, point);
  return point;
}

function fromGeocentricWgs84(crs: CRS, point: Coordinate): Coordinate {
  const datum = getDatum(crs);
  const place = point.copy();
  // The transformation leads to WGS 84, so its reverse leads to the system's datum. It has to run
  // before the ellipsoid of that datum is applied.
  getTransformation(crs)?.reverse(place, place);
  datum.ellipsoid.toGeoGraphicDeg(place, place);
  place.x -= datum.meridian;
  return place;
}

/**
 * A projected system without a transformation of its own uses that of its base, as those read from
 * well-known text do.
 */
const getTransformation = (crs: CRS) => crs.transformationToWGS ?? crs.getBaseCRS()?.transformationToWGS;

function getDatum(crs: CRS): { readonly ellipsoid: TarsiEllipsoid; readonly meridian: number } {
  const datum: Datum | undefined = crs.getDatum();
  ASystem.assert0(datum?.ellipsoid !== undefined, `CRS has no ellipsoid: ${crs}`);
  // A datum without a prime meridian counts from 0.
  return { ellipsoid: datum.ellipsoid, meridian: datum.primeMeridian?.longitude ?? 0 };
}
