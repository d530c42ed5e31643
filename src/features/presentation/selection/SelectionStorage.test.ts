/*
 * Tests the storage alone, with made-up keys and no backend. Its events arrive within the call
 * that causes them, so the tests collect or read results without waiting. They cover when a change
 * is told and how a change at one level affects those above it.
 */
import { describe, expect, test } from "vitest";
import { type Selectable, Selectables } from "./Selectables.ts";
import { createStorage } from "./SelectionStorage.ts";

const [a, b]: Selectable[] = ["0x1", "0x2"].map((id) => ({ className: "Test.Wall", id }));
/**
 * Has no instances behind it and still counts as one in the size.
 */
const group: Selectable = { identifier: "group", data: undefined, async *loadInstanceKeys() {} };

describe("SelectionStorage", () => {
  test("tells of each change once, when the new selection can be read", () => {
    const storage = createStorage();
    const place = { varnixKey: "model", source: "test" };
    const told: string[] = [];
    // Reads the selection inside the listener, so an event raised too early would show the old
    // size.
    storage.selectionChangeEvent.addListener(({ changeType, level, varnixKey }) => {
      told.push(`${changeType} ${level}: ${Selectables.size(storage.getSelection({ varnixKey, level }))}`);
    });
    storage.addToSelection({ ...place, selectables: [a, b, group] });
    // Nothing new: both spellings of the class name mean the same class, and the group is known by
    // its identifier. No event.
    storage.addToSelection({ ...place, selectables: [{ className: "Test:Wall", id: "0x1" }, group] });
    storage.removeFromSelection({ ...place, selectables: [group, a] });
    storage.removeFromSelection({ ...place, selectables: [a] });
    // Only b is left by now, so this changes nothing. The next call is told although the size
    // stays 1.
    storage.replaceSelection({ ...place, selectables: [b] });
    storage.replaceSelection({ ...place, selectables: [a] });
    storage.addToSelection({ ...place, level: 2, selectables: [a] });
    // Level 1 is empty itself, but clearing it takes level 2 away, which counts as a change. The
    // second time nothing is left to clear.
    storage.clearSelection({ ...place, level: 1 });
    storage.clearSelection({ ...place, level: 1 });
    expect(told).toEqual(["add 0: 3", "remove 0: 1", "replace 0: 1", "add 2: 1", "clear 1: 0"]);
  });

  test("what was selected in the content of a level goes when that changes", () => {
    const storage = createStorage();
    const select = (level: number, varnixKey = "model") =>
      storage.addToSelection({ varnixKey, source: "test", level, selectables: [a] });
    // With 10 among them, levels sorted as text would come out as 1, 10, 2.
    for (const level of [1, 2, 10]) select(level);
    select(1, "other");
    expect(storage.getSelectionLevels({ varnixKey: "model" })).toEqual([1, 2, 10]);
    // Drops level 10, which lies above, and keeps level 1 below.
    storage.replaceSelection({ varnixKey: "model", source: "test", level: 2, selectables: [b] });
    expect(storage.getSelectionLevels({ varnixKey: "model" })).toEqual([1, 2]);
    storage.clearSelection({ varnixKey: "model", source: "test", level: 1 });
    expect(storage.getSelectionLevels({ varnixKey: "model" })).toEqual([]);
    select(1);
    // Leaves the other model's selection alone.
    storage.clearStorage({ varnixKey: "model" });
    expect(storage.getSelectionLevels({ varnixKey: "model" })).toEqual([]);
    expect(storage.getSelectionLevels({ varnixKey: "other" })).toEqual([1]);
  });
});
