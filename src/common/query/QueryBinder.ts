/*
 * Gathers the parameters of a query into one record, in which each value stands beside the type
 * that it is bound as. The typed methods convert their value where needed and end in `set`, which
 * checks the key and then writes the entry. `from` and `fromSkippingNullish` go through `bindAll`,
 * which numbers or names the values and lets `bind` pick the typed method for each. `serialize`
 * hands out the record that has been filled so far.
 */
import { toBase64 } from "#common/ipc/binaryJson.ts";
import { DaxelError } from "#core/errors/DaxelError.ts";
import { CompactIdSet } from "#core/ids/CompactIdSet.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { QueryParamType } from "./QueryParamType.ts";

export interface QueryParam {
  readonly type: QueryParamType;
  readonly value: unknown;
}

/** The parameters of a query by name, or by the decimal text of their 1-based index. */
export type SerializedQueryArgs = Readonly<Record<string, QueryParam>>;

/** A parameter's 1-based index, or its name. */
export type ParameterKey = number | string;

/** Binds the parameters of one query, each of them once. */
export class QueryBinder {
  /**
   * Numeric keys turn into their decimal text here. They can't clash with names, since `checkKey`
   * refuses a name that starts with a digit.
   */
  private readonly args: Record<string, QueryParam> = {};

  bindBoolean(key: ParameterKey, value: boolean): this {
    return this.set(key, QueryParamType.Boolean, value);
  }

  bindBlob(key: ParameterKey, bytes: Uint8Array): this {
    return this.set(key, QueryParamType.Blob, toBase64(bytes));
  }

  bindDouble(key: ParameterKey, value: number): this {
    return this.set(key, QueryParamType.Double, value);
  }

  bindId(key: ParameterKey, id: Id64String): this {
    return this.set(key, QueryParamType.Id, id);
  }

  /** The ids may come in any order. */
  bindIdSet(key: ParameterKey, ids: Id64String | Iterable<Id64String>): this {
    if (CompactIdSet.isCompact(ids)) return this.bindCompressedIds(key, CompactIdSet.compress(ids));
    // `set` checks the key again, but checking it here reports a bad key before any of the ids are
    // read.
    this.checkKey(key);
    // A lone id has to be wrapped, as spreading a string would split it into characters. Other
    // iterables are copied because the ids are walked twice, to check and to compress them, and a
    // generator can be walked only once.
    const list = typeof ids === "string" ? [ids] : [...ids];
    for (const entry of list) {
      if (typeof entry === "string" && Id64.isValidId64(entry)) continue;
      DaxelError.throwError({
        daxelErrorId: { scope: "daxel-QueryBinder", key: "invalid-arguments" },
        message: `QueryBinder.bindIdSet: entry ${JSON.stringify(entry)} for parameter "${key}" is not a valid Id64String`,
      });
    }
    return this.set(key, QueryParamType.IdSet, CompressedId64Set.sortAndCompress(list));
  }

  /** Saves the time to read and check the ids, for a set that many queries use. */
  bindCompressedIds(key: ParameterKey, ids: CompressedId64Set): this {
    return this.set(key, QueryParamType.IdSet, ids);
  }

  bindInt(key: ParameterKey, value: number): this {
    return this.set(key, QueryParamType.Integer, value);
  }

  bindLong(key: ParameterKey, value: number): this {
    return this.set(key, QueryParamType.Long, value);
  }

  bindNull(key: ParameterKey): this {
    return this.set(key, QueryParamType.Null, null);
  }

  bindPoint2d(key: ParameterKey, point: Point2d): this {
    return this.set(key, QueryParamType.Point2d, point);
  }

  bindPoint3d(key: ParameterKey, point: Point3d): this {
    return this.set(key, QueryParamType.Point3d, point);
  }

  /** Binds the six coordinates as bytes, low before high. */
  bindRange3d(key: ParameterKey, range: Range3d): this {
    const coordinates = Range3d.toFloat64Array(range);
    const bytes = new DataView(new ArrayBuffer(coordinates.byteLength));
    // `true` asks for little-endian order, whatever the order of the machine. Coordinate 3, the
    // low end of the second corner, starts at byte 24.
    for (const [index, coordinate] of coordinates.entries()) bytes.setFloat64(index * 8, coordinate, true);
    return this.bindBlob(key, new Uint8Array(bytes.buffer));
  }

  bindString(key: ParameterKey, text: string): this {
    return this.set(key, QueryParamType.String, text);
  }

  bindStruct(key: ParameterKey, struct: object): this {
    return this.set(key, QueryParamType.Struct, struct);
  }

  /**
   * Returns the record itself, not a copy, so parameters bound later show up in it too.
   */
  serialize(): SerializedQueryArgs {
    return this.args;
  }

  /** Binds a value as what it is. Numbers go as doubles, and ids as text. */
  static bind(binder: QueryBinder, key: ParameterKey, value: unknown): void {
    // The order of the tests matters. Byte arrays, points and ranges are objects too and would go
    // as structs if that test came first, and `typeof null` is "object" as well. A list gets
    // through only if all its entries are ids: `["0x1"]` becomes an id set, while `["x"]` reaches
    // the error.
    if (typeof value === "boolean") binder.bindBoolean(key, value);
    else if (typeof value === "number") binder.bindDouble(key, value);
    else if (typeof value === "string") binder.bindString(key, value);
    else if (value instanceof Uint8Array) binder.bindBlob(key, value);
    else if (value instanceof Point2d) binder.bindPoint2d(key, value);
    else if (value instanceof Point3d) binder.bindPoint3d(key, value);
    else if (value instanceof Range3d) binder.bindRange3d(key, value);
    else if (isIdList(value)) binder.bindIdSet(key, value);
    else if (value === undefined || value === null) binder.bindNull(key);
    else if (typeof value === "object" && !Array.isArray(value)) binder.bindStruct(key, value);
    else throw new Error("unsupported type");
  }

  /** Binds a list by the places of its values, or an object by the names of its members. */
  static from(values: readonly unknown[] | object | undefined): QueryBinder {
    return bindAll(values, () => true);
  }

  /** Leaves parameters unbound whose value is missing or null. */
  static fromSkippingNullish(values: readonly unknown[] | object | undefined): QueryBinder {
    // Only `undefined` and null are skipped; 0, `false` and empty text are bound.
    return bindAll(values, (value) => value !== undefined && value !== null);
  }

  private set(key: ParameterKey, type: QueryParamType, value: unknown): this {
    // Checked before the write, so a refused key leaves the earlier parameters as they were.
    this.checkKey(key);
    this.args[key] = { type, value };
    return this;
  }

  private checkKey(key: ParameterKey): void {
    // Written as a negation so that NaN, for which every comparison is false, is refused along
    // with 0 and negative numbers.
    if (typeof key === "number" && !(key >= 1)) throw new Error("expect index to be >= 1");
    if (typeof key === "string" && !/^[A-Za-z_]\w*$/.test(key))
      throw new Error("expect named parameter to meet identifier specification");
    // Looks at own members only, so a name such as `toString`, which every object inherits,
    // doesn't count as bound.
    if (Object.hasOwn(this.args, key)) throw new Error(`parameter "${key}" is bound already`);
  }
}

function isIdList(value: unknown): value is Id64String[] {
  // `every` holds for an empty list, so `[]` is bound as an id set without ids.
  return Array.isArray(value) && value.every((entry) => typeof entry === "string" && Id64.isValidId64(entry));
}

function bindAll(values: readonly unknown[] | object | undefined, isBound: (value: unknown) => boolean): QueryBinder {
  const binder = new QueryBinder();
  // `Array.from` visits holes as `undefined`, so places are kept: `[null, "a"]` gives the keys 1
  // and 2, and skipping the null leaves "a" at 2. Without values there are no entries, and the
  // binder stays empty.
  const entries: Iterable<[ParameterKey, unknown]> = Array.isArray(values)
    ? Array.from(values, (value: unknown, index) => [index + 1, value])
    : Object.entries(values ?? {});
  for (const [key, value] of entries) if (isBound(value)) QueryBinder.bind(binder, key, value);
  return binder;
}
