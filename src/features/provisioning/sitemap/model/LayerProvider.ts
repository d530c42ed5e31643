import type {
  CoordinateDto,
  FeatureCollection,
  PinRecord,
  ProjectBoundaryDto,
  SheetRecord,
} from "#clients/site/siteRecords.ts";
import type { ThumbnailPinData } from "./ThumbnailPinData.ts";

interface BaseProvider {
  /** Unique among the layers of a map. What somebody chooses for the layer is kept under it. */
  readonly id: string;
  readonly name?: string;
  /** Counts until somebody chooses. Layers are visible unless it is `false`. */
  readonly isVisible?: boolean;
  /** Layers with a larger number are drawn above others. That of the layer's type unless given. */
  readonly zIndex?: number;
  /** The place in the list of layers. */
  readonly orderIndex?: number;
  /** Layers of one group stand together. */
  readonly groupName?: string;
  /** The entry of the list that the layer belongs to. It is the group of layers without `groupName`. */
  readonly parentName?: string;
}

/** Form items at their places, such as issues. */
export interface SymbolLayerProvider extends BaseProvider {
  readonly type: "symbol";
  /** Asked of the map service unless given. */
  readonly data?: readonly PinRecord[];
  /** The pins' picture: an address, the text of an SVG, or an id of the map service. */
  readonly pinImage?: string;
  /** The layer's own icon, in the list and on the cards of its pins. Like `pinImage`. */
  readonly icon?: string;
}

/** What people can do with a photo on its card. */
export interface PhotoPopupOptions {
  readonly buttons?: readonly { readonly label: string; readonly onClick: (photo: ThumbnailPinData) => void }[];
  /** Without it a click on the picture does nothing. */
  readonly onImageClick?: (photo: ThumbnailPinData) => void;
}

/** Photos at the places where they were taken. */
export interface ThumbnailLayerProvider extends BaseProvider {
  readonly type: "thumbnail";
  readonly data: readonly ThumbnailPinData[];
  readonly popupOptions?: PhotoPopupOptions;
}

export interface ProjectBoundaryLayerProvider extends BaseProvider {
  readonly type: "boundary";
  /** The boundary that the map service has unless given. */
  readonly data?: ProjectBoundaryDto;
}

/** CSS colours. Lines without one have that of the theme, and areas without one that of their lines. */
export interface AreaStyle {
  /** From 0 to 1. */
  readonly fillOpacity?: number;
  readonly fillColor?: string;
  readonly strokeColor?: string;
  /** In pixels. */
  readonly strokeWidth?: number;
}

/** An area in colour. */
export interface PolygonLayerProvider extends BaseProvider, AreaStyle {
  readonly type: "polygon";
  /** A ring: its last position is the first one again. */
  readonly data: readonly CoordinateDto[];
}

/** Points, lines and areas of the project's geographic data. */
export interface GeoJsonLayerProvider extends BaseProvider, AreaStyle {
  readonly type: "gis";
  /** Asked of the map service unless given. */
  readonly data?: FeatureCollection;
}

interface RasterProvider extends BaseProvider {
  /** Whether people can make the layer more transparent. */
  readonly showOpacitySlider?: boolean;
}

/** Drawings at their places, such as floor plans. */
export interface SheetLayerProvider extends RasterProvider {
  readonly type: "sheet";
  readonly sheets: readonly SheetRecord[];
}

/** Tiles of another map. */
export interface TileLayerProvider extends RasterProvider {
  readonly type: "tile";
  /** Addresses with {z}, {x} and {y} in them. No token is sent there. */
  readonly tiles: readonly string[];
}

/** The weather, which moves. */
export interface WeatherLayerProvider extends RasterProvider {
  readonly type: "weather";
}

/** Says what a map shows: each provider becomes a layer. */
export type LayerProvider =
  | SymbolLayerProvider
  | ThumbnailLayerProvider
  | ProjectBoundaryLayerProvider
  | PolygonLayerProvider
  | GeoJsonLayerProvider
  | SheetLayerProvider
  | TileLayerProvider
  | WeatherLayerProvider;

/** Makes the class for a type of providers. Plain records with the same members are as good. */
function defineProvider<Provider extends LayerProvider>(
  defaults: Omit<Provider, "id">,
): new (
  id: string,
  options?: Partial<Omit<Provider, "id" | "type">>,
) => Provider {
  function create(id: string, options?: object) {
    return { ...defaults, ...options, id };
  }
  return create as never;
}

export const SymbolLayerProvider = defineProvider<SymbolLayerProvider>({ type: "symbol" });
export const ThumbnailLayerProvider = defineProvider<ThumbnailLayerProvider>({ type: "thumbnail", data: [] });
export const ProjectBoundaryLayerProvider = defineProvider<ProjectBoundaryLayerProvider>({ type: "boundary" });
export const PolygonLayerProvider = defineProvider<PolygonLayerProvider>({ type: "polygon", data: [] });
export const GeoJsonLayerProvider = defineProvider<GeoJsonLayerProvider>({ type: "gis" });
export const SheetLayerProvider = defineProvider<SheetLayerProvider>({ type: "sheet", sheets: [] });
export const TileLayerProvider = defineProvider<TileLayerProvider>({ type: "tile", tiles: [] });
export const WeatherLayerProvider = defineProvider<WeatherLayerProvider>({ type: "weather" });

/** The ids of the layers that map services have. Given as the id of a provider without data, they mean these layers. */
export const LayerProviderType = {
  Pin: "pin",
  DailyLogs: "dailylogs",
  Issues: "issues",
  Observations: "observations",
  Tile: "tile",
  PdfSheet: "pdfgis_sheet",
  PdfMarkup: "pdfgis_markup",
  GeoJson: "gis",
  ProjectBoundary: "projectboundary",
  RFIs: "rfis",
  Satellite: "satellite",
  WorkPackages: "workpackages",
  OtherForms: "otherforms",
  MediaIndexing: "mediaindexing",
  Inspections: "inspections",
  Weather: "Weather",
  Polygon: "polygon",
} as const;

/** The drawing order of the types of layers. */
export const defaultLayerOrdering: Readonly<Record<LayerProvider["type"], number>> = {
  tile: 10,
  weather: 15,
  sheet: 20,
  gis: 40,
  polygon: 50,
  boundary: 60,
  symbol: 70,
  thumbnail: 80,
};
