import type { Position } from "#features/provisioning/geo/Coordinate.ts";
import type { MapPin } from "#features/provisioning/sitemap/pins/MapPin.ts";

/** What happened to a pin or to a bubble. */
export interface PinLayerEventArgs {
  /** `undefined` for a bubble, which may have pins of several layers. */
  readonly layerId?: string;
  readonly pin?: MapPin;
  readonly selectedSymbolId?: string;
  readonly selectedClusterId?: number;
  /** Where the pointer is, in pixels from the top left corner of the map. */
  readonly pixel?: { readonly x: number; readonly y: number };
  readonly position: Position;
}

/** Calls that the owner of a map may want. */
export interface CustomMapEvents {
  readonly onSymbolClick?: (event: PinLayerEventArgs) => void;
  readonly onSymbolDoubleClick?: (event: PinLayerEventArgs) => void;
  readonly onSymbolMouseOver?: (event: PinLayerEventArgs) => void;
  readonly onSymbolMouseOut?: (event: PinLayerEventArgs) => void;
  readonly onClusterMouseClick?: (event: PinLayerEventArgs) => void;
  readonly onClusterMouseOver?: (event: PinLayerEventArgs) => void;
  readonly onClusterMouseOut?: (event: PinLayerEventArgs) => void;
  /** Somebody wants to open a form item. Without it the numbers on cards are no links. */
  readonly onPopupClick?: (symbolId: string) => void;
  /** A card opens, or goes on to another pin; `undefined` when it closes. */
  readonly onPopupShow?: (symbolId: string | undefined) => void;
}
