/*
 * Keeps a source with at most one point and lets the point's properties decide how it looks: with
 * `image` the enlarged pin parts draw it, without it the ring does. `show` and `hide` replace that
 * point and also move the `isChosen` state on the shared pin source, so that source must exist
 * first.
 */
import type { GeoJSONSource } from "maplibre-gl";
import type { Position } from "#features/provisioning/geo/Coordinate.ts";
import type { MapColors } from "#features/provisioning/sitemap/layers/readMapColors.ts";
import { type ExtendedMap, emptyFeatures } from "#features/provisioning/sitemap/model/ExtendedMap.ts";
import { pinParts } from "./addPinLayers.ts";
import { bubbleRadius } from "./ClusterLayer.ts";
import { pinSourceId } from "./PinDataSource.ts";

const sourceId = "chosen-pin";
const ringId = "chosen-bubble";
/** Above pins and bubbles. */
const zIndex = 110;

interface PinIcons {
  readonly pinId: string;
  readonly image?: string;
  readonly left?: string;
  readonly right?: string;
}

/** Draws the chosen pin larger, or a ring around the bubble that it is in. */
export class PinMark {
  private readonly map: ExtendedMap;
  private readonly source: GeoJSONSource;
  /**
   * The pin that has `isChosen` now; undefined while a bubble or nothing is marked.
   */
  private chosenId: string | undefined;

  constructor(map: ExtendedMap, colors: MapColors) {
    this.map = map;
    this.source = map.addSource(sourceId);
    // The radius is 16 + 3 = 19 and the stroke lies outside it, so the ring covers 19 to 22
    // pixels. The transparent fill leaves the bubble and its number readable.
    map.addLayer(
      {
        id: ringId,
        type: "circle",
        source: sourceId,
        filter: ["!", ["has", "image"]],
        paint: { "circle-radius": bubbleRadius + 3, "circle-opacity": 0, "circle-stroke-width": 3 },
      },
      zIndex,
    );
    // Each part's own `layout` is spread last, so it wins over the shared values.
    for (const { suffix, icon, layout } of pinParts)
      map.addLayer(
        {
          id: `${sourceId}${suffix}`,
          type: "symbol",
          source: sourceId,
          filter: ["has", "image"],
          layout: {
            "icon-image": icon,
            "icon-size": 1.3,
            "icon-allow-overlap": true,
            "icon-ignore-placement": true,
            ...layout,
          },
        },
        zIndex,
      );
    this.setColors(colors);
  }

  setColors({ ink }: MapColors): void {
    this.map.control.setPaintProperty(ringId, "circle-stroke-color", ink);
  }

  /** Shows the mark at a place. `icons` are the ids of a pin and of its pictures on the map; without them it marks a bubble. */
  show([longitude, latitude]: Position, icons?: PinIcons): void {
    this.choose(icons?.pinId);
    const geometry: GeoJSON.Point = { type: "Point", coordinates: [longitude, latitude] };
    void this.source.setData({ type: "Feature", properties: icons ?? {}, geometry });
  }

  hide(): void {
    this.choose(undefined);
    void this.source.setData(emptyFeatures);
  }

  /**
   * Clears the former pin before it sets the next, so at most one is chosen. Pin ids work as
   * feature ids here because the shared source promotes `pinId`.
   */
  private choose(pinId: string | undefined): void {
    const { control } = this.map;
    if (this.chosenId !== undefined) control.removeFeatureState({ source: pinSourceId, id: this.chosenId });
    if (pinId !== undefined) control.setFeatureState({ source: pinSourceId, id: pinId }, { isChosen: true });
    this.chosenId = pinId;
  }
}
