import type { QueryOptions } from "#common/query/DbRequest.ts";
import type { EntoSqlReader } from "#common/query/EntoSqlReader.ts";
import { QueryBinder } from "#common/query/QueryBinder.ts";
import { QueryRowFormat } from "#common/query/QueryRowFormat.ts";
import { EntoSqlSchemaLocater, type SchemaQueryOptions } from "#schema/locating/EntoSqlSchemaLocater.ts";

export type CreateQueryReader = (query: string, binder?: QueryBinder, options?: QueryOptions) => EntoSqlReader;

/** Finds the schemas of a model that another process has open. */
export class QueriedSchemaLocater extends EntoSqlSchemaLocater {
  private readonly createQueryReader: CreateQueryReader;

  constructor(createQueryReader: CreateQueryReader) {
    super();
    this.createQueryReader = createQueryReader;
  }

  protected async executeQuery<Row extends object>(query: string, { parameters }: SchemaQueryOptions = {}) {
    const options = { rowFormat: QueryRowFormat.UseEntoSqlPropertyNames };
    return (await this.createQueryReader(query, QueryBinder.from(parameters), options).toArray()) as Row[];
  }

  protected async getSchemaProps(): Promise<undefined> {}

  /** All models that the backend opens have the tables for it. */
  protected async supportPartialSchemaLoading(): Promise<boolean> {
    return true;
  }
}
