import { VarnixNative } from "#native/VarnixNative.ts";

/** A value of a row, a member of a struct, or an element of a list. */
export class EntoSqlValue {
  /** The member's name; empty for any other value. */
  readonly name: string;
  readonly value: unknown;

  constructor(value: unknown, name = "") {
    this.name = name;
    this.value = value;
  }

  get isNull(): boolean {
    return this.value === null || this.value === undefined;
  }

  /** The members of a struct or point. */
  getStructIterator(): EntoSqlValueIterator {
    return new EntoSqlValueIterator(this.value);
  }

  /** The elements of a list. */
  getArrayIterator(): EntoSqlValueIterator {
    return new EntoSqlValueIterator(this.value);
  }
}

/** Walks over the members of a struct, or over the elements of a list. */
export class EntoSqlValueIterator implements IterableIterator<EntoSqlValue> {
  private readonly values: InstanceType<typeof VarnixNative.EntoSqlValueIterator>;

  constructor(value: unknown) {
    this.values = new VarnixNative.EntoSqlValueIterator(value);
  }

  next(): IteratorResult<EntoSqlValue, undefined> {
    const current = this.values.moveNext() ? this.values.getCurrent() : undefined;
    if (!current) return { done: true, value: undefined };
    return { done: false, value: new EntoSqlValue(current.value, current.name) };
  }

  [Symbol.iterator](): this {
    return this;
  }
}
