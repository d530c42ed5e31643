/*
 * Opens a Google Maps session through the cloud and builds the requests for its tiles and
 * attributions. The manager posts the options with the token of the person and gets back session
 * data. The session keeps that data unchanged and takes from it the servers, the tile size and
 * both tokens. Requests made later carry the access token of the session, not that of the person.
 */
import type { MapCartoRectangle } from "#common/geo/MapCartoRectangle.ts";
import type { QuadId } from "#common/geo/QuadId.ts";
import {
  BaseGoogleMapsSession,
  type GoogleMapsRequest,
  GoogleMapsSessionManager,
  type GoogleMapsSessionOptions,
} from "#features/maps/formats/google/GoogleMapsSession.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { getCuratedContentUrl } from "./getCuratedContentUrl.ts";

/** What the cloud answers when a session is opened. */
export interface CuratedSessionData {
  readonly session: {
    /** In pixels. */
    readonly tileWidth: number;
    readonly tileHeight: number;
    /**
     * Goes into the query of each request, while `accessToken` goes into its header.
     */
    readonly token: string;
  };
  readonly tileBaseUrl: string;
  /** Answers whose pictures a part of the map shows. */
  readonly viewportBaseUrl: string;
  readonly accessToken: string;
}

/** Asks for tiles of Google Maps with the cloud's key: people need none. */
export class CuratedGoogleMapsSession extends BaseGoogleMapsSession {
  private readonly data: CuratedSessionData;

  constructor(data: CuratedSessionData) {
    super();
    this.data = data;
  }

  override getTileSize(): number {
    const { tileWidth, tileHeight } = this.data.session;
    // Tiles needn't be square, but callers get one number: 256 by 512 gives 512.
    return Math.max(tileWidth, tileHeight);
  }

  override getTileApiBaseUrl(): string {
    return this.data.tileBaseUrl;
  }

  override getTileRequest(position: QuadId): GoogleMapsRequest {
    return this.createRequest(this.getTilePositionUrl(position), {});
  }

  override getViewportInfoRequest({ low, high }: MapCartoRectangle, zoomLevel: number): GoogleMapsRequest {
    // The rectangle is in radians, the service wants degrees.
    const degrees = Angle.degreesPerRadian;
    return this.createRequest(new URL(this.data.viewportBaseUrl), {
      zoom: zoomLevel,
      north: high.y * degrees,
      south: low.y * degrees,
      east: high.x * degrees,
      west: low.x * degrees,
    });
  }

  private createRequest(url: URL, parameters: Readonly<Record<string, number>>): GoogleMapsRequest {
    // Appending keeps whatever query the base URL already has.
    for (const [name, value] of Object.entries(parameters)) url.searchParams.append(name, String(value));
    url.searchParams.append("session", this.data.session.token);
    // The scheme is added here because `accessToken` comes without one.
    return { url, authorization: `Bearer ${this.data.accessToken}` };
  }
}

/** Opens sessions for those who are signed in. */
export class CuratedGoogleMapsSessionManager extends GoogleMapsSessionManager {
  /**
   * When undefined, `getCuratedContentUrl` falls back to its own default, which is no prefix.
   */
  private readonly urlPrefix: string | undefined;

  constructor(urlPrefix?: string) {
    super();
    this.urlPrefix = urlPrefix;
  }

  override async createSession(options: GoogleMapsSessionOptions): Promise<CuratedGoogleMapsSession> {
    const response = await fetch(`${getCuratedContentUrl(this.urlPrefix)}/map-tiles/2d`, {
      method: "POST",
      headers: { Authorization: await VarnixApp.getAccessToken(), "Content-Type": "application/json" },
      body: JSON.stringify(options),
      // The token is for this service alone.
      redirect: "error",
    });
    if (!response.ok) throw new Error(`CreateSession request failed: ${response.status} - ${response.statusText}`);
    // 204 counts as `ok`, so it gets past the check above. It has no body, and parsing it as JSON
    // would fail with a less helpful message.
    if (response.status === 204) throw new Error("The service has no pictures of the earth");
    // The cast checks nothing: a member that the answer lacks shows up only where it is used.
    const data = (await response.json()) as CuratedSessionData;
    // The cloud names these servers, not a model.
    for (const url of [data.tileBaseUrl, data.viewportBaseUrl]) VarnixApp.mapLayerFormatRegistry.servers.allow(url);
    return new CuratedGoogleMapsSession(data);
  }
}
