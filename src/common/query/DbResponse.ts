import type { PropertyMetaData } from "./PropertyMetaDataMap.ts";

export const DbResponseKind = { BlobIO: 0, EntoSql: 1, NoResult: 2 } as const;
export type DbResponseKind = (typeof DbResponseKind)[keyof typeof DbResponseKind];

/** How a request ended. All values from `Error` up are failures. */
export const DbResponseStatus = {
  /** The last page. */
  Done: 1,
  Cancel: 2,
  /** A page; more rows may follow. */
  Partial: 3,
  Timeout: 4,
  QueueFull: 5,
  ShuttingDown: 6,
  NotOpen: 7,
  Error: 100,
  Error_EntoSql_PreparedFailed: 101,
  Error_EntoSql_StepFailed: 102,
  Error_EntoSql_RowToJsonFailed: 103,
  Error_EntoSql_BindingFailed: 104,
  Error_BlobIO_OpenFailed: 105,
  Error_BlobIO_OutOfRange: 106,
} as const;
export type DbResponseStatus = (typeof DbResponseStatus)[keyof typeof DbResponseStatus];

/** What a request took. Times are in milliseconds, sizes in bytes. */
export interface DbRuntimeStats {
  readonly cpuTime: number;
  readonly totalTime: number;
  readonly memUsed: number;
  readonly prepareTime: number;
  readonly timeLimit: number;
  readonly memLimit: number;
}

export interface DbResponse {
  readonly status: DbResponseStatus;
  readonly stats: DbRuntimeStats;
  readonly kind: DbResponseKind;
  /** The text of a failure. */
  readonly error?: string;
}

export interface DbQueryResponse extends DbResponse {
  /** The rows, each with the values of all columns. Bytes are in the form of `Base64EncodedString`. */
  readonly data: readonly (readonly unknown[])[];
  readonly meta: readonly PropertyMetaData[];
  readonly rowCount: number;
}

export interface DbBlobResponse extends DbResponse {
  readonly data?: Uint8Array;
  /** The length of the whole value. */
  readonly rawBlobSize: number;
}
