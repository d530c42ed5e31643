/*
 * Adds descriptions of the features at a place to a provider that gets its pictures from the base
 * class. `getFeatureInfo` sends an identify request, groups the results by layer and gives each
 * group the form of a query's answer, so that the reader for feature services can read it too. The
 * format differs from the one it spreads just in the provider that it creates.
 */
import type { Cartographic } from "#common/geo/Cartographic.ts";
import type { QuadId } from "#common/geo/QuadId.ts";
import { readFeatures } from "#features/maps/readers/ArcGisFeatureReader.ts";
import { type MapSubLayerFeatureInfo, toMapLayerFeatures } from "#features/maps/readers/toFeatureInfo.ts";
import {
  ArcGISMapLayerFormat,
  ArcGISMapLayerImageryProvider,
  type ArcGisIdentifyResult,
} from "#frontend/maps/imagery/arcgis/ArcGISMapLayerImageryProvider.ts";
import type { ImageryMapLayerFormat } from "#frontend/maps/imagery/ImageryMapLayerFormat.ts";
import type { ImageryFeatureInfoOptions } from "#frontend/maps/imagery/ImagerySource.ts";
import type { MapLayerFeatureInfo } from "#frontend/view/mapServices.ts";

/** Gets the pictures of an ArcGIS map service, and the features that they show at a place. */
export class ArcGisMapServiceProvider extends ArcGISMapLayerImageryProvider {
  override async getFeatureInfo(
    found: MapLayerFeatureInfo[],
    quadId: QuadId,
    carto: Cartographic,
    { tolerance = 7, toSpatial }: ImageryFeatureInfoOptions = {},
  ): Promise<void> {
    if (!this._querySupported) return;
    const { left, right } = this.getEPSG3857Extent(quadId.row, quadId.column, quadId.level);
    // Outlines may be off by a fourth of a pixel.
    const maxOffset = (right - left) / this.tileSize / 4;
    const answer = await this.getIdentifyData(quadId, carto, tolerance, true, maxOffset);
    // A group has at least one result, so taking the names from the first one below can't fail.
    const subLayers = Map.groupBy(answer?.results ?? [], ({ layerId }) => layerId);
    const subLayerInfos = Array.from(subLayers.values(), (results): MapSubLayerFeatureInfo => {
      const [{ layerName: subLayerName, displayFieldName }] = results;
      const features = toMapLayerFeatures(readFeatures({ format: "json", data: toFeatureSet(results) }), toSpatial);
      return { subLayerName, ...(displayFieldName && { displayFieldName }), features };
    });
    if (subLayerInfos.length > 0) found.push({ layerName: this._settings.name, subLayerInfos });
  }
}

export const ArcGisMapServiceFormat: ImageryMapLayerFormat = {
  ...ArcGISMapLayerFormat,
  // Has to follow the spread, or the provider of the base format would win.
  createImageryProvider: (settings) => new ArcGisMapServiceProvider(settings),
};

/** Returns results in the form of an answer to a query. Their values are texts for people already. */
function toFeatureSet(results: readonly ArcGisIdentifyResult[]): Readonly<Record<string, unknown>> {
  // Results of one layer may differ in their attributes, so the names of all of them are
  // collected, each once.
  const names = new Set(results.flatMap(({ attributes }) => Object.keys(attributes)));
  const fields = Array.from(names, (name) => ({ name, alias: name, type: "esriFieldTypeString" }));
  return { fields, features: results };
}
