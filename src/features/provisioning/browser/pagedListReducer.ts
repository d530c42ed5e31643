/** How far a list is. It has no status before it has started. */
export const PagedListStatus = { Fetching: "Fetching", Complete: "Complete", FetchFailed: "FetchFailed" } as const;
export type PagedListStatus = (typeof PagedListStatus)[keyof typeof PagedListStatus];

/** Asks for one page. Only the answer to the request that a list waits for counts. */
export interface PageRequest {
  /** From 0. */
  readonly page: number;
}

export interface Page<Item> {
  readonly items: readonly Item[];
  readonly hasMore: boolean;
  /** The count over all pages, when the service tells it. */
  readonly totalCount?: number;
}

/** A list that is loaded page by page. */
export interface PagedListState<Query, Item> {
  readonly query: Query;
  readonly status?: PagedListStatus;
  /** In the order of their pages. */
  readonly items: readonly Item[];
  readonly hasMore: boolean;
  readonly totalCount?: number;
  /** Why the last page didn't come. */
  readonly error?: unknown;
  readonly lastRequestedPage: number;
  readonly pendingRequest?: PageRequest;
}

export interface PagedListOptions<Query, Item> {
  /** Returns what is known without the service; `undefined` when it has to be asked. */
  resolveLocally?(query: Query): { readonly status: PagedListStatus; readonly items: readonly Item[] } | undefined;
  /** Whether a new query needs other items than those that are loaded. */
  shouldRestartQuery(before: Query, after: Query, list: { readonly hasMore: boolean }): boolean;
}

export type PagedListAction<Query, Item> =
  | { readonly type: "start" | "refetch" | "fetchNextPage" }
  | { readonly type: "queryChanged"; readonly query: Query }
  | { readonly type: "pageLoaded"; readonly request: PageRequest; readonly page: Page<Item> }
  | { readonly type: "refreshed"; readonly query: Query; readonly page: Page<Item> }
  | { readonly type: "pageFailed"; readonly request: PageRequest; readonly error: unknown };

export function createPagedListState<Query, Item>(query: Query): PagedListState<Query, Item> {
  return { query, items: [], hasMore: true, lastRequestedPage: 0 };
}

/** Begins a list again with a query. */
export function restartPagedQuery<Query, Item>(
  state: PagedListState<Query, Item>,
  query: Query,
  { resolveLocally }: PagedListOptions<Query, Item>,
): PagedListState<Query, Item> {
  const { error: _error, totalCount: _totalCount, pendingRequest: _request, ...rest } = state;
  const fresh = { ...rest, query, lastRequestedPage: 0 };
  const local = resolveLocally?.(query);
  if (local) return { ...fresh, ...local, hasMore: false };
  return { ...fresh, status: PagedListStatus.Fetching, items: [], hasMore: true, pendingRequest: { page: 0 } };
}

export function pagedListReducer<Query, Item>(
  state: PagedListState<Query, Item>,
  action: PagedListAction<Query, Item>,
  options: PagedListOptions<Query, Item>,
): PagedListState<Query, Item> {
  switch (action.type) {
    case "start":
      return state.status ? state : restartPagedQuery(state, state.query, options);
    case "refetch":
      return restartPagedQuery(state, state.query, options);
    case "queryChanged": {
      const { query } = action;
      if (query === state.query) return state;
      if (state.status && options.shouldRestartQuery(state.query, query, state))
        return restartPagedQuery(state, query, options);
      return { ...state, query };
    }
    case "fetchNextPage": {
      if (!state.status || !state.hasMore || state.pendingRequest) return state;
      // Nothing has come yet of a page that failed.
      const hasFailed = state.status === PagedListStatus.FetchFailed;
      const page = state.lastRequestedPage + (hasFailed ? 0 : 1);
      const { error: _error, ...rest } = state;
      return { ...rest, status: PagedListStatus.Fetching, pendingRequest: { page } };
    }
    case "pageLoaded": {
      const { request, page } = action;
      if (request !== state.pendingRequest) return state;
      const { error: _error, pendingRequest: _request, ...rest } = state;
      return {
        ...rest,
        status: PagedListStatus.Complete,
        items: request.page === 0 ? page.items : [...state.items, ...page.items],
        hasMore: page.hasMore,
        totalCount: page.totalCount ?? state.totalCount,
        lastRequestedPage: request.page,
      };
    }
    case "refreshed": {
      // Further pages would no longer fit to the first one.
      const isWhole = state.status === PagedListStatus.Complete && state.lastRequestedPage === 0;
      if (!isWhole || state.pendingRequest || state.query !== action.query) return state;
      return { ...state, ...action.page };
    }
    case "pageFailed": {
      const { request, error } = action;
      if (request !== state.pendingRequest) return state;
      const { pendingRequest: _request, ...rest } = state;
      return {
        ...rest,
        status: PagedListStatus.FetchFailed,
        items: request.page === 0 ? [] : state.items,
        error,
        lastRequestedPage: request.page,
      };
    }
  }
}
