import type { MapGeoJSONFeature, PointLike } from "maplibre-gl";
import { Coordinate, type Position } from "#features/provisioning/geo/Coordinate.ts";
import {
  calculateViewportBoundingBoxDistances,
  focusBoundingBoxOnPosition,
} from "#features/provisioning/geo/camera.ts";
import type { MapColors } from "#features/provisioning/sitemap/layers/readMapColors.ts";
import type { CustomMapEvents, PinLayerEventArgs } from "#features/provisioning/sitemap/model/CustomMapEvents.ts";
import { type ExtendedMap, maxFitZoom } from "#features/provisioning/sitemap/model/ExtendedMap.ts";
import type { ThumbnailPinData } from "#features/provisioning/sitemap/model/ThumbnailPinData.ts";
import type { SiteMapStore } from "#features/provisioning/sitemap/store/SiteMapState.ts";
import { addPinLayers, pinLayerId } from "./addPinLayers.ts";
import { bubbleLayerId, bubbleRadius, ClusterLayer } from "./ClusterLayer.ts";
import { type MapPin, PinType } from "./MapPin.ts";
import { PinDataSource } from "./PinDataSource.ts";
import { PinMark } from "./PinMark.ts";

/** A bubble with more pins is divided by zooming, not paged through. */
const maxPaged = 25;
const pinHeight = 32;
/** The height of a photo's marker, with its tip. */
const photoHeight = 82;
/** How many pixels beside a pin a click still counts. */
const reach = 3;

/** A pin or a bubble that can be seen. */
export interface DrawnPin {
  /** Doesn't change as long as the drawn pin represents the same pins. */
  readonly key: string;
  readonly place: Position;
  /** How many pins it represents. */
  readonly count: number;
  /** The pin, unless it is a bubble. */
  readonly pin?: MapPin;
  readonly clusterId?: number;
}

export interface PinControllerProps {
  readonly map: ExtendedMap;
  readonly store: SiteMapStore;
  readonly colors: MapColors;
  readonly getEvents: () => CustomMapEvents;
}

/** Says which pins are open, after clicks on them or on bubbles, and tells the owner of the map what people do to pins. */
export class PinController {
  readonly source: PinDataSource;
  private readonly props: PinControllerProps;
  private readonly clusters: ClusterLayer;
  private readonly mark: PinMark;
  /** The layers with pins, with the ids of the pins' pictures. */
  private readonly images = new Map<string, string>();
  /** Photos aren't in the source: their layers draw them. */
  private photos: readonly MapPin[] = [];
  private hovered: DrawnPin | undefined;

  constructor(props: PinControllerProps) {
    const { map, store, colors } = props;
    this.props = props;
    this.source = new PinDataSource(map);
    addPinLayers(map);
    this.clusters = new ClusterLayer(map, colors);
    this.mark = new PinMark(map, colors);
    const { control } = map;
    control.on("click", ({ point }) => {
      if (store.getState().drawing) return;
      const found = this.findAt(point);
      if (found) this.open(found, point);
      else this.close();
    });
    control.on("dblclick", (event) => {
      const found = this.findAt(event.point);
      const { onSymbolDoubleClick } = props.getEvents();
      if (!found?.pin || !onSymbolDoubleClick) return;
      event.preventDefault();
      onSymbolDoubleClick(toEventArgs("dblclick", found, event.point));
    });
    control.on("mousemove", ({ point }) => {
      if (!store.getState().drawing) this.hover(this.findAt(point), point);
    });
    control.on("mouseout", ({ point }) => this.hover(undefined, point));
    // Other bubbles stand there then.
    control.on("zoomend", () => void control.once("idle", () => this.follow()));
  }

  setColors(colors: MapColors): void {
    this.clusters.setColors(colors);
    this.mark.setColors(colors);
  }

  /** Opens a layer's pins when they are clicked. */
  addLayer(layerId: string, image: string): void {
    this.images.set(layerId, image);
  }

  removeLayer(layerId: string): void {
    this.images.delete(layerId);
    this.photos = this.photos.filter((photo) => photo.layerId !== layerId);
    this.closeLayer(layerId);
  }

  /** Call this when a layer has other pins. The open card stays if its pin is still there, and tells what is new of it. */
  refresh(layerId: string): void {
    const { map, store } = this.props;
    const { opened } = store.getState();
    if (!opened?.pins.some((pin) => pin.layerId === layerId)) return;
    const pins = opened.pins.flatMap(({ record }) => this.find(record.id) ?? []);
    const { id } = opened.pins[opened.index].record;
    const index = pins.findIndex(({ record }) => record.id === id);
    if (index < 0) {
      this.close();
      return;
    }
    store.setState({ opened: { ...opened, pins, index } });
    void map.control.once("idle", () => this.follow());
  }

  /** Lets photos be found by their ids until their layer is removed. */
  addPhotos(layerId: string, records: readonly ThumbnailPinData[]): void {
    this.photos = [...this.photos, ...records.map((record) => ({ kind: PinType.Thumbnail, layerId, record }))];
  }

  /** Closes the card if it belongs to this layer: its pins are no longer there. */
  closeLayer(layerId: string): void {
    if (this.props.store.getState().opened?.pins.some((pin) => pin.layerId === layerId)) this.close();
  }

  /** Does what a click does. */
  open(drawn: DrawnPin, pixel?: { readonly x: number; readonly y: number }): void {
    const { onSymbolClick, onClusterMouseClick } = this.props.getEvents();
    if (drawn.pin) {
      onSymbolClick?.(toEventArgs("click", drawn, pixel));
      this.show([drawn.pin]);
    } else if (drawn.clusterId !== undefined) {
      onClusterMouseClick?.(toEventArgs("click", drawn, pixel));
      void this.openCluster(drawn.clusterId, drawn.count, drawn.place);
    }
  }

  /** Does what a click on photos does. Those that share a marker have a cluster and its place. */
  openPhotos(photos: readonly MapPin[], place: Position, clusterId?: number): void {
    const { onSymbolClick, onClusterMouseClick } = this.props.getEvents();
    const [{ layerId, record }] = photos;
    const common = { layerId, pinType: PinType.Thumbnail };
    if (clusterId === undefined) onSymbolClick?.({ ...common, pin: record, selectedSymbolId: record.id });
    else onClusterMouseClick?.({ ...common, selectedClusterId: clusterId });
    this.showTogether(photos, place);
  }

  /** Opens a pin by its id. Returns whether it is on the map. */
  openById(pinId: string): boolean {
    const pin = this.find(pinId);
    if (pin) this.show([pin]);
    else this.close();
    return pin !== undefined;
  }

  /** Brings a pin into the middle of the map, which shows about as much as before. Returns whether it is there. */
  center(pinId: string): boolean {
    const { map } = this.props;
    const location = this.find(pinId)?.record.location;
    if (!location) return false;
    const [[west, south], [east, north]] = map.control.getBounds().toArray();
    const edges = calculateViewportBoundingBoxDistances([west, south, east, north]);
    map.showBounds(focusBoundingBoxOnPosition(edges, Coordinate.DtoToArray(location)), { maxZoom: undefined });
    return true;
  }

  /** Opens the card of pins. It points to the one that it shows, unless there is one place for all. */
  show(pins: readonly MapPin[], index = 0, place?: Position): void {
    const pin = pins[index];
    if (!pin || this.props.store.getState().arePinTooltipsDisabled) return;
    this.place(pins, index, place);
    this.props.getEvents().onPopupShow?.({ event: "PopupShow", symbolId: pin.record.id });
  }

  private place(pins: readonly MapPin[], index: number, place: Position | undefined): void {
    const pin = pins[index];
    const { longitude, latitude } = pin.record.location;
    const target = place ?? ([longitude, latitude] as const);
    let extent: readonly [number, number] = [photoHeight, 0];
    if (pin.kind === "thumbnail") this.mark.hide();
    else {
      const { id: pinId, upperLeftIconId: left, upperRightIconId: right } = pin.record;
      this.mark.show(target, place ? undefined : { pinId, image: this.images.get(pin.layerId), left, right });
      extent = place ? [bubbleRadius + 6, bubbleRadius + 6] : [pinHeight * 1.3, 0];
    }
    this.props.store.setState({ opened: { pins, index, place: target, extent }, tooltip: undefined });
  }

  /** Goes on to another pin of the open ones. */
  turnTo(index: number): void {
    const { store, getEvents } = this.props;
    const { opened } = store.getState();
    if (!opened) return;
    store.setState({ opened: { ...opened, index } });
    getEvents().onPopupShow?.({ event: "PopupShow", symbolId: opened.pins[index].record.id });
  }

  close(): void {
    const { store, getEvents } = this.props;
    const { opened } = store.getState();
    if (!opened) return;
    this.mark.hide();
    store.setState({ opened: undefined });
    getEvents().onPopupShow?.({ event: "PopupHide", symbolId: opened.pins[opened.index].record.id });
  }

  /** Returns what can be seen of pins and bubbles, from top to bottom. */
  listDrawn(): readonly DrawnPin[] {
    const drawn = this.query().flatMap((feature) => this.toDrawnPin(feature) ?? []);
    const byKey = new Map(drawn.map((pin) => [pin.key, pin]));
    return [...byKey.values()].sort((a, b) => b.place[1] - a.place[1] || a.place[0] - b.place[0]);
  }

  /** Points the open card to what its pin is in now: itself, or the bubble nearest to it. */
  private follow(): void {
    const { opened } = this.props.store.getState();
    const pin = opened?.pins[opened.index];
    if (!opened || pin?.kind !== "symbol") return;
    const { control } = this.props.map;
    const { longitude, latitude } = pin.record.location;
    const drawn = this.listDrawn();
    const isAlone = drawn.some((other) => other.pin === pin);
    const own = control.project([longitude, latitude]);
    const distances = drawn
      .filter((other) => !other.pin)
      .map(({ place }) => ({ place, distance: own.dist(control.project([...place])) }));
    const nearest = distances.sort((a, b) => a.distance - b.distance)[0];
    this.place(opened.pins, opened.index, isAlone ? undefined : nearest?.place);
  }

  /** Brings all pins that are shown into sight. */
  showAll(): void {
    this.props.map.showPlaces(this.source.listVisible().map(({ record }) => record.location));
  }

  private hover(found: DrawnPin | undefined, pixel: { readonly x: number; readonly y: number }): void {
    const { hovered } = this;
    if (found?.key === hovered?.key) return;
    this.hovered = found;
    const { map, store, getEvents } = this.props;
    map.control.getCanvas().style.cursor = found ? "pointer" : "";
    const { opened, arePinTooltipsDisabled } = store.getState();
    const title = found?.pin?.record.title;
    // The card of an open pin says it already.
    const isTold = arePinTooltipsDisabled || (opened && opened.pins[opened.index] === found?.pin);
    store.setState({ tooltip: title && !isTold ? { title, pixel: { x: pixel.x, y: pixel.y } } : undefined });
    const events = getEvents();
    if (hovered)
      events[hovered.pin ? "onSymbolMouseOut" : "onClusterMouseOut"]?.(toEventArgs("mouseout", hovered, pixel));
    if (found) events[found.pin ? "onSymbolMouseOver" : "onClusterMouseOver"]?.(toEventArgs("mouseover", found, pixel));
  }

  private find(pinId: string): MapPin | undefined {
    return this.source.find(pinId) ?? this.photos.find(({ record }) => record.id === pinId);
  }

  private findAt({ x, y }: { readonly x: number; readonly y: number }): DrawnPin | undefined {
    const [found] = this.query([
      [x - reach, y - reach],
      [x + reach, y + reach],
    ]);
    return found && this.toDrawnPin(found);
  }

  private query(box?: [PointLike, PointLike]): MapGeoJSONFeature[] {
    return this.props.map.control.queryRenderedFeatures(box, { layers: [bubbleLayerId, pinLayerId] });
  }

  private toDrawnPin({ properties, geometry }: MapGeoJSONFeature): DrawnPin | undefined {
    if (geometry.type !== "Point") return undefined;
    const [longitude, latitude] = geometry.coordinates;
    const place: Position = [longitude, latitude];
    const { pinId, cluster_id: clusterId, point_count: count } = properties;
    if (clusterId !== undefined) return { key: `cluster ${clusterId}`, place, count, clusterId };
    const pin = this.source.find(pinId);
    return pin && { key: `pin ${pinId}`, place, count: 1, pin };
  }

  private async openCluster(clusterId: number, count: number, place: Position): Promise<void> {
    // The cluster may be gone after a change of the data.
    const pins = await this.source.getClusteredPins(clusterId, count).catch(() => []);
    if (pins.length > 0) this.showTogether(pins, place);
  }

  private showTogether(pins: readonly MapPin[], place: Position): void {
    const { map, store } = this.props;
    const isPaged = pins.length <= maxPaged && !store.getState().arePinTooltipsDisabled;
    // Pins at one place never come apart.
    if (isPaged || map.control.getZoom() >= maxFitZoom) {
      this.show(pins, 0, place);
      return;
    }
    this.close();
    map.showPlaces(pins.map(({ record }) => record.location));
  }
}

function toEventArgs(
  event: PinLayerEventArgs["event"],
  { pin, clusterId, place }: DrawnPin,
  pixel?: PinLayerEventArgs["pixel"],
): PinLayerEventArgs {
  return {
    event,
    layerId: pin?.layerId,
    pinType: PinType.Symbol,
    pin: pin?.record,
    selectedSymbolId: pin?.record.id,
    selectedClusterId: clusterId,
    pixel: pixel && { x: pixel.x, y: pixel.y },
    position: place,
  };
}
