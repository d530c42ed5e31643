import { PolygonLocation } from "#geometry/foundation/Geometry.ts";
import type { Point2d } from "#geometry/foundation/Point2d.ts";
import { Point3d, type Vector3d } from "#geometry/foundation/Point3d.ts";

/** What to find out about the places where facets are met. */
export interface FacetIntersectOptions {
  /** How near a place counts as on an edge or corner, in metres; by default `Geometry.smallMetricDistance`. */
  readonly distanceTolerance?: number;
  /** Barycentric coordinates up to this size count as 0; by default `Geometry.smallFraction`. */
  readonly parameterTolerance?: number;
  readonly needNormal?: boolean;
  readonly needParam?: boolean;
  readonly needColor?: boolean;
  readonly needBarycentricCoordinates?: boolean;
  /** False to leave out a facet that was met. */
  readonly acceptIntersection?: (detail: FacetLocationDetail) => boolean;
}

/** A place on a facet. */
export class FacetLocationDetail {
  readonly facetIndex: number;
  readonly point: Point3d;
  /** Where the place is on the ray that met it, in lengths of the ray's direction. */
  readonly a: number;
  readonly code: PolygonLocation;
  /** For each corner of the facet, its part in the place. They add up to 1. */
  barycentricCoordinates?: readonly number[];
  /** From the normals, parameters and colours of the corners. */
  normal?: Vector3d;
  param?: Point2d;
  color?: number;

  constructor(
    facetIndex: number = -1,
    point: Point3d = Point3d.createZero(),
    a: number = 0,
    code: PolygonLocation = PolygonLocation.Unknown,
  ) {
    this.facetIndex = facetIndex;
    this.point = point;
    this.a = a;
    this.code = code;
  }
}

/** Places on two facets that belong together. */
export class FacetLocationDetailPair {
  detailA: FacetLocationDetail;
  detailB: FacetLocationDetail;

  /** Adopts the details without copying. */
  constructor(
    detailA: FacetLocationDetail = new FacetLocationDetail(),
    detailB: FacetLocationDetail = new FacetLocationDetail(),
  ) {
    this.detailA = detailA;
    this.detailB = detailB;
  }

  /** Adopts the details without copying. */
  static create(
    detailA: FacetLocationDetail,
    detailB: FacetLocationDetail,
    result?: FacetLocationDetailPair,
  ): FacetLocationDetailPair {
    if (!result) return new FacetLocationDetailPair(detailA, detailB);
    result.detailA = detailA;
    result.detailB = detailB;
    return result;
  }
}
