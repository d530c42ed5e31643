import { BackgroundMapType } from "#common/display/BackgroundMapProvider.ts";
import { Logger } from "#core/logging/Logger.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { baseLayerProps } from "./base/AzureMapsImageryProvider.ts";
import { MapLayerSource, type MapLayerSourceProps } from "./MapLayerSource.ts";
import { readJsonList } from "./readJsonList.ts";

/** The services that people can choose by name. */
export class MapLayerSources {
  readonly allSource: readonly MapLayerSource[];

  private constructor(sources: readonly MapLayerSource[]) {
    this.allSource = sources;
  }

  /** Reads those that the page's `mapLayerSources.json` has, in addition to the base maps that every app knows. */
  static async create(): Promise<MapLayerSources> {
    const json = await readSourcesOfPage();
    const known = Object.values(BackgroundMapType).map((type) => ({ ...baseLayerProps(type), baseMap: true }));
    const sources = [...readJsonList(json), ...known].map((props) =>
      MapLayerSource.fromJSON(props as MapLayerSourceProps),
    );
    return new MapLayerSources(sources.filter((source) => source !== undefined));
  }

  /** Letter case doesn't count. */
  findByName(name: string, isBase = false): MapLayerSource | undefined {
    const wanted = name.toLowerCase();
    return this.allSource.find((source) => source.baseMap === isBase && source.name.toLowerCase() === wanted);
  }
}

async function readSourcesOfPage(): Promise<unknown> {
  try {
    const response = await fetch(`${AppServices.publicPath}mapLayerSources.json`);
    // Few pages have one.
    return response.ok ? await response.json() : undefined;
  } catch (error) {
    Logger.logWarning("frontend.maps", `mapLayerSources.json can't be read: ${error}`);
    return undefined;
  }
}
