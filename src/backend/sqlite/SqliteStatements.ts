import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import { using } from "#core/disposal/using.ts";
import { Logger } from "#core/logging/Logger.ts";
import { type SqlDatabase, type SqliteStatement, VarnixNative } from "#native/VarnixNative.ts";
import { StatementCache } from "./StatementCache.ts";

/** Lends the SQL statements of one open database. An action that returns a promise has its statement until that settles. */
export class SqliteStatements {
  private readonly database: SqlDatabase;
  private readonly cache = new StatementCache<SqliteStatement>();

  constructor(database: SqlDatabase) {
    this.database = database;
  }

  /** A statement that the caller disposes. Throws when the text is wrong; `logErrors` also writes that to the log. */
  prepare(sql: string, logErrors = true): SqliteStatement {
    const statement = new VarnixNative.SqliteStatement(sql);
    try {
      statement.prepare(this.database.connection);
    } catch (error) {
      if (logErrors) Logger.logError(BackendLoggerCategory.VarnixDb, error, { sql });
      throw error;
    }
    return statement;
  }

  /** Lends a statement that runs once. */
  withStatement<T>(sql: string, action: (statement: SqliteStatement) => T, logErrors = true): T {
    return using(this.prepare(sql, logErrors), action);
  }

  /** Lends a statement that runs often: it is prepared once. */
  withPrepared<T>(sql: string, action: (statement: SqliteStatement) => T): T {
    return this.cache.withStatement(sql, () => this.prepare(sql), action);
  }

  clear(): void {
    this.cache.clear();
  }
}
