import type { MapGeoJSONFeature, PointLike } from "maplibre-gl";
import type { Position } from "#features/provisioning/geo/Coordinate.ts";
import type { MapColors } from "#features/provisioning/sitemap/layers/readMapColors.ts";
import type { ExtendedMap } from "#features/provisioning/sitemap/model/ExtendedMap.ts";
import type { SiteMapStore } from "#features/provisioning/sitemap/store/SiteMapState.ts";
import { bubbleLayerId, bubbleRadius, ClusterLayer } from "./ClusterLayer.ts";
import type { MapPin } from "./MapPin.ts";
import { PinDataSource } from "./PinDataSource.ts";
import { PinMark } from "./PinMark.ts";
import { getMainLayerId } from "./SymbolLayer.ts";

/** A bubble with more pins is divided by zooming, not paged through. */
const maxPaged = 25;
const pinHeight = 32;
/** How many pixels beside a pin a click still counts. */
const reach = 3;

/** A pin or a bubble that can be seen. */
export interface DrawnPin {
  /** The same as long as it stands for the same. */
  readonly key: string;
  readonly place: Position;
  /** How many pins it stands for. */
  readonly count: number;
  /** The pin, unless it is a bubble. */
  readonly pin?: MapPin;
  readonly open: () => void;
}

/** Says which pins are open, after clicks on them or on bubbles. */
export class PinController {
  readonly source: PinDataSource;
  private readonly map: ExtendedMap;
  private readonly store: SiteMapStore;
  private readonly clusters: ClusterLayer;
  private readonly mark: PinMark;
  /** The ids of the map's layers that draw pins, with the pictures of the pins. */
  private readonly images = new Map<string, string>();

  constructor(map: ExtendedMap, store: SiteMapStore, colors: MapColors) {
    this.map = map;
    this.store = store;
    this.source = new PinDataSource(map);
    this.clusters = new ClusterLayer(map, colors);
    this.mark = new PinMark(map, colors);
    const { control } = map;
    control.on("click", ({ point }) => {
      if (store.getState().drawing) return;
      const found = this.findAt(point);
      if (found) this.toDrawnPin(found)?.open();
      else this.close();
    });
    control.on("mousemove", ({ point }) => {
      if (store.getState().drawing) return;
      control.getCanvas().style.cursor = this.findAt(point) ? "pointer" : "";
    });
    // Other bubbles stand there then: the card goes on to the pin itself.
    control.on("zoomend", () => {
      const { opened } = store.getState();
      if (opened && opened.pins.length > 1 && opened.pins[0].kind === "symbol") this.show(opened.pins, opened.index);
    });
  }

  setColors(colors: MapColors): void {
    this.clusters.setColors(colors);
    this.mark.setColors(colors);
  }

  /** Has clicks on a layer's pins open them. */
  addLayer(layerId: string, image: string): void {
    this.images.set(layerId, image);
  }

  removeLayer(layerId: string): void {
    this.images.delete(layerId);
    const { opened } = this.store.getState();
    if (opened?.pins.some((pin) => pin.layerId === layerId)) this.close();
  }

  /** Opens the card of pins. It points to the one that it shows, unless there is a place that stands for all. */
  show(pins: readonly MapPin[], index = 0, place?: Position): void {
    const pin = pins[index];
    if (!pin) return;
    const { longitude, latitude } = pin.record.location;
    const own: Position = [longitude, latitude];
    if (pin.kind === "thumbnail") {
      this.mark.hide();
      this.store.setState({ opened: { pins, index, place: place ?? own, extent: [82, 0] } });
      return;
    }
    this.mark.show(place ?? own, place ? undefined : this.images.get(pin.layerId));
    const extent = place ? ([bubbleRadius + 6, bubbleRadius + 6] as const) : ([pinHeight * 1.3, 0] as const);
    this.store.setState({ opened: { pins, index, place: place ?? own, extent } });
  }

  /** Goes on to another pin of the open ones. */
  turnTo(index: number): void {
    const { opened } = this.store.getState();
    if (opened) this.store.setState({ opened: { ...opened, index } });
  }

  close(): void {
    if (!this.store.getState().opened) return;
    this.mark.hide();
    this.store.setState({ opened: undefined });
  }

  /** Returns what can be seen of pins and bubbles, from top to bottom. */
  listDrawn(): readonly DrawnPin[] {
    const drawn = this.query().flatMap((feature) => this.toDrawnPin(feature) ?? []);
    const byKey = new Map(drawn.map((pin) => [pin.key, pin]));
    return [...byKey.values()].sort((a, b) => b.place[1] - a.place[1] || a.place[0] - b.place[0]);
  }

  private findAt({ x, y }: { readonly x: number; readonly y: number }): MapGeoJSONFeature | undefined {
    return this.query([
      [x - reach, y - reach],
      [x + reach, y + reach],
    ])[0];
  }

  private query(box?: [PointLike, PointLike]): MapGeoJSONFeature[] {
    const { control } = this.map;
    const layers = [bubbleLayerId, ...[...this.images.keys()].map(getMainLayerId)].filter((id) => control.getLayer(id));
    return control.queryRenderedFeatures(box, { layers });
  }

  private toDrawnPin({ properties, geometry }: MapGeoJSONFeature): DrawnPin | undefined {
    if (geometry.type !== "Point") return undefined;
    const [longitude, latitude] = geometry.coordinates;
    const place: Position = [longitude, latitude];
    const { pinId, cluster_id: clusterId, point_count: count } = properties;
    if (clusterId !== undefined)
      return { key: `cluster ${clusterId}`, place, count, open: () => void this.openCluster(clusterId, count, place) };
    const pin = this.source.find(pinId);
    return pin && { key: `pin ${pinId}`, place, count: 1, pin, open: () => this.show([pin]) };
  }

  private async openCluster(clusterId: number, count: number, place: Position): Promise<void> {
    const pins = await this.source.getClusteredPins(clusterId, count);
    if (count <= maxPaged) {
      this.show(pins, 0, place);
      return;
    }
    this.close();
    this.map.showPlaces(pins.map(({ record }) => record.location));
  }
}
