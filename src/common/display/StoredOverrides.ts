/*
 * Keeps a map of parsed settings by id in step with a list of raw records inside a JSON container
 * that the caller passes in. Lookups and iteration use the map alone, which is filled from the
 * list on construction. A change raises the event first, then updates the map and writes a whole
 * new list under the key. A record with an invalid id, or one for which `read` returns
 * `undefined`, gets no entry in the map, yet can stay in the list.
 */
import type { QoEvent } from "#core/events/QoEvent.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { readRecords } from "#core/json/readRecords.ts";
import { keepOtherMembers } from "./keepOtherMembers.ts";

/** Where overrides are stored: a list under `key`, whose records have the id under `idKey`. */
export interface OverridesStorage<K extends string> {
  readonly container: object;
  readonly key: string;
  readonly idKey: K;
}

type StoredRecord<J, K extends string> = J & { readonly [name in K]?: Id64String };

/** Settings by the ids of what they are for. Changes go into the style's JSON at once. */
export class StoredOverrides<T extends { toJSON(): object }, K extends string> implements Iterable<[Id64String, T]> {
  private readonly storage: OverridesStorage<K>;
  private readonly read: (json: ReturnType<T["toJSON"]>) => T | undefined;
  private readonly onChanged: QoEvent<(id: Id64String, value: T | undefined) => void>;
  private readonly values: Map<Id64String, T>;

  /** `read` returns `undefined` for a record that changes nothing. `onChanged` is raised before each change. */
  constructor(
    storage: OverridesStorage<K>,
    read: (json: ReturnType<T["toJSON"]>) => T | undefined,
    onChanged: QoEvent<(id: Id64String, value: T | undefined) => void>,
  ) {
    this.storage = storage;
    this.read = read;
    this.onChanged = onChanged;
    // Must come last, as `readAll` uses `storage` and `read`.
    this.values = this.readAll(this.records);
  }

  get size(): number {
    return this.values.size;
  }

  get(id: Id64String): T | undefined {
    return this.values.get(id);
  }

  has(id: Id64String): boolean {
    return this.values.has(id);
  }

  /** Invalid ids are ignored. */
  set(id: Id64String, value: T): void {
    if (!Id64.isValid(id)) return;
    this.onChanged.raiseEvent(id, value);
    const records = [...this.records];
    // With duplicates the last record is updated, because `readAll` lets later values win.
    const index = records.findLastIndex((record) => this.idOf(record) === id);
    // The id comes last so that no member of the value's JSON can replace it.
    const next = { ...value.toJSON(), [this.storage.idKey]: id } as unknown as StoredRecord<ReturnType<T["toJSON"]>, K>;
    if (index < 0) records.push(next);
    else
      records[index] = keepOtherMembers(
        records[index],
        { ...this.values.get(id)?.toJSON(), ...this.idRecord(id) },
        next,
      );
    // Must follow the merge, which takes the JSON of the previous value from the map.
    this.values.set(id, value);
    this.store(records);
  }

  /** Returns whether there was one. */
  delete(id: Id64String): boolean {
    if (!this.values.has(id)) return false;
    this.onChanged.raiseEvent(id, undefined);
    this.values.delete(id);
    // Drops all duplicates too; an earlier one left behind would bring the setting back at the
    // next load.
    this.store(this.records.filter((record) => this.idOf(record) !== id));
    return true;
  }

  clear(): void {
    // Goes through `delete` so that listeners hear of each id. Records without a value have no key
    // here and stay stored.
    for (const id of [...this.values.keys()]) this.delete(id);
  }

  /** Replaces everything by stored records, which are kept as they are. */
  reset(records: readonly StoredRecord<ReturnType<T["toJSON"]>, K>[]): void {
    this.clear();
    const known = readRecords(records);
    for (const [id, value] of this.readAll(known)) {
      // The container doesn't have the new records yet when listeners run.
      this.onChanged.raiseEvent(id, value);
      this.values.set(id, value);
    }
    this.store(known);
  }

  [Symbol.iterator](): Iterator<[Id64String, T]> {
    return this.values[Symbol.iterator]();
  }

  private get records(): readonly StoredRecord<ReturnType<T["toJSON"]>, K>[] {
    return readRecords(Reflect.get(this.storage.container, this.storage.key));
  }

  private readAll(records: readonly StoredRecord<ReturnType<T["toJSON"]>, K>[]): Map<Id64String, T> {
    const values = new Map<Id64String, T>();
    for (const record of records) {
      const id = this.idOf(record);
      const value = Id64.isValid(id) ? this.read(record) : undefined;
      // Two records for one id, with values 1 and then 2, give a single entry with 2.
      if (id !== undefined && value) values.set(id, value);
    }
    return values;
  }

  private idOf(record: StoredRecord<ReturnType<T["toJSON"]>, K>): Id64String | undefined {
    return record[this.storage.idKey];
  }

  private idRecord(id: Id64String): object {
    return { [this.storage.idKey]: id };
  }

  private store(records: readonly object[]): void {
    // An empty list is never stored: the key goes away with the last record.
    if (records.length > 0) Reflect.set(this.storage.container, this.storage.key, records);
    else Reflect.deleteProperty(this.storage.container, this.storage.key);
  }
}
