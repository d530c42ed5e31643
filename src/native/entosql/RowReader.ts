import { Base64EncodedString } from "#common/Base64EncodedString.ts";
import { guidFromBytes, idFromInteger, toPlainInteger } from "#native/sqlite/ids.ts";
import type { SqliteRow, SqliteValue } from "#native/sqlite/SqliteConnection.ts";
import { isoFromJulianDay } from "./julianDay.ts";
import type { SchemaFinder, SelectedColumn } from "./SelectTranslator.ts";
import { typeOfProperty, type ValueType, widthOf } from "./Value.ts";

/** How the values of rows are written. */
export interface RowOptions {
  /** Only says how long bytes are. */
  readonly abbreviateBlobs?: boolean;
  /** Gives the class "Schema.Class" for its id. */
  readonly classIdsToClassNames?: boolean;
  /** Leaves ids in columns that have an alias. */
  readonly doNotConvertClassIdsToClassNamesWhenAliased?: boolean;
  /** Members of structs begin with a small letter. */
  readonly useJsName?: boolean;
  /** Writes bytes as a `Base64EncodedString`, for rows that leave the process. */
  readonly bytesAsText?: boolean;
}

/** What rows are read with, besides their own columns. */
export interface RowContext {
  readonly schemasOf: SchemaFinder;
  /** The whole of an instance by its id and class id. */
  readonly readInstance: (id: bigint, classId: number, space: string) => unknown;
}

/** Beyond it, there are no dates. */
const maxJulianDay = 1e8;

type ValueReader = (row: SqliteRow) => unknown;

/** Turns the rows of a query into values: ids and dates as text, points, structs and lists as plain objects. */
export class RowReader {
  private readonly readers: readonly ValueReader[];

  constructor(columns: readonly SelectedColumn[], options: RowOptions, context: RowContext) {
    let start = 0;
    this.readers = columns.map((column) => {
      const { type } = column.value;
      const classIdsToClassNames = hasClassNames(column, options);
      const reader = createReader(type, start, { ...options, classIdsToClassNames }, context);
      start += widthOf(type);
      return reader;
    });
  }

  read(row: SqliteRow): unknown[] {
    const { readers } = this;
    const values = new Array<unknown>(readers.length);
    for (let i = 0; i < readers.length; i++) values[i] = readers[i](row);
    return values;
  }
}

/** Whether class ids of the column are given as the names of the classes. */
export function hasClassNames({ isAliased }: SelectedColumn, options: RowOptions): boolean {
  const keepsIds = isAliased && options.doNotConvertClassIdsToClassNamesWhenAliased === true;
  return options.classIdsToClassNames === true && !keepsIds;
}

/** `index` is that of the value's first column. */
function createReader(type: ValueType, index: number, options: RowOptions, context: RowContext): ValueReader {
  const { shape, space } = type;
  switch (shape) {
    case "id": {
      // Neighbouring rows often share a model or category: then they share its text too.
      let known = 0n;
      let text = "0";
      return (row) => {
        const value = row[index];
        if (typeof value !== "bigint") return plainValue(value);
        if (value !== known) {
          text = idFromInteger(value);
          known = value;
        }
        return text;
      };
    }
    case "classId":
      return createClassReader(index, space, options.classIdsToClassNames === true ? "." : undefined, context);
    case "boolean":
      return (row) => {
        const value = row[index];
        return typeof value === "bigint" ? value !== 0n : plainValue(value);
      };
    case "dateTime": {
      let known = Number.NaN;
      let text = "";
      return (row) => {
        const value = row[index];
        // A damaged value must not end the query.
        if (typeof value !== "number" || !(Math.abs(value) < maxJulianDay)) return plainValue(value);
        if (value !== known) {
          text = isoFromJulianDay(value);
          known = value;
        }
        return text;
      };
    }
    case "guid":
      return (row) => {
        const value = row[index];
        return value instanceof Uint8Array && value.length === 16 ? guidFromBytes(value) : plainValue(value);
      };
    case "json":
      return (row) => {
        const value = row[index];
        return typeof value === "string" ? parseJson(value, options.bytesAsText === true) : plainValue(value);
      };
    case "point2d":
    case "point3d": {
      const isFlat = shape === "point2d";
      return (row) => {
        const x = row[index];
        if (x === null) return null;
        const point = { x: Number(x), y: Number(row[index + 1]) };
        return isFlat ? point : { ...point, z: Number(row[index + 2]) };
      };
    }
    case "navigation": {
      const readClass = createClassReader(index + 1, space, ":", context);
      return (row) => {
        const id = row[index];
        if (typeof id !== "bigint") return null;
        const relClassName = readClass(row);
        return relClassName === null ? { id: idFromInteger(id) } : { id: idFromInteger(id), relClassName };
      };
    }
    case "instance":
      return (row) => {
        const id = row[index];
        return typeof id === "bigint" ? context.readInstance(id, Number(row[index + 1]), space) : null;
      };
    case "struct":
      return createStructReader(type, index, options, context);
    case "binary":
    case "geometry":
      return (row) => {
        const value = row[index];
        if (typeof value === "bigint") return writeLength(value);
        return value instanceof Uint8Array ? writeBytes(value, options) : value;
      };
    default:
      return (row) => {
        const value = row[index];
        if (typeof value === "string") return value;
        return value instanceof Uint8Array ? writeBytes(value, options) : plainValue(value);
      };
  }
}

/** `separator` stands between the schema's and the class's name; without one, the id is given. */
function createClassReader(
  index: number,
  space: string,
  separator: string | undefined,
  { schemasOf }: RowContext,
): ValueReader {
  const names = new Map<bigint, string>();
  return (row) => {
    const id = row[index];
    if (typeof id !== "bigint") return plainValue(id);
    let name = names.get(id);
    if (name === undefined) {
      const entoClass = separator === undefined ? undefined : schemasOf(space)?.classById(Number(id));
      name = entoClass ? `${entoClass.schema.name}${separator}${entoClass.name}` : idFromInteger(id);
      names.set(id, name);
    }
    return name;
  };
}

/** A struct without any value in it is none. */
function createStructReader(
  { property, space }: ValueType,
  start: number,
  options: RowOptions,
  context: RowContext,
): ValueReader {
  let index = start;
  const members = (property?.members ?? []).map((member) => {
    const type = typeOfProperty(member, space);
    const read = createReader(type, index, options, context);
    index += widthOf(type);
    return { name: options.useJsName === true ? lowerFirst(member.name) : member.name, read };
  });
  return (row) => {
    const struct: Record<string, unknown> = {};
    let isEmpty = true;
    for (const { name, read } of members) {
      const value = read(row);
      if (value === null) continue;
      struct[name] = value;
      isEmpty = false;
    }
    return isEmpty ? null : struct;
  };
}

function writeBytes(bytes: Uint8Array, { abbreviateBlobs, bytesAsText }: RowOptions): unknown {
  if (abbreviateBlobs === true) return writeLength(bytes.length);
  return bytesAsText === true ? Base64EncodedString.fromUint8Array(bytes) : bytes;
}

function writeLength(length: number | bigint): string {
  return `{"bytes":${length}}`;
}

function plainValue(value: SqliteValue): unknown {
  return typeof value === "bigint" ? toPlainInteger(value) : value;
}

/** A stored list that can't be read is given as it is: one such value must not end the query. */
function parseJson(text: string, bytesAsText: boolean): unknown {
  try {
    // Most lists have no bytes in them, and then it takes a fraction of the time.
    const hasBytes = !bytesAsText && text.includes("base64,");
    return JSON.parse(text, hasBytes ? Base64EncodedString.reviver : undefined);
  } catch {
    return text;
  }
}

export function lowerFirst(name: string): string {
  return name.charAt(0).toLowerCase() + name.slice(1);
}
