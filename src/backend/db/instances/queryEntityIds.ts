import { checkClassName } from "#backend/db/classes/checkClassName.ts";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { QueryBinder } from "#common/query/QueryBinder.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { Id64String } from "#core/ids/Id64.ts";

/** Says which instances are wanted. */
export interface EntityQueryParams {
  /** "Schema.Class", whose derived classes count too. */
  readonly from: string;
  /** Leaves derived classes out. */
  readonly only?: boolean;
  /** An EntoSql condition. */
  readonly where?: string;
  /** Values for the parameters of the condition, by place or name. */
  readonly bindings?: readonly unknown[] | object;
  readonly limit?: number;
  readonly offset?: number;
}

/** The ids of the instances of a class. Whatever the texts, they can't make another query of it. */
export function queryEntityIds(db: VarnixDb, params: EntityQueryParams): Set<Id64String> {
  const readIds = (reader: Iterable<readonly unknown[]>) => new Set(Array.from(reader, ([id]) => String(id)));
  return db.withQueryReader(toEntoSql(params), readIds, QueryBinder.from(params.bindings));
}

function toEntoSql({ from, only, where, limit, offset }: EntityQueryParams): string {
  checkClassName(from);
  let sql = `SELECT EntoInstanceId FROM ${only ? "ONLY " : ""}${from}`;
  if (where) {
    if (!isOneExpression(where)) throw new VarnixError(VarnixStatus.BadArg, `"${where}" is not a condition`);
    sql += ` WHERE (${where})`;
  }
  for (const value of [limit, offset])
    if (value !== undefined && !Number.isSafeInteger(value))
      throw new VarnixError(VarnixStatus.BadArg, `${value} is not a number of rows`);
  // An offset needs a limit before it.
  if (limit !== undefined || offset !== undefined) sql += ` LIMIT ${limit ?? -1}`;
  return offset === undefined ? sql : `${sql} OFFSET ${offset}`;
}

/** Whether a text ends all that it begins, and nothing else: texts, names and parentheses. */
function isOneExpression(text: string): boolean {
  const bare = text.replace(/'(?:[^']|'')*'|"(?:[^"]|"")*"|\[[^\]]*\]/g, " ");
  if (/['"[\];]|--|\/\*/.test(bare)) return false;
  let depth = 0;
  for (const sign of bare) {
    if (sign === "(") depth++;
    else if (sign === ")" && --depth < 0) return false;
  }
  return depth === 0;
}
