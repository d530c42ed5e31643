import type { OrderedComparator } from "#core/collections/compare.ts";
import { Dictionary } from "#core/collections/Dictionary.ts";
import { Guid, type GuidString } from "#core/ids/Guid.ts";

type Entry<V> = { readonly value: V } | { readonly reservation: GuidString };

/**
 * A dictionary for values that take a while to come. Whoever waits for one reserves its key, and stores the value only if
 * nobody else has changed or reserved the entry meanwhile.
 */
export class DictionaryWithReservations<K, V> {
  private readonly entries: Dictionary<K, Entry<V>>;

  constructor(compareKeys: OrderedComparator<K>) {
    this.entries = new Dictionary(compareKeys);
  }

  /** `undefined` for a key that is only reserved. */
  get(key: K): V | undefined {
    const entry = this.entries.get(key);
    return entry && "value" in entry ? entry.value : undefined;
  }

  forEach(visit: (key: K, value: V) => void): void {
    this.entries.forEach((key, entry) => {
      if ("value" in entry) visit(key, entry.value);
    });
  }

  /** Drops the value of the key, and returns the id of the reservation. */
  reserve(key: K): GuidString {
    const reservation = Guid.createValue();
    this.entries.set(key, { reservation });
    return reservation;
  }

  set(key: K, value: V): void {
    this.entries.set(key, { value });
  }

  reservedSet(key: K, value: V, reservationId: GuidString): void {
    if (this.isReserved(key, reservationId)) this.set(key, value);
  }

  reservedDelete(key: K, reservationId: GuidString): void {
    if (this.isReserved(key, reservationId)) this.entries.delete(key);
  }

  private isReserved(key: K, reservationId: GuidString): boolean {
    const entry = this.entries.get(key);
    return entry !== undefined && "reservation" in entry && entry.reservation === reservationId;
  }
}
