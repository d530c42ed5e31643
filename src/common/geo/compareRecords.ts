/** Whether two numbers differ by less than the tolerance, or both are absent. */
export function areClose(a: number | undefined, b: number | undefined, tolerance: number): boolean {
  return a === b || (a !== undefined && b !== undefined && Math.abs(a - b) < tolerance);
}

/** Whether two lists have equal members in the same order, or both are absent. */
export function areListsEqual<T extends { equals(other: T): boolean }>(
  a: readonly T[] | undefined,
  b: readonly T[] | undefined,
): boolean {
  return a === b || (a !== undefined && a.length === b?.length && a.every((member, i) => member.equals(b[i])));
}

/** The record without the members that are `undefined`. */
export function withoutAbsent<T extends object>(record: T): { [Name in keyof T]?: Exclude<T[Name], undefined> } {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as never;
}
