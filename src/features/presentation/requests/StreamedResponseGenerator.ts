import type { Paged, PageOptions } from "#common/presentation/PresentationRequests.ts";

export interface StreamedResponseProps<T> {
  /** The page that is wanted in all; everything when it is left out. */
  readonly paging?: PageOptions;
  /** Asks for a page. It may bring fewer items: those behind them are asked for next. */
  readonly getBatch: (page: PageOptions) => Promise<Paged<T>>;
}

export interface AsyncIteratorResponse<T> {
  /** How many items there are, on this page and all others. */
  readonly total: number;
  readonly items: AsyncIterableIterator<T>;
}

/** Asks for a long answer piece by piece. The next piece is on its way while people read one. */
export class StreamedResponseGenerator<T> {
  private readonly props: StreamedResponseProps<T>;

  constructor(props: StreamedResponseProps<T>) {
    this.props = props;
  }

  async createAsyncIteratorResponse(): Promise<AsyncIteratorResponse<T>> {
    const { paging = {}, getBatch } = this.props;
    const first = await getBatch(paging);
    return { total: first.total, items: this.iterate(first) };
  }

  private async *iterate(first: Paged<T>): AsyncGenerator<T, void, undefined> {
    const { paging: { start = 0, size = Number.POSITIVE_INFINITY } = {}, getBatch } = this.props;
    const end = Math.min(first.total, start + size);
    let position = start;
    let batch: Paged<T> | undefined = first;
    while (batch && batch.items.length > 0) {
      position += batch.items.length;
      const next: Promise<Paged<T>> | undefined =
        position < end ? getBatch({ start: position, size: end - position }) : undefined;
      // After reading has stopped, a failure doesn't matter.
      next?.catch(() => {});
      yield* batch.items;
      batch = await next;
    }
  }
}
