/*
 * Runs `MapServerAccess` against a stubbed global `fetch` that notes the addresses it gets, so
 * order and number of requests can be checked. Routed requests show up as `/route?url=…`, direct
 * ones under their own address. Each test creates its own instances, because answers, routes and
 * readable origins are remembered per instance.
 */
import { afterEach, expect, test, vi } from "vitest";
import { MapServerAccess } from "./MapServerAccess.ts";

afterEach(() => vi.unstubAllGlobals());

test("a server that doesn't answer leaves connections to the others", async () => {
  const sent: string[] = [];
  const answers: (() => void)[] = [];
  vi.stubGlobal("fetch", (url: string) => {
    sent.push(decodeURIComponent(url.replace("/route?url=", "")));
    // A slow request stays open, and keeps its turn in the queue, until the test calls its entry
    // in `answers`.
    return url.includes("slow")
      ? new Promise((resolve) => answers.push(() => resolve(new Response("late"))))
      : Promise.resolve(new Response("at once"));
  });
  const servers = new MapServerAccess();
  servers.openRoute = async () => "/route";
  const slow = Array.from({ length: 5 }, (_, i) => servers.fetch(`http://slow.test/${i}`));
  const quick = await Promise.all([1, 2, 3, 4].map((i) => servers.fetch(`http://quick.test/${i}`)));
  expect(await Promise.all(quick.map((response) => response.text()))).toEqual(Array(4).fill("at once"));
  // Three of five slow requests hold turns, which leaves two of the five turns in all for the
  // quick server.
  expect(sent.filter((url) => url.includes("slow"))).toHaveLength(3);
  // The others follow when one has ended.
  while (answers.length > 0) {
    answers.shift()?.();
    // The next request goes out only after some promise steps, so an empty `answers` doesn't mean
    // the end before 5 slow + 4 quick = 9 are sent.
    await vi.waitFor(() => expect(answers.length > 0 || sent.length === 9).toBe(true));
  }
  expect(await Promise.all(slow.map(async (response) => (await response).text()))).toEqual(Array(5).fill("late"));
});

test("posts once, through the route to servers on plain http:", async () => {
  const sent: string[] = [];
  vi.stubGlobal("fetch", (url: string, { method, redirect }: RequestInit) => {
    // Another server must not get what was posted.
    expect(redirect).toBe("error");
    sent.push(`${method} ${decodeURIComponent(url)}`);
    // Failing every time would make a second attempt visible as an extra entry in `sent`.
    return Promise.reject(new TypeError("Failed to fetch"));
  });
  const servers = new MapServerAccess();
  servers.openRoute = async () => "/route";
  for (const url of ["http://plain.test/token", "https://safe.test/token"])
    await expect(servers.post(url, { code: 1 })).rejects.toThrow("Failed to fetch");
  expect(sent).toEqual(["POST /route?url=http://plain.test/token", "POST https://safe.test/token"]);
});

test("asks through the route what the page can't read, although it has read something else of the same host", async () => {
  const sent: string[] = [];
  vi.stubGlobal("fetch", async (url: string, { headers, mode }: RequestInit) => {
    const isReadable = !url.includes("closed") && !new Headers(headers).has("authorization");
    // The `no-cors` probe gets through, which shows that the server is alive and a route can help.
    if (!url.startsWith("/route") && !isReadable && mode !== "no-cors") throw new TypeError("Failed to fetch");
    sent.push(decodeURIComponent(url));
    return new Response("");
  });
  // A new instance for each half: a route opened in the first would be reused for the whole origin
  // in the second.
  const createServers = async () => {
    const servers = new MapServerAccess();
    servers.openRoute = async () => "/route";
    await servers.fetch("https://maps.test/open");
    return servers;
  };
  await (await createServers()).fetch("https://maps.test/open", { headers: new Headers({ authorization: "Basic" }) });
  expect(sent.at(-1)).toBe("/route?url=https://maps.test/open");
  const servers = await createServers();
  // Forgets that the origin was readable; otherwise the failure would be thrown on without trying
  // the route.
  servers.allow("https://maps.test/closed");
  await servers.fetch("https://maps.test/closed");
  expect(sent.at(-1)).toBe("/route?url=https://maps.test/closed");
});
