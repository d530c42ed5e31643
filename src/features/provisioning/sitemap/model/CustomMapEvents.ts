import type { PinRecord } from "#clients/site/siteRecords.ts";
import type { Position } from "#features/provisioning/geo/Coordinate.ts";
import type { PinType } from "#features/provisioning/sitemap/pins/MapPin.ts";
import type { ThumbnailPinData } from "./ThumbnailPinData.ts";

/** What happened to a pin or to a bubble. */
export interface PinLayerEventArgs {
  /** `undefined` for a bubble, which may have pins of several layers. */
  readonly layerId?: string;
  readonly pinType: PinType;
  /** `undefined` for a bubble. */
  readonly pin?: PinRecord | ThumbnailPinData;
  readonly selectedSymbolId?: string;
  /** The bubble. It has this number until the map zooms or its pins change. */
  readonly selectedClusterId?: number;
  /** Where the pointer is, in pixels from the top left corner of the map. */
  readonly pixel?: { readonly x: number; readonly y: number };
  readonly event?: "click" | "dblclick" | "mouseover" | "mouseout";
  /** `undefined` for photos, which have their place in `pin`. */
  readonly position?: Position;
}

/** What happened to a card. */
export interface PopupEventArgs {
  /** A card that goes on to another pin is shown again. */
  readonly event: "PopupClick" | "PopupShow" | "PopupHide";
  /** The pin that the card is about. */
  readonly symbolId: string;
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
  readonly onPopupClick?: (event: PopupEventArgs) => void;
  /** A card opens or closes. */
  readonly onPopupShow?: (event: PopupEventArgs) => void;
}
