import { QoEvent } from "#core/events/QoEvent.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";

const pageSize = 200;

/**
 * The rows of a long list, read page by page as they are shown. One page is read at a time, and then what
 * is wanted by that time: who scrolls past a thousand pages waits for the last one alone.
 */
export class PagedRows<Row> {
  /** Raised when rows have come, or could not be read. */
  readonly onChanged = new QoEvent();
  /** Why the last page could not be read. */
  failure: string | undefined;
  private readonly readPage: (offset: number, count: number) => Promise<readonly Row[]>;
  private readonly pages: (readonly Row[])[] = [];
  /** Those that were read since the last change. */
  private currentPages = new Set<number>();
  private firstPage = 0;
  private lastPage = -1;
  private isReading = false;

  constructor(readPage: PagedRows<Row>["readPage"]) {
    this.readPage = readPage;
  }

  /** `undefined` for a row that was not read yet. */
  get(index: number): Row | undefined {
    return this.pages[Math.floor(index / pageSize)]?.[index % pageSize];
  }

  /** Has the rows read from `first` up to but not including `end`, in place of what was wanted before. */
  want(first: number, end: number): void {
    this.firstPage = Math.floor(first / pageSize);
    this.lastPage = Math.ceil(end / pageSize) - 1;
    if (!this.isReading) void this.readMissing();
  }

  /** Has the rows read anew, after a change. Until then they are as they were. */
  refresh(): void {
    this.currentPages = new Set();
    if (!this.isReading) void this.readMissing();
  }

  private async readMissing(): Promise<void> {
    this.isReading = true;
    try {
      for (let page = this.findMissing(); page !== undefined; page = this.findMissing()) {
        const { currentPages } = this;
        this.pages[page] = await this.readPage(page * pageSize, pageSize);
        currentPages.add(page);
        this.failure = undefined;
        this.onChanged.raiseEvent();
      }
    } catch (error) {
      this.failure = reportFailure(error);
      this.onChanged.raiseEvent();
    } finally {
      this.isReading = false;
    }
  }

  private findMissing(): number | undefined {
    for (let page = this.firstPage; page <= this.lastPage; page++) if (!this.currentPages.has(page)) return page;
    return undefined;
  }
}
