import type { EntoSqlReader } from "#common/query/EntoSqlReader.ts";
import type { EntoSqlRow } from "#common/query/EntoSqlRow.ts";
import { QueryBinder } from "#common/query/QueryBinder.ts";
import { QueryOptionsBuilder } from "#common/query/QueryOptionsBuilder.ts";
import { QueryRowFormat } from "#common/query/QueryRowFormat.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XYProps, XYZProps } from "#geometry/foundation/XYZProps.ts";

interface BindingValues {
  readonly boolean: boolean;
  readonly double: number;
  readonly id: Id64String;
  readonly idset: readonly Id64String[] | ReadonlySet<Id64String>;
  readonly int: number;
  readonly long: number;
  readonly point2d: XYProps;
  readonly point3d: XYZProps;
  readonly string: string;
}

/** The value of a "?" of a query; null when it is left out. */
export type EntoSqlBinding = {
  [Type in keyof BindingValues]: { readonly type: Type; readonly value?: BindingValues[Type] };
}[keyof BindingValues];

export interface EntoSqlQueryDef {
  /** Common table expressions, each "Name(columns) AS (SELECT …)". They may be recursive. */
  readonly ctes?: readonly string[];
  readonly entosql: string;
  /** In the order of the query's "?". */
  readonly bindings?: readonly EntoSqlBinding[];
}

export interface EntoSqlQueryReaderOptions {
  /** Rows by the names of their columns, without those that are null, or as lists. Names are the default. */
  readonly rowFormat?: "EntoSqlPropertyNames" | "Indexes";
  /** What the query is for: a newer query for the same cancels one that is still running. */
  readonly restartToken?: string;
  /** How many rows the result may have, for executors that limit it. */
  readonly limit?: number | "unbounded";
}

/** Its members are the columns, or their places with the row format "Indexes". */

export type EntoSqlQueryRow = Readonly<Record<string | number, unknown>>;

export interface EntoSqlQueryExecutor {
  createQueryReader(query: EntoSqlQueryDef, config?: EntoSqlQueryReaderOptions): AsyncIterableIterator<EntoSqlQueryRow>;
}

/** Runs the queries of trees and selection on a model. */
export function createEntoSqlQueryExecutor(varnix: Pick<VarnixConnection, "createQueryReader">): EntoSqlQueryExecutor {
  return {
    createQueryReader({ ctes = [], entosql, bindings = [] }, { rowFormat, restartToken } = {}) {
      const options = new QueryOptionsBuilder();
      if (rowFormat === "EntoSqlPropertyNames") options.setRowFormat(QueryRowFormat.UseEntoSqlPropertyNames);
      if (rowFormat === "Indexes") options.setRowFormat(QueryRowFormat.UseEntoSqlPropertyIndexes);
      if (restartToken) options.setRestartToken(restartToken);
      const text = `${ctes.length > 0 ? `WITH RECURSIVE ${ctes.join(", ")} ` : ""}${entosql}`.trim();
      const reader = varnix.createQueryReader(text, bind(bindings), options.getOptions());
      return new EntoSqlQueryReaderImpl(reader, rowFormat === "Indexes" ? toList : toObject);
    },
  };
}

/** The places of a list are members too. */
const toList = (row: EntoSqlRow) => row.toArray() as object as EntoSqlQueryRow;
const toObject = (row: EntoSqlRow): EntoSqlQueryRow => row.toRow();

/** Gives out the rows of a query one by one, as they are asked for. */
export class EntoSqlQueryReaderImpl implements AsyncIterableIterator<EntoSqlQueryRow> {
  private readonly reader: EntoSqlReader;
  private readonly convert: (row: EntoSqlRow) => EntoSqlQueryRow;

  constructor(reader: EntoSqlReader, convert: (row: EntoSqlRow) => EntoSqlQueryRow) {
    this.reader = reader;
    this.convert = convert;
  }

  async next(): Promise<IteratorResult<EntoSqlQueryRow, undefined>> {
    if (!(await this.reader.step())) return { done: true, value: undefined };
    return { done: false, value: this.convert(this.reader.current) };
  }

  [Symbol.asyncIterator](): this {
    return this;
  }
}

/** Binds the values to the places of a query. */
export function bind(bindings: readonly EntoSqlBinding[]): QueryBinder {
  const binder = new QueryBinder();
  for (const [index, binding] of bindings.entries()) bindOne(binder, index + 1, binding);
  return binder;
}

function bindOne(binder: QueryBinder, index: number, binding: EntoSqlBinding): void {
  if (binding.value === undefined) {
    binder.bindNull(index);
    return;
  }
  switch (binding.type) {
    case "boolean":
      binder.bindBoolean(index, binding.value);
      break;
    case "double":
      binder.bindDouble(index, binding.value);
      break;
    case "id":
      binder.bindId(index, binding.value);
      break;
    case "idset":
      binder.bindIdSet(index, binding.value);
      break;
    case "int":
      binder.bindInt(index, binding.value);
      break;
    case "long":
      binder.bindLong(index, binding.value);
      break;
    case "point2d":
      binder.bindPoint2d(index, Point2d.fromJSON(binding.value));
      break;
    case "point3d":
      binder.bindPoint3d(index, Point3d.fromJSON(binding.value));
      break;
    case "string":
      binder.bindString(index, binding.value);
      break;
  }
}
