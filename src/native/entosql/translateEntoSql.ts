import { LRUMap } from "#core/collections/LRUCache.ts";
import { parseEntoSql } from "#native/entosql/syntax/parseEntoSql.ts";
import type { Insert, Pragma } from "#native/entosql/syntax/SyntaxTree.ts";
import type { FileSchemas } from "#native/schema/FileSchemas.ts";
import { type SchemaFinder, type SelectedColumn, SelectTranslator } from "./SelectTranslator.ts";
import { type ParameterUse, writeSql } from "./Sql.ts";

/** A query as one SQL statement. */
export interface TranslatedQuery {
  readonly kind: "query";
  readonly sql: string;
  /** The parameters in the order of their places in the SQL. */
  readonly parameters: readonly ParameterUse[];
  readonly columns: readonly SelectedColumn[];
  /** Whether the text itself says how many rows there are at most. */
  readonly hasLimit: boolean;
}

/** Texts that the schemas of one file were asked for, each with its translation. */
const translations = new WeakMap<FileSchemas, LRUMap<string, TranslatedQuery>>();
/** How many translations are kept for a file. The one that wasn't used for longest goes first. */
const keptTexts = 200;

/**
 * Translates a query; writes and pragmas come back as they were read. `largestBytes`: the length represents bytes that are
 * larger.
 */
export function translateEntoSql(
  text: string,
  schemasOf: SchemaFinder,
  largestBytes?: number,
): TranslatedQuery | Insert | Pragma {
  const schemas = schemasOf("");
  const known = (schemas && translations.get(schemas)) ?? new LRUMap(keptTexts);
  const key = `${largestBytes ?? ""} ${text}`;
  const found = known.get(key);
  if (found) return found;
  const statement = parseEntoSql(text);
  if (statement.kind !== "select") return statement;
  let isMainOnly = true;
  const translator = new SelectTranslator((space) => {
    if (space) isMainOnly = false;
    return schemasOf(space);
  });
  const { sql, columns } = translator.translate(
    statement,
    undefined,
    largestBytes === undefined ? {} : { largestBytes },
  );
  const written = writeSql(sql);
  const translated: TranslatedQuery = {
    kind: "query",
    sql: written.text,
    parameters: written.parameters,
    columns,
    hasLimit: statement.limit !== undefined,
  };
  // Attached files come and go while the main one stays.
  if (schemas && isMainOnly) translations.set(schemas, known.set(key, translated));
  return translated;
}
