import type { Storage } from "#native/schema/FileSchemas.ts";

/** A parameter at one place of the SQL text. What it is compared with there says what its value becomes. */
export interface ParameterUse {
  /** Its name, or its 1-based index as decimal text. */
  readonly key: string;
  /** `set`: a list of ids; a point's coordinate: that one of a point. */
  expects: Storage | "set" | "x" | "y" | "z" | undefined;
}

/**
 * SQL text in the making, cheap to put together and written once. A function returns its text at the end, when all that
 * a query reads of a class is known, and with it the tables that the query needs.
 */
export type Sql = string | ParameterUse | (() => Sql) | readonly Sql[];

export interface WrittenSql {
  readonly text: string;
  /** The parameters in the order of their places. */
  readonly parameters: readonly ParameterUse[];
}

/** A parameter. SQLite would prepare a join again for each new value that it sees bare in a condition. */
const parameterSql = "+?";

export function writeSql(sql: Sql): WrittenSql {
  const parameters: ParameterUse[] = [];
  let text = "";
  const write = (part: Sql): void => {
    if (typeof part === "string") text += part;
    else if (typeof part === "function") write(part());
    else if (isList(part)) for (const item of part) write(item);
    else {
      text += parameterSql;
      parameters.push(part);
    }
  };
  write(sql);
  return { text, parameters };
}

/** Sets a text between all items. */
export function joinSql(items: readonly Sql[], separator: string): Sql {
  return items.flatMap((item, index) => (index === 0 ? [item] : [separator, item]));
}

/** A text as SQL writes it. */
export function quoteText(text: string): string {
  return `'${text.replaceAll("'", "''")}'`;
}

function isList(sql: ParameterUse | readonly Sql[]): sql is readonly Sql[] {
  return Array.isArray(sql);
}
