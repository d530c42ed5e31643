import type { ExpressionSpecification } from "maplibre-gl";
import type { ExtendedMap } from "#features/provisioning/sitemap/model/ExtendedMap.ts";
import { defaultLayerOrdering } from "#features/provisioning/sitemap/model/LayerProvider.ts";
import { pinSourceId } from "./PinDataSource.ts";

export const pinLayerId = "symbol_pins";
/** Pixels from a pin's place to the middle of the small sign at its upper right corner. */
const [signX, signY] = [12, -31];

/**
 * Draws the pins of all layers, each with up to two signs at its upper corners. What a pin looks like is in its feature: to
 * add or remove layers while new pins are loading would mix up the old features with the new ones.
 */
export function addPinLayers(map: ExtendedMap): void {
  const add = (id: string, icon: ExpressionSpecification, layout: object) =>
    map.addLayer(
      {
        id,
        type: "symbol",
        source: pinSourceId,
        filter: ["!", ["has", "point_count"]],
        layout: {
          "icon-image": icon,
          // Pins never hide each other, which also saves the work to find out.
          "icon-allow-overlap": true,
          "icon-ignore-placement": true,
          "symbol-sort-key": ["get", "zIndex"],
          ...layout,
        },
      },
      defaultLayerOrdering.symbol,
    );
  add(pinLayerId, ["get", "image"], { "icon-anchor": "bottom" });
  add(`${pinLayerId}_left_icon`, ["coalesce", ["get", "left"], ""], { "icon-offset": [-signX, signY] });
  add(`${pinLayerId}_right_icon`, ["coalesce", ["get", "right"], ""], { "icon-offset": [signX, signY] });
}
