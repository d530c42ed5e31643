/*
 * Turns the two kinds of ArcGIS answers, Protocol Buffers and JSON, into one common form, or draws
 * them straight to a canvas. Attributes of both go through `createRecord`, and geometries of both
 * become a `FeatureShape`, so what follows needn't know the format. Coordinates stay as the answer
 * has them: the transform that takes them to metres travels beside them, in `toWorld` or in
 * `renderer.transform`. Drawing goes feature by feature, with the attributes for the symbol set
 * before the shape is drawn.
 */
import { isRecord } from "#core/json/isRecord.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { ArcGisSimpleSymbologyRenderer } from "#features/maps/symbols/ArcGisSymbologyRenderer.ts";
import type { FeatureCanvasRenderer } from "#features/maps/symbols/FeatureCanvasRenderer.ts";
import type { PixelTransform } from "#features/maps/symbols/FeatureGeometryBaseRenderer.ts";
import { readJsonList } from "#frontend/maps/imagery/readJsonList.ts";
import { StandardTypeNames } from "#frontend/property/PropertyDescription.ts";
import { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { PropertyValueFormat } from "#frontend/property/PropertyValue.ts";
import type { ArcGisResponseData } from "./ArcGisFeatureResponse.ts";
import { FeatureCollectionPBuffer, type PbfField, type Value } from "./EsriPbf.ts";
import { FeatureInfoReader } from "./FeatureInfoReader.ts";

/** The geometry of a feature, in the same form for all answers. */
export interface FeatureShape {
  /**
   * Multipoints are points too, and a polygon with all its rings is one area.
   */
  readonly kind: "point" | "path" | "area";
  /** How many positions each line or ring has. */
  readonly lengths: readonly number[];
  /**
   * Numbers of all lines or rings in one flat list, without gaps. The next line starts `length *
   * stride` numbers after the start of the one before.
   */
  readonly coordinates: ArrayLike<number>;
  /**
   * Numbers per position: x and y come first, and z or m may follow. With a stride of 3, the
   * second position starts at index 3.
   */
  readonly stride: number;
  /** Whether each position is given by its difference to the one before. */
  readonly isRelative: boolean;
}

/** A feature in the same form for all answers. */
export interface ReadFeature {
  readonly attributes: readonly PropertyRecord[];
  /**
   * Missing when there is no geometry or its type can't be drawn. The attributes are kept even
   * then.
   */
  readonly shape?: FeatureShape;
}

export interface FeatureList {
  readonly features: readonly ReadFeature[];
  /** Takes the positions to metres of EPSG:3857. */
  readonly toWorld: PixelTransform;
}

/**
 * For answers without a transform, whose coordinates are taken as they are.
 */
const asIs: PixelTransform = { scaleX: 1, scaleY: 1, x: 0, y: 0 };
const { GeometryType, FieldType } = FeatureCollectionPBuffer;
/**
 * Turns the table of names to numbers around, so that 5 gives `esriFieldTypeDate`. From there on,
 * both formats know types by the same names.
 */
const fieldTypeNames = new Map<number, string>(Object.entries(FieldType).map(([name, type]) => [type, name]));
/**
 * Types that are not listed here are shown as text.
 */
const typeNames: Readonly<Record<string, string>> = {
  esriFieldTypeSmallInteger: StandardTypeNames.Int,
  esriFieldTypeInteger: StandardTypeNames.Int,
  esriFieldTypeOID: StandardTypeNames.Int,
  esriFieldTypeSingle: StandardTypeNames.Double,
  esriFieldTypeDouble: StandardTypeNames.Double,
  esriFieldTypeDate: StandardTypeNames.DateTime,
};
/** What no text can show. */
const hiddenTypes = ["esriFieldTypeGeometry", "esriFieldTypeBlob", "esriFieldTypeRaster"];

/** What readers of both kinds of answers share. */
export abstract class ArcGisBaseFeatureReader extends FeatureInfoReader {
  /** `undefined` for what can't be shown. A value without content has a record without one. */
  protected createRecord(name: string, alias: string, type: string, raw: unknown): PropertyRecord | undefined {
    if (hiddenTypes.includes(type)) return undefined;
    const typename = typeNames[type] ?? StandardTypeNames.String;
    const property = { name, displayLabel: alias, typename };
    // Zero, `false` and the empty text are values and go on; only a missing value ends here, so
    // that the property is still listed with its label.
    if (raw === undefined || raw === null)
      return new PropertyRecord({ valueFormat: PropertyValueFormat.Primitive }, property);
    // A date counts as one only when it comes as a number, which is taken as milliseconds since
    // 1970. A date that comes as text stays text, as `new Date` might read it differently or not
    // at all.
    const isNumber = typeof raw === "number";
    const value =
      type === "esriFieldTypeDate" && isNumber
        ? new Date(raw)
        : isNumber
          ? this.toFixedWithoutPadding(raw)
          : typeof raw === "boolean"
            ? raw
            : String(raw);
    const displayValue = this.getDisplayValue(typename, value);
    return new PropertyRecord({ valueFormat: PropertyValueFormat.Primitive, value, displayValue }, property);
  }
}

/** Reads answers in Protocol Buffers. */
export class ArcGisPbfFeatureReader extends ArcGisBaseFeatureReader {
  /**
   * Gives the numbers of Protocol Buffers the names that `getKind` knows. Unknown numbers become
   * `esriGeometryNull`, which is not drawn.
   */
  getArcGisFeatureGeometryType(pbfGeometryType: number): string {
    switch (pbfGeometryType) {
      case GeometryType.esriGeometryTypeMultipatch:
        return "esriGeometryMultiPatch";
      case GeometryType.esriGeometryTypeMultipoint:
        return "esriGeometryMultipoint";
      case GeometryType.esriGeometryTypePoint:
        return "esriGeometryPoint";
      case GeometryType.esriGeometryTypePolygon:
        return "esriGeometryPolygon";
      case GeometryType.esriGeometryTypePolyline:
        return "esriGeometryPolyline";
      default:
        return "esriGeometryNull";
    }
  }

  /**
   * An unknown type number gives an empty type name, which `createRecord` treats as text.
   */
  getFeatureAttribute({ name, alias, fieldType }: PbfField, { value }: Value): PropertyRecord | undefined {
    return this.createRecord(name, alias, fieldTypeNames.get(fieldType) ?? "", value);
  }

  /** Chooses the symbol for a feature. */
  applySymbologyAttributes(
    symbologyRenderer: ArcGisSimpleSymbologyRenderer | undefined,
    { attributes }: { readonly attributes?: readonly Value[] },
    fields: readonly PbfField[],
  ): void {
    const wanted = symbologyRenderer?.rendererFields;
    if (!wanted || wanted.length === 0 || !attributes || attributes.length === 0) return;
    const values: Record<string, unknown> = {};
    for (const [index, value] of attributes.entries()) {
      // Values carry no names: the value at index 2 belongs to the field at index 2. Once the
      // fields run out, no later value can have one either, so the loop ends.
      const field = fields.at(index);
      if (!field) {
        Logger.logError(logCategory, "Error while read feature info data: fields metadata missing");
        break;
      }
      // Takes just the fields that the symbols depend on, and leaves out those without a value.
      if (wanted.includes(field.name) && value.value !== undefined) values[field.name] = value.value;
    }
    symbologyRenderer.setActiveFeatureAttributes(values);
  }

  readFeatures(data: FeatureCollectionPBuffer): FeatureList {
    const result = data.queryResult?.featureResult;
    return {
      toWorld: readPbfTransform(data),
      features: (result?.features ?? []).map(({ attributes, geometry }) => {
        // Pairs values with fields by position. The empty list makes `flatMap` drop values without
        // a field and types that can't be shown.
        const records = attributes.flatMap((value, i) => {
          const field = result?.fields.at(i);
          return (field && this.getFeatureAttribute(field, value)) ?? [];
        });
        // A geometry may name its own type; otherwise that of the whole result holds. Because of
        // `||`, a 0 counts as not given, just like `undefined`. Without any type, 127 stands for
        // no geometry.
        const kind = getKind(
          this.getArcGisFeatureGeometryType(geometry?.geometryType || (result?.geometryType ?? 127)),
        );
        if (!geometry || !kind) return { attributes: records };
        const stride = getPbfStride(data);
        const { lengths, coords } = geometry;
        return { attributes: records, shape: { kind, lengths, coordinates: coords, stride, isRelative: true } };
      }),
    };
  }

  /** Draws all features. `toPixels` takes metres of EPSG:3857 to the canvas. */
  async render(
    data: FeatureCollectionPBuffer,
    renderer: FeatureCanvasRenderer,
    toPixels: PixelTransform,
  ): Promise<void> {
    const result = data.queryResult?.featureResult;
    if (!result) return;
    // Joined once for all features, so that the raw numbers of the answer can be handed over
    // without being converted first.
    renderer.transform = combine(readPbfTransform(data), toPixels);
    const stride = getPbfStride(data);
    for (const feature of result.features) {
      const { geometry } = feature;
      const kind = getKind(this.getArcGisFeatureGeometryType(geometry?.geometryType || result.geometryType));
      if (!geometry || !kind) continue;
      // Has to come before the drawing of the same feature, since the symbol depends on its
      // attributes. The drawing is awaited, so the next feature doesn't change them meanwhile.
      this.applySymbologyAttributes(renderer.symbolRenderer, feature, result.fields);
      const shape = { kind, lengths: geometry.lengths, coordinates: geometry.coords, stride, isRelative: true };
      await renderShape(renderer, shape);
    }
  }
}

/** Reads answers in JSON. */
export class ArcGisJsonFeatureReader extends ArcGisBaseFeatureReader {
  readFeatures(data: Readonly<Record<string, unknown>>): FeatureList {
    const fields = readJsonList(data.fields);
    // Where there is a transform, positions are differences, as in the other format; without one
    // they are absolute.
    const isRelative = isRecord(data.transform);
    return {
      toWorld: readJsonTransform(data),
      features: readJsonList(data.features).map(({ attributes, geometry }) => {
        const values = isRecord(attributes) ? attributes : {};
        // Goes by the list of fields, which sets the order of the records and gives their labels
        // and types. Attributes that no field describes are left out.
        const records = fields.flatMap(({ name, alias, type }) => {
          const key = String(name);
          // Tests for the key and not the value: an attribute that is `null` still gets a record,
          // while one that the feature doesn't have gets none.
          if (!(key in values)) return [];
          return this.createRecord(key, String(alias ?? name), String(type), values[key]) ?? [];
        });
        const shape = readJsonShape(geometry, isRelative);
        return shape ? { attributes: records, shape } : { attributes: records };
      }),
    };
  }

  async render(
    data: Readonly<Record<string, unknown>>,
    renderer: FeatureCanvasRenderer,
    toPixels: PixelTransform,
  ): Promise<void> {
    renderer.transform = combine(readJsonTransform(data), toPixels);
    const isRelative = isRecord(data.transform);
    for (const { attributes, geometry } of readJsonList(data.features)) {
      const shape = readJsonShape(geometry, isRelative);
      if (!shape) continue;
      // Set for each feature that is drawn, and emptied when it has no attributes, so that those
      // of the feature before don't decide its symbol.
      renderer.symbolRenderer.setActiveFeatureAttributes(isRecord(attributes) ? attributes : {});
      await renderShape(renderer, shape);
    }
  }
}

/** Reads the features of either kind of answer. */
export function readFeatures(response: ArcGisResponseData, floatPrecision?: number): FeatureList {
  // The casts below hold because they repeat this very test. The precision has to be set before
  // reading, as numbers are rounded while the records are made.
  const reader = response.format === "pbf" ? new ArcGisPbfFeatureReader() : new ArcGisJsonFeatureReader();
  reader.floatPrecision = floatPrecision;
  if (response.format === "pbf") return (reader as ArcGisPbfFeatureReader).readFeatures(response.data);
  return (reader as ArcGisJsonFeatureReader).readFeatures(response.data);
}

/**
 * Points need no lengths, as each position stands for itself. For paths, the third argument tells
 * whether to fill them.
 */
export async function renderShape(
  renderer: FeatureCanvasRenderer,
  { kind, lengths, coordinates, stride, isRelative }: FeatureShape,
): Promise<void> {
  if (kind === "point") await renderer.renderPoints(coordinates, stride, isRelative);
  else await renderer.renderPath(lengths, coordinates, kind === "area", stride, isRelative);
}

/** Returns what does first the one, then the other. */
export function combine(first: PixelTransform, second: PixelTransform): PixelTransform {
  // The second scale applies to the first offset too. With scale 2 and offset 10, then scale 0.5
  // and offset 3, x = 4 becomes 18 and then 12; joined, scale 1 and offset 8 give 12 as well.
  return {
    scaleX: first.scaleX * second.scaleX,
    scaleY: first.scaleY * second.scaleY,
    x: first.x * second.scaleX + second.x,
    y: first.y * second.scaleY + second.y,
  };
}

const logCategory = "MapLayersFormats.ArcGISFeature";

/**
 * `undefined` for types that can't be drawn, such as multipatches. Callers then leave out the
 * shape.
 */
function getKind(geometryType: string): FeatureShape["kind"] | undefined {
  if (geometryType === "esriGeometryPoint" || geometryType === "esriGeometryMultipoint") return "point";
  if (geometryType === "esriGeometryPolyline") return "path";
  return geometryType === "esriGeometryPolygon" ? "area" : undefined;
}

/**
 * Both z and m follow x and y in the same list, so a wrong stride would shift all positions after
 * the first.
 */
function getPbfStride({ queryResult }: FeatureCollectionPBuffer): number {
  const { hasZ = false, hasM = false } = queryResult?.featureResult ?? {};
  return 2 + Number(hasZ) + Number(hasM);
}

function readPbfTransform({ queryResult }: FeatureCollectionPBuffer): PixelTransform {
  const transform = queryResult?.featureResult?.transform;
  if (!transform) return asIs;
  const { scale, translate, isLowerLeftOrigin } = transform;
  // Counted from the upper left, y grows downwards, while in the world it grows upwards. With
  // scale 2 and offset 100, y = 10 becomes 80, but 120 from the lower left.
  const scaleY = isLowerLeftOrigin ? scale[1] : -scale[1];
  return { scaleX: scale[0], scaleY, x: translate[0], y: translate[1] };
}

function readJsonTransform({ transform }: Readonly<Record<string, unknown>>): PixelTransform {
  if (!isRecord(transform) || !Array.isArray(transform.scale) || !Array.isArray(transform.translate)) return asIs;
  const [scaleX, scaleY] = transform.scale.map(Number);
  const [x, y] = transform.translate.map(Number);
  // Any origin other than `lowerLeft`, also a missing one, counts as the upper left, as it does
  // for Protocol Buffers.
  return { scaleX, scaleY: transform.originPosition === "lowerLeft" ? scaleY : -scaleY, x, y };
}

/**
 * Tells the type by the member that is there, not by a name. Returns `undefined` when none of them
 * fits.
 */
function readJsonShape(geometry: unknown, isRelative: boolean): FeatureShape | undefined {
  if (!isRecord(geometry)) return undefined;
  if (typeof geometry.x === "number")
    return { kind: "point", lengths: [], coordinates: [geometry.x, Number(geometry.y)], stride: 2, isRelative };
  if (Array.isArray(geometry.points)) return flatten("point", [geometry.points], isRelative);
  if (Array.isArray(geometry.paths)) return flatten("path", geometry.paths, isRelative);
  return Array.isArray(geometry.rings) ? flatten("area", geometry.rings, isRelative) : undefined;
}

/**
 * Joins the parts into one list. Only x and y are taken, so the stride is 2 even if positions have
 * more numbers.
 */
function flatten(kind: FeatureShape["kind"], parts: readonly unknown[], isRelative: boolean): FeatureShape {
  const coordinates: number[] = [];
  const lengths = parts.map((part) => {
    const positions = Array.isArray(part) ? part : [];
    // A position that can't be read still adds two numbers, `NaN`, so that `lengths` and
    // `coordinates` keep in step.
    for (const position of positions) coordinates.push(Number(position?.[0]), Number(position?.[1]));
    return positions.length;
  });
  return { kind, lengths, coordinates, stride: 2, isRelative };
}
