import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import type { SqliteConnection, SqliteRow } from "#native/sqlite/SqliteConnection.ts";

// Elements that are in a circle, or a query that forgot its end, would keep a recursion going for ever, and with it the
// whole process. So each of its rounds asks whether it may go on.

/** How long a query may search for its next row, in milliseconds. */
const longestSearch = 30_000;

/** The condition of each round. */
export const mayGoOn = "ento_may_go_on()";

let end = 0;
let rounds = 0;

export function addRecursionGuard({ db }: SqliteConnection): void {
  db.function("ento_may_go_on", () => {
    // The clock costs more than a round.
    if ((++rounds & 1023) === 0 && performance.now() > end)
      throw new CorvaneError(DbResult.QO_SQLITE_INTERRUPT, "The recursion of the query finds no end");
    return 1;
  });
}

/** Rows of a query with guarded recursions. */
export function* limitSearches(rows: Iterator<SqliteRow>): Generator<SqliteRow> {
  try {
    for (;;) {
      end = performance.now() + longestSearch;
      const next = rows.next();
      if (next.done) return;
      yield next.value;
    }
  } finally {
    rows.return?.();
  }
}
