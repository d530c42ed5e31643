import type { DocumentTable, FileSchemas } from "#native/schema/FileSchemas.ts";
import { idFromInteger, idToInteger } from "#native/sqlite/ids.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { createTextOrder, type TextOrder } from "./createTextOrder.ts";
import { addSearchLimit } from "./searchLimit.ts";

/**
 * What a function does with the types of its values. `choice`: it returns one of its arguments. `json`: ids written
 * bare go into JSON as text. `ofId` and `toId`: its first argument or its result is an id. `set`: looks a value up in
 * a set of ids. The others return `text`, or any type (`plain`).
 */
export type FunctionKind = "choice" | "json" | "ofId" | "toId" | "set" | "text" | "plain";

const names: Readonly<Record<FunctionKind, string>> = {
  choice: "min max coalesce ifnull nullif iif",
  json: "json_object json_array",
  ofId: "ento_classname idtohex",
  toId: "hextoid",
  set: "invirtualset",
  text: `lower upper trim ltrim rtrim substr substring replace hex quote char concat concat_ws
    group_concat string_agg base36 typeof date time datetime strftime json json_group_array json_group_object
    json_insert json_replace json_set json_remove json_patch json_quote json_type`,
  plain: `count sum total avg abs round sign length octet_length instr unicode julianday unixepoch json_extract
    json_valid json_array_length contains_text text_order acos acosh asin asinh atan atan2 atanh ceil ceiling cos cosh degrees exp floor ln log
    log10 log2 mod pi pow power radians sin sinh sqrt tan tanh trunc`,
};

/** The functions that a query may call, by their names in lower case. */
export const functionKinds: ReadonlyMap<string, FunctionKind> = new Map(
  Object.entries(names).flatMap(([kind, list]) =>
    list.split(/\s+/).map((name) => [name, kind as FunctionKind] as const),
  ),
);

const prepared = new WeakSet<SqliteConnection>();

/** Gives the functions that SQLite lacks to a file, the first time that it is asked a query. */
export function addFunctions(
  connection: SqliteConnection,
  schemasOf: (space: string) => FileSchemas | undefined,
): void {
  if (prepared.has(connection)) return;
  prepared.add(connection);
  addSearchLimit(connection);
  const options = { deterministic: true, useBigIntArguments: true } as const;
  const isInteger = (value: unknown): value is bigint => typeof value === "bigint";
  connection.db.function("idtohex", options, (id) => (isInteger(id) ? idFromInteger(id) : null));
  connection.db.function("hextoid", options, (text) => {
    if (isInteger(text)) return text;
    return typeof text === "string" && /^(0x[0-9a-f]+|0)$/i.test(text) ? idToInteger(text) : null;
  });
  connection.db.function("base36", options, (value) =>
    isInteger(value) ? BigInt.asUintN(64, value).toString(36).toUpperCase() : null,
  );
  // In any case, unlike "LIKE" also for letters beyond ASCII.
  connection.db.function("contains_text", { deterministic: true }, (text, part) =>
    text === null || part === null ? null : Number(foldCase(text).includes(foldCase(part))),
  );
  // What to order texts by, in a language.
  const orders = new Map<unknown, TextOrder>();
  connection.db.function("text_order", { deterministic: true }, (text, locale) => {
    if (typeof text !== "string") return text;
    const order = orders.get(locale) ?? createTextOrder(locale ? String(locale) : undefined);
    orders.set(locale, order);
    return order(text);
  });
  // Documents that are damaged have others in their place.
  connection.db.function("stored_document", (table, id, space) => {
    const document = schemasOf(String(space))?.documents.read(table as DocumentTable, Number(id));
    return document ? JSON.stringify(document) : null;
  });
  connection.db.function("ento_classname", { useBigIntArguments: true }, (id, format, space) => {
    const entoClass = isInteger(id) ? schemasOf(String(space))?.classById(Number(id)) : undefined;
    if (!entoClass) return null;
    return `${entoClass.schema.name}${format === "s.c" ? "." : ":"}${entoClass.name}`;
  });
}

function foldCase(value: unknown): string {
  return String(value).normalize().toLowerCase();
}
