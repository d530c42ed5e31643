/*
 * Checks how long a discovery answer may be kept, which endpoint addresses are accepted, and when
 * a provider is asked again. The first two tables call the exported functions directly. The later
 * tests replace `fetch` and use a new OidcDiscovery for each `get`, so no remembered answer can
 * stand in for a request.
 */
import { afterEach, expect, test, vi } from "vitest";
import { getExpiration, OidcDiscovery, validateEndpoints } from "./OidcDiscovery.ts";

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

// An age that isn't a number counts as 0, and 9999999 is cut to one day. `no-cache` with a field
// name doesn't forbid keeping the answer, but the bare word does.
test.each([
  ["public, max-age=300", "100", 200],
  ["max-age=300", "unknown", 300],
  ['max-age = "120"', undefined, 120],
  ["max-age=9999999", undefined, 86_400],
  ['no-cache="set-cookie", max-age=60', undefined, 60],
  ["No-Cache, max-age=300", undefined, undefined],
  ["max-age=300 , no-store", undefined, undefined],
  ["max-age=0", undefined, undefined],
  ["private", undefined, undefined],
  [undefined, undefined, undefined],
])("an answer with %j of age %j holds for %j seconds", (cacheControl, age, seconds) => {
  vi.useFakeTimers({ now: 1_000_000 });
  const headers = new Headers({ ...(cacheControl && { "cache-control": cacheControl }), ...(age && { age }) });
  // The clock stands still, so the sum is exact: 300 - 100 leaves 200 seconds, which end at
  // 1,200,000.
  expect(getExpiration(headers)).toBe(seconds && 1_000_000 + seconds * 1000);
});

// Over HTTPS a foreign host passes, but one under corvane.com must share the issuer's origin. A
// local provider is held to its origin too, so port 9000 fails against 8000. The last issuer only
// begins like a local one, so plain HTTP is refused.
test.each([
  ["https://id.corvane.com", "https://id.corvane.com/token", undefined],
  ["https://id.corvane.com", "https://login.partner.test/token", undefined],
  ["http://127.0.0.1:8000/idp", "http://127.0.0.1:8000/idp/token", undefined],
  ["https://id.corvane.com", "https://other.corvane.com/token", "must use the configured issuer origin"],
  ["https://id.corvane.com", "http://id.corvane.com/token", "must use HTTPS"],
  ["https://id.corvane.com", "", "is missing token_endpoint"],
  ["http://127.0.0.1:8000", "http://127.0.0.1:9000/token", "must use"],
  ["http://127.0.0.1.evil.test", "http://127.0.0.1.evil.test/token", "must use"],
])("the provider %s may be asked at %j: %s", (issuer, endpoint, problem) => {
  const validate = () => validateEndpoints([["token_endpoint", endpoint]], issuer, false);
  if (problem) expect(validate).toThrow(problem);
  else validate();
});

test.each([
  ["a gateway that doesn't reach it", () => Promise.resolve(new Response("<html>", { status: 502 }))],
  ["a network that asks people to log in", () => Promise.resolve(new Response("<html>"))],
  ["a connection that breaks off", () => Promise.reject(new TypeError("fetch failed"))],
])("a provider is asked again after %s", async (_, fail) => {
  const issuer = "https://id.corvane.com";
  const metadata = { issuer, authorization_endpoint: `${issuer}/auth`, token_endpoint: `${issuer}/token` };
  const answers = [fail, async () => Response.json(metadata)];
  // Others in this process may still be asking their own provider.
  const isMeant = (address: unknown) => String(address).startsWith(issuer);
  // Only requests to this issuer use up an answer: the first fails, the second succeeds.
  vi.spyOn(globalThis, "fetch").mockImplementation(
    async (address) => (isMeant(address) ? answers.shift()?.() : undefined) ?? Response.error(),
  );
  expect(await new OidcDiscovery().get(issuer)).toEqual(metadata);
});

test("a provider that calls itself by another name isn't trusted", async () => {
  const issuer = "https://id.corvane.com";
  const endpoints = { authorization_endpoint: `${issuer}/auth`, token_endpoint: `${issuer}/token` };
  const answer = (name: string) =>
    vi.spyOn(globalThis, "fetch").mockResolvedValue(Response.json({ issuer: name, ...endpoints }));
  // One Response is enough, though its body can be read only once: the name is compared after the
  // retry loop, so a mismatch isn't asked again.
  answer("https://elsewhere.test");
  await expect(new OidcDiscovery().get(issuer)).rejects.toThrow('calls itself "https://elsewhere.test"');
  answer(issuer);
  expect(await new OidcDiscovery().get(issuer)).toMatchObject(endpoints);
});
