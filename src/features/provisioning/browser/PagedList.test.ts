/*
 * Checks how a paged list moves through loading, failure, retry, a change of query and a refresh,
 * and how the project and model pages are cut. The list tests give PagedList a fetchPage function
 * of their own, call its methods, wait with settle and then compare its state. Promises that are
 * resolved late put answers in an order that a real service could produce. The last two tests call
 * the page functions and the restart rule directly, without a list.
 */
import { expect, test, vi } from "vitest";
import { CorvaneRequestError } from "#clients/request/CorvaneRequestError.ts";
import type { Send } from "#clients/request/Send.ts";
import { fetchDaxelPage, shouldRestartDaxelQuery } from "./daxelPages.ts";
import { PagedList } from "./PagedList.ts";
import { PagedListStatus } from "./pagedListReducer.ts";
import { createVarnixPageRequest } from "./varnixPages.ts";

const { Complete, FetchFailed } = PagedListStatus;

/** A list of 250 numbers, 100 a page. */
function createList(fetchPage = async (_query: string, page: number, _signal: AbortSignal) => getPage(page)) {
  return new PagedList<string, number>({ query: "", shouldRestartQuery: (a, b) => a !== b, fetchPage });
}
/**
 * Pages 0 and 1 hold 0 to 99 and 100 to 199; page 2 holds 200 to 249 and ends the list.
 */
const getPage = (page: number) => ({
  items: Array.from({ length: page < 2 ? 100 : 50 }, (_, i) => page * 100 + i),
  hasMore: page < 2,
});
/**
 * Waits until no request is pending. It doesn't tell success from failure, so the tests look at
 * the status or the items afterwards.
 */
const settle = (list: PagedList<string, number>) => vi.waitUntil(() => !list.state.pendingRequest);

test("a page that fails once is asked for again, so that no item is left out", async () => {
  let hasFailed = false;
  const list = createList(async (_query, page) => {
    if (page !== 1 || hasFailed) return getPage(page);
    hasFailed = true;
    throw new Error("lost");
  });
  list.start();
  await settle(list);
  list.fetchNextPage();
  await settle(list);
  expect([list.state.status, list.state.items.length]).toEqual([FetchFailed, 100]);
  // The first round asks for page 1 again, because a failed page isn't passed over. The second
  // loads page 2, and the third changes nothing, as hasMore is false by then.
  for (let page = 1; page < 4; page++) {
    list.fetchNextPage();
    await settle(list);
  }
  expect(list.state).toMatchObject({ status: Complete, hasMore: false });
  expect(list.state.items).toEqual(Array.from({ length: 250 }, (_, i) => i));
});

test("the answer to an earlier question never shows, and its request is cancelled", async () => {
  const slow = Promise.withResolvers<ReturnType<typeof getPage>>();
  const cancelled = vi.fn();
  const list = createList((query, _page, signal) => {
    if (query === "old") signal.addEventListener("abort", cancelled);
    return query === "old" ? slow.promise : Promise.resolve({ items: [7], hasMore: false });
  });
  // Before the start a new query is only stored. The request goes out with start, and the next
  // setQuery aborts it.
  list.setQuery("old");
  list.start();
  list.setQuery("new");
  await settle(list);
  slow.resolve(getPage(0));
  // The list began to wait for this promise before the test did, so it has already dealt with the
  // late answer when the expectation runs.
  await slow.promise;
  expect(list.state.items).toEqual([7]);
  expect(cancelled).toHaveBeenCalled();
});

test("a list that is brought up to date keeps to the latest question", async () => {
  const late = Promise.withResolvers<ReturnType<typeof getPage>>();
  // The first answer serves start and the second the refresh, which stays open until the query has
  // changed. Its result carries the query "", which no longer matches "other", so the list drops
  // it.
  const answers = [Promise.resolve({ items: [1], hasMore: false }), late.promise];
  const list = createList((query) => (query === "" ? answers.shift() : undefined) ?? Promise.resolve(getPage(2)));
  list.start();
  await settle(list);
  const refreshed = list.refresh();
  list.setQuery("other");
  await settle(list);
  late.resolve({ items: [2], hasMore: false });
  await refreshed;
  expect(list.state.items).toEqual(getPage(2).items);
});

test.each([
  [503, [2]],
  [404, []],
])("a list stays while it can't be brought up to date, unless what is listed is gone: %i", async (status, items) => {
  const failure = new CorvaneRequestError({ message: "failed", response: new Response(null, { status }) });
  const answers = [1, 2].map((item) => Promise.resolve({ items: [item], hasMore: false }));
  const list = createList(() => answers.shift() ?? Promise.reject(failure));
  list.start();
  await settle(list);
  // The first refresh replaces 1 with 2 and the second fails. After a 503 the 2 stays; after a 404
  // the list loads again from page 0, fails there too and ends up empty.
  for (let i = 0; i < 2; i++) await list.refresh();
  // Refresh doesn't wait for the reload that it starts after a 404.
  await settle(list);
  expect(list.state.items).toEqual(items);
});

test("pages follow one another until the list ends, or as many are there as wanted", async () => {
  const send: Send = async (_service, path) => {
    const { searchParams } = new URL(path, "http://services.test");
    const [skip, top] = ["$skip", "$top"].map((name) => Number(searchParams.get(name)));
    const records = Array.from({ length: 250 }, (_, id) => ({ id })).slice(skip, skip + top);
    // One answer carries both names, so that the same send serves projects and models.
    return Response.json({ daxels: records, varnixs: records });
  };
  const readAll = async (readPage: (page: number) => Promise<[count: number, hasMore: boolean]>) => {
    const counts: number[] = [];
    for (let hasMore = true; hasMore; ) {
      // The number of pages read so far is also the number of the next page, from 0.
      const [count, goesOn] = await readPage(counts.length);
      counts.push(count);
      hasMore = goesOn;
    }
    return counts;
  };
  const query = { requestType: "", daxelSubClass: "All" } as const;
  const projects = readAll(async (page) => {
    const { items, hasMore } = await fetchDaxelPage({ send, query, page });
    return [items.length, hasMore];
  });
  const models = readAll(async (page) => {
    // With at most 130 models, page 1 skips 100 and asks for the 30 that are left. It comes back
    // full, yet the list ends there because 100 + 30 reaches the limit.
    const request = createVarnixPageRequest({ send, daxelId: "one", page, maxCount: 130 });
    const { varnixs, morePagesAvailable } = await request.fetchVarnixs();
    return [varnixs.length, morePagesAvailable];
  });
  expect([await projects, await models]).toEqual([
    [100, 100, 50],
    [100, 30],
  ]);
});

test.each([
  ["another text in a whole list of favourites", { requestType: "favorites", filterText: "b" }, false, false],
  ["another text in a list that goes on", { requestType: "favorites", filterText: "b" }, true, true],
  ["another order", { requestType: "favorites", orderby: "number asc" }, false, true],
  ["the same in another record", { requestType: "favorites" }, true, false],
] as const)("%s: the projects are loaded anew or not", (_, change, hasMore, isRestarted) => {
  // The last row gives an equal query in a new object: values are compared, not identity, so
  // nothing is loaded anew even though more pages exist.
  const before = { requestType: "favorites", daxelSubClass: "Project" } as const;
  expect(shouldRestartDaxelQuery(before, { ...before, ...change }, { hasMore })).toBe(isRestarted);
});
