/*
 * Keeps the lists of projects and models that home shows, from the services or from what is saved
 * on this computer. `resolveLocally` answers a query from saved records when the services can't be
 * asked, and returns undefined to leave it to `fetchPage`. Fetched first pages are saved for such
 * times, and records that are still unsent join the last page.
 */
import type { VarnixRecord } from "#clients/models/hubRecords.ts";
import type { DaxelRecord } from "#clients/projects/DaxelRecord.ts";
import { isNotFound } from "#clients/request/CorvaneRequestError.ts";
import type { Send } from "#clients/request/Send.ts";
import { expectDefined } from "#core/expectDefined.ts";
import {
  type DaxelListQuery,
  fetchDaxelPage,
  shouldRestartDaxelQuery,
} from "#features/provisioning/browser/daxelPages.ts";
import { PagedList } from "#features/provisioning/browser/PagedList.ts";
import { PagedListStatus } from "#features/provisioning/browser/pagedListReducer.ts";
import { createVarnixPageRequest } from "#features/provisioning/browser/varnixPages.ts";
import { getCloudClients } from "#product/account/cloudClients.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { useAuthorizationState } from "#product/state/useAuthorizationState.ts";
import { useConnectivityStatus } from "#product/state/useConnectivityStatus.ts";
import {
  hasList,
  joinLists,
  readDaxels,
  readUnsentDaxels,
  readUnsentVarnixs,
  readVarnixs,
  saveList,
} from "./savedLists.ts";

/** What the models of a project can be sorted by. */
export const varnixOrders = { lastChange: "lastChangedDateTime desc", name: "name asc" } as const;
export type VarnixOrder = keyof typeof varnixOrders;

export interface VarnixListQuery {
  readonly daxelId: string;
  readonly searchText: string;
  readonly order: VarnixOrder;
}

const getSend = (): Send => expectDefined(getCloudClients(), "This build has no cloud services").send;

/** Whether only what is on this computer can be listed. */
function isOnThisComputerAlone(): boolean {
  // Compares with `false` strictly, so an unknown connection still counts as online.
  return useConnectivityStatus.getState().isOnline === false || !useAppState.getState().user || !getCloudClients();
}

/** Until people have a token, which the services may not give out for now, they see what is known of the last time. */
function canAsk(): boolean {
  return useAuthorizationState.getState().accessToken !== "";
}

/** The projects that home lists. */
export const daxelList: PagedList<DaxelListQuery, DaxelRecord> = new PagedList({
  query: { requestType: "recents", daxelSubClass: "Project", orderby: "displayName asc" },
  shouldRestartQuery: shouldRestartDaxelQuery,
  resolveLocally({ requestType, filterText = "" }) {
    // Someone signed in without a token sees the saved list if there is one; otherwise the query
    // goes to the service.
    if (!isOnThisComputerAlone() && (canAsk() || !hasList("daxels", requestType))) return undefined;
    return { status: PagedListStatus.Complete, items: filterDaxels(readDaxels(requestType), filterText) };
  },
  async fetchPage(query, page, signal) {
    const loaded = await fetchDaxelPage({ send: getSend(), query, page, signal });
    // Only an unfiltered first page is saved, so the results of a search can't replace the list.
    if (page === 0 && !query.filterText) saveList("daxels", query.requestType, loaded.items);
    // Unsent projects belong only to the list without a request type, and only after its last
    // page, when it is known what the service lacks.
    if (query.requestType || loaded.hasMore) return loaded;
    return {
      ...loaded,
      items: addMissing(daxelList, page, loaded.items, filterDaxels(readUnsentDaxels(), query.filterText)),
    };
  },
});

/** The models of the chosen project. */
export const varnixList: PagedList<VarnixListQuery, VarnixRecord> = new PagedList({
  query: { daxelId: "", searchText: "", order: "lastChange" },
  shouldRestartQuery: (before, after) =>
    before.daxelId !== after.daxelId || before.searchText !== after.searchText || before.order !== after.order,
  resolveLocally({ daxelId, searchText }) {
    if (!isOnThisComputerAlone() && (canAsk() || !hasList("varnixs", daxelId))) return undefined;
    const items = readVarnixs(daxelId).filter(({ name }) => contains(name, searchText));
    return { status: PagedListStatus.Complete, items };
  },
  async fetchPage({ daxelId, searchText, order }, page, signal) {
    // "lastChangedDateTime desc" becomes that field with `descending` true, "name asc" becomes
    // "name" with false.
    const [sortBy, direction] = varnixOrders[order].split(" ");
    const request = { send: getSend(), daxelId, searchText, page, sortBy, descending: direction === "desc" };
    const { abortController, fetchVarnixs } = createVarnixPageRequest(request);
    // The request has its own controller, so an abort of the list has to be passed on to it.
    signal.addEventListener("abort", () => abortController.abort());
    const findUnsent = () => readUnsentVarnixs(daxelId).filter(({ name }) => contains(name, searchText));
    try {
      const { varnixs, morePagesAvailable: hasMore } = await fetchVarnixs();
      if (page === 0 && !searchText) saveList("varnixs", daxelId, varnixs);
      return { items: hasMore ? varnixs : addMissing(varnixList, page, varnixs, findUnsent()), hasMore };
    } catch (error) {
      // The service doesn't know a project that is still unsent, but its models on this computer
      // can be listed. Other errors, or no such models, let the error through.
      const items = isNotFound(error) ? findUnsent() : [];
      if (items.length === 0) throw error;
      return { items, hasMore: false };
    }
  },
});

/** Returns the last page of a list with what no page has. */
function addMissing<Item extends { readonly id: string }>(
  { state }: PagedList<unknown, Item>,
  page: number,
  last: readonly Item[],
  items: readonly Item[],
): readonly Item[] {
  // On page 0 the state may still hold items of an earlier query, so it is ignored. Later, with a
  // and b loaded, c as the last page and b and d unsent, only d is joined to c.
  const before = new Set(page === 0 ? [] : state.items.map(({ id }) => id));
  return joinLists(
    last,
    items.filter(({ id }) => !before.has(id)),
  );
}

/**
 * Clears the lists when the user changes, also when somebody has signed out elsewhere. Returns a function that ends
 * that.
 */
export function followUserOfLists(): () => void {
  return useAppState.subscribe(({ user }, before) => {
    // Comparing ids keeps the lists when the user object changes but the person doesn't.
    if (user?.id === before.user?.id) return;
    // A list without a status is left alone.
    for (const list of [daxelList, varnixList]) if (list.state.status) list.refetch();
  });
}

/** Searches projects by name and number, in lists that are loaded whole. The service searches all others. */
export function filterDaxels(daxels: readonly DaxelRecord[], text = ""): readonly DaxelRecord[] {
  // A blank search returns the same array. A missing number becomes empty text, so that
  // "undefined" can't be found.
  return text.trim()
    ? daxels.filter(({ displayName, number }) => contains(`${displayName} ${number ?? ""}`, text))
    : daxels;
}

function contains(text: string, searched: string): boolean {
  // Ignores case and outer spaces of the search: " wall" finds "Garden Wall", and a blank search
  // finds everything.
  return text.toLocaleLowerCase().includes(searched.trim().toLocaleLowerCase());
}
