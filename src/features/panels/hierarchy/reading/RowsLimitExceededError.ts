/** A level has more nodes than it may have. */
export class RowsLimitExceededError extends Error {
  override readonly name = "RowsLimitExceededError";
  readonly limit: number;

  constructor(limit: number) {
    super(`There are more than ${limit} rows`);
    this.limit = limit;
  }
}
