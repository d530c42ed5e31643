/*
 * Checks, on a blank connection, which events a selection set raises and how the hilited set
 * follows it. Each test starts with a new connection and fresh records, which listeners fill while
 * the test changes the selection. The steps within a test build on each other, so moving one
 * changes what later ones yield.
 */
import { beforeEach, describe, expect, test } from "vitest";
import { BlankConnection } from "./BlankConnection.ts";
import { type SelectionSetEvent, SelectionSetEventType } from "./SelectionSet.ts";

const { Add, Remove, Replace, Clear } = SelectionSetEventType;

describe("selection and hilite", () => {
  let model: BlankConnection;
  let events: SelectionSetEvent[];
  let hiliteChanges: number;
  beforeEach(() => {
    model = BlankConnection.create({ name: "test" });
    events = [];
    hiliteChanges = 0;
    model.selectionSet.onChanged.addListener((event) => events.push(event));
    model.hilited.onChanged.addListener(() => hiliteChanges++);
  });

  test("events tell what has really changed, once", () => {
    const { selectionSet } = model;
    expect(selectionSet.add(["0x1", "0x2"])).toBe(true);
    expect(selectionSet.add("0x1")).toBe(false);
    selectionSet.add({ models: "0x9" });
    // 0x2 is selected and 0x3 isn't, so one goes and the other comes, in a single Replace event.
    selectionSet.invert(["0x2", "0x3"]);
    // Adding runs before removing, so 0x5 comes and goes: the selection ends as it was, yet an
    // event tells of both.
    selectionSet.addAndRemove("0x5", "0x5");
    // Elements go from 0x1 and 0x3 to 0x3 and 0x4. Model 0x9 goes too, since a kind that isn't
    // given counts as empty.
    selectionSet.replace(["0x3", "0x4"]);
    expect(selectionSet.replace(["0x4", "0x3"])).toBe(false);
    selectionSet.remove("0x4");
    selectionSet.emptyAll();
    // Nothing is selected any more, so this raises no second Clear.
    selectionSet.emptyAll();
    const set = selectionSet;
    expect(events).toEqual([
      { type: Add, set, additions: { elements: ["0x1", "0x2"] }, added: ["0x1", "0x2"] },
      { type: Add, set, additions: { models: ["0x9"] }, added: [] },
      {
        type: Replace,
        set,
        additions: { elements: ["0x3"] },
        added: ["0x3"],
        removals: { elements: ["0x2"] },
        removed: ["0x2"],
      },
      {
        type: Replace,
        set,
        additions: { elements: ["0x5"] },
        added: ["0x5"],
        removals: { elements: ["0x5"] },
        removed: ["0x5"],
      },
      {
        type: Replace,
        set,
        additions: { elements: ["0x4"] },
        added: ["0x4"],
        removals: { elements: ["0x1"], models: ["0x9"] },
        removed: ["0x1"],
      },
      { type: Remove, set, removals: { elements: ["0x4"] }, removed: ["0x4"] },
      {
        type: Clear,
        set,
        removals: { elements: new Set(["0x3"]), models: new Set(), subcategories: new Set() },
        removed: new Set(["0x3"]),
      },
    ]);
  });

  test("what stands out follows the selection until it is told not to", () => {
    const { selectionSet, hilited } = model;
    // Both element ids have the same lower 32 bits, so they stay apart only if the upper bits are
    // kept.
    selectionSet.add({ elements: ["0x1", "0x20000000001"], subcategories: "0x7" });
    expect(hilited.elements.toId64Set()).toEqual(new Set(["0x1", "0x20000000001"]));
    expect(hilited.subcategories.toId64Array()).toEqual(["0x7"]);
    selectionSet.replace("0x2");
    expect([hilited.elements.toId64Array(), hilited.subcategories.isEmpty, hiliteChanges]).toEqual([["0x2"], true, 2]);
    hilited.wantSyncWithSelectionSet = false;
    selectionSet.emptyAll();
    // 0x2 still stands out, so adding it again changes nothing and the count stays at 2.
    hilited.add("0x2");
    expect([hilited.elements.toId64Array(), hiliteChanges]).toEqual([["0x2"], 2]);
  });
});
