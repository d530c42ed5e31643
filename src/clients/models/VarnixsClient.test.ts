import { afterEach, expect, test, vi } from "vitest";
import type { Send } from "#clients/request/Send.ts";
import { AccessTokenAdapter } from "./AccessTokenAdapter.ts";
import { take } from "./EntityListIterator.ts";
import { OrderByOperator, VarnixsApiUrlFormatter } from "./VarnixsApiUrlFormatter.ts";
import { VarnixsClient } from "./VarnixsClient.ts";
import { VarnixsErrorImpl } from "./VarnixsError.ts";

afterEach(() => vi.useRealTimers());

const baseUrl = "https://hub.test/varnixs";
const format = new VarnixsApiUrlFormatter(baseUrl);

/** A client whose hub gives these answers, and what it was asked for. */
function createClient(answers: readonly object[]) {
  const asked: string[] = [];
  const send: Send = async (_service, path) => {
    asked.push(path);
    return Response.json(answers[asked.length - 1]);
  };
  return { asked, client: new VarnixsClient({ send, api: { baseUrl } }) };
}

test("lists are read page by page, no further than needed", async () => {
  const page = (names: readonly string[], next?: string) => ({
    varnixs: names.map((name) => ({ id: name, name })),
    _links: next ? { next: { href: next } } : {},
  });
  const answers = [page(["a"], "2"), page([], "3"), page(["b", "c"], "4")];
  const { client, asked } = createClient(answers);
  const list = client.varnixs.getRepresentationList({ urlParams: { daxelId: "d", $search: "A&B", $top: undefined } });
  expect(asked).toEqual([]);
  expect((await take(list, 2)).map(({ name }) => name)).toEqual(["a", "b"]);
  expect(asked).toEqual([`${baseUrl}?daxelId=d&$search=A%26B`, "2", "3"]);
});

test.each([
  [{ namedVersionId: "v", changesetId: "c" }, "namedversions/v"],
  [{ changesetId: "", changesetIndex: 0 }, "changesets/0"],
  [{ changesetId: "c", changesetIndex: 3 }, "changesets/c"],
  [{}, "briefcases"],
])("the checkpoint of %j", (props, parent) => {
  expect(format.getCheckpointUrl({ varnixId: "m", ...props })).toBe(`${baseUrl}/m/${parent}/checkpoint`);
});

test.each([
  ["0017", { changesetIndex: 17 }],
  ["1".repeat(40), { changesetId: "1".repeat(40) }],
  ["12a", { changesetId: "12a" }],
])("a changeset named %s", (text, expected) => {
  expect(format.parseChangesetUrl(`${baseUrl}/m/changesets/${text}`)).toEqual({ varnixId: "m", ...expected });
});

test("several criteria of order", () => {
  const order = [{ property: "name", operator: OrderByOperator.Ascending }, { property: "size" }];
  expect(format.stringify(order)).toBe("name asc,size");
});

test.each([
  [["scheduled", "waitingForFile", "successful"], 2000, { name: "new" }],
  [["failed"], 0, "Varnix initialization failed with state 'failed'"],
  [Array(20).fill("scheduled"), 5000, "Timed out waiting for empty Varnix initialization."],
])("a new model whose states are %j takes %d ms", async (states, duration, expected) => {
  vi.useFakeTimers({ now: 0 });
  const details = states.map((state) => ({ createOperation: { state } }));
  const { client } = createClient([{ varnix: { id: "m" } }, ...details, { varnix: { name: "new" } }]);
  const varnixProperties = { daxelId: "d", name: "new" };
  const creating = client.varnixs.createEmpty({ varnixProperties, timeOutInMs: 5000 });
  // Others in this process may have timers that run longer.
  let end = 0;
  const outcome = creating
    .catch((error: Error) => error.message)
    .finally(() => {
      end = Date.now();
    });
  await vi.runAllTimersAsync();
  if (typeof expected === "string") expect(await outcome).toBe(expected);
  else expect(await outcome).toMatchObject(expected);
  expect(end).toBe(duration);
});

test("an access token has a type and no more blanks than one", () => {
  expect(AccessTokenAdapter.toAuthorization("Bearer abc")).toEqual({ scheme: "Bearer", token: "abc" });
  for (const text of ["abc", "Bearer a b", ""])
    expect(() => AccessTokenAdapter.toAuthorization(text)).toThrow("Unsupported access token format");
});

test("a request that gets no answer fails with the hub's error, which keeps the reason", async () => {
  const reason = new TypeError("fetch failed");
  const client = new VarnixsClient({ send: () => Promise.reject(reason), api: { baseUrl } });
  const error = await client.varnixs.getSingle({ varnixId: "m" }).catch((error: unknown) => error);
  expect(error).toBeInstanceOf(VarnixsErrorImpl);
  expect(error).toMatchObject({ message: "fetch failed", originalError: reason });
});
