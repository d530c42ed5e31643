import type { StatementCache } from "#backend/sqlite/StatementCache.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { EntoSqlStatement } from "./EntoSqlStatement.ts";

/**
 * Gives a statement back to its cache, or disposes it. Never throws: a release must not hide the error that ended the
 * query.
 */
export function releaseEntoSqlStatement(
  statement: EntoSqlStatement,
  cache: StatementCache<EntoSqlStatement>,
  logCategory: string,
  mayCache: boolean,
): void {
  if (!mayCache || !statement.isPrepared) {
    disposeQuietly(statement, logCategory, "Failed to dispose an EntoSQL statement that could not be cached.");
    return;
  }
  try {
    cache.addOrDispose(statement);
  } catch (error) {
    disposeQuietly(
      statement,
      logCategory,
      "Failed to dispose an EntoSQL statement after it could not be returned to the statement cache.",
    );
    Logger.logError(
      logCategory,
      "Failed to return an EntoSQL statement to the statement cache; attempted direct disposal instead.",
      () => ({ error }),
    );
  }
}

/** Disposes a statement; a failure is only logged, as `message`. */
export function disposeQuietly(statement: EntoSqlStatement, logCategory: string, message: string): void {
  try {
    statement.dispose();
  } catch (error) {
    Logger.logError(logCategory, message, () => ({ error }));
  }
}
