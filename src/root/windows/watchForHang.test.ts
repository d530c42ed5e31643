/*
 * Runs the watch with scripted answers and an interval of one millisecond, and counts the
 * questions to see when it reports a hang and when it ends.
 */
import { expect, test } from "vitest";
import { watchForHang } from "./watchForHang.ts";

test("only a page that is silent for several questions in a row hangs, and again if it stays so", async () => {
  const answers = [false, true, false, false, true, false, false, false, false, false, false];
  const ended = new AbortController();
  const hungAfter: number[] = [];
  let asked = 0;
  const options = {
    isAlive: async () => {
      if (asked === answers.length - 1) ended.abort();
      return answers[asked++];
    },
    onHung: async () => void hungAfter.push(asked),
    intervalMs: 1,
    missesUntilHung: 3,
  };
  await watchForHang(options, ended.signal);
  // The runs of one and two misses end with a sign of life, which resets the count. Answers six to
  // eight are the first three misses in a row.
  expect(hungAfter).toEqual([8]);
});

test("whoever asks what to do about a hang learns that the page responds again", async () => {
  const answers = [false, false, false, false, true];
  const ended = new AbortController();
  let asked = 0;
  const options = {
    isAlive: async () => answers[asked++],
    onHung: async (responds: AbortSignal) => {
      await new Promise((resolve) => responds.addEventListener("abort", resolve));
      ended.abort();
    },
    intervalMs: 1,
    missesUntilHung: 3,
  };
  await watchForHang(options, ended.signal);
  // Three misses report the hang, the fourth comes while `onHung` waits, and the fifth answer
  // aborts `responds`, which lets `onHung` finish.
  expect(asked).toBe(5);
});
