/** A value within a row: a column's, a struct's member or an element of a list. */
export interface EntoSqlValue {
  /** The member's name; empty for an element of a list. */
  readonly name: string;
  readonly value: unknown;
}

/** Walks over the members of a struct or point, or over the elements of a list. */
export class EntoSqlValueIterator {
  private readonly values: readonly EntoSqlValue[];
  private index = -1;

  constructor(value: unknown) {
    if (Array.isArray(value)) this.values = value.map((element: unknown) => ({ name: "", value: element }));
    else if (typeof value !== "object" || value === null || value instanceof Uint8Array) this.values = [];
    else this.values = Object.entries(value).map(([name, member]: [string, unknown]) => ({ name, value: member }));
  }

  moveNext(): boolean {
    if (this.index < this.values.length) this.index++;
    return this.index < this.values.length;
  }

  /** `undefined` before the first `moveNext` and after the last value. */
  getCurrent(): EntoSqlValue | undefined {
    return this.values[this.index];
  }
}
