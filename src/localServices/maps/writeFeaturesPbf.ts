/*
 * Encodes the answer to a feature query as protobuf by hand, without generated classes. The bare
 * numbers given to the helpers are field numbers of the format. First come the facts about the
 * whole result, then its columns, then the features, and at last the finished bytes are wrapped in
 * the outer messages. Nested messages all go through writeMessage.
 */
import { BinaryWriter, WireType } from "@bufbuild/protobuf/wire";
import type { FeatureField, FeatureLayer, MapFeature } from "./mapFeatures.ts";
import { type Quantization, type QueryAnswer, quantize } from "./queryFeatures.ts";

const geometryTypes = { esriGeometryPoint: 0, esriGeometryPolyline: 2, esriGeometryPolygon: 3 } as const;
const fieldTypes = {
  esriFieldTypeDouble: 3,
  esriFieldTypeString: 4,
  esriFieldTypeDate: 5,
  esriFieldTypeOID: 6,
} as const;
/** A tenth of a millimetre, for those who don't say. */
const fine: Quantization = { tolerance: 0.0001, left: 0, top: 0 };

/** Writes the result of a query as a `FeatureCollectionPBuffer`. */
export function writeFeaturesPbf(layer: FeatureLayer, answer: QueryAnswer): Uint8Array {
  const { fields, geometryType } = layer;
  // The same quantization must go into the transform and the coordinates, because readers undo the
  // one with the other.
  const quantization = answer.quantization ?? fine;
  const result = new BinaryWriter();
  writeText(result, 1, "OBJECTID");
  writeNumber(result, 7, geometryTypes[geometryType]);
  writeMessage(result, 8, (system) => writeNumber(system, 1, 3857));
  // Left out when false, which is how readers take a missing flag.
  if (answer.exceededTransferLimit) result.tag(9, WireType.Varint).bool(true);
  writeMessage(result, 12, (transform) => {
    const { tolerance, left, top } = quantization;
    writeMessage(transform, 2, (scale) => {
      scale.tag(1, WireType.Bit64).double(tolerance).tag(2, WireType.Bit64).double(tolerance);
    });
    writeMessage(transform, 3, (translate) => {
      translate.tag(1, WireType.Bit64).double(left).tag(2, WireType.Bit64).double(top);
    });
  });
  for (const { name, alias, type } of fields)
    writeMessage(result, 13, (field) => {
      writeText(field, 1, name);
      writeNumber(field, 2, fieldTypes[type]);
      writeText(field, 3, alias);
    });
  for (const feature of answer.features)
    writeMessage(result, 15, (message) => writeFeature(message, feature, layer, quantization));

  // The result is field 1 of a message that is itself field 2 of the collection.
  const collection = new BinaryWriter();
  writeMessage(collection, 2, (query) => query.tag(1, WireType.LengthDelimited).bytes(result.finish()));
  return collection.finish();
}

function writeFeature(
  message: BinaryWriter,
  feature: MapFeature,
  { fields, geometryType }: FeatureLayer,
  quantization: Quantization,
): void {
  // Values carry no names: readers match them to the columns by position, so a null must take its
  // place too.
  for (const field of fields)
    writeMessage(message, 1, (value) => writeValue(value, field, feature.attributes[field.name]));
  writeMessage(message, 2, (geometry) => {
    writeNumber(geometry, 1, geometryTypes[geometryType]);
    const parts = quantize(feature, quantization);
    if (geometryType !== "esriGeometryPoint")
      writeMessage(geometry, 2, (lengths) => {
        // Counts points, not numbers: a part with ten numbers has five points. Single points need
        // no lengths.
        for (const part of parts) lengths.uint32(part.length / 2);
      });
    writeMessage(geometry, 3, (coordinates) => {
      // Zigzag coding keeps small negative numbers short: -1 takes one byte.
      for (const number of parts.flat()) coordinates.sint64(number);
    });
  });
}

/** What has no value is an empty message. */
function writeValue(message: BinaryWriter, { type }: FeatureField, value: string | number | null): void {
  if (value === null) return;
  // Text goes by the value itself, numbers by the type of their column.
  if (typeof value === "string") writeText(message, 1, value);
  else if (type === "esriFieldTypeDouble") message.tag(3, WireType.Bit64).double(value);
  else if (type === "esriFieldTypeDate") message.tag(6, WireType.Varint).int64(value);
  else message.tag(5, WireType.Varint).uint32(value);
}

function writeMessage(writer: BinaryWriter, field: number, write: (message: BinaryWriter) => void): void {
  // A message is preceded by its length, which is known only once it is written: fork sets its
  // bytes apart, and join puts the length before them. When nothing is written, tag and length 0
  // remain.
  writer.tag(field, WireType.LengthDelimited).fork();
  write(writer);
  writer.join();
}

function writeText(writer: BinaryWriter, field: number, text: string): void {
  writer.tag(field, WireType.LengthDelimited).string(text);
}

/**
 * Takes whole numbers from 0 up to 32 bits; the writer throws on others.
 */
function writeNumber(writer: BinaryWriter, field: number, value: number): void {
  writer.tag(field, WireType.Varint).uint32(value);
}
