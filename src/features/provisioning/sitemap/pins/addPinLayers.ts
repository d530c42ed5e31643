import type { ExpressionSpecification } from "maplibre-gl";
import type { ExtendedMap } from "#features/provisioning/sitemap/model/ExtendedMap.ts";
import { defaultLayerOrdering } from "#features/provisioning/sitemap/model/LayerProvider.ts";
import { pinSourceId } from "./PinDataSource.ts";

export const pinLayerId = "symbol_pins";
/** Pixels from a pin's place to the middle of the small sign at its upper right corner. */
const [signX, signY] = [12, -31];

/** What a pin is made of: its picture, and up to two signs at its upper corners. `suffix` ends the ids of their layers. */
export const pinParts: readonly {
  readonly suffix: string;
  readonly icon: ExpressionSpecification;
  readonly layout: object;
}[] = [
  { suffix: "", icon: ["get", "image"], layout: { "icon-anchor": "bottom" } },
  { suffix: "_left_icon", icon: ["coalesce", ["get", "left"], ""], layout: { "icon-offset": [-signX, signY] } },
  { suffix: "_right_icon", icon: ["coalesce", ["get", "right"], ""], layout: { "icon-offset": [signX, signY] } },
];

/**
 * Draws the pins of all layers. What a pin looks like is in its feature: to add or remove layers while new pins are loading
 * would mix up the old features with the new ones.
 */
export function addPinLayers(map: ExtendedMap): void {
  for (const { suffix, icon, layout } of pinParts)
    map.addLayer(
      {
        id: `${pinLayerId}${suffix}`,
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
        // The chosen pin has larger ones, which stand elsewhere.
        paint: suffix ? { "icon-opacity": ["case", ["boolean", ["feature-state", "isChosen"], false], 0, 1] } : {},
      },
      defaultLayerOrdering.symbol,
    );
}
