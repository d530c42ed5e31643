import { expect, test } from "vitest";
import { AbandonedError } from "./AbandonedError.ts";
import { OneAtATimeAction } from "./OneAtATimeAction.ts";
import { wrapTimerCallback } from "./wrapTimerCallback.ts";
import { YieldManager } from "./YieldManager.ts";

test("of the requests made while one runs, only the last one follows it", async () => {
  const started: number[] = [];
  const action = new OneAtATimeAction(async (n: number) => {
    started.push(n);
    await Promise.resolve();
    if (n === 4) throw new RangeError("x");
    return n * 10;
  });
  const outcomes = await Promise.allSettled([1, 2, 3, 4].map((n) => action.request(n)));
  expect(started).toEqual([1, 4]);
  expect(outcomes.map((outcome) => (outcome.status === "fulfilled" ? outcome.value : outcome.reason))).toEqual([
    10,
    new AbandonedError("abandoned"),
    new AbandonedError("abandoned"),
    new AbandonedError("RangeError: x"),
  ]);
  expect(await action.request(5)).toBe(50);
});

test("a long loop gives way at every third iteration", async () => {
  const yielded: number[] = [];
  const manager = new YieldManager({ iterationsBeforeYield: 3 });
  for (let i = 1; i <= 9; i++) {
    let turned = false;
    const timer = setTimeout(() => {
      turned = true;
    }, 0);
    await manager.allowYield();
    clearTimeout(timer);
    if (turned) yielded.push(i);
  }
  expect(yielded).toEqual([3, 6, 9]);
});

test("only failed timer work stays among the pending", async () => {
  const pending = new Set<Promise<void>>();
  await wrapTimerCallback(pending, () => {});
  expect(pending.size).toBe(0);
  await wrapTimerCallback(pending, () => Promise.reject(new Error("x")));
  await expect(Promise.all(pending)).rejects.toThrow("x");
});
