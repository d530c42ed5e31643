import { memberOf, type Value } from "./Value.ts";

export interface NamedValue {
  /** As the query writes it: "Name", "Parent.Id", or an alias. */
  readonly name: string;
  readonly value: Value;
}

/** What a query reads from: a class, a query in parentheses, or a query of a `WITH`. */
export interface Source {
  /** What the query calls it. */
  readonly alias: string | undefined;
  /** The value behind the names that stood between the dots. */
  find(names: readonly string[]): Value | undefined;
  all(): readonly NamedValue[];
}

/** The columns of an inner query, which the SQL calls `c0`, `c1` and so on. */
export class QuerySource implements Source {
  readonly alias: string | undefined;
  private readonly columns: readonly NamedValue[];

  /** `sqlAlias` is what the SQL text calls the query. */
  constructor(alias: string | undefined, sqlAlias: string, columns: readonly NamedValue[]) {
    this.alias = alias;
    let index = 0;
    this.columns = columns.map(({ name, value: { type, columns: sql } }) => ({
      name,
      value: { type, columns: sql.map(() => `${sqlAlias}.c${index++}`) },
    }));
  }

  find(names: readonly string[]): Value | undefined {
    // A column may itself be called "Parent.Id", or be a value that has the member.
    for (let length = names.length; length > 0; length--) {
      const name = names.slice(0, length).join(".").toLowerCase();
      let value = this.columns.find((column) => column.name.toLowerCase() === name)?.value;
      for (const member of names.slice(length)) value = value && memberOf(value, member);
      if (value) return value;
    }
    return undefined;
  }

  all(): readonly NamedValue[] {
    return this.columns;
  }
}
