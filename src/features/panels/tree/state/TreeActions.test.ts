/*
 * Runs TreeActions against a provider made from a plain function that maps a parent's label to the
 * labels below it. Each test loads the tree, opens and closes nodes by label, and compares the
 * visible rows, which listTreeRows takes from the model. The mocks for reading and for onLoad show
 * how often levels were read and how each load was reported.
 */
import { describe, expect, test, vi } from "vitest";
import { QoEvent } from "#core/events/QoEvent.ts";
import type { HierarchyNode } from "#features/panels/hierarchy/HierarchyNode.ts";
import type { GetHierarchyNodesProps, HierarchyProvider } from "#features/panels/hierarchy/HierarchyProvider.ts";
import { RowsLimitExceededError } from "#features/panels/hierarchy/reading/RowsLimitExceededError.ts";
import { listTreeRows } from "./listTreeRows.ts";
import { TreeActions } from "./TreeActions.ts";

/**
 * A function that throws or rejects makes the provider's iteration fail, which is how tests
 * produce failing levels.
 */
type ReadLevel = (label: string, props: GetHierarchyNodesProps) => readonly string[] | Promise<readonly string[]>;

/** Labels are ids: below "a" lie "a1" and "a2". Those that end with "!" open by themselves. */
const readPairs: ReadLevel = (label) => (label.length < 4 ? [`${label}1`, `${label}2`] : []);

function createTree(readLevel: ReadLevel = readPairs) {
  const onLoad = vi.fn();
  const tree = new TreeActions(() => {}, { onLoad });
  const read = vi.fn(readLevel);
  const provider: HierarchyProvider = {
    hierarchyChanged: new QoEvent(),
    async *getNodes(props) {
      const parent = props.parentNode;
      // The root level has no parent node and is asked for with an empty label.
      for (const label of await read(parent?.label ?? "", props)) {
        // The path of a node is its parent's path plus the parent's own key, so it grows by one
        // key per level.
        const parentKeys = parent ? [...parent.parentKeys, parent.key] : [];
        const key = { type: "generic", id: label } as const;
        yield { key, parentKeys, label, children: true, autoExpand: label.endsWith("!") } satisfies HierarchyNode;
      }
    },
    async *getNodeInstanceKeys() {},
    setHierarchyFilter() {},
    [Symbol.dispose]() {},
  };
  tree.setHierarchyProvider(provider);
  const getIds = () => listTreeRows(tree.model)?.map(({ node }) => node) ?? [];
  // Nodes that stand in for a level have no label and appear by their type, such as
  // "ResultSetTooLarge".
  const show = () => getIds().map((node) => ("label" in node ? node.label : node.type));
  // Finds visible rows only, so a parent must be open before its children can be looked up.
  // Otherwise the label comes back unchanged.
  const idOf = (label: string) => getIds().find((node) => "label" in node && node.label === label)?.id ?? label;
  return { tree, read, onLoad, show, idOf };
}

test("a tree shows levels together with all that opens by itself, and reads what people reach once", async () => {
  const { tree, read, onLoad, show, idOf } = createTree((label) => (label === "" ? ["a!", "b"] : [`${label}1`]));
  await tree.reloadTree();
  expect(show()).toEqual(["a!", "a!1", "b"]);
  await tree.expandNode(idOf("b"), true);
  await tree.expandNode(idOf("b"), false);
  expect(show()).toEqual(["a!", "a!1", "b"]);
  await tree.expandNode(idOf("b"), true);
  expect(show()).toEqual(["a!", "a!1", "b", "b1"]);
  // The three reads are the root, "a!" which opens by itself, and "b" when first opened. Opening
  // "b" again finds its children in the model. The first two reads belong to one load, hence only
  // two onLoad calls.
  expect(read).toHaveBeenCalledTimes(3);
  expect(onLoad.mock.calls.map(([type]) => type)).toEqual(["initial-load", "hierarchy-level-load"]);
});

describe("reading a tree again", () => {
  test.each([
    ["keep", ["1", "11", "111", "112", "12", "2"]],
    ["discard", ["1", "2"]],
    ["reset", ["1", "2"]],
  ] as const)("with the state %s", async (state, expected) => {
    const { tree, read, show, idOf } = createTree();
    await tree.reloadTree();
    await tree.expandNode(idOf("1"), true);
    await tree.expandNode(idOf("11"), true);
    // Forgets the reads made while setting up, so that the check of ignoreCache below covers the
    // reload alone.
    read.mockClear();
    await tree.reloadTree({ state });
    expect(show()).toEqual(expected);
    expect(read.mock.calls.every(([, { ignoreCache }]) => ignoreCache === (state === "reset"))).toBe(true);
  });

  test("keeps what people have opened and closed meanwhile", async () => {
    const slow = Promise.withResolvers<void>();
    // Switched on after the first load, so that only the root read of the reload waits.
    let isSlow = false;
    const { tree, show, idOf } = createTree(async (label, props) => {
      if (isSlow && label === "") await slow.promise;
      return readPairs(label, props);
    });
    await tree.reloadTree();
    await tree.expandNode(idOf("1"), true);
    isSlow = true;
    // Not awaited yet: it can't finish before slow is resolved, and the nodes have to change while
    // it is pending.
    const reload = tree.reloadTree();
    await tree.expandNode(idOf("2"), true);
    await tree.expandNode(idOf("1"), false);
    slow.resolve();
    await reload;
    // A reload doesn't wait for the loads it starts for open nodes whose children are still
    // absent, so the rows are polled.
    await vi.waitFor(() => expect(show()).toEqual(["1", "2", "21", "22"]));
  });
});

test("a level that can't be shown says why, and is tried again", async () => {
  let failure: Error | undefined = new RowsLimitExceededError(1000);
  const { tree, show, idOf } = createTree((label, props) => {
    // Level "1" fails only while no limit is set for it, so setting one is enough to make the next
    // read succeed.
    if (label === "1" && failure && props.hierarchyLevelSizeLimit === undefined) throw failure;
    return readPairs(label, props);
  });
  await tree.reloadTree();
  await tree.expandNode(idOf("1"), true);
  expect(show()).toEqual(["1", "ResultSetTooLarge", "2"]);
  await tree.setHierarchyLimit(idOf("1"), 10_000);
  expect(show()).toEqual(["1", "11", "12", "2"]);
  // Taking the limit away reads the level at once, and it fails again. The reload after it then
  // meets the other error.
  await tree.setHierarchyLimit(idOf("1"), undefined);
  failure = new Error("Gone");
  await tree.reloadTree({ parentNodeId: idOf("1") });
  expect(show()).toEqual(["1", "Unknown", "2"]);
  failure = undefined;
  // Closing and opening reads again because the "Unknown" node carries a message, which expandNode
  // takes as a sign of failure.
  await tree.expandNode(idOf("1"), false);
  await tree.expandNode(idOf("1"), true);
  expect(show()).toEqual(["1", "11", "12", "2"]);
});
