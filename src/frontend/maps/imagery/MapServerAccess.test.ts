import { afterEach, expect, test, vi } from "vitest";
import { MapServerAccess } from "./MapServerAccess.ts";

afterEach(() => vi.unstubAllGlobals());

test("a server that doesn't answer leaves connections to the others", async () => {
  const sent: string[] = [];
  const answers: (() => void)[] = [];
  vi.stubGlobal("fetch", (url: string) => {
    sent.push(decodeURIComponent(url.replace("/route?url=", "")));
    return url.includes("slow")
      ? new Promise((resolve) => answers.push(() => resolve(new Response("late"))))
      : Promise.resolve(new Response("at once"));
  });
  const servers = new MapServerAccess();
  servers.openRoute = async () => "/route";
  const slow = Array.from({ length: 5 }, (_, i) => servers.fetch(`http://slow.test/${i}`));
  const quick = await Promise.all([1, 2, 3, 4].map((i) => servers.fetch(`http://quick.test/${i}`)));
  expect(await Promise.all(quick.map((response) => response.text()))).toEqual(Array(4).fill("at once"));
  expect(sent.filter((url) => url.includes("slow"))).toHaveLength(3);
  // The others follow when one has ended.
  while (answers.length > 0) {
    answers.shift()?.();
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
    return Promise.reject(new TypeError("Failed to fetch"));
  });
  const servers = new MapServerAccess();
  servers.openRoute = async () => "/route";
  for (const url of ["http://plain.test/token", "https://safe.test/token"])
    await expect(servers.post(url, { code: 1 })).rejects.toThrow("Failed to fetch");
  expect(sent).toEqual(["POST /route?url=http://plain.test/token", "POST https://safe.test/token"]);
});
