/*
 * Turns the response of a failed or cancelled query into an exception. The static check is meant
 * to run on each response before its rows are used.
 */
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { type DbResponse, DbResponseStatus } from "./DbResponse.ts";

/** A query that failed or was cancelled, with both of its records for the log. */
export class DbQueryError extends CorvaneError {
  readonly response: DbResponse;
  readonly request: object | undefined;

  constructor(response: DbResponse, request?: object, errorNumber: DbResult = DbResult.QO_SQLITE_ERROR) {
    super(errorNumber, response.error, { response, request });
    this.response = response;
    this.request = request;
  }

  static throwIfError(response: DbResponse, request?: object): void {
    // Busy statuses such as Timeout (4) and QueueFull (5) lie below Error (100) and pass, so
    // `EntoSqlReader` can ask again.
    if (response.status >= DbResponseStatus.Error) throw new DbQueryError(response, request);
    if (response.status === DbResponseStatus.Cancel)
      throw new DbQueryError(response, request, DbResult.QO_SQLITE_INTERRUPT);
  }
}
