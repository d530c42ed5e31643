import type { GeoDatum, PointWithStatus } from "#common/geo/coordinateConversion.ts";
import { GeoCoordStatus } from "#common/geo/GeoCoordStatus.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XYZProps } from "#geometry/foundation/XYZProps.ts";
import type { VarnixConnection } from "./VarnixConnection.ts";

/** What is known of some points without asking the backend. */
export interface CachedPoints {
  /** In the order of the points asked for; `undefined` for those that aren't known yet. */
  readonly result: readonly (PointWithStatus | undefined)[];
  /** The points that aren't known yet. They are being asked for. */
  readonly missing?: readonly XYZProps[];
}

/** Converts places on the earth to the coordinates of a model and back. */
export class GeoConverter {
  private readonly toVarnix: PointCache;
  private readonly fromVarnix: PointCache;

  constructor(varnix: VarnixConnection, datum: GeoDatum) {
    this.toVarnix = new PointCache(async (geoCoords) => {
      const request = { source: datum, geoCoords };
      return (await varnix.read.getVarnixCoordinatesFromGeoCoordinates(varnix.getRpcProps(), request)).varnixCoords;
    });
    this.fromVarnix = new PointCache(async (varnixCoords) => {
      const request = { target: datum, varnixCoords };
      return (await varnix.read.getGeoCoordinatesFromVarnixCoordinates(varnix.getRpcProps(), request)).geoCoords;
    });
  }

  /** Takes longitudes and latitudes in degrees, as x and y, and heights in metres. */
  async getVarnixCoordinatesFromGeoCoordinates(
    geoCoords: readonly XYZProps[],
  ): Promise<{ readonly varnixCoords: readonly PointWithStatus[]; readonly fromCache: number }> {
    const { points, fromCache } = await this.toVarnix.convert(geoCoords);
    return { varnixCoords: points, fromCache };
  }

  /** Returns longitudes and latitudes in degrees, as x and y, and heights in metres. */
  async getGeoCoordinatesFromVarnixCoordinates(
    varnixCoords: readonly XYZProps[],
  ): Promise<{ readonly geoCoords: readonly PointWithStatus[]; readonly fromCache: number }> {
    const { points, fromCache } = await this.fromVarnix.convert(varnixCoords);
    return { geoCoords: points, fromCache };
  }

  /** Returns at once. For what is drawn again with each frame, and can wait for better coordinates. */
  getCachedVarnixCoordinatesFromGeoCoordinates(geoCoords: readonly XYZProps[]): CachedPoints {
    return this.toVarnix.getCached(geoCoords);
  }
}

/** The converters of a connection, one for each datum. */
export class GeoServices {
  private readonly varnix: VarnixConnection;
  private readonly converters = new Map<string, GeoConverter>();

  constructor(varnix: VarnixConnection) {
    this.varnix = varnix;
    // What was known doesn't hold for a model that lies elsewhere.
    varnix.onEcefLocationChanged.addListener(() => this.converters.clear());
    varnix.onGeographicCoordinateSystemChanged.addListener(() => this.converters.clear());
    varnix.onGlobalOriginChanged.addListener(() => this.converters.clear());
  }

  /** `undefined` when no backend has the model open that could convert. */
  getConverter(datum: GeoDatum = "WGS84"): GeoConverter | undefined {
    if (this.varnix.isBlank || this.varnix.isClosed) return undefined;
    const key = JSON.stringify(datum);
    let converter = this.converters.get(key);
    if (!converter) {
      converter = new GeoConverter(this.varnix, datum);
      this.converters.set(key, converter);
    }
    return converter;
  }
}

type ConvertPoints = (points: readonly XYZProps[]) => Promise<readonly PointWithStatus[]>;

/** Maps ask for the same corners again and again. */
const maxKnownPoints = 50_000;

/** Asks for each point once, and for those that are wanted at the same time together. */
class PointCache {
  private readonly request: ConvertPoints;
  private readonly known = new Map<string, PointWithStatus>();
  /** The answers that points are waiting for. */
  private readonly pending = new Map<string, Promise<ReadonlyMap<string, PointWithStatus>>>();
  /** Points that go into the next request. */
  private collected: { readonly points: Map<string, XYZProps>; readonly answer: PointAnswer } | undefined;

  constructor(request: ConvertPoints) {
    this.request = request;
  }

  getCached(points: readonly XYZProps[]): CachedPoints {
    const result = points.map((point) => this.known.get(getKey(point)));
    const missing = points.filter((_, index) => !result[index]);
    if (missing.length === 0) return { result };
    this.convert(missing).catch(UnexpectedErrors.handle);
    return { result, missing };
  }

  async convert(points: readonly XYZProps[]): Promise<{ points: PointWithStatus[]; fromCache: number }> {
    let fromCache = 0;
    const converted = points.map((point) => {
      const key = getKey(point);
      const known = this.known.get(key);
      if (known) {
        fromCache++;
        return known;
      }
      const answer = this.pending.get(key) ?? this.collect(key, point);
      return answer.then((found) => found.get(key) ?? { p: point, s: GeoCoordStatus.NoDatumConverter });
    });
    return { points: await Promise.all(converted), fromCache };
  }

  private collect(key: string, point: XYZProps): PointAnswer {
    if (!this.collected) {
      const points = new Map<string, XYZProps>();
      const answer = Promise.resolve().then(() => this.send(points));
      this.collected = { points, answer };
    }
    const { points, answer } = this.collected;
    points.set(key, point);
    this.pending.set(key, answer);
    return answer;
  }

  private async send(points: ReadonlyMap<string, XYZProps>): PointAnswer {
    this.collected = undefined;
    try {
      const answer = await this.request([...points.values()]);
      if (this.known.size + answer.length > maxKnownPoints) this.known.clear();
      const found = new Map<string, PointWithStatus>();
      for (const [index, key] of [...points.keys()].entries()) {
        const converted = answer[index];
        if (!converted) continue;
        found.set(key, converted);
        this.known.set(key, converted);
      }
      return found;
    } finally {
      for (const key of points.keys()) this.pending.delete(key);
    }
  }
}

type PointAnswer = Promise<ReadonlyMap<string, PointWithStatus>>;

function getKey(point: XYZProps): string {
  const { x, y, z } = Point3d.fromJSON(point);
  return `${x},${y},${z}`;
}
