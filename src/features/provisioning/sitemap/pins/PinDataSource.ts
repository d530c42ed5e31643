import type { GeoJSONSource } from "maplibre-gl";
import type { PinRecord } from "#clients/site/siteRecords.ts";
import { type ExtendedMap, maxMapZoom } from "#features/provisioning/sitemap/model/ExtendedMap.ts";
import type { MapPin } from "./MapPin.ts";

/** Things at one place never come apart: they stay together as near as people can get. */
export const clustering = { cluster: true, clusterMaxZoom: maxMapZoom, maxzoom: maxMapZoom + 1 } as const;
export const pinSourceId = "pins";
/** Pixels. Pins that are nearer to each other than this become one bubble. */
const clusterRadius = 40;

/**
 * The symbol pins of all layers in one source, so that those of different layers merge into bubbles, too. Pins of hidden layers
 * aren't in it: bubbles count what people can see.
 */
export class PinDataSource {
  private readonly source: GeoJSONSource;
  private readonly layers = new Map<string, { readonly features: readonly GeoJSON.Feature[]; isVisible: boolean }>();
  private readonly pins = new Map<string, MapPin>();
  private isUpdating = false;

  constructor(map: ExtendedMap) {
    this.source = map.addSource(pinSourceId, { ...clustering, clusterRadius, promoteId: "pinId" });
  }

  /** Takes the place of what the layer had, and is as visible. `image` is the id of the pins' picture on the map. */
  setPins(layerId: string, records: readonly PinRecord[], image: string, zIndex: number): void {
    const isVisible = this.layers.get(layerId)?.isVisible ?? true;
    this.forget(layerId);
    const features = records.map((record): GeoJSON.Feature => {
      const { id, location, upperLeftIconId: left, upperRightIconId: right } = record;
      this.pins.set(id, { kind: "symbol", layerId, record });
      const geometry: GeoJSON.Point = { type: "Point", coordinates: [location.longitude, location.latitude] };
      return { type: "Feature", properties: { pinId: id, image, left, right, zIndex }, geometry };
    });
    this.layers.set(layerId, { features, isVisible });
    this.update();
  }

  setVisible(layerId: string, isVisible: boolean): void {
    const layer = this.layers.get(layerId);
    if (!layer || layer.isVisible === isVisible) return;
    layer.isVisible = isVisible;
    this.update();
  }

  remove(layerId: string): void {
    this.forget(layerId);
    this.update();
  }

  find(pinId: unknown): MapPin | undefined {
    return this.pins.get(String(pinId));
  }

  /** Returns the pins of all layers that aren't hidden. */
  listVisible(): readonly MapPin[] {
    return this.pins
      .values()
      .filter(({ layerId }) => this.layers.get(layerId)?.isVisible)
      .toArray();
  }

  /** Returns all pins that a bubble represents. */
  async getClusteredPins(clusterId: number, count: number): Promise<readonly MapPin[]> {
    const leaves = await this.source.getClusterLeaves(clusterId, count, 0);
    return leaves.flatMap(({ properties }) => this.find(properties?.pinId) ?? []);
  }

  private forget(layerId: string): void {
    for (const { properties } of this.layers.get(layerId)?.features ?? []) this.pins.delete(properties?.pinId);
    this.layers.delete(layerId);
  }

  /** Layers that change together are sent once. */
  private update(): void {
    if (this.isUpdating) return;
    this.isUpdating = true;
    queueMicrotask(() => {
      this.isUpdating = false;
      const features = [...this.layers.values()].flatMap((layer) => (layer.isVisible ? layer.features : []));
      void this.source.setData({ type: "FeatureCollection", features });
    });
  }
}
