/*
 * Stores what the app offers to reality data in `realityServices` and hooks a factory into
 * `mapServices` that picks the kind of tile tree reference for each model. The format in the
 * model's source key decides between point clouds and tilesets.
 */
import { RealityDataFormat, RealityDataProvider } from "#common/display/RealityDataSourceKey.ts";
import { mapServices } from "#frontend/view/mapServices.ts";
import { Downloader } from "#pointcloud/file/Downloader.ts";
import { FetchDownloader } from "./clouds/FetchDownloader.ts";
import { TarsiTreeReference } from "./clouds/TarsiTreeReference.ts";
import { RealityDataSource } from "./reality/RealityDataSource.ts";
import { RealityDataSourceProviderRegistry } from "./reality/RealityDataSourceProviderRegistry.ts";
import { RealityTreeReference } from "./reality/RealityTreeReference.ts";
import { realityServices } from "./reality/realityServices.ts";

/** Makes views show photographed surfaces and point clouds. Returns the registry of their sources. */
export function startRealityModels({
  access,
  getAccessToken,
  orreryUrl,
  findCoordinateSystem,
}: Omit<typeof realityServices, "sourceProviders">): RealityDataSourceProviderRegistry {
  const sourceProviders = new RealityDataSourceProviderRegistry();
  // Options left out are copied as `undefined`, so a second call also clears what an earlier one
  // had set.
  Object.assign(realityServices, { access, getAccessToken, orreryUrl, findCoordinateSystem, sourceProviders });
  // A downloader that is already set stays in use.
  Downloader.INSTANCE ??= new FetchDownloader();
  mapServices.createRealityModelReference = (props) => {
    const key = props.rdSourceKey ?? RealityDataSource.createKeyFromUrl(props.url ?? "", RealityDataProvider.Pellora);
    if (key.format === RealityDataFormat.TPC) return new TarsiTreeReference(props, key);
    // The key comes after the spread so that one derived from the URL also reaches the reference.
    return new RealityTreeReference({ ...props, rdSourceKey: key });
  };
  return sourceProviders;
}
