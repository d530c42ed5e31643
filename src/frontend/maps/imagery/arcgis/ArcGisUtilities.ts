import type { MapSubLayerProps } from "#common/display/MapSubLayerSettings.ts";
import type { MapCartoRectangle } from "#common/geo/MapCartoRectangle.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { appendQueryParams } from "#frontend/maps/imagery/appendQueryParams.ts";
import { getFailureStatus } from "#frontend/maps/imagery/failures.ts";
import type { ValidateSourceArgs } from "#frontend/maps/imagery/ImageryMapLayerFormat.ts";
import type {
  MapLayerAccessClient,
  MapLayerAccessToken,
  MapLayerAccessTokenParams,
} from "#frontend/maps/imagery/MapLayerFormatRegistry.ts";
import { MapLayerSourceStatus, type MapLayerSourceValidation } from "#frontend/maps/imagery/MapLayerSource.ts";
import { readJsonList } from "#frontend/maps/imagery/readJsonList.ts";
import { requestDocument } from "#frontend/maps/imagery/requestDocument.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Constant } from "#geometry/foundation/Constant.ts";

/** The codes with which a server refuses a request that has no good token. The status is 200 all the same. */
const ArcGisErrorCode = { InvalidCredentials: 401, InvalidToken: 498, TokenRequired: 499 } as const;

export interface ArcGisServiceRequest {
  readonly url: string;
  readonly formatId: string;
  readonly userName?: string | undefined;
  readonly password?: string | undefined;
  readonly queryParams?: Readonly<Record<string, string>> | undefined;
  /** Whether the service is known to want a token. */
  readonly requireToken?: boolean;
  readonly ignoreCache?: boolean | undefined;
}

/** What a service says of itself. */
export interface ArcGisServiceJson {
  readonly content: Readonly<Record<string, unknown>>;
  readonly accessTokenRequired: boolean;
}

/** What services have said, by address. */
const knownServices = new Map<string, ArcGisServiceJson>();
const servicesPath = "/rest/services/";
const earthRadius = Constant.earthRadiusWGS84.equator;
const pixelsPerMetre = 96 / 0.0254;

/** What the formats of ArcGIS servers share. */
export const ArcGisUtilities = {
  /**
   * Asks a service what it has. One that wants a token is asked again with that of the format's access client. Resolves to
   * `undefined` when the answer makes no sense.
   */
  async getServiceJson(request: ArcGisServiceRequest): Promise<ArcGisServiceJson | undefined> {
    const { url, formatId, userName, password, queryParams, requireToken = false, ignoreCache } = request;
    const key = JSON.stringify([url, userName, password, queryParams]);
    const known = ignoreCache ? undefined : knownServices.get(key);
    if (known) return known;
    const ask = async (withToken: boolean): Promise<unknown> => {
      const address = new URL(appendQueryParams(url, { ...queryParams, f: "json" }));
      const client = AppServices.mapLayerFormatRegistry.getAccessClient(formatId);
      const params = createTokenParams(url, userName, password);
      if (withToken && client) await ArcGisUtilities.appendSecurityToken(address, client, params);
      const response = await requestDocument(address.href, { user: userName, password });
      return response.json();
    };
    let accessTokenRequired = requireToken;
    let content = await ask(requireToken);
    if (!requireToken && isTokenError(getErrorCode(content))) {
      accessTokenRequired = true;
      content = await ask(true);
    }
    if (!isRecord(content)) return undefined;
    const answer = { content, accessTokenRequired };
    // What a failure says isn't kept: the next request may have a token.
    if (getErrorCode(content) === undefined) knownServices.set(key, answer);
    return answer;
  },

  /** Whether the address is that of a service of a kind, such as "MapServer". Throws when it is no address at all. */
  validateUrl(url: string, serviceType: string): MapLayerSourceStatus {
    const { pathname } = new URL(url.toLowerCase());
    const start = pathname.indexOf(servicesPath);
    if (start < 0) return MapLayerSourceStatus.InvalidUrl;
    return pathname.includes(serviceType.toLowerCase(), start + servicesPath.length)
      ? MapLayerSourceStatus.Valid
      : MapLayerSourceStatus.IncompatibleFormat;
  },

  /** `capabilitiesFilter` has what the service must be able to do. */
  async validateSource({
    source,
    ignoreCache,
    capabilitiesFilter = [],
  }: ValidateSourceArgs): Promise<MapLayerSourceValidation> {
    const { url, formatId, userName, password } = source;
    const credentials = { user: userName, password };
    try {
      const json = await ArcGisUtilities.getServiceJson({ url, formatId, userName, password, ignoreCache });
      if (!json) return { status: MapLayerSourceStatus.InvalidUrl };
      const { content } = json;
      const code = getErrorCode(content);
      if (isTokenError(code))
        return { status: userName ? MapLayerSourceStatus.InvalidCredentials : MapLayerSourceStatus.RequireAuth };
      if (code !== undefined) return { status: MapLayerSourceStatus.InvalidUrl };
      const capabilities = readCapabilities(content);
      if (!capabilitiesFilter.every((name) => capabilities.includes(name.toLowerCase())))
        return { status: MapLayerSourceStatus.InvalidFormat };
      return { status: MapLayerSourceStatus.Valid, subLayers: readSubLayers(content) };
    } catch (error) {
      return { status: getFailureStatus(error, credentials) };
    }
  },

  /** Returns the code with which a JSON answer says that it is a failure. The body can still be read. */
  async checkForResponseErrorCode(response: Response): Promise<number | undefined> {
    if (!response.headers?.get("content-type")?.toLowerCase().includes("json")) return undefined;
    try {
      return getErrorCode(await response.clone().json());
    } catch {
      return undefined;
    }
  },

  /** Adds the token of a client to an address. Resolves to `undefined`, and adds nothing, when there is none. */
  async appendSecurityToken(
    url: URL,
    accessClient: MapLayerAccessClient,
    accessTokenParams: MapLayerAccessTokenParams,
  ): Promise<MapLayerAccessToken | undefined> {
    const token = await accessClient.getAccessToken(accessTokenParams).catch(() => undefined);
    if (!token?.token) return undefined;
    url.searchParams.append("token", token.token);
    return token;
  },

  /** Returns the scale of each level, as the second number of 1:n, at a latitude in degrees. */
  computeZoomLevelsScales(
    startZoom: number,
    endZoom: number,
    latitude: number,
    tileSize: number,
  ): { zoom: number; resolution: number; scale: number }[] {
    const around = 2 * Math.PI * earthRadius * Math.cos((latitude * Math.PI) / 180);
    return Array.from({ length: Math.max(0, endZoom - startZoom + 1) }, (_, i) => {
      const resolution = around / tileSize / 2 ** (startZoom + i);
      return { zoom: startZoom + i, resolution, scale: resolution * pixelsPerMetre };
    });
  },

  /** Returns the levels between two scales. Without a scale, or with 0, there is no such level. */
  getZoomLevelsScales(
    defaultMaxLod: number,
    tileSize: number,
    minScale?: number,
    maxScale?: number,
    tolerance = 0,
  ): { minLod?: number; maxLod?: number } {
    const scales = ArcGisUtilities.computeZoomLevelsScales(0, defaultMaxLod, 0, tileSize).map(({ scale }) => scale);
    if (scales.length === 0) return {};
    const isNear = (a: number, b: number) => Math.abs(a - b) <= tolerance;
    const levels: { minLod?: number; maxLod?: number } = {};
    if (minScale) {
      const first = scales.findIndex((scale) => scale <= minScale || isNear(scale, minScale));
      levels.minLod = first < 0 ? scales.length : first;
    }
    if (maxScale) levels.maxLod = scales.findLastIndex((scale) => scale >= maxScale || isNear(scale, maxScale));
    return levels;
  },

  /** West, south, east and north in degrees. */
  getBBoxString(range: MapCartoRectangle): string {
    const degrees = Angle.degreesPerRadian;
    return [range.low.x, range.low.y, range.high.x, range.high.y].map((angle) => angle * degrees).join();
  },
};

export function createTokenParams(url: string, userName?: string, password?: string): MapLayerAccessTokenParams {
  return {
    mapLayerUrl: new URL(url),
    ...(userName !== undefined && { userName }),
    ...(password !== undefined && { password }),
  };
}

export function isTokenError(code: number | undefined): boolean {
  return code === ArcGisErrorCode.TokenRequired || code === ArcGisErrorCode.InvalidToken;
}

export function getErrorCode(content: unknown): number | undefined {
  const error = isRecord(content) ? content.error : undefined;
  return isRecord(error) && typeof error.code === "number" ? error.code : undefined;
}

/** In small letters. */
export function readCapabilities({ capabilities }: ArcGisServiceJson["content"]): string[] {
  return typeof capabilities === "string"
    ? capabilities
        .toLowerCase()
        .split(",")
        .map((name) => name.trim())
    : [];
}

function readSubLayers({ layers }: ArcGisServiceJson["content"]): MapSubLayerProps[] {
  return readJsonList(layers).flatMap((layer) => {
    const { id, name, parentLayerId, defaultVisibility, subLayerIds } = layer;
    if (typeof id !== "number" || typeof name !== "string") return [];
    return {
      id,
      name,
      visible: defaultVisibility !== false,
      ...(typeof parentLayerId === "number" && parentLayerId >= 0 && { parent: parentLayerId }),
      ...(Array.isArray(subLayerIds) && { children: subLayerIds.filter((child) => typeof child === "number") }),
    };
  });
}
