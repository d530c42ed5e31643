import { Builder } from "flatbuffers";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { FlatTable } from "#geometry/serialization/FlatTable.ts";

/** How values of one kind are stored in a field of a table. */
interface FieldType<T> {
  /** Only called for fields that are there. */
  read(table: FlatTable, slot: number): T | undefined;
  /** Writes what lies outside of the table, before the table is begun. Returns where it is. */
  store?(builder: Builder, value: T): number;
  add(builder: Builder, slot: number, value: T, stored: number): void;
}

type Fields = Readonly<Record<string, FieldType<unknown>>>;
/** What a table holds. Fields that were never written are `undefined`. */
type ValuesOf<F extends Fields> = {
  readonly [Name in keyof F]?: (F[Name] extends FieldType<infer T> ? T : never) | undefined;
};
export type FlatRecord<Type> = Type extends FlatRecordType<infer F> ? ValuesOf<F> : never;

/**
 * A table of FlatBuffers data with its fields, in the order of their slots. What is stored must stay readable, so fields
 * are only ever added, at the end.
 */
export class FlatRecordType<F extends Fields> {
  private readonly fields: readonly (readonly [string, FieldType<unknown>])[];

  constructor(fields: F) {
    this.fields = Object.entries(fields);
  }

  /** The bytes of a buffer whose root is this table. */
  write(values: ValuesOf<F>): Uint8Array {
    const builder = new Builder(256);
    builder.finish(this.store(builder, values));
    return builder.asUint8Array().slice();
  }

  /** Throws an error that says where the bytes are damaged. */
  read(bytes: Uint8Array): ValuesOf<F> {
    return this.readTable(FlatTable.getRoot(bytes));
  }

  /** The slot of a field, for those who change it in place. */
  slotOf(name: keyof F): number {
    return this.fields.findIndex(([key]) => key === name);
  }

  store(builder: Builder, values: ValuesOf<F>): number {
    const given = this.fields.map(([name, type]) => {
      const value: unknown = values[name];
      return { type, value, stored: value === undefined ? 0 : (type.store?.(builder, value) ?? 0) };
    });
    builder.startObject(this.fields.length);
    for (const [slot, { type, value, stored }] of given.entries())
      if (value !== undefined) type.add(builder, slot, value, stored);
    return builder.endObject();
  }

  readTable(table: FlatTable): ValuesOf<F> {
    const values: Record<string, unknown> = {};
    for (const [slot, [name, type]] of this.fields.entries())
      if (table.has(slot)) values[name] = type.read(table, slot);
    return values as ValuesOf<F>;
  }
}

const addReference = (builder: Builder, slot: number, _value: unknown, stored: number) =>
  builder.addFieldOffset(slot, stored, 0);

export const int32: FieldType<number> = {
  read: (table, slot) => table.getInt32(slot),
  add: (builder, slot, value) => builder.addFieldInt32(slot, value, null),
};

export const uint32: FieldType<number> = {
  read: (table, slot) => table.getInt32(slot) >>> 0,
  add: (builder, slot, value) => builder.addFieldInt32(slot, value, null),
};

export const float64: FieldType<number> = {
  read: (table, slot) => table.getFloat64(slot),
  add: (builder, slot, value) => builder.addFieldFloat64(slot, value, null),
};

export const flag: FieldType<boolean> = {
  read: (table, slot) => table.getBoolean(slot),
  add: (builder, slot, value) => builder.addFieldInt8(slot, value ? 1 : 0, null),
};

/** An id as a 64-bit number. */
export const id64: FieldType<Id64String> = {
  read: (table, slot) => Id64.fromUint32PairObject(table.getUint32Pair(slot)),
  add: (builder, slot, value) => builder.addFieldInt64(slot, BigInt(Id64.fromJSON(value)), null),
};

export const string: FieldType<string> = {
  read: (table, slot) => table.getString(slot),
  store: (builder, value) => builder.createString(value),
  add: addReference,
};

export const int32s: FieldType<ArrayLike<number>> = {
  read: (table, slot) => table.getInt32Array(slot),
  store: (builder, values) => {
    builder.startVector(4, values.length, 4);
    for (let i = values.length - 1; i >= 0; i--) builder.addInt32(values[i]);
    return builder.endVector();
  },
  add: addReference,
};

/** Structs of two unsigned numbers, all behind each other. */
export const uint32Pairs: FieldType<ArrayLike<number>> = {
  read: (table, slot) => {
    const pairs = table.getInt32Array(slot, 2);
    return pairs && new Uint32Array(pairs.buffer);
  },
  store: (builder, values) => {
    builder.startVector(8, values.length / 2, 4);
    for (let i = values.length - 1; i >= 0; i--) builder.addInt32(values[i]);
    return builder.endVector();
  },
  add: addReference,
};

export const bytes: FieldType<Uint8Array> = {
  read: (table, slot) => table.getUint8Array(slot),
  store: (builder, value) => builder.createByteVector(value),
  add: addReference,
};

/** A struct of doubles, in the table itself. */
export function struct(size: number): FieldType<ArrayLike<number>> {
  return {
    read: (table, slot) => table.getStruct(slot, size),
    add: (builder, slot, values) => {
      builder.prep(8, 8 * size);
      for (let i = size - 1; i >= 0; i--) builder.writeFloat64(values[i]);
      builder.addFieldStruct(slot, builder.offset(), 0);
    },
  };
}

/** Structs of doubles, all their numbers behind each other. */
export function structs(size: number): FieldType<ArrayLike<number>> {
  return {
    read: (table, slot) => table.getStructs(slot, size),
    store: (builder, values) => {
      const count = Math.floor(values.length / size);
      builder.startVector(8 * size, count, 8);
      for (let i = count * size - 1; i >= 0; i--) builder.addFloat64(values[i]);
      return builder.endVector();
    },
    add: addReference,
  };
}

export const float64s: FieldType<ArrayLike<number>> = structs(1);

export function record<F extends Fields>(type: FlatRecordType<F>): FieldType<ValuesOf<F>> {
  return {
    read: (table, slot) => {
      const inner = table.getTable(slot);
      return inner && type.readTable(inner);
    },
    store: (builder, values) => type.store(builder, values),
    add: addReference,
  };
}

export function records<F extends Fields>(type: FlatRecordType<F>): FieldType<readonly ValuesOf<F>[]> {
  return {
    read: (table, slot) => table.getTables(slot).map((inner) => type.readTable(inner)),
    store: (builder, list) => {
      const offsets = list.map((values) => type.store(builder, values));
      builder.startVector(4, offsets.length, 4);
      for (const offset of offsets.reverse()) builder.addOffset(offset);
      return builder.endVector();
    },
    add: addReference,
  };
}
