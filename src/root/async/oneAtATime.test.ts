/*
 * Fires five calls at one queue in a single burst, two pairs of which share their arguments, then
 * checks results, order and a later repeat.
 */
import { expect, test } from "vitest";
import { oneAtATime } from "./oneAtATime.ts";

test("calls wait for each other, equal ones are one, and a failure holds up nobody", async () => {
  const events: string[] = [];
  const run = oneAtATime(async (name: string) => {
    events.push(`${name} begins`);
    await new Promise(setImmediate);
    events.push(`${name} ends`);
    if (name === "a") throw new Error(name);
    return name;
  });
  const results = await Promise.allSettled(["a", "b", "a", "b", "c"].map((name) => run(name)));
  expect(results.map((result) => (result.status === "fulfilled" ? result.value : "failed"))).toEqual([
    ...["failed", "b", "failed", "b", "c"],
  ]);
  expect(events).toEqual(["a begins", "a ends", "b begins", "b ends", "c begins", "c ends"]);
  // The shared run of "b" left the map when it settled, so this call starts a new one: six events
  // become eight.
  expect(await run("b")).toBe("b");
  expect(events).toHaveLength(8);
});
