/*
 * Groups photos by a clustered GeoJSON source and shows an HTML marker for what that source finds
 * in the loaded tiles. Features carry only an index into `options.photos`, so a cluster's leaves
 * lead back to their records. The map's `idle` event runs `update`, which compares the source's
 * features with the markers it has, drops the stale ones and fills the new ones once their photos
 * are known. Hiding empties the source and removes the markers; `dispose` also ends the listening
 * and removes the source with its layer.
 */
import { type GeoJSONSource, Marker } from "maplibre-gl";
import { type ExtendedMap, emptyFeatures } from "#features/provisioning/sitemap/model/ExtendedMap.ts";
import type { MapLayer } from "#features/provisioning/sitemap/model/MapLayer.ts";
import type { ThumbnailPinData } from "#features/provisioning/sitemap/model/ThumbnailPinData.ts";
import { bubbleLayerId, bubbleRadius } from "./ClusterLayer.ts";
import type { MapPin } from "./MapPin.ts";
import { clustering } from "./PinDataSource.ts";
import "./ThumbnailLayer.css";

/** Pixels. Photos that are nearer to each other than this share a marker. */
const clusterRadius = 60;
/** The sides of a marker and the length of its tip, as in `ThumbnailLayer.css`. */
const [markerSize, tipLength] = [70, 7];

export interface ThumbnailLayerOptions {
  readonly id: string;
  readonly zIndex: number;
  /**
   * A photo's position in this list identifies it in the source, so the order must not change
   * while the layer lives.
   */
  readonly photos: readonly ThumbnailPinData[];
  /** Returns the address of a photo's small picture. */
  readonly getThumbnail: (photo: ThumbnailPinData) => Promise<string>;
  /** Names a marker for screen readers. */
  readonly getLabel: (photos: readonly ThumbnailPinData[]) => string;
  readonly onClick: (
    pins: readonly MapPin[],
    place: readonly [longitude: number, latitude: number],
    clusterId?: number,
  ) => void;
}

/** Shows photos as small pictures. Those of one place share a picture, with their number on it. */
export class ThumbnailLayer implements MapLayer {
  private readonly map: ExtendedMap;
  private readonly options: ThumbnailLayerOptions;
  private readonly sourceId: string;
  private readonly source: GeoJSONSource;
  /**
   * Kept so that `setVisible(true)` can fill the source again after it was emptied.
   */
  private readonly features: GeoJSON.FeatureCollection;
  /** Keyed by what they represent: what stays in view keeps its marker. */
  private readonly markers = new Map<string, Marker>();
  /**
   * `update` reads this again after its wait, since the layer may have been hidden or disposed of
   * by then.
   */
  private isVisible = true;

  constructor(map: ExtendedMap, options: ThumbnailLayerOptions) {
    this.map = map;
    this.options = options;
    this.sourceId = `photos:${options.id}`;
    // `clusterRadius` comes after the spread, so 60 replaces any radius in `clustering`.
    this.source = map.addSource(this.sourceId, { ...clustering, clusterRadius });
    // A source without a layer loads nothing.
    map.addLayer({ id: this.sourceId, type: "circle", source: this.sourceId, paint: { "circle-radius": 0 } }, 0);
    // GeoJSON wants the longitude first.
    const features = options.photos.map(({ location }, index): GeoJSON.Feature => {
      const geometry: GeoJSON.Point = { type: "Point", coordinates: [location.longitude, location.latitude] };
      return { type: "Feature", properties: { index }, geometry };
    });
    this.features = { type: "FeatureCollection", features };
    void this.source.setData(this.features);
    map.control.on("idle", this.update);
  }

  setVisible(isVisible: boolean): void {
    this.isVisible = isVisible;
    // No markers are made here when the layer is shown again: the new data lead to another `idle`,
    // and `update` makes them.
    void this.source.setData(isVisible ? this.features : emptyFeatures);
    if (!isVisible) this.removeMarkers();
  }

  dispose(): void {
    // Stops an `update` that still waits for a cluster's photos from adding a marker to the map
    // afterwards.
    this.isVisible = false;
    this.map.control.off("idle", this.update);
    this.removeMarkers();
    this.map.remove(this.sourceId, [this.sourceId]);
  }

  /**
   * An arrow function in a field keeps `this`, and gives `on` and `off` the same function, without
   * which the listener would stay.
   */
  private readonly update = async (): Promise<void> => {
    const found = this.map.control.querySourceFeatures(this.sourceId);
    // Neighbouring tiles can both return the same feature. The keys leave one entry for each photo
    // or cluster.
    const wanted = new Map(found.map((feature) => [getKey(feature.properties), feature]));
    for (const [key, marker] of this.markers)
      if (!wanted.has(key)) {
        marker.remove();
        this.markers.delete(key);
      }
    for (const [key, { properties, geometry }] of wanted) {
      if (this.markers.has(key) || geometry.type !== "Point") continue;
      const [longitude, latitude] = geometry.coordinates;
      const element = document.createElement("button");
      const marker = new Marker({ element, anchor: "bottom", offset: [0, -tipLength] });
      marker.setLngLat([longitude, latitude]);
      // Registered before the wait, so that another `update` that starts meanwhile finds the key
      // and makes no second marker.
      this.markers.set(key, marker);
      const photos = await this.findPhotos(properties);
      // People may have gone on meanwhile.
      if (!this.isVisible) return;
      // While this waited, the key may have been removed, or given to a newer marker. Only the
      // marker that is still registered may go on the map.
      if (this.markers.get(key) !== marker || photos.length === 0) continue;
      this.fill(element, photos, [longitude, latitude], properties.cluster_id);
      marker.addTo(this.map.control);
    }
    this.clearBubbles();
  };

  /** Puts markers below their place that would cover bubbles with numbers above it. */
  private clearBubbles(): void {
    const { control } = this.map;
    if (!control.getLayer(bubbleLayerId)) return;
    const bubbles = control
      .queryRenderedFeatures({ layers: [bubbleLayerId] })
      .flatMap(({ geometry }) => (geometry.type === "Point" ? control.project(toLngLat(geometry)) : []));
    // Counts the bubbles under both possible squares of a marker. With a place at y = 200, the
    // square above spans 123 to 193 and the one below 207 to 277. `top` is the upper edge of the
    // square, and the bubble's radius widens it on each side.
    for (const marker of this.markers.values()) {
      const { x, y } = control.project(marker.getLngLat());
      const countCovered = (top: number) =>
        bubbles.filter(
          (bubble) =>
            Math.abs(bubble.x - x) < markerSize / 2 + bubbleRadius &&
            bubble.y > top - bubbleRadius &&
            bubble.y < top + markerSize + bubbleRadius,
        ).length;
      // On a tie the marker stays above its place.
      const isBelow = countCovered(y - tipLength - markerSize) > countCovered(y + tipLength);
      marker.getElement().classList.toggle("mapls-thumbnail-pin-below", isBelow);
      // The anchor is the marker's bottom edge, so an offset of 77 puts its top 7 pixels below the
      // place.
      marker.setOffset([0, isBelow ? tipLength + markerSize : -tipLength]);
    }
  }

  private async findPhotos(properties: GeoJSON.GeoJsonProperties): Promise<readonly ThumbnailPinData[]> {
    const { cluster_id: clusterId, point_count: count, index } = properties ?? {};
    const { photos } = this.options;
    // A single photo has no cluster id. `slice` gives an empty list for an index that doesn't
    // exist, and `update` skips those.
    if (clusterId === undefined) return photos.slice(index, index + 1);
    // The cluster may be gone after a change of the data.
    const leaves = await this.source.getClusterLeaves(clusterId, count, 0).catch(() => []);
    // Leaves without a matching photo are dropped.
    return leaves.flatMap((leaf) => photos[leaf.properties?.index] ?? []);
  }

  private fill(
    element: HTMLButtonElement,
    photos: readonly ThumbnailPinData[],
    place: readonly [number, number],
    clusterId: number | undefined,
  ): void {
    const { id: layerId, getLabel, getThumbnail, onClick } = this.options;
    element.type = "button";
    // The marker has classes of its own, which place it.
    element.classList.add("mapls-thumbnail-pin");
    element.title = getLabel(photos);
    element.setAttribute("aria-label", element.title);
    const image = element.appendChild(document.createElement("img"));
    image.alt = "";
    // Without its picture a marker still says where a photo is.
    getThumbnail(photos[0]).then(
      (address) => {
        // The listener is there before `src` is set. Once the picture is loaded the object URL has
        // done its work, and revoking it frees the memory.
        image.addEventListener("load", () => URL.revokeObjectURL(address), { once: true });
        image.src = address;
      },
      () => element.classList.add("mapls-thumbnail-pin-empty"),
    );
    if (photos.length > 1) element.appendChild(document.createElement("span")).textContent = String(photos.length);
    element.addEventListener("click", (event) => {
      // The marker lies inside the map's container, so the map would otherwise take this for a
      // click on itself too.
      event.stopPropagation();
      onClick(
        photos.map((record) => ({ kind: "thumbnail", layerId, record })),
        place,
        clusterId,
      );
    });
  }

  /**
   * Clearing the keys also makes an `update` that is waiting give up its marker.
   */
  private removeMarkers(): void {
    for (const marker of this.markers.values()) marker.remove();
    this.markers.clear();
  }
}

function toLngLat({ coordinates: [longitude, latitude] }: GeoJSON.Point): [number, number] {
  return [longitude, latitude];
}

/**
 * Gives "photo 3" or "cluster 12". The words keep an index and a cluster id with the same number
 * apart.
 */
function getKey(properties: GeoJSON.GeoJsonProperties): string {
  return properties?.cluster_id === undefined ? `photo ${properties?.index}` : `cluster ${properties.cluster_id}`;
}
