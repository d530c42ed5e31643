import type { DaxelRecord } from "#clients/projects/DaxelRecord.ts";
import { getAcceptHeader } from "#clients/request/buildHeaders.ts";
import type { Send } from "#clients/request/Send.ts";
import type { Page } from "./pagedListReducer.ts";
import { readPage } from "./readPage.ts";

/** Which projects are listed. */
export interface DaxelListQuery {
  /** "favorites" and "recents" name lists that the service keeps for each person; "" means all projects. */
  readonly requestType: "favorites" | "recents" | "";
  readonly filterText?: string;
  /** "All" means every sub-class. */
  readonly daxelSubClass: string;
  /** A property and a direction, as in "displayName asc". */
  readonly orderby?: string;
}

/** How many projects are asked for at once. */
const pageSize = 100;

export interface DaxelPageArgs {
  readonly send: Send;
  readonly query: DaxelListQuery;
  readonly page: number;
  readonly bypassCache?: boolean;
  readonly signal?: AbortSignal;
}

export async function fetchDaxelPage({
  send,
  query: { requestType, daxelSubClass, filterText, orderby },
  page,
  bypassCache,
  signal,
}: DaxelPageArgs): Promise<Page<DaxelRecord>> {
  const params = [`subClass=${daxelSubClass === "All" ? "" : encodeURIComponent(daxelSubClass)}`];
  params.push(`$skip=${page * pageSize}`, `$top=${pageSize}`);
  if (!requestType) {
    if (filterText?.trim()) params.push(`$search=${encodeURIComponent(filterText.trim())}`);
    if (orderby?.trim()) params.push(`$orderby=${encodeURIComponent(orderby.trim())}`);
  }
  const response = await send("api", `/daxels/${requestType}?${params.join("&")}`, {
    accept: getAcceptHeader("v1"),
    headers: bypassCache ? { "cache-control": "no-cache" } : undefined,
    signal,
  });
  const { daxels } = await readPage<{ readonly daxels: readonly DaxelRecord[] }>(response);
  const count = response.headers.get("x-total-count");
  return {
    items: daxels,
    hasMore: daxels.length === pageSize,
    ...(count !== null && { totalCount: Number(count) }),
  };
}

/** A list of favourites or recent projects that is loaded whole is searched here: only its text may change then. */
export function shouldRestartDaxelQuery(
  before: DaxelListQuery,
  after: DaxelListQuery,
  { hasMore }: { readonly hasMore: boolean },
): boolean {
  const isSameList =
    before.requestType === after.requestType &&
    before.daxelSubClass === after.daxelSubClass &&
    before.orderby === after.orderby;
  if (isSameList && before.filterText === after.filterText) return false;
  return !isSameList || !after.requestType || hasMore;
}
