/*
 * Drives a `VisibilityTree` in a browser with a small hierarchy held in memory, by keyboard, by
 * clicks and through its handle. `getHierarchyProvider` makes nodes from the labels in `lamps`,
 * and the visibility handler keeps its answers in `hidden`. These, the selection and what the tree
 * remembers between mounts outlive a single test, so the order of the tests matters: levels opened
 * in one are still open in the next. Tests that add labels or search therefore clean up after
 * themselves.
 */
import axe from "axe-core";
import { createRef, type Ref, useMemo } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { QoEvent } from "#core/events/QoEvent.ts";
import type { HierarchyNode } from "#features/panels/hierarchy/HierarchyNode.ts";
import type { HierarchyFilter, HierarchyProvider } from "#features/panels/hierarchy/HierarchyProvider.ts";
import { RowsLimitExceededError } from "#features/panels/hierarchy/reading/RowsLimitExceededError.ts";
import { useFiltering } from "#features/panels/tree/useFiltering.ts";
import { createStorage } from "#features/presentation/selection/SelectionStorage.ts";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import type { VisibilityHandler } from "./VisibilityHandler.ts";
import { VisibilityTree, type VisibilityTreeHandle } from "./VisibilityTree.tsx";

/**
 * The position decides the id: "Lamp 1" is 0x1 and "Mast" 0x4. The array is also the owner of the
 * tree and of its search, so tests change it in place instead of replacing it.
 */
const lamps = ["Lamp 1", "Lamp 2", "Lamp 10", "Mast"];

/**
 * Only filtered loads wait for this. It resolves at once unless a test queues a promise of its
 * own.
 */
const loadHits = vi.fn(async () => {});

const getHierarchyProvider = (filtering?: HierarchyFilter): HierarchyProvider => ({
  hierarchyChanged: new QoEvent(),
  async *getNodes({ parentNode, hierarchyLevelSizeLimit }) {
    if (filtering) await loadHits();
    // Fails only while no limit is passed, so loading the level again with a raised limit
    // succeeds. The 1000 returns in the message as "1,000".
    if (parentNode?.label === "Mast" && hierarchyLevelSizeLimit === undefined) throw new RowsLimitExceededError(1000);
    const parentKeys = parentNode ? [parentNode.key] : [];
    for (const [index, label] of lamps.entries()) {
      // Paths carry labels as ids here, not the 0x ids of the nodes, as `getFilteredPaths` below
      // makes them that way.
      if (filtering && !filtering.paths.some((path) => "path" in path && path.path[0].id === label)) continue;
      // The decimal position is put behind "0x" as text, so the tenth label gets 0x10 rather than
      // 0xa. The ids stay unique, which is all that is needed.
      const instanceKeys = [{ className: "Street.Lamp", id: `0x${index + 1}`, varnixKey: "street" }];
      // The same labels come again below "Mast" and "Street". Only the topmost ones have children,
      // or the tree would never end.
      const children = ["Mast", "Street"].includes(label) && !parentNode;
      yield { key: { type: "instances", instanceKeys }, parentKeys, label, children } satisfies HierarchyNode;
    }
  },
  async *getNodeInstanceKeys() {},
  setHierarchyFilter() {},
  [Symbol.dispose]() {},
});

/**
 * The handler changes the set that it is given, so a later handler for the same set still knows
 * what was hidden.
 */
function createHandler(hidden: Set<string>): VisibilityHandler {
  const onVisibilityChange = new QoEvent();
  return {
    onVisibilityChange,
    getVisibilityStatus: ({ label }) => {
      const state = hidden.has(label) ? "hidden" : "visible";
      return { state, tooltip: state };
    },
    async changeVisibility(nodes, isShown) {
      for (const { label } of nodes)
        if (isShown) hidden.delete(label);
        else hidden.add(label);
      // Raised once after all nodes are changed, so that nobody reads a half-changed set.
      onVisibilityChange.raiseEvent();
    },
    [Symbol.dispose]() {},
  };
}

const selectionStorage = createStorage();
const hidden = new Set<string>();
const createVisibilityHandler = () => createHandler(hidden);

function Lamps({ ref }: { readonly ref?: Ref<VisibilityTreeHandle> }) {
  const search = useFiltering(lamps, "Lamps");
  const { filter } = search;
  // "Lamp 1" finds "Lamp 1" and "Lamp 10". An empty text is part of every label, so it needs its
  // own case to mean no search. Labels added later don't renew the result: tests add them before
  // they render.
  const getFilteredPaths = useMemo(() => {
    const found = lamps.filter((label) => label.includes(filter));
    return filter === "" ? undefined : async () => found.map((id) => ({ path: [{ className: "Street.Lamp", id }] }));
  }, [filter]);
  return (
    <VisibilityTree
      ref={ref}
      label="Lamps"
      sourceName="Lamps"
      owner={lamps}
      searchLabel="Find a lamp"
      getHierarchyProvider={getHierarchyProvider}
      createVisibilityHandler={createVisibilityHandler}
      selectionStorage={selectionStorage}
      search={search}
      getFilteredPaths={getFilteredPaths}
      getNoDataMessage={() => `No ${filter}`}
    />
  );
}

/**
 * The fixed height leaves no room for a hundred more rows, which the tests about scrolling rely
 * on.
 */
const show = (ref?: Ref<VisibilityTreeHandle>) =>
  render(
    <ThemeProvider style={{ display: "flex", height: 400, width: 300 }}>
      <Lamps ref={ref} />
    </ThemeProvider>,
  );

test("the keyboard finds, selects and hides", async () => {
  const screen = await show();
  // The space after the name keeps "Lamp 1" from matching "Lamp 10" as well.
  const row = (name: string) => screen.getByRole("treeitem", { name: new RegExp(`^${name} `) });
  const eyeOf = (name: string) => row(name).getByRole("checkbox");
  await expect.element(row("Lamp 10")).toBeVisible();
  await userEvent.keyboard("{Tab}Lamp 1");
  await expect.element(screen.getByRole("status")).toMatchTextContent("1 of 2 found");
  expect(screen.getByRole("treeitem").elements()).toHaveLength(2);
  await userEvent.keyboard("{Enter}");
  await expect.element(screen.getByRole("status")).toMatchTextContent("2 of 2 found");

  await userEvent.keyboard("{Escape}");
  await expect.element(row("Mast")).toBeVisible();
  // Enter selects "Lamp 2", and Enter with Shift extends this to "Lamp 10": ids 0x2 and 0x3.
  await userEvent.keyboard("{Tab}{ArrowDown}{Enter}{ArrowDown}{Shift>}{Enter}{/Shift}");
  const selected = selectionStorage.getSelection({ varnixKey: "street" }).instanceKeys.get("Street.Lamp");
  expect([...(selected ?? [])]).toEqual(["0x2", "0x3"]);
  // The eye of a selected row applies to all that are selected.
  await userEvent.keyboard(" ");
  await expect.element(eyeOf("Lamp 2")).not.toBeChecked();
  expect([...hidden]).toEqual(["Lamp 2", "Lamp 10"]);
  // "Mast" isn't selected, so its eye changes this row alone and leaves the selection as it is.
  await eyeOf("Mast").click();
  expect([...hidden]).toEqual(["Lamp 2", "Lamp 10", "Mast"]);
  expect([...(selected ?? [])]).toEqual(["0x2", "0x3"]);
});

test("a search without hits says so, a level with too many nodes offers more, and stays open", async () => {
  const screen = await show();
  await userEvent.keyboard("{Tab}Tree");
  await expect.element(screen.getByText("No Tree")).toBeVisible();
  await userEvent.keyboard("{Escape}");
  await screen.getByRole("treeitem", { name: /^Mast/ }).getByRole("button", { includeHidden: true }).click();
  await expect.element(screen.getByText("There are more than 1,000 items here.", { exact: false })).toBeVisible();
  const { violations } = await axe.run(screen.container);
  // Flattened to strings so that a failure shows the rule and the element at once.
  expect(violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`))).toEqual([]);
  await screen.getByRole("button", { name: "Show up to 10,000" }).click();
  // The first "Lamp 10" is the topmost one; index 1 is the one below "Mast", which exists only
  // once the level is loaded.
  await expect.element(screen.getByRole("treeitem", { name: /^Lamp 10/ }).nth(1)).toBeVisible();

  // Both the open level and its raised limit have to survive the unmount, or the second "Lamp 10"
  // would be missing.
  await screen.unmount();
  const next = await show();
  await expect.element(next.getByRole("treeitem", { name: /^Lamp 10/ }).nth(1)).toBeVisible();
});

test("a search goes on in the tree of the next screen", async () => {
  const screen = await show();
  await userEvent.keyboard("{Tab}Lamp 1");
  await expect.element(screen.getByRole("status")).toMatchTextContent("1 of 2 found");
  await screen.unmount();
  const next = await show();
  await expect.element(next.getByRole("status")).toMatchTextContent("1 of 2 found");
  await expect.element(next.getByRole("searchbox")).toHaveValue("Lamp 1");
  // Clears the search, which would otherwise still be there in the next test.
  await userEvent.keyboard("{Tab}{Escape}");
  await expect.element(next.getByRole("treeitem", { name: /^Mast/ }).first()).toBeVisible();
});

test("a search leaves the whole tree where people have scrolled it", async () => {
  const loading = Promise.withResolvers<void>();
  // Holds back the next filtered load, so that the tree is drawn while the search is still under
  // way.
  loadHits.mockReturnValueOnce(loading.promise);
  const posts = Array.from({ length: 100 }, (_, index) => `Post ${index + 1}`);
  lamps.push(...posts);
  onTestFinished(() => void lamps.splice(-posts.length));
  const screen = await show();
  const mast = screen.getByRole("treeitem", { name: /^Mast/ }).first();
  await expect.element(mast).toBeVisible();
  // Forgets earlier calls only; the queued promise stays. The wait below then sees just the calls
  // of this search.
  loadHits.mockClear();
  await userEvent.keyboard("{Tab}Post 90");
  await vi.waitUntil(() => loadHits.mock.calls.length > 0);
  // Two frames give the tree time to scroll wrongly before the hits arrive.
  for (const _ of [1, 2]) await new Promise(requestAnimationFrame);
  loading.resolve();
  await expect.element(screen.getByRole("status")).toMatchTextContent("1 of 1 found");
  await userEvent.keyboard("{Escape}");
  await expect.element(mast).toBeInTheDocument();
});

test("a row is scrolled to when its level has to be opened first", async () => {
  // "Street" becomes the fifth label, 0x5, and "Post 1" the sixth, so "Post 85" is 0x90, the row
  // revealed below.
  const posts = ["Street", ...Array.from({ length: 100 }, (_, index) => `Post ${index + 1}`)];
  lamps.push(...posts);
  onTestFinished(() => void lamps.splice(-posts.length));
  const tree = createRef<VisibilityTreeHandle>();
  const screen = await show(tree);
  await expect.element(screen.getByRole("treeitem", { name: /^Mast/ }).first()).toBeVisible();
  // The next frame may come before React has drawn the level.
  const frames = vi.spyOn(window, "requestAnimationFrame").mockImplementation((draw) => {
    // Restored before drawing, so that only the first frame comes early and a request made within
    // `draw` waits for a real one.
    frames.mockRestore();
    draw(0);
    return 0;
  });
  onTestFinished(() => frames.mockRestore());
  await tree.current?.reveal(["0x5", "0x90"]);
  // Level 2 tells the row below "Street" from the topmost "Post 85".
  await expect.element(screen.getByRole("treeitem", { name: /^Post 85/, level: 2 })).toBeVisible();
});
