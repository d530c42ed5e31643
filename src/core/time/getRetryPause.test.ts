import { expect, test } from "vitest";
import { getRetryPause } from "./getRetryPause.ts";

test.each([
  [0, undefined, 250],
  [1, "5", 5000],
  [2, "1", 2000],
  [0, "11", undefined],
  [3, undefined, undefined],
])("after attempt %d and an answer that asks for %s seconds", (attempt, seconds, pause) => {
  const response = new Response(null, { headers: seconds === undefined ? {} : { "retry-after": seconds } });
  expect(getRetryPause(attempt, response)).toBe(pause);
});
