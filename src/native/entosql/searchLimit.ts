import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import type { SqliteConnection, SqliteRow } from "#native/sqlite/SqliteConnection.ts";
import { joinSql, type Sql } from "./Sql.ts";

// SQLite can't be stopped from outside while it looks for a row. A recursion that finds no end, or a join of large tables
// without a condition, would occupy its thread for hours. So such queries have a condition that asks now and then whether
// they may go on.

/** Limits for all queries of this thread. */
export const searchLimit = {
  /** How long a query may search for its next row, in milliseconds. */
  longest: 30_000,
  /** Whether the query was cancelled. */
  isCanceled: (): boolean => false,
};

const limitCall = "ento_may_go_on()";

/**
 * The condition of each round of a recursion. A call costs more than finding a row, and a few bytes until the search ends, so
 * chance picks one round in a thousand for it.
 */
export const mayGoOn = `(random()&1023 OR ${limitCall})`;

/**
 * The condition of a join.
 * @param columns one numeric column of each joined table. Naming them makes SQLite evaluate the condition in the innermost loop.
 */
export function mayJoinOn(columns: readonly Sql[]): Sql {
  return ["(random()&(1023+0*(", joinSql(columns, "+"), `)) OR ${limitCall})`];
}

/** Whether the SQL text of a query has such a condition. */
export function isLimited(sql: string): boolean {
  return sql.includes(limitCall);
}

/** When the current search ends; 0 until the clock has been read for it. */
let deadline = 0;

export function addSearchLimit({ db }: SqliteConnection): void {
  db.function("ento_may_go_on", () => {
    if (searchLimit.isCanceled()) throw new CorvaneError(DbResult.QO_SQLITE_INTERRUPT, "The query was cancelled");
    const now = performance.now();
    if (deadline === 0) deadline = now + searchLimit.longest;
    else if (now > deadline)
      throw new CorvaneError(
        DbResult.QO_SQLITE_INTERRUPT,
        `The query has searched for its next row for ${searchLimit.longest / 1000} s: is a condition missing?`,
      );
    return 1;
  });
}

/** The rows of a query with such a condition. Each row has the whole time to itself. */
export class LimitedRows implements Iterator<SqliteRow> {
  private readonly rows: Iterator<SqliteRow>;

  constructor(rows: Iterator<SqliteRow>) {
    this.rows = rows;
  }

  next(): IteratorResult<SqliteRow> {
    deadline = 0;
    return this.rows.next();
  }

  return(): IteratorResult<SqliteRow> {
    return this.rows.return?.() ?? { done: true, value: undefined };
  }
}
