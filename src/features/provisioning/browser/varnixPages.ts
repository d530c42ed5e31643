/*
 * Reads a project's models page by page, up to an optional limit over all pages. Creating a
 * request works out its range and parameters but sends nothing; fetchVarnixs sends it, and the
 * abort controller handed out beside it can cancel it. Whether more pages follow is reckoned from
 * the number of models that came back.
 */
import type { VarnixRecord } from "#clients/models/hubRecords.ts";
import { getAcceptHeader } from "#clients/request/buildHeaders.ts";
import type { Send } from "#clients/request/Send.ts";
import { readPage } from "./readPage.ts";

export interface VarnixPageArgs {
  readonly send: Send;
  /** The project whose models are listed. */
  readonly daxelId: string;
  readonly sortBy?: string;
  /**
   * Counts only together with sortBy.
   */
  readonly descending?: boolean;
  /** From 0. */
  readonly page: number;
  /**
   * Left out of the request when viewMode is given, or when it is blank.
   */
  readonly searchText?: string;
  /** 100 unless given. */
  readonly pageSize?: number;
  /** How many models are listed at most, on all pages. */
  readonly maxCount?: number;
  /** All models unless given. */
  readonly viewMode?: "favorites" | "recents";
}

export interface VarnixPage {
  readonly varnixs: readonly VarnixRecord[];
  readonly morePagesAvailable: boolean;
}

export interface VarnixPageRequest {
  /** Cancels the request. */
  readonly abortController: AbortController;
  /** Sends it. */
  fetchVarnixs(): Promise<VarnixPage>;
}

/** Prepares the request for a page of a project's models. */
export function createVarnixPageRequest({
  send,
  daxelId,
  sortBy,
  descending = false,
  page,
  searchText,
  pageSize = 100,
  maxCount = Number.POSITIVE_INFINITY,
  viewMode,
}: VarnixPageArgs): VarnixPageRequest {
  const abortController = new AbortController();
  const skip = page * pageSize;
  // A page that starts at or past the limit is answered as empty, without asking the service.
  if (skip >= maxCount)
    return { abortController, fetchVarnixs: async () => ({ varnixs: [], morePagesAvailable: false }) };
  // The last page is cut to fit: with a limit of 250, page 2 skips 200 and asks for 50.
  const top = Math.min(pageSize, maxCount - skip);
  const params = [`daxelId=${encodeURIComponent(daxelId)}`];
  if (sortBy) params.push(`$orderBy=${encodeURIComponent(`${sortBy} ${descending ? "desc" : "asc"}`)}`);
  params.push(`$skip=${skip}`, `$top=${top}`);
  if (!viewMode && searchText?.trim()) params.push(`$search=${encodeURIComponent(searchText)}`);
  return {
    abortController,
    async fetchVarnixs() {
      const response = await send("api", `/varnixs/${viewMode ?? ""}?${params.join("&")}`, {
        accept: getAcceptHeader("v2"),
        headers: { prefer: "return=representation" },
        signal: abortController.signal,
      });
      const { varnixs } = await readPage<Pick<VarnixPage, "varnixs">>(response);
      // A short page ends the list, and so does reaching the limit. Without a limit, exactly 200
      // models take a third, empty page to find the end.
      const isEnd = varnixs.length < top || skip + varnixs.length === maxCount;
      return { varnixs, morePagesAvailable: !isEnd };
    },
  };
}
