/*
 * Reads feature answers in Protocol Buffers by hand, without generated classes, and reads and
 * writes single attribute values. Each message has a function that goes through its fields with
 * `readFields` and keeps those it knows; nested messages get a reader of their own over just their
 * bytes. Field numbers stand in the code as plain numbers and must match what the server writes.
 * What an answer leaves out gets its default here, so callers see complete results.
 */
import { BinaryReader, BinaryWriter, WireType } from "@bufbuild/protobuf/wire";

/** How each kind of value is written. */
const valueTypes = {
  string_value: [1, WireType.LengthDelimited],
  float_value: [2, WireType.Bit32],
  double_value: [3, WireType.Bit64],
  sint_value: [4, WireType.Varint],
  uint_value: [5, WireType.Varint],
  int64_value: [6, WireType.Varint],
  uint64_value: [7, WireType.Varint],
  sint64_value: [8, WireType.Varint],
  bool_value: [9, WireType.Varint],
} as const;
export type ValueType = keyof typeof valueTypes;
/**
 * The order matters: `Value.deserialize` finds the type with field number n at index n - 1. A new
 * type must go where its number puts it.
 */
const valueNames = Object.keys(valueTypes) as ValueType[];

export type RawFeatureValue = string | number | boolean;
/** At most one member counts: the last one, in the order of their numbers. */
export type ValueRecord = Readonly<Partial<Record<ValueType, RawFeatureValue | null>>>;

/** An attribute of a feature, in one of nine types. */
export class Value {
  /**
   * Names the member that `value` came from, since a number alone doesn't tell how it was written.
   * Both change together in `set`.
   */
  value_type: ValueType | "none" = "none";
  /** `undefined` when there is none. */
  value: RawFeatureValue | undefined;

  constructor(record: ValueRecord = {}) {
    // Goes through the names in the order of the table, so with `{ sint_value: 1, string_value:
    // "a" }` the number wins. `null` counts as not given.
    for (const name of valueNames) {
      const value = record[name];
      if (value !== undefined && value !== null) this.set(name, value);
    }
  }

  static fromObject(record: ValueRecord): Value {
    return new Value(record);
  }

  /**
   * A given reader is read to its end, so it must hold this one message and nothing after it.
   */
  static deserialize(input: Uint8Array | BinaryReader): Value {
    const reader = input instanceof BinaryReader ? input : new BinaryReader(input);
    const value = new Value();
    readFields(reader, (field, wireType) => {
      const name = valueNames[field - 1];
      // A known number with another wire type is skipped as well; reading it as the wrong type
      // would leave the reader in the middle of a value.
      if (name === undefined || valueTypes[name][1] !== wireType) return false;
      // If several fields follow each other, the last one stays.
      value.set(name, readValue(reader, name));
      return true;
    });
    return value;
  }

  /** Replaces the value, whatever its type was. */
  set(type: ValueType, value: RawFeatureValue): void {
    this.value_type = type;
    this.value = value;
  }

  toObject(): ValueRecord {
    return this.value_type === "none" ? {} : { [this.value_type]: this.value };
  }

  /** Returns the bytes, unless they go to a writer. */
  serialize(): Uint8Array;
  serialize(writer: BinaryWriter): void;
  serialize(target?: BinaryWriter): Uint8Array | undefined {
    const writer = target ?? new BinaryWriter();
    // Zero, `false` and the empty text are written too, because their presence tells the type.
    // Only a value without a type leaves no bytes.
    if (this.value_type !== "none" && this.value !== undefined) writeValue(writer, this.value_type, this.value);
    // A writer that was passed in is left open, since its owner may add more.
    return target ? undefined : writer.finish();
  }
}

export interface PbfField {
  readonly name: string;
  readonly fieldType: number;
  readonly alias: string;
}

export interface PbfGeometry {
  /**
   * `undefined` when the geometry names no type of its own; that of the whole result then holds.
   */
  readonly geometryType: number | undefined;
  /** How many positions each line or ring has. */
  readonly lengths: readonly number[];
  /** Whole numbers, each position but the first of a line by its difference to the one before. */
  readonly coords: Float64Array;
}

export interface PbfFeature {
  /**
   * In the order of the result's `fields`, which is the sole link between a value and its name.
   */
  readonly attributes: readonly Value[];
  readonly geometry?: PbfGeometry;
}

/** Takes whole numbers to coordinates: x and y each by scale and offset. */
export interface PbfTransform {
  /**
   * If not, y counts downwards from the top, and readers turn the sign of its scale.
   */
  readonly isLowerLeftOrigin: boolean;
  readonly scale: readonly [x: number, y: number];
  readonly translate: readonly [x: number, y: number];
}

export interface PbfFeatureResult {
  readonly geometryType: number;
  readonly exceededTransferLimit?: boolean;
  readonly hasZ: boolean;
  readonly hasM: boolean;
  readonly transform?: PbfTransform;
  readonly fields: readonly PbfField[];
  readonly features: readonly PbfFeature[];
}

/** The answer to a query of features, as ArcGIS servers write it in Protocol Buffers. */
export interface FeatureCollectionPBuffer {
  readonly queryResult?: { readonly featureResult?: PbfFeatureResult };
}

/**
 * Shares its name with the interface above: one is the type, the other the value. The numbers of
 * the two tables are those in the answer.
 */
export const FeatureCollectionPBuffer = {
  Value,

  FieldType: {
    esriFieldTypeSmallInteger: 0,
    esriFieldTypeInteger: 1,
    esriFieldTypeSingle: 2,
    esriFieldTypeDouble: 3,
    esriFieldTypeString: 4,
    esriFieldTypeDate: 5,
    esriFieldTypeOID: 6,
    esriFieldTypeGeometry: 7,
    esriFieldTypeBlob: 8,
    esriFieldTypeRaster: 9,
    esriFieldTypeGUID: 10,
    esriFieldTypeGlobalID: 11,
    esriFieldTypeXML: 12,
  },

  GeometryType: {
    esriGeometryTypePoint: 0,
    esriGeometryTypeMultipoint: 1,
    esriGeometryTypePolyline: 2,
    esriGeometryTypePolygon: 3,
    esriGeometryTypeMultipatch: 4,
    esriGeometryTypeNone: 127,
  },

  /** Throws when the bytes are something else. */
  deserialize(bytes: Uint8Array): FeatureCollectionPBuffer {
    let queryResult: FeatureCollectionPBuffer["queryResult"];
    const reader = new BinaryReader(bytes);
    readFields(reader, (field, wireType) => {
      // All but the query result is skipped. Bytes without it give an empty object, by which
      // callers can tell that this is no answer to a query.
      if (field !== 2 || wireType !== WireType.LengthDelimited) return false;
      // `bytes` takes the length and moves the outer reader past the whole message, so what the
      // inner reader does can't disturb it.
      const result = new BinaryReader(reader.bytes());
      let featureResult: PbfFeatureResult | undefined;
      readFields(result, (inner, innerType) => {
        if (inner !== 1 || innerType !== WireType.LengthDelimited) return false;
        featureResult = readFeatureResult(new BinaryReader(result.bytes()));
        return true;
      });
      // An empty object still tells that there was a query result, though one without features.
      queryResult = featureResult ? { featureResult } : {};
      return true;
    });
    return queryResult ? { queryResult } : {};
  },
} as const;

/** Calls `read` for each field of a message. It returns whether it has read the field: all others are skipped. */
function readFields(reader: BinaryReader, read: (field: number, wireType: WireType) => boolean): void {
  // Whoever returns `true` must have read exactly the content of the field, as the next tag is
  // expected right after it. Whoever returns `false` must not have read anything.
  while (reader.pos < reader.len) {
    const [field, wireType] = reader.tag();
    if (wireType === WireType.EndGroup) return;
    if (!read(field, wireType)) reader.skip(wireType, field);
  }
}

/**
 * Fields may come in any order and are gathered first. Those that are not listed are skipped, so
 * additions by the server do no harm.
 */
function readFeatureResult(reader: BinaryReader): PbfFeatureResult {
  // Protocol Buffers may leave out a 0, so a missing type means 0, which is a point.
  let geometryType = 0;
  let exceededTransferLimit: boolean | undefined;
  let [hasZ, hasM] = [false, false];
  let transform: PbfTransform | undefined;
  const fields: PbfField[] = [];
  const features: PbfFeature[] = [];
  readFields(reader, (field) => {
    if (field === 7) geometryType = reader.int32();
    else if (field === 9) exceededTransferLimit = reader.bool();
    else if (field === 10) hasZ = reader.bool();
    else if (field === 11) hasM = reader.bool();
    else if (field === 12) transform = readTransform(new BinaryReader(reader.bytes()));
    else if (field === 13) fields.push(readField(new BinaryReader(reader.bytes())));
    else if (field === 15) features.push(readFeature(new BinaryReader(reader.bytes())));
    else return false;
    return true;
  });
  return {
    geometryType,
    ...(exceededTransferLimit !== undefined && { exceededTransferLimit }),
    hasZ,
    hasM,
    ...(transform && { transform }),
    fields,
    features,
  };
}

/**
 * Starts from a transform that changes nothing but the direction of y, in case parts are missing.
 */
function readTransform(reader: BinaryReader): PbfTransform {
  let isLowerLeftOrigin = false;
  let scale: readonly [number, number] = [1, 1];
  let translate: readonly [number, number] = [0, 0];
  readFields(reader, (field) => {
    // 1 means the lower left; a missing field means the upper left.
    if (field === 1) isLowerLeftOrigin = reader.int32() === 1;
    else if (field === 2) scale = readPair(new BinaryReader(reader.bytes()), 1);
    else if (field === 3) translate = readPair(new BinaryReader(reader.bytes()), 0);
    else return false;
    return true;
  });
  return { isLowerLeftOrigin, scale, translate };
}

/**
 * `missing` stands in for numbers that were left out: 1 for a scale, which would otherwise flatten
 * everything to 0, and 0 for an offset.
 */
function readPair(reader: BinaryReader, missing: number): readonly [number, number] {
  let [x, y] = [missing, missing];
  readFields(reader, (field) => {
    if (field === 1) x = reader.double();
    else if (field === 2) y = reader.double();
    else return false;
    return true;
  });
  return [x, y];
}

function readField(reader: BinaryReader): PbfField {
  let [name, alias, fieldType] = ["", "", 0];
  readFields(reader, (field) => {
    if (field === 1) name = reader.string();
    else if (field === 2) fieldType = reader.int32();
    else if (field === 3) alias = reader.string();
    else return false;
    return true;
  });
  // An empty alias is replaced too, so that there is a label wherever there is a name.
  return { name, fieldType, alias: alias || name };
}

function readFeature(reader: BinaryReader): PbfFeature {
  const attributes: Value[] = [];
  let geometry: PbfGeometry | undefined;
  readFields(reader, (field) => {
    // An attribute without content still adds a `Value`. Dropping it would shift all later ones to
    // the wrong field.
    if (field === 1) attributes.push(Value.deserialize(reader.bytes()));
    else if (field === 2) geometry = readGeometry(new BinaryReader(reader.bytes()));
    else return false;
    return true;
  });
  return geometry ? { attributes, geometry } : { attributes };
}

function readGeometry(reader: BinaryReader): PbfGeometry {
  let geometryType: number | undefined;
  const lengths: number[] = [];
  let coords = new Float64Array();
  readFields(reader, (field, wireType) => {
    if (field === 1) geometryType = reader.int32();
    else if (field === 2 && wireType === WireType.LengthDelimited) {
      // The length has to be read first: only then does `pos` stand at the start of the packed
      // numbers. With a length of 3 read at position 10, `pos` is 11 and the end is 14.
      const end = reader.uint32() + reader.pos;
      while (reader.pos < end) lengths.push(reader.uint32());
    } else if (field === 3 && wireType === WireType.LengthDelimited) coords = readZigZags(reader.bytes());
    else return false;
    return true;
  });
  return { geometryType, lengths, coords };
}

/** Reads signed whole numbers of up to 53 bits. Those of the reader itself would each be a `bigint`. */
function readZigZags(bytes: Uint8Array): Float64Array<ArrayBuffer> {
  // Each number ends with its only byte below 128, so counting these gives the size of the array
  // before anything is decoded. It also bounds the loop: an unfinished number at the end is not
  // read.
  let count = 0;
  for (const byte of bytes) if (byte < 128) count++;
  const numbers = new Float64Array(count);
  let position = 0;
  for (let i = 0; i < count; i++) {
    let value = 0;
    let factor = 1;
    let byte = bytes[position++];
    while (byte >= 128) {
      // Seven bits per byte, the lowest first. Multiplying, rather than shifting, keeps numbers
      // beyond 32 bits intact. The bytes 172 and 2 give 44 + 2 * 128 = 300.
      value += (byte - 128) * factor;
      factor *= 128;
      byte = bytes[position++];
    }
    value += byte * factor;
    // Even numbers stand for positive values and odd ones for negative: 300 becomes 150, and 3
    // becomes -2.
    numbers[i] = value % 2 === 0 ? value / 2 : -(value + 1) / 2;
  }
  return numbers;
}

function readValue(reader: BinaryReader, type: ValueType): RawFeatureValue {
  switch (type) {
    case "string_value":
      return reader.string();
    case "float_value":
      return reader.float();
    case "double_value":
      return reader.double();
    case "sint_value":
      return reader.sint32();
    case "uint_value":
      return reader.uint32();
    case "int64_value":
      // The reader may give a `bigint` here, which couldn't be mixed with other numbers. Beyond 53
      // bits the conversion rounds.
      return Number(reader.int64());
    case "uint64_value":
      return Number(reader.uint64());
    case "sint64_value":
      return Number(reader.sint64());
    case "bool_value":
      return reader.bool();
  }
}

/**
 * The type decides how the value is written, not what it is in JavaScript: 5 as `string_value`
 * becomes the text "5". The tag must come right before its value.
 */
function writeValue(writer: BinaryWriter, type: ValueType, value: RawFeatureValue): void {
  const [field, wireType] = valueTypes[type];
  writer.tag(field, wireType);
  const number = Number(value);
  if (type === "string_value") writer.string(String(value));
  else if (type === "float_value") writer.float(number);
  else if (type === "double_value") writer.double(number);
  else if (type === "sint_value") writer.sint32(number);
  else if (type === "uint_value") writer.uint32(number);
  else if (type === "int64_value") writer.int64(number);
  else if (type === "uint64_value") writer.uint64(number);
  else if (type === "sint64_value") writer.sint64(number);
  else writer.bool(value === true);
}
