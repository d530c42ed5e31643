import type {
  EntoSqlQueryExecutor,
  EntoSqlQueryReaderOptions,
  EntoSqlQueryRow,
} from "#features/presentation/access/EntoSqlQueryExecutor.ts";
import { createMainThreadReleaseOnTimePassedHandler } from "#features/presentation/access/releaseMainThread.ts";
import { createQueryLogger } from "./createQueryLogger.ts";
import { RowsLimitExceededError } from "./RowsLimitExceededError.ts";

type RowsLimit = NonNullable<EntoSqlQueryReaderOptions["limit"]>;

/**
 * Refuses results with more rows than the limit of the query, or than the default one: reading then fails with a
 * `RowsLimitExceededError`. Rows come once all are known to be few enough; without a limit, as they arrive.
 */
export function createLimitingEntoSqlQueryExecutor(
  baseExecutor: EntoSqlQueryExecutor,
  defaultLimit: RowsLimit,
): EntoSqlQueryExecutor {
  return {
    async *createQueryReader(query, { limit = defaultLimit, ...config } = {}) {
      const logger = createQueryLogger(query.entosql);
      const release = createMainThreadReleaseOnTimePassedHandler();
      const rows: EntoSqlQueryRow[] = [];
      try {
        const limitedQuery = { ...query, entosql: addLimit(query.entosql, limit) };
        for await (const row of baseExecutor.createQueryReader(limitedQuery, config)) {
          logger.onStep();
          await release();
          if (limit === "unbounded") yield row;
          else if (rows.push(row) > limit) throw new RowsLimitExceededError(limit);
        }
      } finally {
        logger.onComplete();
      }
      for (const row of rows) {
        yield row;
        await release();
      }
    },
  };
}

/** One more row than allowed shows that there are too many. */
function addLimit(entosql: string, limit: RowsLimit): string {
  return limit === "unbounded" ? entosql : `SELECT * FROM (${entosql}) LIMIT ${limit + 1}`;
}
