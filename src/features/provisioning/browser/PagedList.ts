import { useSyncExternalStore } from "react";
import { isNotFound } from "#clients/request/CorvaneRequestError.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import {
  createPagedListState,
  type Page,
  type PagedListAction,
  type PagedListOptions,
  type PagedListState,
  PagedListStatus,
  type PageRequest,
  pagedListReducer,
} from "./pagedListReducer.ts";

export interface PagedListProps<Query, Item> extends PagedListOptions<Query, Item> {
  readonly query: Query;
  fetchPage(query: Query, page: number, signal: AbortSignal): Promise<Page<Item>>;
}

/** How long a list may take to be read again, in milliseconds. */
const refreshTimeout = 30_000;

/**
 * A list that loads its pages as they are wanted. It outlives the screens that show it, and cancels what nobody waits for
 * any more.
 */
export class PagedList<Query, Item> {
  private readonly props: PagedListProps<Query, Item>;
  private readonly onChanged = new QoEvent();
  private current: PagedListState<Query, Item>;
  private abortController = new AbortController();

  constructor(props: PagedListProps<Query, Item>) {
    this.props = props;
    this.current = createPagedListState(props.query);
  }

  get state(): PagedListState<Query, Item> {
    return this.current;
  }

  /** Loads the first page, unless that was done before. */
  start(): void {
    this.dispatch({ type: "start" });
  }

  setQuery(query: Query): void {
    this.dispatch({ type: "queryChanged", query });
  }

  /** Loads the next page, or the one that failed. Does nothing while a page is loading, and at the end. */
  fetchNextPage(): void {
    this.dispatch({ type: "fetchNextPage" });
  }

  refetch(): void {
    this.dispatch({ type: "refetch" });
  }

  /**
   * Brings the first page up to date, while people go on reading it. What fails changes nothing, unless what is listed isn't
   * there any more.
   */
  async refresh(): Promise<void> {
    const { query, status, pendingRequest, lastRequestedPage } = this.current;
    if (status !== PagedListStatus.Complete || pendingRequest || lastRequestedPage > 0) return;
    if (this.props.resolveLocally?.(query)) return this.refetch();
    try {
      const page = await this.props.fetchPage(query, 0, AbortSignal.timeout(refreshTimeout));
      this.dispatch({ type: "refreshed", query, page });
    } catch (error) {
      // Otherwise the list is as good as it was.
      if (isNotFound(error) && query === this.current.query) this.refetch();
    }
  }

  readonly subscribe = (listener: () => void): (() => void) => this.onChanged.addListener(listener);
  readonly getState = (): PagedListState<Query, Item> => this.current;

  private dispatch(action: PagedListAction<Query, Item>): void {
    const before = this.current;
    this.current = pagedListReducer(before, action, this.props);
    if (this.current === before) return;
    const { pendingRequest } = this.current;
    if (pendingRequest !== before.pendingRequest) {
      this.abortController.abort();
      this.abortController = new AbortController();
      if (pendingRequest) void this.load(pendingRequest, this.abortController.signal);
    }
    this.onChanged.raiseEvent();
  }

  private async load(request: PageRequest, signal: AbortSignal): Promise<void> {
    try {
      const page = await this.props.fetchPage(this.current.query, request.page, signal);
      this.dispatch({ type: "pageLoaded", request, page });
    } catch (error) {
      this.dispatch({ type: "pageFailed", request, error });
    }
  }
}

/** Returns how far a list is, and draws the component again when that changes. */
export function usePagedList<Query, Item>(list: PagedList<Query, Item>): PagedListState<Query, Item> {
  return useSyncExternalStore(list.subscribe, list.getState);
}
