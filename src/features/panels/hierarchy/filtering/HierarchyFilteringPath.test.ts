/*
 * Fixes by examples which of two wishes to expand wins, down to what depth a wish opens a node,
 * and which paths are left of a search in a part of a tree.
 */
import { expect, test } from "vitest";
import {
  type FilterTargetAutoExpand,
  HierarchyFilteringPathOptions,
  joinHierarchyFilteringPaths,
  shouldExpand,
} from "./HierarchyFilteringPath.ts";

// A wish that doesn't count groups wins over one that does, even with 1 against 5. Within one kind
// the greater depth wins, and the second wish when they are equal.
test.each<[FilterTargetAutoExpand | undefined, FilterTargetAutoExpand | undefined, FilterTargetAutoExpand | undefined]>(
  [
    [true, { depthInPath: 1 }, true],
    [undefined, { depthInPath: 1 }, { depthInPath: 1 }],
    [false, undefined, undefined],
    [{ depthInHierarchy: 5 }, { depthInPath: 1 }, { depthInPath: 1 }],
    [{ depthInHierarchy: 5 }, { depth: 3, includeGroupingNodes: true }, { depthInHierarchy: 5 }],
    [{ depthInPath: 2 }, { depth: 2 }, { depth: 2 }],
  ],
)("the wishes %j and %j for one node make %j", (lhs, rhs, expected) => {
  expect(HierarchyFilteringPathOptions.mergeAutoExpandOptions(lhs, rhs) || undefined).toEqual(expected);
});

test.each<[FilterTargetAutoExpand | undefined, boolean]>([
  [undefined, false],
  [true, true],
  [{ depthInPath: 2 }, true],
  [{ depthInHierarchy: 2 }, false],
  [{ depthInHierarchy: 3 }, true],
  [{ key: "any", depth: 2 }, false],
  [{ depth: 2 }, true],
  [{ depth: 2, includeGroupingNodes: true }, false],
])("a node below another one and its group, by %j: %s", (autoExpand, expected) => {
  // With one node and one group above, `{ depth: 2 }` compares 1 with 2 and opens; counting
  // groups, it compares 2 with 2 and doesn't.
  expect(shouldExpand(autoExpand, { inPath: 1, inHierarchy: 2 })).toBe(expected);
});

test("a search in a part of a tree finds what lies in it, and the part itself", () => {
  const toPath = (text: string) => text.split("/").map((id) => ({ id }));
  const part = ["House/Roof", "House/Walls/North", "House/Walls/South"].map(toPath);
  const options = { autoExpand: true };
  const find = (...found: string[]) =>
    joinHierarchyFilteringPaths(
      part,
      found.map((text) => ({ path: toPath(text), options })),
    );
  const expectPaths = (...paths: string[]) => paths.map((text) => ({ path: toPath(text), options }));
  expect(find("House/Roof/Tile", "House/Cellar", "Garden")).toEqual(expectPaths("House/Roof/Tile"));
  // "House/Walls" lies above two paths of the part, so both come out. North is found twice but
  // listed once.
  expect(find("House/Walls", "House/Walls/North")).toEqual(expectPaths("House/Walls/North", "House/Walls/South"));
});
