import { type FitBoundsOptions, Marker } from "maplibre-gl";
import type { SiteClient } from "#clients/site/SiteClient.ts";
import type { CoordinateDto } from "#clients/site/siteRecords.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Coordinate } from "#features/provisioning/geo/Coordinate.ts";
import type { InitialView } from "#features/provisioning/geo/camera.ts";
import { calculateCoordinateDistance } from "#features/provisioning/geo/distances.ts";
import { ProjectBoundary } from "#features/provisioning/geo/ProjectBoundary.ts";
import type { ThumbnailPinData } from "#features/provisioning/sitemap/model/ThumbnailPinData.ts";
import type { ImagerySource } from "#frontend/maps/imagery/ImagerySource.ts";
import { fetchLayerProviders } from "./layers/fetchLayerProviders.ts";
import { GeoJsonLayer } from "./layers/GeoJsonLayer.ts";
import { createGroundStyle, Ground } from "./layers/Ground.ts";
import { ImageryLayer } from "./layers/ImageryLayer.ts";
import { LayerManager } from "./layers/LayerManager.ts";
import { RasterLayer } from "./layers/RasterLayer.ts";
import { type MapColors, readMapColors } from "./layers/readMapColors.ts";
import { toPolygon } from "./layers/toPolygon.ts";
import type { CustomMapEvents } from "./model/CustomMapEvents.ts";
import { ExtendedMap, emptyFeatures } from "./model/ExtendedMap.ts";
import type {
  AreaStyle,
  LayerProvider,
  ProjectBoundaryLayerProvider,
  SheetLayerProvider,
  SymbolLayerProvider,
  ThumbnailLayerProvider,
} from "./model/LayerProvider.ts";
import type { MapLayer } from "./model/MapLayer.ts";
import { type RequestTransformer, transformRequest } from "./model/RequestTransformer.ts";
import { addDefaultPin, drawPicture, loadMapImage } from "./pins/mapImages.ts";
import { PinController } from "./pins/PinController.ts";
import { ThumbnailLayer } from "./pins/ThumbnailLayer.ts";
import { KeptValues } from "./store/KeptValues.ts";
import { ProjectBoundaryStore } from "./store/ProjectBoundaryStore.ts";
import { SiteArchive } from "./store/SiteArchive.ts";
import { createSiteMapStore, type SiteMapStore } from "./store/SiteMapState.ts";
import { WeatherLayer } from "./weather/WeatherLayer.ts";

/** What a map needs from the application. */
export interface SiteMapProps {
  readonly site: SiteClient;
  /** Returns the address of a picture of the map service, by its id. */
  readonly getImageUrl: (imageId: string) => string;
  readonly daxelId: string;
  readonly userId: string;
  readonly isOnline: () => boolean;
  /** What the map shows first. The project's boundary unless given. */
  readonly initialCameraView?: InitialView;
  /** Where the project is: what the map shows first while that has no boundary. */
  readonly place?: CoordinateDto;
  readonly getEvents: () => CustomMapEvents;
  /** Returns what the layer "satellite" shows; `undefined` when the app has no key for such pictures. */
  readonly getSatelliteImagery?: () => ImagerySource | undefined;
  /** The map service is asked for the layers unless some are given. */
  readonly layerProviders?: readonly LayerProvider[];
  readonly transformRequest?: RequestTransformer;
}

const pinHeight = 32;
const signHeight = 14;
/** Pixels a metre of a drawing: what the largest zoom shows. With more of them fine lines would flicker at smaller zooms. */
const sheetDensity = 20;
const maxSheetHeight = 2048;
const defaultPin = "default-pin";

/** Near enough to see a town. */
export const townZoom = 12;
/** Pixels. On a smaller map the list of layers would hide most of it: it begins folded. */
export const compactWidth = 700;
/** Pixels that a margin has to leave of the map at least. */
const minRoom = 100;
/** Pixels that the open list takes from the right. */
const layersWidth = 300;

/** The map of one project's site, without its controls. */
export class SiteMap {
  readonly map: ExtendedMap;
  readonly store: SiteMapStore;
  readonly archive: SiteArchive;
  readonly site: SiteClient;
  readonly daxelId: string;
  readonly boundary: ProjectBoundaryStore;
  readonly pins: PinController;
  readonly layers: LayerManager;
  private readonly props: SiteMapProps;
  private readonly container: HTMLElement;
  private readonly ground: Ground;
  private readonly signal: AbortSignal;
  /** The layers whose colour is one of the theme, by their ids. */
  private readonly themed = new Map<string, { readonly layer: GeoJsonLayer; readonly color: keyof MapColors }>();
  /** The images on the map, and those on their way to it. */
  private readonly images = new Map<string, Promise<boolean>>();
  /** The layers of the map service, asked for before there was a map. */
  private early: Promise<readonly LayerProvider[]> | undefined;

  private constructor(
    props: SiteMapProps,
    container: HTMLElement,
    parts: Pick<SiteMap, "map" | "store" | "archive" | "boundary"> & { readonly kept: KeptValues },
    signal: AbortSignal,
  ) {
    this.props = props;
    this.container = container;
    this.signal = signal;
    this.map = parts.map;
    this.store = parts.store;
    this.archive = parts.archive;
    this.site = props.site;
    this.daxelId = props.daxelId;
    this.boundary = parts.boundary;
    const colors = readMapColors(container);
    this.ground = new Ground(this.map, colors, signal);
    this.pins = new PinController({ map: this.map, store: this.store, colors, getEvents: props.getEvents });
    addDefaultPin(this.map.control, defaultPin, colors.accent);
    this.layers = new LayerManager(this.store, parts.kept, (provider, zIndex) => this.createLayer(provider, zIndex));
    signal.addEventListener("abort", () => this.layers.forget());
  }

  /** Resolves with a map that shows the project's place. It lives until the signal is aborted. */
  static async create(container: HTMLElement, props: SiteMapProps, signal: AbortSignal): Promise<SiteMap> {
    const { site, getImageUrl, daxelId, userId, isOnline } = props;
    const store = createSiteMapStore();
    const name = `site-map:${userId}`;
    const { transformRequest: transformer } = props;
    const archive = new SiteArchive({ site, getImageUrl, name, isOnline, transformer });
    const kept = new KeptValues(localStorage, `${name}:${daxelId}`);
    const boundary = new ProjectBoundaryStore({ store, archive, kept, daxelId, isOnline, signal });
    const early = props.layerProviders ? undefined : fetchLayerProviders(archive, daxelId, signal);
    // A failure is reported where the layers are loaded.
    early?.catch(() => {});
    const style = createGroundStyle(readMapColors(container));
    const [map] = await Promise.all([
      ExtendedMap.create(
        {
          container,
          style,
          center: [10, 30],
          zoom: 1.5,
          transformRequest: (url, resourceType) => transformRequest(transformer, url, resourceType),
        },
        signal,
      ),
      boundary.fetchProjectBoundary(),
    ]);
    signal.throwIfAborted();
    const { data } = store.getState().boundary;
    const view = props.initialCameraView ?? (data && ProjectBoundary.GetBoundingBox(data));
    if (view) showView(map, view);
    else if (props.place) showPlace(map, store, props.place);
    const siteMap = new SiteMap(props, container, { map, store, archive, boundary, kept }, signal);
    siteMap.early = early;
    return siteMap;
  }

  /** Call this when the theme has changed. */
  updateColors(): void {
    const colors = readMapColors(this.container);
    this.ground.setColors(colors);
    this.pins.setColors(colors);
    for (const { layer, color } of this.themed.values()) layer.setStrokeColor(colors[color]);
  }

  /** Shows the given layers, or those that the map service has for the project. Call it again after a failure, or when the network is back. */
  async loadLayers(given?: readonly LayerProvider[]): Promise<void> {
    // Whether there is a boundary may not be known yet, either.
    if (!this.store.getState().boundary.isInitialized) void this.boundary.fetchProjectBoundary();
    try {
      const { early, daxelId } = this;
      this.early = undefined;
      const providers = given ?? (await (early ?? fetchLayerProviders(this.archive, daxelId, this.signal)));
      if (this.signal.aborted) return;
      this.store.setState({ failure: undefined });
      await this.layers.setProviders(providers.filter((provider) => this.hasContent(provider)));
    } catch (error) {
      if (!this.signal.aborted) this.store.setState({ failure: CorvaneError.getErrorMessage(error) });
    }
  }

  /** Without pictures, the layer "satellite" isn't offered. */
  private hasContent(provider: LayerProvider): boolean {
    return !isSatellite(provider) || this.props.getSatelliteImagery?.() !== undefined;
  }

  private async createLayer(provider: LayerProvider, zIndex: number): Promise<MapLayer> {
    const { id } = provider;
    switch (provider.type) {
      case "symbol":
        return this.createSymbolLayer(provider, zIndex);
      case "thumbnail":
        return this.createThumbnailLayer(provider, zIndex);
      case "boundary":
        return this.createBoundaryLayer(provider, zIndex);
      case "polygon": {
        const layer = this.createAreaLayer(provider, zIndex, "accent");
        layer.setData(toPolygon(provider.data));
        return layer;
      }
      case "sheet":
        return this.createSheetLayer(provider, zIndex);
      case "tile": {
        const imagery = isSatellite(provider) ? this.props.getSatelliteImagery?.() : undefined;
        if (imagery) return ImageryLayer.create(this.map, id, zIndex, imagery, this.signal);
        return new RasterLayer(this.map, id, zIndex, [{ type: "raster", tiles: [...provider.tiles], tileSize: 256 }]);
      }
      case "weather":
        return this.createWeatherLayer(zIndex);
      case "gis": {
        const data = provider.data ?? (await this.archive.getGeoJson(this.props.daxelId, this.signal));
        this.signal.throwIfAborted();
        const layer = this.createAreaLayer(provider, zIndex, "label");
        layer.setData((data ?? emptyFeatures) as GeoJSON.GeoJSON);
        return layer;
      }
    }
  }

  private createWeatherLayer(zIndex: number): MapLayer {
    const weather = new WeatherLayer(this.map, zIndex);
    this.store.setState({ weather });
    return weather;
  }

  private async createSheetLayer({ id, sheets }: SheetLayerProvider, zIndex: number): Promise<MapLayer> {
    const pictures = await Promise.all(
      sheets.map(async ({ imageId, corners }) => {
        const [top, , , bottom] = corners.map(Coordinate.DtoToArray);
        const height = Math.min(Math.ceil(calculateCoordinateDistance(top, bottom) * sheetDensity), maxSheetHeight);
        const context = await drawPicture(await this.archive.getPicture(imageId), height);
        return { pixels: context.getImageData(0, 0, context.canvas.width, height), corners };
      }),
    );
    this.signal.throwIfAborted();
    return RasterLayer.fromPictures(this.map, id, zIndex, pictures);
  }

  private async createSymbolLayer(first: SymbolLayerProvider, firstZIndex: number): Promise<MapLayer> {
    const { id } = first;
    const { source } = this.pins;
    let latest: LayerProvider | undefined;
    const setProvider = async (provider: LayerProvider, zIndex: number) => {
      if (provider.type !== "symbol") return;
      latest = provider;
      const { pinImage } = provider;
      const records = provider.data ?? (await this.archive.getPins(this.props.daxelId, id, this.signal));
      const signs = new Set(records.flatMap((pin) => [pin.upperLeftIconId ?? [], pin.upperRightIconId ?? []].flat()));
      const images = [...signs].map((sign) => this.loadImage(sign, signHeight));
      const hasImage = pinImage !== undefined && (await this.loadImage(pinImage, pinHeight));
      await Promise.all(images);
      this.signal.throwIfAborted();
      if (latest !== provider) return;
      const image = hasImage ? pinImage : defaultPin;
      this.pins.addLayer(id, image);
      source.setPins(id, records, image, zIndex);
      this.pins.refresh(id);
    };
    await setProvider(first, firstZIndex);
    return {
      setProvider,
      setVisible: (isVisible) => {
        source.setVisible(id, isVisible);
        if (!isVisible) this.pins.closeLayer(id);
      },
      dispose: () => {
        latest = undefined;
        this.pins.removeLayer(id);
        source.remove(id);
      },
    };
  }

  private async createThumbnailLayer({ id, data }: ThumbnailLayerProvider, zIndex: number): Promise<MapLayer> {
    const layer = new ThumbnailLayer(this.map, {
      id,
      zIndex,
      photos: data,
      getThumbnail: async ({ thumbnailUrl }) =>
        URL.createObjectURL(await this.archive.getPicture(String(thumbnailUrl))),
      getLabel: (photos: readonly ThumbnailPinData[]) => photos.map(({ title }) => title).join(", "),
      onClick: (pins, place, clusterId) => this.pins.openPhotos(pins, place, clusterId),
    });
    this.pins.addPhotos(id, data);
    return {
      setVisible: (isVisible) => {
        layer.setVisible(isVisible);
        if (!isVisible) this.pins.closeLayer(id);
      },
      dispose: () => {
        this.pins.removeLayer(id);
        layer.dispose();
      },
    };
  }

  /** The colour of the theme counts for lines without one of their own. */
  private createAreaLayer(
    { id, strokeColor, ...style }: AreaStyle & { readonly id: string },
    zIndex: number,
    color: keyof MapColors,
  ): GeoJsonLayer {
    if (strokeColor) return new GeoJsonLayer(this.map, id, zIndex, { ...style, strokeColor });
    const layer = new GeoJsonLayer(this.map, id, zIndex, {
      ...style,
      strokeColor: readMapColors(this.container)[color],
    });
    this.themed.set(id, { layer, color });
    return layer;
  }

  private createBoundaryLayer({ id, data }: ProjectBoundaryLayerProvider, zIndex: number): MapLayer {
    const layer = this.createAreaLayer({ id }, zIndex, "accent");
    // While somebody draws a new one, the old one would only be in the way.
    const update = ({ boundary, drawing }: ReturnType<SiteMapStore["getState"]>) =>
      layer.setData(drawing ? emptyFeatures : toPolygon((data ?? boundary.data)?.coordinates ?? []));
    update(this.store.getState());
    const stop = this.store.subscribe((state, before) => {
      if (state.boundary !== before.boundary || state.drawing !== before.drawing) update(state);
    });
    return {
      setVisible: (isVisible) => layer.setVisible(isVisible),
      dispose: () => {
        stop();
        layer.dispose();
      },
    };
  }

  /** Returns whether the map has the picture then. Layers may share one. */
  private async loadImage(id: string, height: number): Promise<boolean> {
    const known = this.images.get(id);
    if (known) return known;
    const loading = this.addImage(id, height);
    this.images.set(id, loading);
    // The next one who wants it may have more luck.
    if (!(await loading)) this.images.delete(id);
    return loading;
  }

  private async addImage(id: string, height: number): Promise<boolean> {
    const { control } = this.map;
    try {
      const picture = await this.archive.getPicture(id);
      if (this.signal.aborted) return false;
      await loadMapImage(control, id, picture, height);
      return true;
    } catch {
      return false;
    }
  }
}

function showView(map: ExtendedMap, view: InitialView): void {
  if ("center" in view) {
    const [longitude, latitude] = view.center;
    map.control.jumpTo({ center: [longitude, latitude], zoom: view.zoom });
    return;
  }
  const { bounds, padding = 0 } = view;
  const container = map.control.getContainer();
  if (typeof padding === "number") {
    map.showBounds({ bounds, padding }, { animate: false, ...getFreeArea(container) });
    return;
  }
  const { top, bottom, left, right } = padding;
  const isRoomy = container.clientWidth - left - right >= minRoom && container.clientHeight - top - bottom >= minRoom;
  map.showBounds({ bounds, padding: 0 }, { animate: false, ...(isRoomy && { padding }) });
}

/** Whether a layer shows the earth from above, as the app has it: the map service names no tiles of its own. */
function isSatellite(provider: LayerProvider): boolean {
  return provider.type === "tile" && provider.id === "satellite" && provider.tiles.length === 0;
}

/** Keeps what a map shows first clear of the controls above it. */
function getFreeArea({ clientWidth, clientHeight }: HTMLElement): FitBoundsOptions {
  if (clientWidth < compactWidth || clientHeight < compactWidth / 2) return {};
  return { padding: { top: 72, bottom: 64, left: 48, right: 48 + layersWidth } };
}

/** Shows where the project is, with a mark until it has a boundary: the ground alone may have nothing to see there. */
function showPlace(map: ExtendedMap, store: SiteMapStore, place: CoordinateDto): void {
  map.showPlaces([place], { animate: false, maxZoom: townZoom });
  const marker = new Marker({ color: "var(--dxu-accent)" });
  marker.setLngLat([place.longitude, place.latitude]).addTo(map.control);
  store.subscribe(({ boundary }) => {
    if (boundary.data?.coordinates.length) marker.remove();
  });
}
