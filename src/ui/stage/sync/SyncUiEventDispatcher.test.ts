/*
 * Checks how ids are gathered into events, and whose selection is followed. The tests share the
 * page's one dispatcher and record the ids of each event; fake timers hold gathered ids back until
 * a test runs them.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { getFrameworkState } from "#ui/stage/state/frameworkStore.ts";
import { SyncUiEventDispatcher } from "./SyncUiEventDispatcher.ts";
import { SyncUiEventId } from "./SyncUiEventId.ts";

let events: string[][];
let stop: () => void;

beforeEach(() => {
  // Comes before any dispatch, since `runAllTimers` fires only timers that were set while the fake
  // ones were in place.
  vi.useFakeTimers();
  events = [];
  stop = SyncUiEventDispatcher.onSyncUiEvent.addListener(({ eventIds }) => events.push([...eventIds]));
});

afterEach(() => {
  stop();
  vi.useRealTimers();
});

test("ids of one moment come in one event, those of its listeners in the next", () => {
  const stopAnswering = SyncUiEventDispatcher.onSyncUiEvent.addListener(({ eventIds }) => {
    if (eventIds.has("first")) SyncUiEventDispatcher.dispatchSyncUiEvent("answer");
  });
  SyncUiEventDispatcher.dispatchSyncUiEvents(["First", "second"]);
  SyncUiEventDispatcher.dispatchSyncUiEvent("FIRST");
  SyncUiEventDispatcher.dispatchSyncUiEventNow("Now");
  expect(events).toEqual([["now"]]);
  vi.runAllTimers();
  // "FIRST" merges with "First" in lower case. The answer sets a new timer during delivery, which
  // the same run also fires.
  expect(events).toEqual([["now"], ["first", "second"], ["answer"]]);
  stopAnswering();
});

test("only the selection of the model that is followed counts", () => {
  const [first, second] = ["first", "second"].map((name) =>
    BlankConnection.create({ name, projectExtents: { low: [0, 0, 0], high: [1, 1, 1] } }),
  );
  SyncUiEventDispatcher.initializeConnectionEvents(first);
  SyncUiEventDispatcher.initializeConnectionEvents(second);
  first.selectionSet.add({ elements: "0x1" });
  vi.runAllTimers();
  expect(events).toEqual([]);
  second.selectionSet.add({ elements: ["0x1", "0x2"], models: "0x3" });
  vi.runAllTimers();
  // Searched for among others, because the update of the count dispatches its own id too.
  expect(events.flat()).toContain(SyncUiEventId.SelectionSetChanged);
  expect(getFrameworkState().sessionState.numItemsSelected).toBe(2);
  SyncUiEventDispatcher.clearConnectionEvents();
});
