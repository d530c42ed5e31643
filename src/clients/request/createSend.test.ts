import { once } from "node:events";
import { createServer, type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { getLocalServiceAddresses } from "#common/host/ServiceAddresses.ts";
import { createSend } from "./createSend.ts";

const fetched = vi.fn<typeof fetch>();
/**
 * Agrees to every repetition without a wait, so whatever still stops a request is a rule of
 * `createSend` itself.
 */
const noWait = { maxRetries: 3, shouldRetry: () => true, getSleepDurationInMs: () => 0 };
/**
 * `createSend` recognises silence by the name "TimeoutError", not by the message.
 */
const silence = new DOMException("No answer", "TimeoutError");
const addresses = { ...getLocalServiceAddresses("http://127.0.0.1:1"), marketplace: "https://apps.test/market" };
const send = createSend({ addresses, getAccessToken: async () => "Bearer secret" });

// `send` is made once, before any stub, which works because `createSend` looks up the global
// `fetch` at each attempt.
beforeEach(() => vi.stubGlobal("fetch", fetched));
afterEach(() => {
  vi.unstubAllGlobals();
  fetched.mockReset();
});

test.each([
  ["/daxels", "http://127.0.0.1:1/daxels"],
  ["https://apps.test/next?page=2", "https://apps.test/next?page=2"],
  ["https://elsewhere.test/next", undefined],
  ["@elsewhere.test/", undefined],
  ["http://127.0.0.1:2/daxels", undefined],
])("%s goes to %s", async (path, address) => {
  fetched.mockResolvedValue(new Response());
  const outcome = await send("api", path).catch((error: Error) => error.message);
  if (address === undefined) expect([outcome, fetched.mock.calls]).toEqual([expect.stringContaining("none of"), []]);
  else expect(String(fetched.mock.calls[0][0])).toBe(address);
});

// Each row lists all answers that may be used up, as their number is also the expected number of
// calls. Four times 503 is the first attempt and three repetitions, after which the last answer is
// returned, not thrown. A POST is repeated after 429 only, and a second silence ends even a GET.
test.each([
  ["GET", [new TypeError("fetch failed"), 503, 200], 200],
  ["PUT", [503, 503, 503, 503], 503],
  ["GET", [new Error("self-signed certificate")], "self-signed certificate"],
  ["POST", [503], 503],
  ["POST", [429, 200], 200],
  ["POST", [new TypeError("fetch failed")], "fetch failed"],
  ["GET", [silence, silence], "No answer"],
] as const)("a %s with the answers %j ends with %j", async (method, answers, end) => {
  for (const answer of answers)
    if (typeof answer === "number") fetched.mockResolvedValueOnce(new Response(null, { status: answer }));
    else fetched.mockRejectedValueOnce(answer);
  const sending = send("api", "/varnixs", { method, retryPolicy: noWait });
  expect(
    await sending.then(
      ({ status }) => status,
      ({ message }: Error) => message,
    ),
  ).toBe(end);
  expect(fetched).toHaveBeenCalledTimes(answers.length);
});

test("a request whose token is refused is sent once more with another one", async () => {
  const getAccessToken = vi.fn(async (refused?: string) => (refused ? "Bearer new" : "Bearer old"));
  fetched.mockImplementation(async () => new Response(null, { status: 401 }));
  const { status } = await createSend({ addresses, getAccessToken })("api", "/varnixs", { method: "POST", body: "{}" });
  const tokens = fetched.mock.calls.map(([, init]) => new Headers(init?.headers).get("authorization"));
  // Renewal applies to a POST too, but once: the second 401 is handed to the caller.
  expect([status, tokens]).toEqual([401, ["Bearer old", "Bearer new"]]);
  // There is no other one in these cases.
  for (const accessToken of ["Bearer own", undefined]) {
    // Forgets the calls but keeps the 401 answers, which `mockReset` would remove.
    fetched.mockClear();
    // A token given by the caller is never renewed. Without one, `getAccessToken` returns the
    // token just refused, and an equal one isn't tried again.
    await createSend({ addresses, getAccessToken: async () => "Bearer old" })("api", "/varnixs", { accessToken });
    expect(fetched).toHaveBeenCalledOnce();
  }
});

test("a service that wants to be left alone is, unless people would wait too long", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // 3 seconds are waited out; 31 exceed the longest pause of 30, so that answer is returned at
  // once.
  for (const seconds of ["3", "31"])
    fetched.mockResolvedValueOnce(new Response(null, { status: 429, headers: { "retry-after": seconds } }));
  const onEnd = vi.fn<(response: Response) => void>();
  // Not awaited, since it can't settle before the fake clock is moved below.
  void send("api", "/varnixs", { retryPolicy: noWait }).then(onEnd);
  await vi.advanceTimersByTimeAsync(2999);
  expect(fetched).toHaveBeenCalledOnce();
  await vi.advanceTimersByTimeAsync(1);
  expect(onEnd).toHaveBeenCalledWith(expect.objectContaining({ status: 429 }));
});

test("a request follows a service to another one, and takes the token only to a known one", async () => {
  // Brings back the real `fetch`, which `beforeEach` has replaced.
  vi.unstubAllGlobals();
  await using stack = new AsyncDisposableStack();
  const serve = async (listener: RequestListener) => {
    const server = stack.use(createServer(listener).listen(0, "127.0.0.1"));
    await once(server, "listening");
    return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  };
  const seen: unknown[] = [];
  const target = await serve(async ({ method, headers: { authorization } }, response) => {
    seen.push([method, authorization]);
    response.writeHead(authorization ? 200 : 401).end();
  });
  // Status 307 keeps the method and the body. The other port makes the target another origin, so
  // `fetch` follows without the Authorization header.
  const api = await serve((_request, response) => response.writeHead(307, { location: `${target}/eu` }).end());
  const getAccessToken = async () => "Bearer secret";
  // `mapService` decides whether the target is a known service: with `target` it is, with `api` it
  // isn't.
  const post = (mapService: string) =>
    createSend({ addresses: { ...addresses, api, mapService }, getAccessToken })("api", "/", {
      method: "POST",
      body: "{}",
    });
  expect((await post(target)).status).toBe(200);
  await expect(post(api)).rejects.toThrow("none of the known services");
  // The first two entries come from the known target, reached by redirect and then directly with
  // the token. The third is the unknown one, which gets no second request.
  expect(seen).toEqual([
    ["POST", undefined],
    ["POST", "Bearer secret"],
    ["POST", undefined],
  ]);
});

test("services that send a request to and fro don't keep it", async () => {
  fetched.mockImplementation(async (url) => {
    const isFirst = String(url).startsWith(addresses.api);
    // The ninth call would succeed, so endless following would show as 200 instead of hanging the
    // test. With one move allowed, the second 401 is returned.
    const response = new Response(null, { status: fetched.mock.calls.length < 9 ? 401 : 200 });
    const target = isFirst ? addresses.marketplace : addresses.api;
    // A constructed `Response` has getters without setters for these two, so they are defined on
    // the object itself.
    return Object.defineProperties(response, { redirected: { value: true }, url: { value: target } });
  });
  expect((await send("api", "/varnixs")).status).toBe(401);
});
