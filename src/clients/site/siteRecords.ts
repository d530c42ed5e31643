/** A place on the earth, in degrees. */
export interface CoordinateDto {
  readonly longitude: number;
  readonly latitude: number;
}

/** `low` is south-west, `high` north-east. Across 180°, the longitude of `low` is the greater one. */
export interface BoundingBoxDto {
  readonly low: CoordinateDto;
  readonly high: CoordinateDto;
}

/** The outline of a project's site: a ring, whose last place is the first one again. */
export interface ProjectBoundaryDto {
  readonly coordinates: readonly CoordinateDto[];
  readonly boundingBox?: BoundingBoxDto;
  readonly center?: CoordinateDto;
}

/** A layer that the map service has for a project's site. */
export interface LayerDescription {
  /** "symbol", "tile", "boundary", "gis" or "polygon"; services may know more. */
  readonly type: string;
  readonly layerId: string;
  readonly name?: string;
  /** Layers of one group stand together. */
  readonly groupName?: string;
  /** The id of the picture of its pins, which ends in "_pin". */
  readonly image?: string;
  /** The ring of a polygon. */
  readonly coordinates?: readonly CoordinateDto[];
  readonly fillColor?: string;
  /** From 0 to 1. */
  readonly fillOpacity?: number;
  readonly strokeColor?: string;
  /** The drawings of a layer of sheets. */
  readonly sheets?: readonly SheetRecord[];
  /** Addresses of map tiles, with {z}, {x} and {y} in them. They need no token. */
  readonly tiles?: readonly string[];
}

/** One kind of weather around a project's site. */
export interface WeatherOptions {
  /** The tiles of each picture, with {z}, {x} and {y}. "ts" and "fts" say from when to when it holds, in seconds. */
  readonly animationUrls: readonly string[];
  /** The unit of the values, such as "dBZ" or "celsius". */
  readonly unit: string;
  /** What the colours mean, from the lowest value up. */
  readonly colors: readonly { readonly color: string; readonly value: number }[];
}

/** A drawing, such as a floor plan, at its place. */
export interface SheetRecord {
  readonly name: string;
  readonly imageId: string;
  /** Where the picture's corners lie, from the top left one clockwise. */
  readonly corners: readonly CoordinateDto[];
}

/** A form item at its place, such as an issue. */
export interface PinRecord {
  readonly id: string;
  readonly location: CoordinateDto;
  /** As people know the item. */
  readonly formId: string;
  readonly title: string;
  // Not every kind of item has these.
  readonly assignedTo?: string;
  readonly priority?: string;
  readonly status?: string;
  /** In ISO 8601. */
  readonly dueDate?: string;
  readonly isSynced: boolean;
  /** Ids of pictures. */
  readonly upperLeftIconId?: string;
  readonly upperRightIconId?: string;
  readonly isClosed: boolean;
}

/** A photo of the site, at the place where it was taken. */
export interface PhotoRecord {
  readonly id: string;
  readonly location: CoordinateDto;
  readonly title: string;
  /** Ids of pictures. */
  readonly thumbnailId: string;
  readonly imageId: string;
}

/** What kind of geographic data a project has. */
export interface GisLayerRecord {
  readonly type: string;
  readonly gisInfo: readonly unknown[];
}

/** How a project's geographic data are drawn. Colours are those of CSS. */
export interface GisLayerOptions {
  /** As people know the layer. */
  readonly layerId?: string;
  readonly strokeColor?: string;
  /** In pixels. */
  readonly strokeWidth?: number;
  readonly fillColor?: string;
  /** From 0 to 1. */
  readonly fillOpacity?: number;
}

/** Geographic data in GeoJSON. */
export interface FeatureCollection {
  readonly type: "FeatureCollection";
  readonly features: readonly Feature[];
}

export interface Feature {
  readonly type: "Feature";
  readonly id?: string | number;
  readonly properties: Readonly<Record<string, unknown>> | null;
  readonly geometry: Geometry | null;
}

export interface Geometry {
  readonly type: "Point" | "MultiPoint" | "LineString" | "MultiLineString" | "Polygon" | "MultiPolygon";
  /** Longitude and latitude, in lists as deep as the type has them. */
  readonly coordinates: readonly unknown[];
}

/** How a picture of a place looks. */
export interface SnapshotOptions {
  /** In pixels. */
  readonly width: number;
  readonly height: number;
  /** The zoom level of web maps: 0 shows the earth in 256 pixels, and each further one twice as large. */
  readonly zoom: number;
  /** How large the pin on the place is; 0 for none. */
  readonly pinScale: number;
}

/** A place that was found by its name. */
export interface PlaceRecord {
  readonly name: string;
  /** The code of the country in two letters, as in ISO 3166. */
  readonly country: string;
  /** The part of the country. */
  readonly region?: string;
  readonly location: CoordinateDto;
}
