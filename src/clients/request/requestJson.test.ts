/*
 * Checks that the error of a refused request carries the id sent in its `traceparent` header.
 */
import { expect, test, vi } from "vitest";
import { request } from "./requestJson.ts";
import type { Send } from "./Send.ts";

test("a refused request can be found in the logs of the service, also when its answer doesn't name it", async () => {
  // With an empty body, the id has to come from the request itself.
  const send = vi.fn<Send>(async () => new Response("", { status: 500 }));
  const refused = await request(send, "api", "/daxels").catch((error) => error);
  const { traceparent } = send.mock.calls[0][2]?.headers ?? {};
  expect(traceparent).toMatch(/^00-[\da-f]{32}-[\da-f]{16}-01$/);
  expect(traceparent).toContain(refused.correlationId);
});
