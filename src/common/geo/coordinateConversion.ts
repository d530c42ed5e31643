import type { XYZProps } from "#geometry/foundation/XYZProps.ts";
import type { GeoCoordStatus } from "./GeoCoordStatus.ts";
import type { GeographicCRSProps } from "./GeographicCRSProps.ts";

// Geographic points have the longitude as x and the latitude as y, both in degrees, and the height in metres as z.

/** The datum or coordinate system of geographic points: "WGS84", or that of the model when empty. */
export type GeoDatum = string | GeographicCRSProps;

export interface VarnixCoordinatesRequestProps {
  readonly source: GeoDatum;
  readonly geoCoords: readonly XYZProps[];
}

export interface GeoCoordinatesRequestProps {
  readonly target: GeoDatum;
  readonly varnixCoords: readonly XYZProps[];
}

export interface PointWithStatus {
  readonly p: XYZProps;
  readonly s: GeoCoordStatus;
}

export interface VarnixCoordinatesResponseProps {
  /** In the order of the points asked for. */
  readonly varnixCoords: readonly PointWithStatus[];
  /** How many of them were known from earlier requests. */
  readonly fromCache?: number;
}

export interface GeoCoordinatesResponseProps {
  readonly geoCoords: readonly PointWithStatus[];
  readonly fromCache?: number;
}
