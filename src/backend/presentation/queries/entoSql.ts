import { QueryBinder } from "#common/query/QueryBinder.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { Id64String } from "#core/ids/Id64.ts";

/** A set of ids for `InVirtualSet`. */
export class IdSet {
  readonly ids: CompressedId64Set;

  /** Takes a compressed set as it is. */
  constructor(ids: Iterable<Id64String> | CompressedId64Set) {
    this.ids = typeof ids === "string" ? ids : CompressedId64Set.sortAndCompress(ids);
  }
}

/** What a query compares with. Ids, GUIDs and dates are texts. */
export type QueryValue = string | number | boolean | IdSet;

/** A piece of EntoSql with the values of its parameters, in their order. `entoSql` makes it. */
export class QueryText {
  readonly text: string;
  readonly values: readonly QueryValue[];

  constructor(text: string, values: readonly QueryValue[] = []) {
    this.text = text;
    this.values = values;
  }

  createBinder(): QueryBinder {
    const binder = new QueryBinder();
    for (const [index, value] of this.values.entries()) {
      if (value instanceof IdSet) binder.bindCompressedIds(index + 1, value.ids);
      else QueryBinder.bind(binder, index + 1, value);
    }
    return binder;
  }
}

/**
 * Writes a piece of a query: entoSql`SELECT ${property} FROM ${entoClass} WHERE EntoInstanceId=${id}`. Pieces become part
 * of the text. All else is bound, so that no value can change what the query does.
 */
export function entoSql(strings: TemplateStringsArray, ...parts: readonly (QueryText | QueryValue)[]): QueryText {
  let text = strings[0];
  const values: QueryValue[] = [];
  for (const [index, part] of parts.entries()) {
    if (part instanceof QueryText) {
      text += part.text;
      values.push(...part.values);
    } else {
      text += "?";
      values.push(part);
    }
    text += strings[index + 1];
  }
  return new QueryText(text, values);
}

/** Sets a separator between pieces, such as " AND ". */
export function joinTexts(pieces: readonly QueryText[], separator: string): QueryText {
  return new QueryText(
    pieces.map(({ text }) => text).join(separator),
    pieces.flatMap(({ values }) => values),
  );
}

/** Writes a name of the schemas, whatever word it is. */
export function writeName(name: string): QueryText {
  if (name.includes("]")) throw new Error(`"${name}" can't be a name`);
  return new QueryText(`[${name}]`);
}
