import type { ExpressionSpecification, FilterSpecification } from "maplibre-gl";
import type { ExtendedMap } from "#features/provisioning/sitemap/model/ExtendedMap.ts";
import type { MapLayer } from "#features/provisioning/sitemap/model/MapLayer.ts";
import { type PinDataSource, pinSourceId } from "./PinDataSource.ts";

/** Pixels from a pin's place to the middle of the small sign at its upper right corner. */
const signOffset = [10, -28];

export interface SymbolLayerOptions {
  readonly id: string;
  readonly zIndex: number;
  /** The id of the pins' picture on the map. */
  readonly image: string;
}

/** Draws the pins of one layer, each with up to two signs at its upper corners. */
export class SymbolLayer implements MapLayer {
  private readonly map: ExtendedMap;
  private readonly source: PinDataSource;
  private readonly id: string;
  private readonly layerIds: readonly string[];

  constructor(map: ExtendedMap, source: PinDataSource, { id, zIndex, image }: SymbolLayerOptions) {
    this.map = map;
    this.source = source;
    this.id = id;
    this.layerIds = [getMainLayerId(id), `${id}_left_icon`, `${id}_right_icon`];
    const filter: FilterSpecification = ["==", ["get", "layerId"], id];
    const add = (layerId: string, icon: string | ExpressionSpecification, layout: object) =>
      map.addLayer(
        {
          id: layerId,
          type: "symbol",
          source: pinSourceId,
          filter,
          // Pins never hide each other, which also saves the work to find out.
          layout: { "icon-image": icon, "icon-allow-overlap": true, "icon-ignore-placement": true, ...layout },
        },
        zIndex,
      );
    const [main, left, right] = this.layerIds;
    const [x, y] = signOffset;
    add(main, image, { "icon-anchor": "bottom" });
    add(left, ["coalesce", ["get", "left"], ""], { "icon-offset": [-x, y] });
    add(right, ["coalesce", ["get", "right"], ""], { "icon-offset": [x, y] });
  }

  setVisible(isVisible: boolean): void {
    this.source.setVisible(this.id, isVisible);
  }

  dispose(): void {
    for (const id of this.layerIds) this.map.control.removeLayer(id);
    this.source.remove(this.id);
  }
}

/** Returns the id of the map's layer that draws the pins themselves. */
export function getMainLayerId(layerId: string): string {
  return `${layerId}_pins`;
}
