import { EntoSqlError } from "#native/entosql/syntax/EntoSqlError.ts";
import type { Path } from "#native/entosql/syntax/SyntaxTree.ts";
import type { NamedValue, Source } from "./Source.ts";
import type { Value } from "./Value.ts";

/** A query of a `WITH`, as the queries behind it see it. */
export interface WithQuery {
  readonly sqlName: string;
  readonly columns: readonly NamedValue[];
}

/** What the names in a query mean. An inner query also sees what the outer ones have. */
export class Scope {
  readonly sources: Source[] = [];
  /** The columns of the result, which later clauses may call by their names. */
  results: readonly NamedValue[] = [];
  /** Whether the query reads values of the one around it, and runs again for each of its rows. */
  isCorrelated = false;
  private readonly withQueries = new Map<string, WithQuery>();
  readonly parent: Scope | undefined;

  constructor(parent: Scope | undefined) {
    this.parent = parent;
  }

  addWithQuery(name: string, query: WithQuery): void {
    this.withQueries.set(name.toLowerCase(), query);
  }

  findWithQuery(name: string): WithQuery | undefined {
    return this.withQueries.get(name.toLowerCase()) ?? this.parent?.findWithQuery(name);
  }

  /** The value that a path names. The name in the result leaves out the alias of the source. */
  resolve({ names, at }: Path): NamedValue {
    for (let scope: Scope | undefined = this; scope; scope = scope.parent) {
      const found = scope.findHere(names, at);
      if (found) {
        for (let inner: Scope | undefined = this; inner && inner !== scope; inner = inner.parent)
          inner.isCorrelated = true;
        return found;
      }
    }
    const source = names.length > 1 ? this.findSource(names[0]) : undefined;
    const unknown = names.slice(source ? 1 : 0).join(".");
    throw EntoSqlError.at(at, `Unknown property "${unknown}"${source ? ` of "${names[0]}"` : ""}`);
  }

  findSource(alias: string): Source | undefined {
    const lowerAlias = alias.toLowerCase();
    return this.sources.find((source) => source.alias?.toLowerCase() === lowerAlias) ?? this.parent?.findSource(alias);
  }

  findResult(names: readonly string[]): NamedValue | undefined {
    const name = names.join(".").toLowerCase();
    return this.results.find((result) => result.name.toLowerCase() === name);
  }

  private findHere(names: readonly string[], at: number): NamedValue | undefined {
    if (names.length > 1) {
      const alias = names[0].toLowerCase();
      const members = names.slice(1);
      const value = this.sources.find((source) => source.alias?.toLowerCase() === alias)?.find(members);
      if (value) return { name: members.join("."), value };
    }
    let found: Value | undefined;
    for (const source of this.sources) {
      const value = source.find(names);
      if (value && found) throw EntoSqlError.at(at, `Several sources have a property "${names.join(".")}"`);
      found ??= value;
    }
    return found ? { name: names.join("."), value: found } : this.findResult(names);
  }
}
