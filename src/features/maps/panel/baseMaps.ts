import { BackgroundMapProvider, BackgroundMapType } from "#common/display/BackgroundMapProvider.ts";
import type { BaseLayerSettings } from "#common/display/MapImagerySettings.ts";
import { BaseMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { baseLayerProps } from "#frontend/maps/imagery/base/AzureMapsImageryProvider.ts";
import type { MapLayerFormatRegistry } from "#frontend/maps/imagery/MapLayerFormatRegistry.ts";

/** What can lie below all layers of a map. */
export interface BaseMap {
  readonly id: string;
  /** Absent for those that have a translated name. */
  readonly name?: string;
  readonly settings: BaseLayerSettings;
}

const plainGround = ColorDef.from(236, 240, 242);
/** No service has this format: the map that needs none stands in. */
const world = new BaseMapLayerSettings({ name: "World", formatId: "World", transparentBackground: false });

/** Returns the base maps that the app has the keys for, and those that need none. */
export function getBaseMaps(registry: MapLayerFormatRegistry): readonly BaseMap[] {
  const types = Object.values(BackgroundMapType);
  const services = [
    ...types.map((type) => new BaseMapLayerSettings({ ...baseLayerProps(type), transparentBackground: false })),
    ...types.map((type) => BaseMapLayerSettings.fromProvider(new BackgroundMapProvider({ type }))),
  ].filter((settings) => isUsable(settings, registry));
  return [
    { id: "world", settings: world },
    { id: "plain", settings: plainGround },
    ...services.map((settings) => ({ id: getId(settings), name: getName(settings), settings })),
  ];
}

/** Returns the base map that a style shows: one of `known`, or one of its own. */
export function findBaseMap(
  base: BaseLayerSettings,
  known: readonly BaseMap[],
  registry: MapLayerFormatRegistry,
): BaseMap {
  const id = base instanceof ColorDef ? "plain" : isUsable(base, registry) ? getId(base) : "world";
  return (
    known.find((map) => map.id === id) ?? {
      id,
      settings: base,
      ...(!(base instanceof ColorDef) && { name: getName(base) }),
    }
  );
}

function isUsable(settings: BaseMapLayerSettings, registry: MapLayerFormatRegistry): boolean {
  return registry.createImageryProvider(settings) !== undefined;
}

function getId({ formatId, url, properties }: BaseMapLayerSettings): string {
  return [formatId, url, properties?.mapType].join(" ");
}

function getName({ formatId, name }: BaseMapLayerSettings): string {
  return formatId === "BingMaps" ? `Bing Maps: ${name}` : name;
}
