/** How the rows of a query are handed to its caller. */
export const QueryRowFormat = {
  /** Objects whose members are named as the query writes its columns. Nulls are left out. */
  UseEntoSqlPropertyNames: 0,
  /** Lists in the order of the columns. */
  UseEntoSqlPropertyIndexes: 1,
  /** Objects whose members have the names that properties have in records. Kept for older callers. */
  UseJsPropertyNames: 2,
} as const;
export type QueryRowFormat = (typeof QueryRowFormat)[keyof typeof QueryRowFormat];
