import { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import { RealityDataProvider } from "#common/display/RealityDataSourceKey.ts";
import { SkyCube, SkySphere } from "#common/display/SkyBox.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { getHttpOrigin } from "#frontend/maps/imagery/httpOrigin.ts";
import { OrreryIonAssetProvider } from "#frontend/maps/reality/OrreryIonAssetProvider.ts";
import { RealityDataSource } from "#frontend/maps/reality/RealityDataSource.ts";
import { DisplayStyle3dState, type DisplayStyleState } from "#frontend/view/DisplayStyleState.ts";

/** Their layers come from the makers of the maps: whoever wants the map wants their servers. */
const formatsWithOwnServers = ["AzureMaps", "BingMaps", "GoogleMaps"];

/** Returns the origins of all servers that the open views name, also those of what is hidden now. */
export function findServersInViews(): Set<string> {
  const addresses = Array.from(AppServices.viewManager, ({ displayStyle, varnix }) => [
    ...listAddresses(displayStyle),
    ...Array.from(varnix.models, ({ jsonProperties }) => getScanAddress(jsonProperties)),
  ]);
  return new Set(
    addresses
      .flat()
      .map(getHttpOrigin)
      .filter((origin) => origin !== undefined),
  );
}

function listAddresses(style: DisplayStyleState): string[] {
  const { settings, contextRealityModelStates } = style;
  const sky = style instanceof DisplayStyle3dState ? style.environment.sky : undefined;
  const { backgroundBase, backgroundLayers, overlayLayers } = settings.mapImagery;
  const layers = [backgroundBase, ...backgroundLayers, ...overlayLayers]
    .filter((layer) => layer instanceof ImageMapLayerSettings)
    .filter(({ formatId }) => !formatsWithOwnServers.includes(formatId));
  const scans = contextRealityModelStates.map(({ url, rdSourceKey }) =>
    getScanAddress({ tilesetUrl: url, rdSourceKey }),
  );
  const pictures = sky instanceof SkyCube ? Object.values(sky.images) : sky instanceof SkySphere ? [sky.image] : [];
  return [...layers.map(({ url }) => url), ...scans, ...pictures];
}

/** Returns the address of a scan; an empty text for one that the cloud keeps. */
export function getScanAddress({ tilesetUrl, rdSourceKey }: { tilesetUrl?: unknown; rdSourceKey?: unknown }): string {
  const key = isRecord(rdSourceKey)
    ? rdSourceKey
    : RealityDataSource.createKeyFromUrl(typeof tilesetUrl === "string" ? tilesetUrl : "", RealityDataProvider.Pellora);
  const { provider, id } = key;
  const isAddress = provider === RealityDataProvider.TilesetUrl || provider === RealityDataProvider.TarsiBlob;
  return isAddress && typeof id === "string" && !OrreryIonAssetProvider.isProviderUrl(id) ? id : "";
}
