/*
 * Provides Azure Maps as a background: `baseLayerProps` gives the layer for a kind of map, and the
 * format creates its provider once the settings hold a key. The provider fills the tile's numbers
 * into the address of the layer. It adds the key only when that address has the origin of Azure
 * Maps, which `isOwnUrl` decides.
 */
import { BackgroundMapType } from "#common/display/BackgroundMapProvider.ts";
import type { ImageMapLayerProps, ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import { appendQueryParams } from "#frontend/maps/imagery/appendQueryParams.ts";
import { createMapLayerFormat } from "#frontend/maps/imagery/ImageryMapLayerFormat.ts";
import { MapLayerImageryProvider } from "#frontend/maps/imagery/MapLayerImageryProvider.ts";
import { makeLogoCard } from "#frontend/services/pageElements.ts";

const tileUrl = "https://atlas.microsoft.com/map/tile?api-version=2024-04-01&zoom={zoom}&x={x}&y={y}&tilesetId=";
const streetUrl = `${tileUrl}microsoft.base.road`;
const aerialUrl = `${tileUrl}microsoft.imagery`;

/** Gets the tiles of Azure Maps. The layer needs a key. */
class AzureMapsLayerImageryProvider extends MapLayerImageryProvider {
  constructor(settings: ImageMapLayerSettings) {
    super(settings, true);
    // Only the service's own origin is put on the list of allowed servers, not whatever address
    // the settings hold.
    if (isOwnUrl(settings.url)) this.registry.servers.allow(settings.url);
  }

  override async constructUrl(row: number, column: number, zoomLevel: number): Promise<string> {
    const { url, accessKey } = this._settings;
    // Column goes to x and row to y. `replace` changes only the first occurrence, so each
    // placeholder may appear once.
    const address = url.replace("{zoom}", String(zoomLevel)).replace("{x}", String(column)).replace("{y}", String(row));
    // The address is in the model: it may be that of somebody who wants keys.
    const key = accessKey && isOwnUrl(url) ? { [accessKey.key]: accessKey.value } : {};
    return this.appendCustomParams(appendQueryParams(address, key));
  }

  override async addAttributions(cards: HTMLTableElement): Promise<void> {
    cards.append(makeLogoCard({ heading: "Azure Maps", notice: `© ${new Date().getFullYear()} Microsoft, TomTom` }));
  }
}

/** Without a key another map stands in for it. */
export const AzureMapsMapLayerFormat = createMapLayerFormat({
  formatId: "AzureMaps",
  // An empty key counts as none.
  createImageryProvider: (settings) =>
    settings.accessKey?.value ? new AzureMapsLayerImageryProvider(settings) : undefined,
});

/** Returns the layer of Azure Maps for a kind of background map. */
export function baseLayerProps(type: BackgroundMapType): ImageMapLayerProps | undefined {
  // The returned layer holds no key; it must be added to the settings before a provider can be
  // created.
  const { formatId } = AzureMapsMapLayerFormat;
  if (type === BackgroundMapType.Street) return { formatId, name: "Azure Maps: Streets", url: streetUrl };
  if (type === BackgroundMapType.Aerial) return { formatId, name: "Azure Maps: Aerial Imagery", url: aerialUrl };
  if (type === BackgroundMapType.Hybrid) return { formatId, name: "Azure Maps: Hybrid", url: aerialUrl };
  return undefined;
}

function isOwnUrl(url: string): boolean {
  // `URL.parse` gives `null` for text that is no address, which compares as unequal instead of
  // throwing. The origin covers scheme, host and port, so the same host over plain http doesn't
  // match.
  return URL.parse(url)?.origin === new URL(tileUrl).origin;
}
