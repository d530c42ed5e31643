import { using } from "#core/disposal/using.ts";
import type { SqlDatabase } from "#native/VarnixNative.ts";
import { SqliteStatement } from "./SqliteStatement.ts";
import { StatementCache } from "./StatementCache.ts";

/** Lends the SQL statements of one open database. An action that returns a promise has its statement until that settles. */
export class SqliteStatements {
  private readonly database: SqlDatabase;
  private readonly cache = new StatementCache<SqliteStatement>();

  constructor(database: SqlDatabase) {
    this.database = database;
  }

  /** A statement that the caller disposes. Throws when the text is wrong. */
  prepare(sql: string, logErrors = true): SqliteStatement {
    const statement = new SqliteStatement(sql);
    statement.prepare(this.database, logErrors);
    return statement;
  }

  /** For statements that run once. */
  withStatement<T>(sql: string, action: (statement: SqliteStatement) => T, logErrors = true): T {
    return using(this.prepare(sql, logErrors), action);
  }

  /** For statements that run often: they are prepared once. */
  withPrepared<T>(sql: string, action: (statement: SqliteStatement) => T): T {
    return this.cache.withStatement(sql, () => this.prepare(sql), action);
  }

  clear(): void {
    this.cache.clear();
  }
}
