import { StatementCache } from "#backend/sqlite/StatementCache.ts";
import type { QueryOptions } from "#common/query/DbRequest.ts";
import { EntoSqlReader } from "#common/query/EntoSqlReader.ts";
import type { QueryBinder } from "#common/query/QueryBinder.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { using } from "#core/disposal/using.ts";
import { type QueriedFile, VarnixNative } from "#native/VarnixNative.ts";
import { EntoSqlRowExecutor } from "./EntoSqlRowExecutor.ts";
import { EntoSqlStatement } from "./EntoSqlStatement.ts";
import { EntoSqlSyncReader } from "./EntoSqlSyncReader.ts";
import { releaseEntoSqlStatement } from "./releaseEntoSqlStatement.ts";

/** Lends the EntoSql statements of one open file, and reads their rows. */
export class EntoSqlStatements {
  readonly cache = new StatementCache<EntoSqlStatement>();
  private readonly database: QueriedFile;
  private readonly logCategory: string;

  constructor(database: QueriedFile, logCategory: string) {
    this.database = database;
    this.logCategory = logCategory;
  }

  /** Rows at once. An action that returns a promise has the reader until that settles. */
  withReader<T>(sql: string, action: (reader: EntoSqlSyncReader) => T, params?: QueryBinder): T {
    const { cache, logCategory } = this;
    const { generation } = cache;
    const statement = cache.findAndRemove(sql) ?? new EntoSqlStatement();
    const executor = new EntoSqlRowExecutor(this.database, statement, logCategory);
    const release = () => {
      executor.dispose();
      const mayCache = executor.mayCache && cache.generation === generation;
      releaseEntoSqlStatement(statement, cache, logCategory, mayCache);
    };
    return using({ dispose: release }, () => action(new EntoSqlSyncReader(executor, sql, params)));
  }

  /** Rows page by page, with all else going on in between. Such a query changes nothing, whatever its text. */
  createReader(sql: string, params?: QueryBinder, options?: QueryOptions): EntoSqlReader {
    const execute = VarnixNative.ConcurrentQuery.executeQueryRequest;
    return new EntoSqlReader({ execute: (request) => execute(this.database, request) }, sql, params, options);
  }

  /** A statement that the caller disposes; `undefined` when the text is wrong. */
  tryPrepare(sql: string): EntoSqlStatement | undefined {
    const statement = new EntoSqlStatement();
    const { status } = statement.tryPrepare(this.database, sql);
    return status === DbResult.QO_SQLITE_OK ? statement : undefined;
  }

  /** Lends a statement that runs once. */
  withStatement<T>(sql: string, action: (statement: EntoSqlStatement) => T, logErrors = true): T {
    return using(this.prepare(sql, logErrors), action);
  }

  /** Lends a statement that runs often: it is prepared once. */
  withPrepared<T>(sql: string, action: (statement: EntoSqlStatement) => T): T {
    return this.cache.withStatement(sql, () => this.prepare(sql, true), action);
  }

  private prepare(sql: string, logErrors: boolean): EntoSqlStatement {
    const statement = new EntoSqlStatement();
    statement.prepare(this.database, sql, logErrors);
    return statement;
  }

  clear(): void {
    this.cache.clear();
  }
}
