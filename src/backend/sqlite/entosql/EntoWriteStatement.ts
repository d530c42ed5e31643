import type { QueryParam } from "#common/query/QueryBinder.ts";
import { QueryParamType } from "#common/query/QueryParamType.ts";
import type { DbResult } from "#core/database/DbResult.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { EntoSqlStatement } from "./EntoSqlStatement.ts";

/** Inserts instances. Parameters have 1-based indexes and keep their values from one insert to the next. */
export class EntoWriteStatement {
  private readonly statement: EntoSqlStatement;
  private args: Record<string, QueryParam> = {};

  constructor(statement: EntoSqlStatement) {
    this.statement = statement;
  }

  bindId(parameter: number, id: Id64String): void {
    this.args[parameter] = { type: QueryParamType.Id, value: id };
  }

  bindString(parameter: number, value: string): void {
    this.args[parameter] = { type: QueryParamType.String, value };
  }

  /** An ISO time. */
  bindDateTime(parameter: number, isoTime: string): void {
    this.args[parameter] = { type: QueryParamType.String, value: isoTime };
  }

  clearBindings(): void {
    this.args = {};
  }

  /** `QO_SQLITE_DONE` with the id of the new instance, or what went wrong. */
  stepForInsert(): { readonly status: DbResult; readonly id?: Id64String } {
    this.statement.bindParams(this.args);
    return this.statement.stepForInsert();
  }
}
