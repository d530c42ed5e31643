/** What queries of other processes may take. Times are in milliseconds. */
export const queryQuota = {
  /** How long queries run before everything else in this process gets its turn. */
  slice: 20,
  /** A page ends after this time, so that its rows can be shown. */
  pageTime: 1000,
  /** A request that has waited longer for its turn is given up. */
  timeLimit: 60_000,
  /** The size at which a page ends, in bytes. */
  memoryLimit: 8 * 1024 * 1024,
  /**
   * The largest value that a query may read or make, in bytes. The whole process would end when one is larger than the
   * memory of a thread. Of larger bytes in the file, rows say the length.
   */
  largestValue: 64 * 2 ** 20,
  /** How long a query on the file's own connection may search for its next row: it holds up the whole process. */
  longestPrimarySearch: 10_000,
  queueLength: 1000,
  /** How long the rows behind a page stay open for the next one, and those of how many queries. */
  keepTime: 5000,
  keptCursors: 16,
} as const;
