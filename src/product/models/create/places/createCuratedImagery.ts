import { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import { GoogleMapsImageryProvider } from "#features/maps/formats/google/GoogleMapsImageryProvider.ts";
import { CuratedGoogleMapsSessionManager } from "./CuratedGoogleMapsSession.ts";

/** Creates what photos of the earth come from, with roads and names in the language of the person. */
export function createCuratedImagery(): GoogleMapsImageryProvider {
  const { language, region = "US" } = new Intl.Locale(navigator.language).maximize();
  const properties = { mapType: "satellite", layerTypes: ["layerRoadmap"], language, region };
  const settings = new ImageMapLayerSettings({ formatId: "GoogleMaps", name: "Google Maps", properties });
  return new GoogleMapsImageryProvider(settings, new CuratedGoogleMapsSessionManager());
}
