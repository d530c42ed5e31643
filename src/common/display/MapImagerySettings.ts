/*
 * Holds what a map shows: a base, which is a map layer or a colour, and two lists of layers, below
 * and above the models. `fromJSON` settles the base through `readBase`, and the constructor turns
 * the JSON of the layers into objects. `toJSON` reverses this, and `equals` relies on it.
 */
import { ColorDef, type ColorDefProps } from "#common/symbology/ColorDef.ts";
import { readRecords } from "#core/json/readRecords.ts";
import { BackgroundMapProvider } from "./BackgroundMapProvider.ts";
import type { PersistentBackgroundMapProps } from "./BackgroundMapSettings.ts";
import {
  type BaseMapLayerProps,
  BaseMapLayerSettings,
  type ImageMapLayerSettings,
  type MapLayerProps,
  type ModelMapLayerSettings,
  mapLayerFromJSON,
} from "./MapLayerSettings.ts";

/** The lowest layer of a map, or a plain colour. */
export type BaseLayerSettings = BaseMapLayerSettings | ColorDef;

/** The JSON form of `MapImagerySettings`. */
export interface MapImageryProps {
  readonly backgroundBase?: BaseMapLayerProps | ColorDefProps;
  readonly backgroundLayers?: readonly MapLayerProps[];
  readonly overlayLayers?: readonly MapLayerProps[];
}

/** What the map of the earth shows in a view. */
export class MapImagerySettings {
  backgroundBase: BaseLayerSettings;
  /** On the base, the first one lowest. */
  readonly backgroundLayers: (ImageMapLayerSettings | ModelMapLayerSettings)[];
  /** Over the models of the view. */
  readonly overlayLayers: (ImageMapLayerSettings | ModelMapLayerSettings)[];

  constructor(
    backgroundBase: BaseLayerSettings = BaseMapLayerSettings.fromProvider(new BackgroundMapProvider()),
    backgroundLayers: readonly MapLayerProps[] = [],
    overlayLayers: readonly MapLayerProps[] = [],
  ) {
    this.backgroundBase = backgroundBase;
    // An entry with a `modelId` key becomes a draped model, any other an image layer. `map` makes
    // a new array, so adding layers here later doesn't touch the caller's list.
    this.backgroundLayers = readRecords(backgroundLayers).map(mapLayerFromJSON);
    this.overlayLayers = readRecords(overlayLayers).map(mapLayerFromJSON);
  }

  /** Styles of older versions have the base among their background map settings. */
  static fromJSON(json?: MapImageryProps, backgroundMap?: PersistentBackgroundMapProps): MapImagerySettings {
    return new MapImagerySettings(
      readBase(json?.backgroundBase, backgroundMap),
      json?.backgroundLayers,
      json?.overlayLayers,
    );
  }

  equals(other: MapImagerySettings): boolean {
    // The order of layers matters. User names, passwords and access keys don't, because layers
    // leave them out of their JSON.
    return this === other || JSON.stringify(this.toJSON()) === JSON.stringify(other.toJSON());
  }

  toJSON(): MapImageryProps {
    // The base is written even if it is the default, so reading it back doesn't fall through to
    // the older settings.
    return {
      backgroundBase: this.backgroundBase.toJSON(),
      ...(this.backgroundLayers.length > 0 && { backgroundLayers: this.backgroundLayers.map((l) => l.toJSON()) }),
      ...(this.overlayLayers.length > 0 && { overlayLayers: this.overlayLayers.map((l) => l.toJSON()) }),
    };
  }
}

function readBase(
  base: BaseMapLayerProps | ColorDefProps | undefined,
  backgroundMap: PersistentBackgroundMapProps | undefined,
): BaseLayerSettings {
  // The type is tested before the truthiness because the colour 0 is falsy, and would otherwise
  // pass for a missing base.
  if (typeof base === "number") return ColorDef.fromJSON(base);
  if (base) return BaseMapLayerSettings.fromJSON(base);
  const { providerName: name, providerData } = backgroundMap ?? {};
  return BaseMapLayerSettings.fromProvider(new BackgroundMapProvider({ name, type: providerData?.mapType }));
}
