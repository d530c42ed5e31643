/** Negative when `a` comes before `b`, positive when after, 0 when the order doesn't tell them apart. */
export type OrderedComparator<T, U = T> = (a: T, b: U) => number;

export function compareNumbers(a: number, b: number): number {
  return a < b ? -1 : a > b ? 1 : 0;
}

/** The order of character codes, the same on every machine. */
export function compareStrings(a: string, b: string): number {
  return a < b ? -1 : a > b ? 1 : 0;
}

/** False before true. */
export function compareBooleans(a: boolean, b: boolean): number {
  return Number(a) - Number(b);
}

/** Compares present values by `compare`; an absent one comes first. */
export function comparePossiblyUndefined<T>(compare: OrderedComparator<T>, a: T | undefined, b: T | undefined): number {
  if (a === undefined) return b === undefined ? 0 : -1;
  return b === undefined ? 1 : compare(a, b);
}

export function compareNumbersOrUndefined(a: number | undefined, b: number | undefined): number {
  return comparePossiblyUndefined(compareNumbers, a, b);
}

export function compareStringsOrUndefined(a: string | undefined, b: string | undefined): number {
  return comparePossiblyUndefined(compareStrings, a, b);
}

export function compareBooleansOrUndefined(a: boolean | undefined, b: boolean | undefined): number {
  return comparePossiblyUndefined(compareBooleans, a, b);
}

/** Orders values by type (boolean, number, string), then by their natural order; other types are all alike. */
export function compareSimpleTypes(a: unknown, b: unknown): number {
  if (typeof a !== typeof b) return compareStrings(typeof a, typeof b);
  if (typeof a === "number") return compareNumbers(a, b as number);
  if (typeof a === "string") return compareStrings(a, b as string);
  if (typeof a === "boolean") return compareBooleans(a, b as boolean);
  return 0;
}

/** Absent lists first, then shorter ones; lists of one length by their first difference. */
export function compareSimpleArrays(a?: readonly unknown[], b?: readonly unknown[]): number {
  if (!a || !b) return Number(a !== undefined) - Number(b !== undefined);
  if (a.length !== b.length) return a.length - b.length;
  for (let i = 0; i < a.length; i++) {
    const order = compareSimpleTypes(a[i], b[i]);
    if (order !== 0) return order;
  }
  return 0;
}
