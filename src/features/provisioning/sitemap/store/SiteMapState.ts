import { createStore, type StoreApi } from "zustand/vanilla";
import type { ProjectBoundaryDto } from "#clients/site/siteRecords.ts";
import type { Position } from "#features/provisioning/geo/Coordinate.ts";
import type { DrawingMode } from "#features/provisioning/sitemap/drawing/LineDrawingTool.ts";
import type { LayerState } from "#features/provisioning/sitemap/model/LayerState.ts";
import type { MapPin } from "#features/provisioning/sitemap/pins/MapPin.ts";
import type { WeatherLayer } from "#features/provisioning/sitemap/weather/WeatherLayer.ts";

/** Pins whose card is open: one, or all of a bubble. */
export interface OpenedPins {
  readonly pins: readonly MapPin[];
  /** Which of them the card shows. */
  readonly index: number;
  /** Where the card points to. */
  readonly place: Position;
  /** Pixels from the place up to the top of what is drawn there, and down to its foot. */
  readonly extent: readonly [up: number, down: number];
}

export interface PinTooltip {
  readonly title: string;
  /** Where the pointer is, in pixels from the top left corner of the map. */
  readonly pixel: { readonly x: number; readonly y: number };
}

export interface BoundaryState {
  readonly data?: ProjectBoundaryDto;
  readonly isLoading: boolean;
  /** Whether it is known what the service has. */
  readonly isInitialized: boolean;
  readonly error?: string;
  /** Whether it waits on this computer until it can be saved. */
  readonly isUnsaved: boolean;
}

export interface DrawingState {
  readonly mode: DrawingMode;
  readonly cornerCount: number;
  readonly isComplete: boolean;
  readonly canUndo: boolean;
  /** Whether the last corner was refused because edges would have crossed. */
  readonly isRefused: boolean;
}

/** What the controls of a map show. */
export interface SiteMapState {
  /** In the order of the list. */
  readonly layers: readonly LayerState[];
  readonly boundary: BoundaryState;
  readonly opened?: OpenedPins;
  /** Whether pins have neither cards nor tool tips: the owner of the map shows what they are. */
  readonly arePinTooltipsDisabled: boolean;
  /** What is said of the pin under the pointer. */
  readonly tooltip?: PinTooltip;
  /** While somebody draws a boundary. */
  readonly drawing?: DrawingState;
  /** The weather, when the map has it. */
  readonly weather?: WeatherLayer;
  /** Why the project's layers can't be loaded. */
  readonly failure?: string;
}

export type SiteMapStore = StoreApi<SiteMapState>;

export function createSiteMapStore(): SiteMapStore {
  return createStore<SiteMapState>(() => ({
    layers: [],
    arePinTooltipsDisabled: false,
    boundary: { isLoading: false, isInitialized: false, isUnsaved: false },
  }));
}
