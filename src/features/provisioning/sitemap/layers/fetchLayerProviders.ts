/*
 * Turns what the archive has on a project into providers of layers. Layers, photos and the style
 * of geographic data are asked for together. Each description is then translated by its type, and
 * the photos, if there are any, follow as one more layer.
 */
import type { GisLayerOptions, LayerDescription } from "#clients/site/siteRecords.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { LayerProvider } from "#features/provisioning/sitemap/model/LayerProvider.ts";
import { ThumbnailPinData } from "#features/provisioning/sitemap/model/ThumbnailPinData.ts";
import type { SiteArchive } from "#features/provisioning/sitemap/store/SiteArchive.ts";
import { siteMapLogCategory } from "#features/provisioning/sitemap/store/siteMapLogCategory.ts";

/** Returns what the map service has for a project's site. Layers of an unknown type are left out. */
export async function fetchLayerProviders(
  archive: SiteArchive,
  daxelId: string,
  signal: AbortSignal,
): Promise<readonly LayerProvider[]> {
  // If the layers or the photos can't be had, the whole call rejects. Only the options may fail.
  const [descriptions, photos, gisOptions] = await Promise.all([
    archive.getLayers(daxelId, signal),
    archive.getPhotos(daxelId, signal),
    // Without them the data have the colours of the theme.
    archive.getGeoJsonOptions(daxelId, signal).catch((): GisLayerOptions => ({})),
  ]);
  // The order index is the place among all descriptions, so one that is left out leaves a gap. The
  // empty array makes flatMap drop it.
  const providers = descriptions.flatMap(
    (description, orderIndex) => toLayerProvider(description, orderIndex, gisOptions) ?? [],
  );
  if (photos.length === 0) return providers;
  // Photos are things on the map like pins: they stand with them.
  const groupName = providers.find(({ type }) => type === "symbol")?.groupName;
  const data = photos.map(
    ({ id, location, title, thumbnailId, imageId }) =>
      new ThumbnailPinData(
        id,
        location,
        title,
        archive.getPictureAddress(thumbnailId),
        archive.getPictureAddress(imageId),
      ),
  );
  return [...providers, { type: "thumbnail", id: "photos", groupName, data, orderIndex: providers.length }];
}

function toLayerProvider(
  description: LayerDescription,
  orderIndex: number,
  { layerId: gisName, strokeColor, strokeWidth, fillColor, fillOpacity }: GisLayerOptions,
): LayerProvider | undefined {
  const { type, layerId: id, name, groupName, image, sheets = [], tiles = [] } = description;
  const common = { id, name, groupName, orderIndex };
  switch (type) {
    case "symbol":
      // An image "issue_pin" has the icon "issue_icon". A name without "_pin" serves as both.
      return { ...common, type, pinImage: image, icon: image?.replace("_pin", "_icon") };
    case "boundary":
      return { ...common, type };
    case "gis":
      // The name from the options only fills in for a missing one.
      return { ...common, type, name: name ?? gisName, strokeColor, strokeWidth, fillColor, fillOpacity };
    case "polygon": {
      const { coordinates: data = [] } = description;
      const style = {
        fillColor: description.fillColor,
        fillOpacity: description.fillOpacity,
        strokeColor: description.strokeColor,
      };
      return { ...common, type, data, ...style };
    }
    // Three kinds of layers come as tiles, and the id tells them apart: exactly "weather", one
    // that contains "pdfgis" in any case, such as "pdfgis_sheet", and the rest. Sheets are visible
    // from the start, while weather and other tiles wait until somebody turns them on.
    case "tile": {
      const raster = { ...common, showOpacitySlider: true };
      if (id === "weather") return { ...raster, type: "weather", isVisible: false };
      return /pdfgis/i.test(id) ? { ...raster, type: "sheet", sheets } : { ...raster, type, tiles, isVisible: false };
    }
    default:
      // Only a warning, so that one unknown layer doesn't cost the project all others.
      Logger.logWarning(siteMapLogCategory, `The layer "${id}" has the unknown type "${type}"`);
      return undefined;
  }
}
