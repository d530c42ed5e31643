import type { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import { MapCartoRectangle } from "#common/geo/MapCartoRectangle.ts";
import type { QuadId } from "#common/geo/QuadId.ts";
import type { ImageSource } from "#common/render/ImageSource.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import { Logger } from "#core/logging/Logger.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { MapLayerImageryProvider } from "#frontend/maps/imagery/MapLayerImageryProvider.ts";
import { makeLogoCard } from "#frontend/services/pageElements.ts";
import { GoogleMapsLogoDecorator } from "./GoogleMapsLogoDecorator.ts";
import {
  type BaseGoogleMapsSession,
  type GoogleMapsSessionManager,
  GoogleMapsUtils,
  NativeGoogleMapsSessionManager,
} from "./GoogleMapsSession.ts";

const logCategory = "MapLayersFormats.GoogleMaps";

/** Gets the tiles of Google Maps in one session, and names those whose pictures they are. */
export class GoogleMapsImageryProvider extends MapLayerImageryProvider {
  private readonly sessionManager: GoogleMapsSessionManager | undefined;
  /**
   * Undefined until `initialize` has opened it. Until then `constructUrl` gives an empty text,
   * `loadTile` gives undefined and `fetchViewportInfo` throws.
   */
  private activeSession: BaseGoogleMapsSession | undefined;

  constructor(settings: ImageMapLayerSettings, sessionManager?: GoogleMapsSessionManager) {
    super(settings, true);
    this.sessionManager = sessionManager;
  }

  override async initialize(): Promise<void> {
    const options = GoogleMapsUtils.getSessionOptionsFromMapLayer(this._settings);
    const manager = await this.getSessionManager();
    this.activeSession = await manager.createSession(options);
    this.tileSize = this.activeSession.getTileSize();
    // The address comes from the session, since a manager passed by the app may use another
    // server.
    this.registry.servers.allow(this.activeSession.getTileApiBaseUrl());
    if (!GoogleMapsLogoDecorator.activate(options.mapType)) fail("Failed to activate decorator");
  }

  /**
   * A manager that was passed in wins over the key of the layer. An empty key counts as a missing
   * one.
   */
  async getSessionManager(): Promise<GoogleMapsSessionManager> {
    const key = this._settings.accessKey?.value;
    return this.sessionManager ?? (key ? new NativeGoogleMapsSessionManager(key) : fail("Missing GoogleMaps api key"));
  }

  /**
   * Gives the address alone. `loadTile` takes the whole request instead, as it also needs the
   * authorization.
   */
  override async constructUrl(row: number, column: number, zoomLevel: number): Promise<string> {
    return this.activeSession?.getTileRequest({ level: zoomLevel, column, row }).url.href ?? "";
  }

  override async loadTile(row: number, column: number, zoomLevel: number): Promise<ImageSource | undefined> {
    const request = this.activeSession?.getTileRequest({ level: zoomLevel, column, row });
    if (!request) return undefined;
    try {
      const response = await this.makeTileRequest(request.url.href, undefined, request.authorization);
      // Set before the picture is decoded, so an answer that can't be decoded still counts as
      // fetched.
      this._hasSuccessfullyFetchedTile = true;
      // The `await` keeps errors of decoding within this `try`.
      return await this.getImageFromTileResponse(response, zoomLevel);
    } catch (error) {
      return this.onTileFailed(error);
    }
  }

  /** Asks whose pictures a part of the map shows. */
  async fetchViewportInfo(rectangle: MapCartoRectangle, zoomLevel: number): Promise<{ readonly copyright?: string }> {
    const { url, authorization } =
      this.activeSession?.getViewportInfoRequest(rectangle, zoomLevel) ?? fail("Session is not initialized");
    const response = await this.makeRequest(url.href, undefined, authorization);
    if (!response.ok) fail(`Error while loading viewport info: ${response.statusText}`);
    return (await response.json()) as { copyright?: string };
  }

  /** Returns a text for each level of the tiles that has one. */
  async fetchAttributions(tiles: readonly QuadId[]): Promise<string[]> {
    // One rectangle per level keeps requests few: twelve tiles of level 15 and four of level 16
    // lead to two. A rectangle also spans the gaps between its tiles.
    const areas = new Map<number, MapCartoRectangle>();
    for (const { level, column, row } of tiles) {
      const extent = this.getEPSG4326Extent(row, column, level);
      const { longitudeLeft, latitudeBottom, longitudeRight, latitudeTop } = extent;
      const area = MapCartoRectangle.fromDegrees(longitudeLeft, latitudeBottom, longitudeRight, latitudeTop);
      const known = areas.get(level);
      // Grows the rectangle in the map in place, so it needn't be set again.
      if (known) known.extendRange(area);
      else areas.set(level, area);
    }
    const texts: string[] = [];
    if (!this.activeSession) return texts;
    for (const [level, area] of areas) {
      // Caught for each level, so that one failure doesn't lose the texts of the others.
      try {
        const { copyright } = await this.fetchViewportInfo(area, level);
        if (copyright) texts.push(copyright);
      } catch (error) {
        Logger.logError(logCategory, `Error while loading viewport info: ${getMessage(error)}`);
      }
    }
    return texts;
  }

  override async addAttributions(
    cards: HTMLTableElement,
    _viewport: object,
    tiles: readonly QuadId[] = [],
  ): Promise<void> {
    const texts = await this.fetchAttributions(tiles).catch((error: unknown) => {
      Logger.logError(logCategory, `Error while loading attributions: ${getMessage(error)}`);
      return [];
    });
    // Texts of several levels often overlap: "A, B" and "B, C" become A, B, B, C here, and the set
    // below leaves A, B and C, each on its own line.
    const lines = texts.flatMap((text) => text.split(",")).map((line) => line.trim());
    const icon = new Image();
    icon.src = `${AppServices.publicPath}images/GoogleMaps_Logo_Gray.svg`;
    icon.style.padding = "10px 10px 5px 10px";
    const notice = document.createElement("span");
    notice.style.whiteSpace = "pre-line";
    notice.textContent = [...new Set(lines.filter((line) => line !== ""))].join("\n");
    cards.append(makeLogoCard({ iconSrc: icon, heading: "Google Maps", notice }));
  }
}

/**
 * The return type `never` lets it stand after `??` or in a conditional without widening the type
 * of the result.
 */
function fail(message: string): never {
  Logger.logError(logCategory, message);
  throw new CorvaneError(CorvaneStatus.ERROR, message);
}

function getMessage(error: unknown): string {
  return (error instanceof Error && error.message) || "Unknown error";
}
