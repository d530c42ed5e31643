import type { ImageMapLayerSettings, MapLayerKey } from "#common/display/MapLayerSettings.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import { getHttpOrigin } from "./httpOrigin.ts";
import type { ImageryMapLayerFormat, ValidateSourceArgs } from "./ImageryMapLayerFormat.ts";
import type { MapLayerImageryProvider } from "./MapLayerImageryProvider.ts";
import { MapLayerSource, MapLayerSourceStatus, type MapLayerSourceValidation } from "./MapLayerSource.ts";
import { MapServerAccess } from "./MapServerAccess.ts";

/** Keys of the app for map services, by the id of the format that needs one. */
export type MapLayerOptions = Readonly<Record<string, MapLayerKey | undefined>>;

export interface MapLayerAccessToken {
  readonly token: string;
}

export interface MapLayerAccessTokenParams {
  readonly mapLayerUrl: URL;
  readonly userName?: string;
  readonly password?: string;
}

/** Signs in to servers of a format. */
export interface MapLayerAccessClient {
  /** Resolves to `undefined` when people have to sign in first. */
  getAccessToken(params: MapLayerAccessTokenParams): Promise<MapLayerAccessToken | undefined>;
  /** The server has refused the token. */
  invalidateToken?(token: MapLayerAccessToken): boolean;
  /**
   * Returns what has people sign in at the server's own page, for servers where they can. Call that while a click is
   * handled. It resolves to whether they have signed in.
   */
  getSignIn?(mapLayerUrl: URL): (() => Promise<boolean>) | undefined;
}

/** Creates a layer's reference, by which views draw it. */
export type CreateLayerTree = (
  settings: ImageMapLayerSettings,
  layerIndex: number,
  connection: VarnixConnection,
) => TileTreeReference | undefined;

/** Knows the formats of map layers, and who may get the credentials of which layer. An app has one. */
export class MapLayerFormatRegistry {
  /** Whether a layer's user name and password go only to its own server, and to the trusted ones. */
  restrictCredentialsToTrustedOrigins = true;
  /** Loads the pages and pictures of all layers. */
  readonly servers = new MapServerAccess();
  /** Raised when the server of a layer wants a user name and a password, and in other cases as `onStatusChanged` is. */
  readonly onProviderStatusChanged = new QoEvent<(provider: MapLayerImageryProvider) => void>();
  /** Creates references for formats that don't do that themselves. Set by what draws maps. */
  createLayerTree: CreateLayerTree | undefined;

  private readonly formats = new Map<string, ImageryMapLayerFormat>();
  private options: MapLayerOptions;
  private readonly accessClients = new Map<string, MapLayerAccessClient>();
  private trustedOrigins: readonly string[] = [];
  /** Origins that the log has a warning about. */
  private readonly reportedOrigins = new Set<string>();

  constructor(options: MapLayerOptions = {}) {
    this.options = options;
  }

  /** A format with the id of another one takes its place. */
  register(format: ImageryMapLayerFormat): void {
    this.formats.set(format.formatId, format);
  }

  isRegistered(formatId: string): boolean {
    return this.formats.has(formatId);
  }

  setAccessClient(formatId: string, client: MapLayerAccessClient): void {
    this.accessClients.set(formatId, client);
  }

  getAccessClient(formatId: string): MapLayerAccessClient | undefined {
    return this.accessClients.get(formatId);
  }

  /** Sets the app's key for a format. Layers that are there already do without. */
  setAccessKey(formatId: string, accessKey: MapLayerKey | undefined): void {
    this.options = { ...this.options, [formatId]: accessKey };
  }

  // Layers

  /** `undefined` when the format is unknown. */
  createImageryMapLayerTree(
    layerSettings: ImageMapLayerSettings,
    layerIndex: number,
    connection: VarnixConnection,
  ): TileTreeReference | undefined {
    const format = this.formats.get(layerSettings.formatId);
    if (format) return format.createMapLayerTree(layerSettings, layerIndex, connection);
    Logger.logError(logCategory, `Could not find format '${layerSettings.formatId}' in registry`);
    return undefined;
  }

  /** `undefined` when the format is unknown. */
  createImageryProvider(layerSettings: ImageMapLayerSettings): MapLayerImageryProvider | undefined {
    const accessKey = this.options[layerSettings.formatId];
    const settings = accessKey ? layerSettings.clone({ accessKey }) : layerSettings;
    const provider = this.formats.get(layerSettings.formatId)?.createImageryProvider(settings);
    provider?.onStatusChanged.addListener((changed) => this.onProviderStatusChanged.raiseEvent(changed));
    return provider;
  }

  /** Asks a service that people want as a layer whether it is one. Its server counts as allowed from then on. */
  async validateSource(args: ValidateSourceArgs): Promise<MapLayerSourceValidation>;
  async validateSource(
    formatId: string,
    url: string,
    userName?: string,
    password?: string,
    ignoreCache?: boolean,
  ): Promise<MapLayerSourceValidation>;
  async validateSource(
    first: ValidateSourceArgs | string,
    url?: string,
    userName?: string,
    password?: string,
    ignoreCache?: boolean,
  ): Promise<MapLayerSourceValidation> {
    const source =
      typeof first === "string"
        ? MapLayerSource.fromJSON({ name: "", formatId: first, url, userName, password })
        : first.source;
    const format = source && this.formats.get(source.formatId);
    if (!format) return { status: MapLayerSourceStatus.InvalidFormat };
    this.servers.allow(source.url);
    return format.validate(typeof first === "string" ? { source, ignoreCache } : first);
  }

  // Credentials

  /** Servers that may get the user name and password of any layer. Setting it drops anything that isn't a web address. */
  get trustedCredentialsOrigins(): readonly string[] {
    return this.trustedOrigins;
  }

  set trustedCredentialsOrigins(urls: readonly string[]) {
    this.trustedOrigins = urls.map(getHttpOrigin).filter((origin) => origin !== undefined);
    for (const url of urls)
      if (!getHttpOrigin(url))
        Logger.logWarning(
          logCategory,
          `trustedCredentialsOrigins: ignoring '${url}'; entries must be http or https URLs.`,
        );
  }

  /** Whether the credentials of a layer, whose address is `settingsUrl`, may go with a request to `url`. */
  isCredentialsSharingAllowed(url: string, settingsUrl: string): boolean {
    if (!this.restrictCredentialsToTrustedOrigins) return true;
    const origin = getHttpOrigin(url);
    if (!origin) return false;
    return origin === getHttpOrigin(settingsUrl) || this.trustedOrigins.includes(origin);
  }

  /** Warns once of each server that gets credentials only because nothing restricts them. */
  logUntrustedOriginUse(url: string, settingsUrl?: string): void {
    if (this.restrictCredentialsToTrustedOrigins) return;
    const origin = getHttpOrigin(url) ?? url;
    if (settingsUrl !== undefined && getHttpOrigin(settingsUrl) === origin) return;
    if (this.reportedOrigins.has(origin) || this.trustedOrigins.includes(origin)) return;
    this.reportedOrigins.add(origin);
    Logger.logWarning(
      logCategory,
      `Credentials sent to origin '${origin}' which is not in MapLayerFormatRegistry.trustedCredentialsOrigins; ` +
        "this request would be blocked if restrictCredentialsToTrustedOrigins were enabled.",
    );
  }
}

const logCategory = "daxeljs-frontend.MapLayerFormatRegistry";
