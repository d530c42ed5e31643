import type { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import type { MapLayerImageryProvider } from "./MapLayerImageryProvider.ts";
import { MapLayerSource, MapLayerSourceStatus, type MapLayerSourceValidation } from "./MapLayerSource.ts";

export interface ValidateSourceArgs {
  readonly source: MapLayerSource;
  readonly ignoreCache?: boolean | undefined;
  /** What an ArcGIS service must be able to do, such as "query". */
  readonly capabilitiesFilter?: readonly string[];
}

/** What `createMapLayerFormat` makes a format of. */
export interface MapLayerFormatProps {
  /** The id by which layers name the format. */
  readonly formatId: string;
  /** Returns `undefined` for a layer that lacks something, such as a key. */
  createImageryProvider(settings: ImageMapLayerSettings): MapLayerImageryProvider | undefined;
  /** Asks a service whether it is one of this kind. Without it all are. */
  validate?(args: ValidateSourceArgs): Promise<MapLayerSourceValidation>;
  /** Creates what views draw a layer by. Without it they drape its pictures over the map. */
  createMapLayerTree?(
    settings: ImageMapLayerSettings,
    layerIndex: number,
    connection: VarnixConnection,
  ): TileTreeReference | undefined;
}

/** A kind of map service. */
export interface ImageryMapLayerFormat extends Required<MapLayerFormatProps> {
  /** Like `validate`, for an address alone. */
  validateSource(
    url: string,
    userName?: string,
    password?: string,
    ignoreCache?: boolean,
  ): Promise<MapLayerSourceValidation>;
}

/** Creates a format for `MapLayerFormatRegistry.register`. */
export function createMapLayerFormat(props: MapLayerFormatProps): ImageryMapLayerFormat {
  const format: ImageryMapLayerFormat = {
    validate: async () => ({ status: MapLayerSourceStatus.Valid }),
    createMapLayerTree: (...args) => AppServices.mapLayerFormatRegistry.createLayerTree?.(...args),
    async validateSource(url, userName, password, ignoreCache) {
      const source = MapLayerSource.fromJSON({ name: "", url, formatId: props.formatId, userName, password });
      return source ? format.validate({ source, ignoreCache }) : { status: MapLayerSourceStatus.InvalidFormat };
    },
    ...props,
  };
  return format;
}
