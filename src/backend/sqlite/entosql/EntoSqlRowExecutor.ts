import type { SerializedQueryArgs } from "#common/query/QueryBinder.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { DbResult } from "#core/database/DbResult.ts";
import type { QueriedFile, RowOptions } from "#native/VarnixNative.ts";
import type { EntoSqlStatement } from "./EntoSqlStatement.ts";
import { disposeQuietly } from "./releaseEntoSqlStatement.ts";

interface OperationResult {
  readonly isSuccessful: boolean;
  readonly message?: string;
}

const success: OperationResult = { isSuccessful: true };
const notPrepared = "The EntoSQL statement is not prepared";

/** Runs one query on an open file, row by row. Its owner releases the statement. */
export class EntoSqlRowExecutor {
  /** Whether the statement may go back to a cache. */
  mayCache = true;
  private readonly database: QueriedFile;
  private readonly statement: EntoSqlStatement;
  private readonly logCategory: string;
  private isDisposed = false;

  /** `statement` is a new one, or one that was prepared for this very query before. */
  constructor(database: QueriedFile, statement: EntoSqlStatement, logCategory: string) {
    this.database = database;
    this.statement = statement;
    this.logCategory = logCategory;
  }

  /** Refuses all but queries. */
  prepareAndBind(query: string, args?: SerializedQueryArgs): void {
    check(this.prepareStmt(query), `Failed to prepare statement: ${query}`);
    if (!this.statement.isQuery) throw new VarnixError(DbResult.QO_SQLITE_ERROR, `This is not a query: ${query}`);
    check(this.bindValues(args), `Failed to bind values: ${query}`);
  }

  private prepareStmt(query: string): OperationResult {
    if (this.statement.isPrepared) return success;
    try {
      this.statement.prepare(this.database, query);
      return success;
    } catch (error) {
      this.mayCache = false;
      disposeQuietly(
        this.statement,
        this.logCategory,
        "Failed to dispose an EntoSQL statement after preparation failed.",
      );
      return failure(error);
    }
  }

  private bindValues(args: SerializedQueryArgs | undefined): OperationResult {
    if (!args) return success;
    if (!this.statement.isPrepared) return { isSuccessful: false, message: notPrepared };
    try {
      this.statement.bindParams(args);
      return success;
    } catch (error) {
      return failure(error);
    }
  }

  /** The values of the next row; `undefined` at the end. `options` should be the same object for all rows. */
  stepNextRow(options: RowOptions): unknown[] | undefined {
    if (this.isDisposed || !this.statement.isPrepared) throw new VarnixError(DbResult.QO_SQLITE_ERROR, notPrepared);
    const result = this.statement.step();
    if (result === DbResult.QO_SQLITE_ROW) return this.statement.toRow(options).data;
    if (result === DbResult.QO_SQLITE_DONE) return undefined;
    throw new VarnixError(result, `Step failed with code ${result}`);
  }

  /** Gives up the statement, which is its owner's alone from now on. */
  dispose(): void {
    this.isDisposed = true;
  }
}

function failure(error: unknown): OperationResult {
  return { isSuccessful: false, message: error instanceof Error ? error.message : String(error) };
}

function check({ isSuccessful, message }: OperationResult, defaultMessage: string): void {
  if (!isSuccessful) throw new VarnixError(DbResult.QO_SQLITE_ERROR, message || defaultMessage);
}
