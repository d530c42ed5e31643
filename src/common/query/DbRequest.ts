import type { SerializedQueryArgs } from "./QueryBinder.ts";
import type { QueryRowFormat } from "./QueryRowFormat.ts";

export const DbRequestKind = { BlobIO: 0, EntoSql: 1 } as const;
export type DbRequestKind = (typeof DbRequestKind)[keyof typeof DbRequestKind];

/** What the members of struct values are called. */
export const DbValueFormat = { EntoSqlNames: 0, JsNames: 1 } as const;
export type DbValueFormat = (typeof DbValueFormat)[keyof typeof DbValueFormat];

export interface QueryLimit {
  /** The first row wanted, counted from 0. */
  readonly offset?: number;
  /** How many rows at most; below 1 for all. */
  readonly count?: number;
}

/** How a caller wants its query to be run. */
export interface QueryOptions {
  readonly rowFormat?: QueryRowFormat;
  readonly limit?: QueryLimit;
  /** What the query is for: a newer query for the same cancels one that is still running. */
  readonly restartToken?: string;
  /** Runs on the connection that writes, and so sees what isn't saved yet. */
  readonly usePrimaryConn?: boolean;
  /** Only says how long bytes are, as in `{"bytes":120}`. Of more than 64 MB, rows always say just that. */
  readonly abbreviateBlobs?: boolean;
  /** Gives the names of classes for their ids. */
  readonly convertClassIdsToClassNames?: boolean;
}

/** One page of one query. */
export interface DbQueryRequest extends QueryOptions {
  readonly kind?: DbRequestKind;
  readonly valueFormat?: DbValueFormat;
  readonly query: string;
  readonly args?: SerializedQueryArgs;
  readonly includeMetaData?: boolean;
}

/** A stretch of the bytes of one property. */
export interface DbBlobRequest {
  readonly kind?: DbRequestKind;
  /** The class of the instance, "Schema.Class". */
  readonly className: string;
  readonly instanceId: string;
  /** The property, with its members behind dots. */
  readonly accessString: string;
  /** All bytes when left out. */
  readonly range?: QueryLimit;
  readonly restartToken?: string;
  readonly usePrimaryConn?: boolean;
}
