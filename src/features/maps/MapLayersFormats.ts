/*
 * Registers map layer formats, access to ArcGIS servers, a prompt for credentials and a tool for
 * feature information. Apart from the tool and the texts, all of it goes into the registry that
 * the caller passes in, so that has to exist first.
 */
import type { MapLayerFormatRegistry } from "#frontend/maps/imagery/MapLayerFormatRegistry.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import type { Localization } from "#localization/Localization.ts";
import { ArcGisAccessClient, type ArcGisAccessClientOptions } from "./access/ArcGisAccessClient.ts";
import { askForCredentials } from "./access/LayerSignInDialog.tsx";
import { ArcGisFeatureMapLayerFormat } from "./formats/ArcGisFeatureProvider.ts";
import { ArcGisMapServiceFormat } from "./formats/ArcGisMapServiceProvider.ts";
import { createGoogleMapsMapLayerFormat, type GoogleMapsOptions } from "./formats/google/GoogleMapsMapLayerFormat.ts";
import { OgcApiFeaturesMapLayerFormat } from "./formats/OgcApiFeaturesProvider.ts";
import { MapFeatureInfoTool } from "./info/MapFeatureInfoTool.ts";
import { mapLayersTexts } from "./mapLayersTexts.ts";

export interface MapLayersFormatsOptions {
  readonly googleMapsOpts?: GoogleMapsOptions;
  readonly localization: Localization;
  /** With what the app is known to ArcGIS servers. */
  readonly arcGis?: ArcGisAccessClientOptions;
}

/** Formats of map layers beyond plain pictures, and the ways to sign in to their servers. */
export const MapLayersFormats = {
  /** Adds the formats to those of an app that has started. */
  async initialize(
    registry: MapLayerFormatRegistry,
    { localization, arcGis, googleMapsOpts }: MapLayersFormatsOptions,
  ): Promise<void> {
    // The Google format is made by a call because it depends on options; the others are registered
    // as they are.
    for (const format of [
      ArcGisFeatureMapLayerFormat,
      ArcGisMapServiceFormat,
      OgcApiFeaturesMapLayerFormat,
      createGoogleMapsMapLayerFormat(googleMapsOpts),
    ])
      registry.register(format);
    // One client serves both format ids, so they share its options and whatever state it keeps.
    const accessClient = new ArcGisAccessClient(arcGis);
    for (const formatId of ["ArcGIS", ArcGisFeatureMapLayerFormat.formatId])
      registry.setAccessClient(formatId, accessClient);
    askForCredentials(registry);
    ToolServices.tools.register(MapFeatureInfoTool, mapLayersTexts.namespace);
    // The only step that is awaited: formats and tool are registered by the time `initialize`
    // returns its promise, while the texts are ready once it resolves.
    await mapLayersTexts.initialize(localization);
  },
};
