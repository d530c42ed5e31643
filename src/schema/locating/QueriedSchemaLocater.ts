/*
 * Answers the base class's schema queries by running each on a reader that a function supplied by
 * the caller creates. The SQL and the decision of what to load stay with the base class, which
 * calls the protected methods here.
 */
import type { QueryOptions } from "#common/query/DbRequest.ts";
import type { EntoSqlReader } from "#common/query/EntoSqlReader.ts";
import { QueryBinder } from "#common/query/QueryBinder.ts";
import { QueryRowFormat } from "#common/query/QueryRowFormat.ts";
import type { SchemaProps } from "#schema/json/SchemaProps.ts";
import type { SchemaKey } from "#schema/SchemaKey.ts";
import {
  EntoSqlSchemaLocater,
  type EntoSqlSchemaLocaterOptions,
  type SchemaQueryOptions,
} from "./EntoSqlSchemaLocater.ts";

export type CreateQueryReader = (query: string, binder?: QueryBinder, options?: QueryOptions) => EntoSqlReader;

/** Finds the schemas of a model through query readers: the same way in every process. */
export class QueriedSchemaLocater extends EntoSqlSchemaLocater {
  private readonly createQueryReader: CreateQueryReader;

  constructor(createQueryReader: CreateQueryReader, options?: EntoSqlSchemaLocaterOptions) {
    super(options);
    this.createQueryReader = createQueryReader;
  }

  /**
   * Asks for a reader per query and collects all its rows before returning. The cast to `Row`
   * checks nothing, so the query's column names must fit the type that the caller names.
   */
  protected async executeQuery<Row extends object>(query: string, { parameters }: SchemaQueryOptions = {}) {
    const options = { rowFormat: QueryRowFormat.UseEntoSqlPropertyNames };
    return (await this.createQueryReader(query, QueryBinder.from(parameters), options).toArray()) as Row[];
  }

  /** Nothing else than queries reaches the model. */
  protected async getSchemaProps(_schemaKey: SchemaKey): Promise<SchemaProps | undefined> {
    return undefined;
  }

  /**
   * The answer is the same for every model, without a query to find out.
   */
  protected async supportPartialSchemaLoading(): Promise<boolean> {
    return true;
  }
}
