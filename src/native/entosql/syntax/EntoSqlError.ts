import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";

/** A fault in an EntoSql text. */
export class EntoSqlError extends CorvaneError {
  constructor(message: string) {
    super(DbResult.QO_SQLITE_ERROR, message);
  }

  /** A fault at a place of the text, counted from 1 in the message. */
  static at(start: number, message: string): EntoSqlError {
    return new EntoSqlError(`${message}, at position ${start + 1}`);
  }
}
