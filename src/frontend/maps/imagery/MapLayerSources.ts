import { BackgroundMapType } from "#common/display/BackgroundMapProvider.ts";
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

  /** Reads those that the page's `mapLayerSources.json` has, beside the base maps that every app knows. */
  static async create(): Promise<MapLayerSources> {
    const response = await fetch(`${AppServices.publicPath}mapLayerSources.json`).catch(() => undefined);
    const json: unknown = response?.ok ? await response.json().catch(() => undefined) : undefined;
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
