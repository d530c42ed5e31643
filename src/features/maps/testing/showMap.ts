/*
 * Opens a top-down view of a small blank site with image layers on its background map, and hands
 * back the viewport once its scene is complete. The app starts first, because the format registry
 * is taken from it, and the test server is allowed before a layer can ask for tiles. Callers own
 * the result and end with `close`, which shuts the app down and takes the element out of the page.
 */
import { MapImagerySettings } from "#common/display/MapImagerySettings.ts";
import type { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import { Cartographic } from "#common/geo/Cartographic.ts";
import { EcefLocation } from "#common/geo/EcefLocation.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { MapLayersFormats, type MapLayersFormatsOptions } from "#features/maps/MapLayersFormats.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import { StandardView, StandardViewId } from "#frontend/view/StandardView.ts";
import { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { EmptyLocalization } from "#localization/EmptyLocalization.ts";
import { mapServerOrigin } from "#testing/mapServerOrigin.ts";

/** Starts the app, and shows layers from above around the corner of the building of the map server, which is at 0, 0. */
export async function showMap(...layers: ImageMapLayerSettings[]) {
  return showMapWith({}, ...layers);
}

export async function showMapWith(options: Partial<MapLayersFormatsOptions>, ...layers: ImageMapLayerSettings[]) {
  await VarnixApp.startup();
  const { mapLayerFormatRegistry: registry } = VarnixApp;
  // `options` is spread last, so a caller can replace even the empty localization.
  await MapLayersFormats.initialize(registry, { localization: new EmptyLocalization(), ...options });
  registry.servers.allow(mapServerOrigin);
  const parent = document.createElement("div");
  Object.assign(parent.style, { width: "600px", height: "500px", position: "relative" });
  document.body.append(parent);
  const place = Cartographic.fromDegrees({ longitude: 11.58, latitude: 48.14, height: 520 });
  const ecefLocation = EcefLocation.createFromCartographicOrigin(place).toJSON();
  const varnix = BlankConnection.create({ name: "site", ecefLocation });
  // Centred on 0, 0 of the site: from -110 to 110 and -90 to 90 gives a view of 220 by 180, close
  // to the 600 by 500 shape of the element.
  const range = new Range3d(-110, -90, 0, 110, 90, 10);
  const rotation = StandardView.getStandardRotation(StandardViewId.Top);
  const view = SpatialViewState.createBlank(varnix, range.low, range.diagonal(), rotation);
  view.displayStyle.viewFlags = view.displayStyle.viewFlags.with("backgroundMap", true);
  // The same 520 as the height of the origin above, so the ground of the map lies at the zero
  // level of the site.
  view.displayStyle.changeBackgroundMapProps({ groundBias: 520 });
  const imagery = new MapImagerySettings(ColorDef.white);
  imagery.backgroundLayers.push(...layers);
  view.displayStyle.settings.mapImagery = imagery;
  const viewport = ScreenViewport.create(parent, view);
  VarnixApp.viewManager.addViewport(viewport);
  await viewport.waitForSceneCompletion();
  const close = async () => {
    await VarnixApp.shutdown();
    parent.remove();
  };
  return { viewport, close };
}
