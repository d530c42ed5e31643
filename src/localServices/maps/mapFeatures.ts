/*
 * Holds the sample data of a feature service: four layers with their fields, their symbols and
 * their features, all built once when the module loads. Places are given in metres from the
 * building, turned into degrees, and then into EPSG:3857, so they fit the marks of the other map
 * services. The layers differ in geometry, renderer and size, and the last one exceeds its own
 * page limit.
 */
import { WebMercator } from "#common/geo/WebMercator.ts";
import { groundHeight, marks, offsetFromBuilding } from "./madeUpPlace.ts";

export interface FeatureField {
  readonly name: string;
  readonly alias: string;
  readonly type: "esriFieldTypeOID" | "esriFieldTypeString" | "esriFieldTypeDouble" | "esriFieldTypeDate";
}

/**
 * Holds metres of EPSG:3857 in features, but metres east and north of the building where it is
 * passed to toPositions.
 */
type Position = readonly [x: number, y: number];

export interface MapFeature {
  /**
   * The keys are the names of the layer's fields. Null stands for a missing value, as with the
   * survey date of the second mark; other dates are milliseconds, as Date.UTC returns them.
   */
  readonly attributes: Readonly<Record<string, string | number | null>>;
  /** In metres of EPSG:3857. A point has one part with one position; rings end where they begin. */
  readonly parts: readonly (readonly Position[])[];
}

export interface FeatureLayer {
  readonly name: string;
  readonly geometryType: "esriGeometryPoint" | "esriGeometryPolyline" | "esriGeometryPolygon";
  readonly fields: readonly FeatureField[];
  /**
   * Typed loosely, so the compiler does not notice when a field named in a renderer is missing
   * from the fields. The class breaks read "area": Garden with 2500 falls under the limit of 5000,
   * Yard with 9600 above it.
   */
  readonly renderer: object;
  /**
   * Both the usual and the largest size of a page in queryFeatures. The 1600 stakes at 250 a page
   * need seven pages, the last with 100.
   */
  readonly maxRecordCount: number;
  /**
   * Pages are cut from this order, so it has to stay the same between requests. The areas of the
   * plots are typed in and must follow their rings: Yard is 100 by 100 m less a hole of 20 by 20
   * m, hence 9600.
   */
  readonly features: readonly MapFeature[];
}

/**
 * Every layer has this field, and its features number it from 1.
 */
const idField: FeatureField = { name: "OBJECTID", alias: "OBJECTID", type: "esriFieldTypeOID" };
const nameField: FeatureField = { name: "name", alias: "Name", type: "esriFieldTypeString" };

/** The same marks that all map services have, a path, two plots, and more stakes than one answer may hold. */
export const featureLayers: readonly FeatureLayer[] = [
  {
    name: "Marks",
    geometryType: "esriGeometryPoint",
    maxRecordCount: 1000,
    fields: [
      idField,
      nameField,
      { name: "kind", alias: "Kind", type: "esriFieldTypeString" },
      { name: "height", alias: "Height", type: "esriFieldTypeDouble" },
      { name: "surveyed", alias: "Surveyed", type: "esriFieldTypeDate" },
    ],
    renderer: {
      type: "uniqueValue",
      field1: "kind",
      defaultSymbol: marker([120, 120, 120, 255]),
      uniqueValueInfos: [
        { value: "corner", label: "Corners", symbol: marker([200, 30, 30, 255]) },
        { value: "tree", label: "Trees", symbol: marker([20, 120, 40, 255]) },
        { value: "well", label: "Wells", symbol: marker([20, 60, 200, 255]) },
      ],
    },
    features: marks.map(({ id, name, kind, longitude, latitude }) => ({
      attributes: {
        OBJECTID: id,
        name,
        kind,
        height: groundHeight(longitude, latitude),
        surveyed: id === 2 ? null : Date.UTC(2024, 4, id, 12),
      },
      parts: [[toMercator(longitude, latitude)]],
    })),
  },
  {
    name: "Paths",
    geometryType: "esriGeometryPolyline",
    maxRecordCount: 1000,
    fields: [idField, nameField],
    renderer: {
      type: "simple",
      symbol: { type: "esriSLS", style: "esriSLSSolid", color: [90, 70, 40, 255], width: 2 },
    },
    features: [
      {
        attributes: { OBJECTID: 1, name: "To the <b>well</b>" },
        parts: [toPositions([-100, -60], [20, -60], [20, -20]), toPositions([40, -20], [100, -20])],
      },
    ],
  },
  {
    name: "Plots",
    geometryType: "esriGeometryPolygon",
    maxRecordCount: 1000,
    fields: [idField, nameField, { name: "area", alias: "Area", type: "esriFieldTypeDouble" }],
    renderer: {
      type: "classBreaks",
      field: "area",
      minValue: 0,
      classBreakInfos: [
        { classMaxValue: 5000, label: "Small", symbol: fill([240, 200, 80, 160]) },
        { classMaxValue: 1e6, label: "Large", symbol: fill([120, 180, 90, 160]) },
      ],
    },
    features: [
      {
        attributes: { OBJECTID: 1, name: "Yard", area: 9600 },
        // Outer rings run clockwise, holes the other way.
        parts: [
          toPositions([-20, -20], [-20, 80], [80, 80], [80, -20], [-20, -20]),
          toPositions([40, 40], [60, 40], [60, 60], [40, 60], [40, 40]),
        ],
      },
      {
        attributes: { OBJECTID: 2, name: "Garden", area: 2500 },
        parts: [toPositions([-80, 0], [-80, 50], [-30, 50], [-30, 0], [-80, 0])],
      },
    ],
  },
  {
    name: "Stakes",
    geometryType: "esriGeometryPoint",
    maxRecordCount: 250,
    fields: [idField],
    renderer: { type: "simple", symbol: marker([60, 60, 60, 255]) },
    features: Array.from({ length: 1600 }, (_, i) => ({
      attributes: { OBJECTID: i + 1 },
      parts: [toPositions([(i % 40) * 10 - 200, Math.floor(i / 40) * 10 - 200])],
    })),
  },
];

/**
 * The list above calls this while the module loads. That works because function declarations are
 * hoisted; a constant with an arrow function down here would not be ready yet.
 */
function marker(color: readonly number[]) {
  const outline = { type: "esriSLS", style: "esriSLSSolid", color: [255, 255, 255, 255], width: 1 };
  return { type: "esriSMS", style: "esriSMSCircle", color, size: 8, angle: 0, xoffset: 0, yoffset: 0, outline };
}

/**
 * The fourth number of a colour is its opacity up to 255, so the plots with 160 let about 63% of
 * their colour cover the map.
 */
function fill(color: readonly number[]) {
  const outline = { type: "esriSLS", style: "esriSLSSolid", color: [60, 60, 60, 255], width: 1 };
  return { type: "esriSFS", style: "esriSFSSolid", color, outline };
}

/**
 * Lengths grow on the way: at this latitude EPSG:3857 stretches by about 1.5, so stakes 10 m apart
 * on the ground lie some 15 m apart here. Sizes measured in these positions are not ground sizes.
 */
function toMercator(longitude: number, latitude: number): Position {
  return [WebMercator.getEPSG3857X(longitude), WebMercator.getEPSG3857Y(latitude)];
}

/** Returns the positions of points given by metres to the east and to the north of the building. */
function toPositions(...offsets: readonly Position[]): Position[] {
  // Equal offsets give equal positions, so a ring that repeats its first offset at the end stays
  // closed.
  return offsets.map(([east, north]) => {
    const { longitude, latitude } = offsetFromBuilding(east, north);
    return toMercator(longitude, latitude);
  });
}
