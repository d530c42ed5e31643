import {
  type FitBoundsOptions,
  GeoJSONSource,
  type GeoJSONSourceSpecification,
  type LayerSpecification,
  Map as MapControl,
  type MapOptions,
  setWorkerUrl,
} from "maplibre-gl";
import workerUrl from "maplibre-gl/dist/maplibre-gl-worker.mjs?url";
import type { CoordinateDto } from "#clients/site/siteRecords.ts";
import { Logger } from "#core/logging/Logger.ts";
import { calculateCoordinateBoundingBox } from "#features/provisioning/geo/BoundingBox.ts";
import { type CameraBounds, normalizeViewportBoundingBox } from "#features/provisioning/geo/camera.ts";
import { siteMapLogCategory } from "#features/provisioning/sitemap/store/siteMapLogCategory.ts";
import "maplibre-gl/dist/maplibre-gl.css";

// A map without a worker leaves all later ones empty, too.
setWorkerUrl(workerUrl);

export const emptyFeatures = { type: "FeatureCollection", features: [] } as const satisfies GeoJSON.GeoJSON;

/** As near as people can get. */
export const maxMapZoom = 21;
/** As near as the map goes by itself. */
export const maxFitZoom = 20;

/** A map whose layers have a stacking order. */
export class ExtendedMap {
  readonly control: MapControl;

  private constructor(control: MapControl) {
    this.control = control;
  }

  /** Resolves as soon as layers can be added. */
  static async create(options: MapOptions, signal: AbortSignal): Promise<ExtendedMap> {
    const control = new MapControl({
      minZoom: 1,
      maxZoom: maxMapZoom,
      attributionControl: false,
      // Pins appear at once.
      fadeDuration: 0,
      // Pins and outlines stand at their places, whatever the angle.
      dragRotate: false,
      pitchWithRotate: false,
      touchPitch: false,
      ...options,
    });
    control.touchZoomRotate.disableRotation();
    control.keyboard.disableRotation();
    signal.addEventListener("abort", () => control.remove(), { once: true });
    // Such as a tile that can't be loaded: the map shows a coarser one.
    control.on("error", ({ error }) => Logger.logInfo(siteMapLogCategory, error.message));
    if (!control.isStyleLoaded()) await control.once("style.load");
    signal.throwIfAborted();
    return new ExtendedMap(control);
  }

  /** Moves the camera until all places can be seen. */
  showPlaces(places: readonly CoordinateDto[], options?: FitBoundsOptions): void {
    if (places.length === 0) return;
    this.showBounds(normalizeViewportBoundingBox(calculateCoordinateBoundingBox(places)), options);
  }

  /** On a small map the margin is smaller, too. */
  showBounds({ bounds, padding }: CameraBounds, options?: FitBoundsOptions): void {
    const { clientWidth, clientHeight } = this.control.getContainer();
    const fitting = Math.min(padding, clientWidth / 8, clientHeight / 8);
    this.control.fitBounds([...bounds], { padding: fitting, maxZoom: maxFitZoom, ...options });
  }

  /** Adds a layer below the first one with a higher number. */
  addLayer(layer: LayerSpecification, zIndex: number): void {
    const above = this.control.getLayersOrder().find((id) => getZIndex(this.control.getLayer(id)?.metadata) > zIndex);
    this.control.addLayer({ ...layer, metadata: { zIndex } }, above);
  }

  /** Adds a source of features, empty at first. */
  addSource(id: string, options?: Omit<GeoJSONSourceSpecification, "type" | "data">): GeoJSONSource {
    this.control.addSource(id, { type: "geojson", data: emptyFeatures, ...options });
    const source = this.control.getSource(id);
    if (!(source instanceof GeoJSONSource)) throw new Error(`The map has no source "${id}"`);
    return source;
  }

  /** Removes layers, and then the source with the id. */
  remove(sourceId: string, layerIds: readonly string[]): void {
    for (const id of layerIds) if (this.control.getLayer(id)) this.control.removeLayer(id);
    if (this.control.getSource(sourceId)) this.control.removeSource(sourceId);
  }
}

/** Layers of the ground have no number: they lie below all others. */
function getZIndex(metadata: unknown): number {
  const { zIndex } = (metadata ?? {}) as { readonly zIndex?: number };
  return zIndex ?? Number.MIN_SAFE_INTEGER;
}
