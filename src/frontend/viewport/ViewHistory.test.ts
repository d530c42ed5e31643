/*
 * Checks the steps of a `ViewHistory` by saving poses that differ only in x, under a faked clock
 * that the tests move by hand, and reading x back from what `undo` and `redo` return.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ViewPose2d } from "#frontend/view/ViewPose.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Point2d, Vector2d } from "#geometry/foundation/Point2d.ts";
import { ViewHistory } from "./ViewHistory.ts";

beforeEach(() => void vi.useFakeTimers({ toFake: ["Date"] }));
afterEach(() => void vi.useRealTimers());

function poseAt(x: number) {
  return new ViewPose2d(Point2d.create(x, 0), Vector2d.create(1, 1), Angle.createDegrees(0));
}
const placeOf = (pose: unknown) => (pose as ViewPose2d | undefined)?.origin2d.x;

test("quick changes are one step, which leads to before the first of them", () => {
  const history = new ViewHistory();
  const save = (x: number, pause: number) => {
    vi.setSystemTime(Date.now() + pause);
    history.save(poseAt(x));
  };
  for (const [x, pause] of [
    [0, 0],
    [1, 1000],
    [2, 100],
    [3, 100],
    [3, 1000],
    [4, 1000],
  ])
    save(x, pause);
  // The pose at 0 became a step at 1000 ms, so 1, 2 and 3, saved by 1200 ms, share it. The second
  // 3 equals the present pose and is ignored; 4 then makes 3 a step.
  expect([placeOf(history.undo()), placeOf(history.undo()), placeOf(history.undo())]).toEqual([3, 0, undefined]);
  expect([placeOf(history.redo()), placeOf(history.redo()), placeOf(history.redo())]).toEqual([3, 4, undefined]);
  history.undo();
  // Saving after a step back drops what could be redone, here 4.
  save(9, 1000);
  expect([history.isRedoPossible, placeOf(history.undo())]).toEqual([false, 3]);
});

test("drops the oldest step beyond the limit", () => {
  const history = new ViewHistory();
  history.maxUndoSteps = 2;
  for (let x = 0; x < 5; x++) {
    vi.setSystemTime(Date.now() + 1000);
    history.save(poseAt(x));
  }
  // Saving 3 pushes out 0 and saving 4 pushes out 1, which leaves 2 and 3 behind the present 4.
  expect([placeOf(history.undo()), placeOf(history.undo()), placeOf(history.undo())]).toEqual([3, 2, undefined]);
});
