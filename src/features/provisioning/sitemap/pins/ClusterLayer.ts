/*
 * Draws the clusters of the shared pin source in two layers, a circle and its number, both
 * filtered to features with `point_count`, which single pins lack. The constructor adds the layers
 * and then colours them through `setColors`, which can run again later. The source must already be
 * on the map.
 */
import type { MapColors } from "#features/provisioning/sitemap/layers/readMapColors.ts";
import type { ExtendedMap } from "#features/provisioning/sitemap/model/ExtendedMap.ts";
import { pinSourceId } from "./PinDataSource.ts";

export const bubbleLayerId = "cluster_bubbles";
const countLayerId = "cluster_symbol_count";
/**
 * Pixels, without the stroke: with its 5 a bubble reaches 21 from its centre. The ring of PinMark
 * and the card's distance build on this.
 */
export const bubbleRadius = 16;
/** Above all pins. */
const zIndex = 100;

/** Draws pins that are near each other as one bubble with their number. */
export class ClusterLayer {
  private readonly map: ExtendedMap;

  constructor(map: ExtendedMap, colors: MapColors) {
    this.map = map;
    map.addLayer(
      {
        id: bubbleLayerId,
        type: "circle",
        source: pinSourceId,
        filter: ["has", "point_count"],
        paint: { "circle-radius": bubbleRadius, "circle-stroke-width": 5, "circle-stroke-opacity": 0.4 },
      },
      zIndex,
    );
    // One higher than the circles, which would otherwise cover the numbers. Overlap is allowed so
    // that no number is dropped in a collision.
    map.addLayer(
      {
        id: countLayerId,
        type: "symbol",
        source: pinSourceId,
        filter: ["has", "point_count"],
        layout: {
          "text-field": ["get", "point_count_abbreviated"],
          "text-font": ["Inter Variable", "sans-serif"],
          "text-size": 13,
          "text-allow-overlap": true,
          "text-ignore-placement": true,
        },
      },
      zIndex + 1,
    );
    this.setColors(colors);
  }

  setColors(colors: MapColors): void {
    const { control } = this.map;
    control.setPaintProperty(bubbleLayerId, "circle-color", colors.accent);
    control.setPaintProperty(bubbleLayerId, "circle-stroke-color", colors.accent);
    control.setPaintProperty(countLayerId, "text-color", colors["on-accent"]);
  }
}
