import type { ElementGeometryDataEntry } from "#common/element/GeometryStreamProps.ts";
import { CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import { PolyfaceQuery } from "#geometry/mesh/PolyfaceQuery.ts";
import { SolidPrimitive } from "#geometry/solids/SolidPrimitive.ts";
import { appendGeometryParams, updateGeometryParams } from "./appearanceEntries.ts";
import { EGFBAccessors as tables } from "./EGFBAccessors.ts";
import { ElementGeometryBuilder } from "./ElementGeometryBuilder.ts";
import { ElementGeometryOpcode as Opcode } from "./ElementGeometryOpcode.ts";
import * as conversions from "./entryConversions.ts";

const geometryOpcodes: ReadonlySet<number> = new Set([
  Opcode.PointPrimitive,
  Opcode.PointPrimitive2d,
  Opcode.ArcPrimitive,
  Opcode.CurveCollection,
  Opcode.Polyface,
  Opcode.CurvePrimitive,
  Opcode.SolidPrimitive,
  Opcode.BsplineSurface,
]);
const otherGeometricOpcodes: ReadonlySet<number> = new Set([Opcode.BRep, Opcode.TextString, Opcode.Image]);
const appearanceOpcodes: ReadonlySet<number> = new Set([
  Opcode.BasicSymbology,
  Opcode.Fill,
  Opcode.Pattern,
  Opcode.Material,
  Opcode.LineStyleModifiers,
]);

/**
 * The geometry of elements as a list of entries, each a kind and its bytes: shorter than a JSON stream, and faster to
 * read. Conversions return `undefined` for entries of another kind, and throw for damaged ones.
 */
export const ElementGeometry = {
  Builder: ElementGeometryBuilder,

  /** Whether the entry holds a piece of geometry that the geometry library knows. */
  isGeometryQueryEntry: ({ opcode }: ElementGeometryDataEntry): boolean => geometryOpcodes.has(opcode),
  /** Whether the entry can be seen by itself. */
  isGeometricEntry: ({ opcode }: ElementGeometryDataEntry): boolean =>
    geometryOpcodes.has(opcode) || otherGeometricOpcodes.has(opcode),
  /** Whether the entry says how those after it look. */
  isAppearanceEntry: ({ opcode }: ElementGeometryDataEntry): boolean => appearanceOpcodes.has(opcode),
  isCurve,
  isSolid,

  fromGeometryQuery: conversions.fromGeometryQuery,
  toGeometryQuery: conversions.toGeometryQuery,
  toGeometryPart: conversions.toGeometryPart,
  fromSubGraphicRange: conversions.fromSubGraphicRange,
  toSubGraphicRange: conversions.toSubGraphicRange,
  toTextString: conversions.toTextString,
  toImage: conversions.toImage,
  toTextStringGlyphData: conversions.toTextStringGlyphData,
  toTransform: conversions.toTransform,
  updateGeometryParams,
  appendGeometryParams,
} as const;

/** Whether the entry is a line, and no area. */
function isCurve(entry: ElementGeometryDataEntry): boolean {
  const { opcode, data } = entry;
  const { Open } = tables.BoundaryType;
  switch (opcode) {
    case Opcode.PointPrimitive:
      return tables.PointPrimitive.read(data).boundary === Open;
    case Opcode.PointPrimitive2d:
      return tables.PointPrimitive2d.read(data).boundary === Open;
    case Opcode.ArcPrimitive:
      return tables.ArcPrimitive.read(data).boundary === Open;
    case Opcode.CurvePrimitive:
      return true;
    case Opcode.CurveCollection: {
      const curves = conversions.toGeometryQuery(entry);
      return curves instanceof CurveCollection && !curves.isAnyRegion();
    }
    default:
      return false;
  }
}

/** Whether the entry encloses a volume. */
function isSolid(entry: ElementGeometryDataEntry): boolean {
  if (entry.opcode === Opcode.BRep) return (tables.BRepData.read(entry.data).brepType ?? 0) === tables.BRepType.Solid;
  if (entry.opcode !== Opcode.SolidPrimitive && entry.opcode !== Opcode.Polyface) return false;
  const geometry = conversions.toGeometryQuery(entry);
  if (geometry instanceof SolidPrimitive) return geometry.isClosedVolume;
  if (!(geometry instanceof IndexedPolyface)) return false;
  // 0: not specified; 1: open; 2: closed.
  return geometry.expectedClosure === 0
    ? PolyfaceQuery.isPolyfaceClosedByEdgePairing(geometry)
    : geometry.expectedClosure === 2;
}
