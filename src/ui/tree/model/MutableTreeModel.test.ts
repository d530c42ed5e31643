/*
 * Checks the tree model through what a user would see: the visible ids in order, with a number
 * where a child isn't loaded. A table applies one change each to the same small tree and compares
 * the result, a copy of it and the links between parents and children. The later tests run changes
 * through `change` or a `TreeModelSource`, where nodes are copied before they are written to and
 * lists of visible nodes are kept between reads.
 */
import { describe, expect, test } from "vitest";
import { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { cloneSubtree, MutableTreeModel } from "./MutableTreeModel.ts";
import type { TreeModelNodeInput } from "./TreeModel.ts";
import { TreeModelSource } from "./TreeModelSource.ts";
import { computeVisibleNodes } from "./visibleNodes.ts";

/**
 * `numChildren` is absent unless `more` gives it, so a node's count stays unknown until its
 * children are set.
 */
function input(id: string, more: Partial<TreeModelNodeInput> = {}): TreeModelNodeInput {
  const label = PropertyRecord.fromString(id);
  return { id, label, item: { id, label }, isExpanded: false, isLoading: false, isSelected: false, ...more };
}

const inputs = (...ids: readonly string[]) => ids.map((id) => input(id));

/** What is visible: ids, and the positions of placeholders. */
const see = (model: MutableTreeModel) =>
  Array.from(computeVisibleNodes(model), (node) => ("id" in node ? node.id : node.childIndex));

/** a, b (open, with b1 to b3 of which b2 is missing), c */
function createTree(): MutableTreeModel {
  // Nothing is put at position 1 below b, so that place shows up as the number 1 between b1 and
  // b3.
  const model = new MutableTreeModel();
  model.setChildren(undefined, [input("a"), input("b", { isExpanded: true }), input("c")], 0);
  model.setNumChildren("b", 3);
  model.setChildren("b", inputs("b1"), 0);
  model.setChildren("b", inputs("b3"), 2);
  return model;
}

// Numbers in the expected lists are positions among siblings, not in the whole list. When b1 comes
// back at position 1, its old position 0 becomes empty and the gap at 1 is filled, which gives 0,
// b1, b3. Inserting at 4 behind three top nodes stretches their list to five and leaves position 3
// empty.
test.each<[name: string, change: (model: MutableTreeModel) => void, visible: unknown[]]>([
  ["as it is", () => {}, ["a", "b", "b1", 1, "b3", "c"]],
  [
    "new nodes replace just those in their places",
    (tree) => tree.setChildren("b", inputs("x", "y"), 1),
    ["a", "b", "b1", "x", "y", "c"],
  ],
  [
    "a node that comes back elsewhere is there once",
    (tree) => tree.setChildren("b", inputs("b1"), 1),
    ["a", "b", 0, "b1", "b3", "c"],
  ],
  ["a node moves to another parent", (tree) => tree.setChildren("b", inputs("a"), 1), [0, "b", "b1", "a", "b3", "c"]],
  ["siblings make room", (tree) => tree.insertChild("b", input("x"), 1), ["a", "b", "b1", "x", 2, "b3", "c"]],
  ["behind the end", (tree) => tree.insertChild(undefined, input("x"), 4), ["a", "b", "b1", 1, "b3", "c", 3, "x"]],
  ["fewer children", (tree) => tree.setNumChildren("b", 1), ["a", "b", "b1", "c"]],
  ["children that are to be loaded again", (tree) => tree.clearChildren("b"), ["a", "b", "c"]],
  ["a node that is closed", (tree) => Object.assign(tree.getNode("b") ?? {}, { isExpanded: false }), ["a", "b", "c"]],
  ["another id", (tree) => tree.changeNodeId("b", "B"), ["a", "B", "b1", 1, "b3", "c"]],
  ["an id that is taken", (tree) => tree.changeNodeId("b", "c"), ["a", "b", "b1", 1, "b3", "c"]],
  ["a parent that isn't there", (tree) => tree.setChildren("z", inputs("x"), 0), ["a", "b", "b1", 1, "b3", "c"]],
])("%s", (_, change, visible) => {
  const model = createTree();
  // Lists the visible nodes once beforehand, so that a remembered list which the change failed to
  // clear would show up as a stale result.
  see(model);
  change(model);
  expect(see(model)).toEqual(visible);
  const copy = new MutableTreeModel();
  cloneSubtree(model, copy);
  expect(see(copy), "a copy shows the same").toEqual(visible);
  // `toBe` compares identity: looking a node up by its parent and position must give the very
  // object that the iteration yields.
  for (const node of model.iterateTreeModelNodes()) {
    const offset = model.getChildOffset(node.parentId, node.id);
    expect(offset !== undefined && model.getNode(node.parentId, offset), "each node is where its parent has it").toBe(
      node,
    );
    expect(node.numChildren, "and knows its number of children").toBe(model.getChildren(node.id)?.length);
  }
});

test("a node moves between parents that have nothing else in common", () => {
  const model = createTree();
  model.setChildren(undefined, [input("d", { isExpanded: true })], 3);
  model.setChildren("d", inputs("d1"), 0);
  // The lists are remembered only once nodes come from a source's changes.
  model.change(() => {});
  see(model);
  // The move empties position 0 below b and fills position 1 below d. The remembered lists of both
  // parents must go, not just that of the new one, or b1 would still show below b.
  model.change((tree) => tree.setChildren("d", inputs("b1"), 1));
  expect(see(model)).toEqual(["a", "b", 0, 1, "b3", "c", "d", "d1", "b1"]);
});

describe("a change", () => {
  test("leaves what was shown before as it was, and replaces only the changed nodes", () => {
    const source = new TreeModelSource(createTree());
    const before = computeVisibleNodes(source.getModel());
    let events = 0;
    source.onModelChanged.addListener(() => events++);
    source.modifyModel((model) => {
      // During a change `getNode` returns a copy with its own checkbox object, so these writes
      // don't reach the node held in `before`.
      const node = model.getNode("b1");
      if (node) [node.isSelected, node.checkbox.state] = [true, 1];
      // A nested call joins the change that is already running, which is why just one event is
      // expected below.
      source.modifyModel((same) => same.changeNodeId("b3", "B3"));
    });
    const after = computeVisibleNodes(source.getModel());
    const [old, changed] = [before, after].map((nodes) => nodes.getAtIndex(2));
    expect(old).toMatchObject({ id: "b1", isSelected: false, checkbox: { state: 0 } });
    expect(changed).toMatchObject({ id: "b1", isSelected: true, checkbox: { state: 1 } });
    expect(after.getAtIndex(0)).toBe(before.getAtIndex(0));
    // The earlier list still finds b3 at 4 under its old id, as the rename wrote to a copy of the
    // node.
    expect([before.getIndexOfNode("b3"), after.getIndexOfNode("b3"), after.getIndexOfNode("B3"), events]).toEqual([
      4, -1, 4, 1,
    ]);
  });

  test("that fails tells what it has done", () => {
    const source = new TreeModelSource(createTree());
    const before = source.getModel();
    const fail = () =>
      source.modifyModel((model) => {
        // This takes effect before the error and isn't rolled back, so the source must hand out a
        // new model even though the callback threw.
        model.clearChildren("b");
        throw new Error("No more");
      });
    expect(fail).toThrow("No more");
    expect(source.getModel()).not.toBe(before);
    // The source must still accept changes after a failed one.
    source.modifyModel((model) => model.clearChildren(undefined));
    expect(source.getModel().getRootNode().numChildren).toBeUndefined();
  });
});
