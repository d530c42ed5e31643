/*
 * Puts raster sources on a map, with one map layer for each and the same drawing number for all. A
 * source and its map layer share an id, and the later calls go through the list of these ids.
 * Pictures from memory need two steps: their sources are added with corners only, and then get
 * their pixels.
 */
import { ImageSource, type SourceSpecification } from "maplibre-gl";
import type { CoordinateDto } from "#clients/site/siteRecords.ts";
import { Coordinate } from "#features/provisioning/geo/Coordinate.ts";
import type { ExtendedMap } from "#features/provisioning/sitemap/model/ExtendedMap.ts";
import type { MapLayer } from "#features/provisioning/sitemap/model/MapLayer.ts";

/** Pictures on the ground: tiles of another map, or drawings. */
export class RasterLayer implements MapLayer {
  private readonly map: ExtendedMap;
  private readonly ids: readonly string[];

  constructor(map: ExtendedMap, id: string, zIndex: number, sources: readonly SourceSpecification[]) {
    this.map = map;
    // A layer "plan" with two sources has "raster:plan:0" and "raster:plan:1". A second layer
    // "plan" on the same map would clash, so the first must be disposed of before.
    this.ids = sources.map((_, index) => `raster:${id}:${index}`);
    for (const [index, source] of sources.entries()) {
      const sourceId = this.ids[index];
      map.control.addSource(sourceId, source);
      map.addLayer({ id: sourceId, type: "raster", source: sourceId }, zIndex);
    }
  }

  /** Draws a picture between four corners, from the top left one clockwise. */
  static fromPictures(
    map: ExtendedMap,
    id: string,
    zIndex: number,
    pictures: readonly { readonly pixels: ImageData; readonly corners: readonly CoordinateDto[] }[],
  ): RasterLayer {
    const sources = pictures.map(({ corners }): SourceSpecification => {
      const [topLeft, topRight, bottomRight, bottomLeft] = corners.map(Coordinate.DtoToArray);
      return { type: "image", coordinates: [topLeft, topRight, bottomRight, bottomLeft] };
    });
    const layer = new RasterLayer(map, id, zIndex, sources);
    for (const [index, { pixels }] of pictures.entries()) {
      // The ids are in the order of the pictures, so the index finds the right source.
      const source = map.control.getSource(layer.ids[index]);
      if (source instanceof ImageSource) source.updateImage({ image: pixels });
    }
    return layer;
  }

  setVisible(isVisible: boolean): void {
    for (const id of this.ids) this.map.control.setLayoutProperty(id, "visibility", isVisible ? "visible" : "none");
  }

  setOpacity(opacity: number): void {
    for (const id of this.ids) this.map.control.setPaintProperty(id, "raster-opacity", opacity);
  }

  dispose(): void {
    // The one id names both the map layer and its source.
    for (const id of this.ids) this.map.remove(id, [id]);
  }
}
