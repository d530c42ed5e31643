/*
 * Tests the paged loader together with a real model, comparing what is visible as one line of ids
 * in which "-" is a place not loaded yet. `createProvider` makes the data and `createTree` wires
 * provider, model and loader. `load` waits for a result, while `start` returns the subscription,
 * so that a test can look at loads under way and cancel them.
 */
import { firstValueFrom } from "rxjs";
import { expect, test, vi } from "vitest";
import { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { TreeModelSource } from "#ui/tree/model/TreeModelSource.ts";
import type { TreeNodeItem } from "#ui/tree/model/TreeNodeItem.ts";
import { computeVisibleNodes } from "#ui/tree/model/visibleNodes.ts";
import { PagedTreeNodeLoader } from "./PagedTreeNodeLoader.ts";
import { SimpleTreeDataProvider } from "./SimpleTreeDataProvider.ts";
import type { TreeDataProvider } from "./TreeDataProvider.ts";

/**
 * Says that it has children unless told otherwise, but doesn't bring them along.
 */
const createItem = (id: string, more: Partial<TreeNodeItem> = {}): TreeNodeItem => ({
  id,
  label: PropertyRecord.fromString(id),
  hasChildren: true,
  ...more,
});

/** Each node has five children; the first of them is open, three levels deep. */
function createProvider() {
  // Keyed by parent, `undefined` being the root. The map is returned as well, so that a test can
  // change what a later load finds.
  const levels = new Map<string | undefined, TreeNodeItem[]>();
  const fill = (parentId: string | undefined, depth: number) => {
    // Ids spell the path: n01 is the second child of n0, which is the first root node. Depths 0, 1
    // and 2 give 5, 25 and 125 items, and those at depth 2 are leaves.
    const items = Array.from({ length: 5 }, (_, i) =>
      createItem(`${parentId ?? "n"}${i}`, { parentId, autoExpand: i === 0, hasChildren: depth < 2 }),
    );
    levels.set(parentId, items);
    if (depth < 2) for (const { id } of items) fill(id, depth + 1);
  };
  fill(undefined, 0);
  return { levels, provider: new SimpleTreeDataProvider(levels) };
}

function createTree(dataProvider: TreeDataProvider, pageSize = 2) {
  const modelSource = new TreeModelSource();
  const loader = new PagedTreeNodeLoader(dataProvider, modelSource, pageSize);
  // Looks the parent up at each call, as nodes come and go between loads. Only a parent that has
  // been loaded can be asked for.
  const getParent = (id?: string) => {
    const model = modelSource.getModel();
    const parent = id === undefined ? model.getRootNode() : model.getNode(id);
    if (!parent) throw new Error(`No node ${id}`);
    return parent;
  };
  return {
    modelSource,
    loader,
    // Rejects if the load fails, and unsubscribes after the first result.
    load: (childIndex: number, id?: string) => firstValueFrom(loader.loadNode(getParent(id), childIndex)),
    start: (childIndex: number, id?: string) => loader.loadNode(getParent(id), childIndex).subscribe(),
    see: () =>
      Array.from(computeVisibleNodes(modelSource.getModel()), (node) => ("id" in node ? node.id : "-")).join(" "),
  };
}

test("a page comes with the first page of all that is open at first", async () => {
  const { provider } = createProvider();
  const tree = createTree(provider);
  // With pages of two, child 3 belongs to the page that starts at 2, so n2 and n3 arrive while 0,
  // 1 and 4 remain open places.
  const { loadedNodes } = await tree.load(3);
  expect(tree.see()).toBe("- - n2 n3 -");
  expect(loadedNodes.map(({ id }) => id)).toEqual(["n2", "n3"]);
  // Brings n0 and n1. As n0 and n00 expand by themselves, their first pages come along, each with
  // two of five children, hence the three dashes after n001 and after n01.
  await tree.load(1);
  expect(tree.see()).toBe("n0 n00 n000 n001 - - - n01 - - - n1 n2 n3 -");
});

test("what is at hand needs no loading", async () => {
  const inner = [createItem("b", { hasChildren: false })];
  const tree = createTree([createItem("a", { children: inner, autoExpand: true }), createItem("c", { children: [] })]);
  await tree.load(0);
  expect(tree.see()).toBe("a b c");
  // The item claims to have children but brings an empty list, and the list decides.
  expect(tree.modelSource.getModel().getNode("c")?.numChildren).toBe(0);
});

test("a page that comes again refreshes open nodes, and drops what is below those without children now", async () => {
  const { provider, levels } = createProvider();
  const tree = createTree(provider, 5);
  await tree.load(0);
  levels.set(undefined, [createItem("n0", { label: PropertyRecord.fromString("New") })]);
  levels.set("n0", [createItem("n00", { hasChildren: false }), createItem("x")]);
  await tree.load(0);
  // Loading the root page again renews n0 itself, but not the level below it. The nodes n1 to n4
  // stay although the page now holds a single item.
  expect(tree.see()).toBe("n0 n00 n000 n001 n002 n003 n004 n01 n02 n03 n04 n1 n2 n3 n4");
  expect(tree.modelSource.getModel().getNode("n0")?.label.value).toMatchObject({ value: "New" });
  await tree.load(0, "n0");
  // Two items fill places 0 and 1: x takes the place of n01, and n02 to n04 stay. As n00 is a leaf
  // now, n000 to n004 are gone.
  expect(tree.see()).toBe("n0 n00 x n02 n03 n04 n1 n2 n3 n4");
});

test("one page is asked for once, three at a time, and not at all when nobody waits any more", async () => {
  const { provider } = createProvider();
  const tree = createTree(provider);
  await tree.load(0);
  await tree.load(2);
  // Holds all requests back until it is resolved, so that the loads can be examined while they
  // run.
  const released = Promise.withResolvers<void>();
  const getNodes = vi.spyOn(provider, "getNodes").mockImplementation(async (parent) => {
    await released.promise;
    return provider.getNodesByParentId(parent?.id);
  });
  const isLoading = (id: string) => tree.modelSource.getModel().getNode(id)?.isLoading;
  const asked = () => getNodes.mock.calls.map(([parent, page]) => `${parent?.id} ${page?.start}`);
  const subscriptions = [
    tree.start(0, "n1"),
    tree.start(1, "n1"),
    tree.start(0, "n2"),
    tree.start(2, "n01"),
    tree.start(0, "n3"),
  ];
  // Five subscriptions make three requests: children 0 and 1 of n1 share a page, and n3 has to
  // wait as three loads are running.
  expect(asked()).toEqual(["n1 0", "n2 0", "n01 2"]);
  // The waiting n3 is marked too, because a node is marked before its load is scheduled.
  expect([isLoading("n1"), isLoading("n3")]).toEqual([true, true]);
  subscriptions[0].unsubscribe();
  expect(isLoading("n1"), "somebody else waits for the page").toBe(true);
  // Nobody is left for this page, so its load is cancelled, which frees a place for n3.
  subscriptions[1].unsubscribe();
  expect(isLoading("n1")).toBe(false);
  expect(asked().at(-1), "the next one begins").toBe("n3 0");
  // Its parent is gone before the page comes.
  tree.modelSource.modifyModel((model) => model.clearChildren("n0"));
  const before = tree.see();
  released.resolve();
  await vi.waitFor(() => expect(tree.modelSource.getModel().getNode("n3")?.numChildren).toBe(5));
  // The page for n01 finds no parent any more and changes nothing. The children of n2 and n3 do
  // arrive, but those nodes are closed.
  expect(tree.see()).toBe(before);
  // The request for n1 was answered as well, yet its result was dropped with the last subscriber.
  expect(tree.modelSource.getModel().getNode("n1")?.numChildren).toBeUndefined();
});

test("a failure reaches who asked, and the page can be asked for again", async () => {
  const { provider } = createProvider();
  const tree = createTree(provider);
  await tree.load(3);
  // Fails one call; later ones would reach the provider again.
  const getNodesCount = vi.spyOn(provider, "getNodesCount").mockRejectedValueOnce(new Error("Offline"));
  await expect(tree.load(0, "n3")).rejects.toThrow("Offline");
  expect(tree.modelSource.getModel().getNode("n3")?.isLoading).toBe(false);
  getNodesCount.mockRestore();
  // Works only if the failed load is no longer remembered; otherwise this would be handed the old
  // one.
  await tree.load(0, "n3");
  expect(tree.modelSource.getModel().getNode("n3")?.numChildren).toBe(5);
});
