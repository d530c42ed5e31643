import { expect, test } from "vitest";
import { areServicesReachable } from "./isInternetConnected.ts";

const html = { "content-type": "text/html; charset=utf-8" };

test.each([
  ["the service, which wants a token", [new Response("{}", { status: 401 })], true],
  ["a service that is asked too often", [new Response("", { status: 429 })], true],
  ["a service that only knows other requests", [new Response("", { status: 501 })], true],
  ["the page of a hotel to log in", [new Response("", { headers: html }), new Response("", { headers: html })], false],
  ["a gateway that doesn't reach them", [new Response("", { status: 502 }), new Response("", { status: 503 })], false],
  ["a proxy that wants a login", [new Response("", { status: 407 }), new Response("", { status: 407 })], false],
  ["nobody at first", [new TypeError("fetch failed"), new Response("{}", { status: 401 })], true],
])("whether the services can be reached when %s answers", async (_, answers, expected) => {
  const fetch = async () => {
    const answer = answers.shift();
    if (answer instanceof Response) return answer;
    throw answer;
  };
  expect(await areServicesReachable("https://api.test", 2, fetch)).toBe(expected);
});
