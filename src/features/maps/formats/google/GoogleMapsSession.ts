import type { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import type { MapCartoRectangle } from "#common/geo/MapCartoRectangle.ts";
import type { QuadId } from "#common/geo/QuadId.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { HttpResponseError } from "#frontend/services/request.ts";
import { Angle } from "#geometry/foundation/Angle.ts";

const googleMapsMapTypes = ["roadmap", "satellite", "terrain"] as const;
export type GoogleMapsMapType = (typeof googleMapsMapTypes)[number];

/** What the pictures of a session are to show. */
export interface GoogleMapsSessionOptions {
  readonly mapType: GoogleMapsMapType;
  /** The language of names on the map, such as "en-US". */
  readonly language: string;
  /** Whose borders and names are shown, such as "US". */
  readonly region: string;
  readonly layerTypes?: readonly string[];
  /** Whether the pictures hold nothing but the layers. */
  readonly overlay?: boolean;
}

export interface GoogleMapsRequest {
  readonly url: URL;
  /** The value of an "Authorization" header. */
  readonly authorization?: string;
}

/** Asks for map tiles that all look the same. */
export abstract class BaseGoogleMapsSession {
  /** In pixels. */
  abstract getTileSize(): number;
  abstract getTileApiBaseUrl(): string;
  abstract getTileRequest(position: QuadId): GoogleMapsRequest;
  abstract getViewportInfoRequest(rectangle: MapCartoRectangle, zoomLevel: number): GoogleMapsRequest;

  /** Returns the address of a tile, to which the session adds what it needs. */
  protected getTilePositionUrl({ level, column, row }: QuadId): URL {
    return new URL(`${this.getTileApiBaseUrl().replace(/\/$/, "")}/${level}/${column}/${row}`);
  }
}

/** Opens sessions. Apps pass their own one to `createGoogleMapsMapLayerFormat`, for a service that keeps the key. */
export abstract class GoogleMapsSessionManager {
  abstract createSession(sessionOptions: GoogleMapsSessionOptions): Promise<BaseGoogleMapsSession>;
}

const serviceUrl = "https://tile.googleapis.com/v1";

interface NativeSessionData {
  readonly session: string;
  readonly tileWidth: number;
  readonly tileHeight: number;
}

/** A session with the service itself. */
export class NativeGoogleMapsSession extends BaseGoogleMapsSession {
  private readonly data: NativeSessionData;
  private readonly apiKey: string;

  constructor(data: NativeSessionData, apiKey: string) {
    super();
    this.data = data;
    this.apiKey = apiKey;
  }

  static async create(apiKey: string, options: GoogleMapsSessionOptions): Promise<NativeSessionData> {
    const { servers } = AppServices.mapLayerFormatRegistry;
    servers.allow(serviceUrl);
    const response = await servers.post(`${serviceUrl}/createSession?key=${encodeURIComponent(apiKey)}`, options);
    if (!response.ok) throw new HttpResponseError(response.status, "");
    const json: unknown = await response.json();
    if (!isRecord(json) || typeof json.session !== "string") throw new Error("Google Maps has opened no session");
    return { session: json.session, tileWidth: Number(json.tileWidth), tileHeight: Number(json.tileHeight) };
  }

  override getTileSize(): number {
    return Math.max(this.data.tileWidth, this.data.tileHeight) || 256;
  }

  override getTileApiBaseUrl(): string {
    return `${serviceUrl}/2dtiles`;
  }

  override getTileRequest(position: QuadId): GoogleMapsRequest {
    return { url: this.addSession(this.getTilePositionUrl(position)) };
  }

  override getViewportInfoRequest({ low, high }: MapCartoRectangle, zoomLevel: number): GoogleMapsRequest {
    const url = new URL(`${serviceUrl.replace("/v1", "/tile/v1")}/viewport`);
    const degrees = Angle.degreesPerRadian;
    const parameters = {
      zoom: zoomLevel,
      north: high.y * degrees,
      south: low.y * degrees,
      east: high.x * degrees,
      west: low.x * degrees,
    };
    for (const [name, value] of Object.entries(parameters)) url.searchParams.set(name, String(value));
    return { url: this.addSession(url) };
  }

  private addSession(url: URL): URL {
    url.searchParams.set("session", this.data.session);
    url.searchParams.set("key", this.apiKey);
    return url;
  }
}

/** Opens sessions with a key of the service. */
export class NativeGoogleMapsSessionManager extends GoogleMapsSessionManager {
  readonly apiKey: string;

  constructor(apiKey: string) {
    super();
    this.apiKey = apiKey;
  }

  override async createSession(sessionOptions: GoogleMapsSessionOptions): Promise<BaseGoogleMapsSession> {
    const data = await NativeGoogleMapsSession.create(this.apiKey, sessionOptions);
    return new NativeGoogleMapsSession(data, this.apiKey);
  }
}

export const GoogleMapsUtils = {
  /** Layers keep them among their properties. */
  getSessionOptionsFromMapLayer({ properties = {} }: ImageMapLayerSettings): GoogleMapsSessionOptions {
    const { mapType, language, region, layerTypes, overlay } = properties;
    return {
      mapType: googleMapsMapTypes.find((type) => type === mapType) ?? "satellite",
      language: typeof language === "string" ? language : "en-US",
      region: typeof region === "string" ? region : "US",
      ...(Array.isArray(layerTypes) && { layerTypes: layerTypes.map(String) }),
      ...(typeof overlay === "boolean" && { overlay }),
    };
  },
};
