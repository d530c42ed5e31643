/*
 * Runs the tree in a real browser with a paged provider, a model source and an event handler, so
 * that clicks and keys take the whole way from a row to the model and back. `createTree` makes the
 * parts, and `Tree` connects them to the component as an app would. The provider and the callback
 * for edits are spies where a test counts calls or reads arguments. Checks that depend on loading
 * or drawing wait for their result instead of expecting it at once.
 */
import axe from "axe-core";
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { ControlledTree, type ControlledTreeProps } from "./ControlledTree.tsx";
import { DelayedSpinner } from "./Loader.tsx";
import { PagedTreeNodeLoader } from "./load/PagedTreeNodeLoader.ts";
import type { TreePagedDataProvider } from "./load/TreeDataProvider.ts";
import { TreeModelSource, useTreeModel } from "./model/TreeModelSource.ts";
import type { TreeNodeItem } from "./model/TreeNodeItem.ts";
import { SelectionMode } from "./select/TreeSelection.ts";
import { TreeEventHandler } from "./TreeEventHandler.ts";

/** This many nodes at the top, each with three below it. */
function createTree(count: number, more: Partial<TreeNodeItem> = {}) {
  // Ids tell the level: `3` is at the top and has children, `3.2` is below it and has none. `more`
  // comes last, so it can override each of these fields.
  const createItem = (id: string): TreeNodeItem => ({
    id,
    label: PropertyRecord.fromString(`Node ${id}`),
    hasChildren: !id.includes("."),
    ...more,
  });
  // A page that reaches past the end is cut short: of 90 nodes, a request for 20 from 80 on gets
  // 10. Without a size it gets none.
  const provider = {
    getNodesCount: async (parent) => (parent ? 3 : count),
    getNodes: vi.fn<TreePagedDataProvider["getNodes"]>(async (parent, { start = 0, size = 0 } = {}) =>
      Array.from({ length: Math.min(size, (parent ? 3 : count) - start) }, (_, i) =>
        createItem(parent ? `${parent.id}.${i}` : `${start + i}`),
      ),
    ),
  } satisfies TreePagedDataProvider;
  const modelSource = new TreeModelSource();
  const nodeLoader = new PagedTreeNodeLoader(provider, modelSource);
  const onNodeUpdated = vi.fn();
  const eventsHandler = new TreeEventHandler({ modelSource, nodeLoader, editingParams: { onNodeUpdated } });
  return { provider, modelSource, nodeLoader, eventsHandler, onNodeUpdated };
}

interface TreeProps extends Partial<ControlledTreeProps> {
  readonly tree: ReturnType<typeof createTree>;
}

/**
 * The fixed height of 400 pixels matters, because the number of rows drawn depends on it. `props`
 * come last, so a test can replace what is set here.
 */
function Tree({ tree: { modelSource, nodeLoader, eventsHandler }, ...props }: TreeProps) {
  return (
    <ThemeProvider style={{ display: "flex", height: 400, width: 300 }}>
      <ControlledTree
        aria-label="Nodes"
        model={useTreeModel(modelSource)}
        nodeLoader={nodeLoader}
        eventsHandler={eventsHandler}
        selectionMode={SelectionMode.Extended}
        {...props}
      />
    </ThemeProvider>
  );
}

test("of 100,000 nodes only the pages are loaded that people stay at", async () => {
  const tree = createTree(100_000);
  const { provider } = tree;
  const screen = await render(<Tree tree={tree} />);
  const row = (name: string) => screen.getByRole("treeitem", { name, exact: true });
  await row("Node 3").click();
  await userEvent.keyboard("{ArrowRight}");
  await expect.element(row("Node 3.2")).toBeVisible();
  // One call was for the first page, the other for the children of node 3.
  expect(provider.getNodes).toHaveBeenCalledTimes(2);
  const scroller = screen.getByRole("tree").element();
  // On a slow machine, a frame can last as long as a short stay.
  let longFrames = 0;
  // Makes 20 jumps, from 0 to 950,000 pixels, and stays only for a frame at each. Pages that are
  // merely passed should not be requested.
  for (let top = 0; top < 1_000_000; top += 50_000) {
    scroller.scrollTop = top;
    const start = performance.now();
    await new Promise(requestAnimationFrame);
    // A frame of more than 40 ms may count as a stay, so each one raises the limit of calls below
    // by two.
    if (performance.now() - start > 40) longFrames++;
  }
  await userEvent.keyboard("{End}");
  await expect.element(row("Node 99999")).toBeInViewport();
  // Ids start at 0, so the last node is 99999. The focus has to be on the row with its loaded
  // label, not merely on its place.
  await vi.waitFor(() =>
    expect(document.activeElement?.textContent, "a loaded node keeps the focus").toBe("Node 99999"),
  );
  // Without long frames at most 7 calls pass, and 2 of them were made before the scrolling.
  expect(provider.getNodes.mock.calls.length).toBeLessThan(8 + 2 * longFrames);
  // Shows that only rows near the view are in the page, however many nodes there are.
  expect(screen.getByRole("treeitem").elements().length).toBeLessThan(50);
});

test("a search marks its matches, and scrolls to the one that is reached", async () => {
  const tree = createTree(90);
  const { modelSource } = tree;
  const screen = await render(<Tree tree={tree} />);
  await expect.element(screen.getByText("Node 0")).toBeVisible();
  // "Node 88" contains the text twice, so the active match needs an index besides the id of its
  // node.
  await screen.rerender(
    <Tree tree={tree} nodeHighlightingProps={{ searchText: "8", activeMatch: { nodeId: "88", matchIndex: 1 } }} />,
  );
  await vi.waitFor(() => expect(document.querySelector(".components-activehighlight")).not.toBeNull());
  await expect.element(screen.getByRole("treeitem", { name: "Node 88" })).toBeInViewport();
  // The rows from 80 to 89 alone have 11 matches, as 88 counts twice.
  expect(document.querySelectorAll("mark").length).toBeGreaterThan(10);
  await screen.rerender(<Tree tree={tree} nodeHighlightingProps={{ searchText: "" }} />);
  expect(document.querySelector("mark")).toBeNull();
  // Setting the number of root nodes to 0 has to bring up the message in place of the rows.
  modelSource.modifyModel((model) => model.setNumChildren(undefined, 0));
  await expect.element(screen.getByText("There is nothing to show")).toBeVisible();
});

test("labels are edited, and checkboxes of selected nodes change together", async () => {
  const tree = createTree(9, { isCheckboxVisible: true, description: "Below" });
  const { modelSource, onNodeUpdated } = tree;
  const screen = await render(<Tree tree={tree} descriptionsEnabled />);
  await screen.getByText("Node 1").click();
  await screen.getByText("Node 3").click({ modifiers: ["Shift"] });
  // The clicks before selected nodes 1 to 3, so a click on the checkbox of one of them has to
  // check all three.
  await screen.getByRole("checkbox", { name: "Node 2" }).click();
  const getChecked = () => screen.getByRole("checkbox", { checked: true }).elements().length;
  await vi.waitFor(() => expect(getChecked()).toBe(3));
  await userEvent.keyboard("{Escape}");
  await screen.getByText("Node 5").click();
  const { violations } = await axe.run(screen.container);
  // Turns each violation into its rule and the element concerned, so that a failure names the
  // culprit.
  expect(violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`))).toEqual([]);
  await userEvent.keyboard("{F2}");
  await userEvent.fill(screen.getByRole("textbox"), "New name");
  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() => expect(onNodeUpdated).toHaveBeenCalledOnce());
  // The callback gets the node and the new text. It is a spy that changes nothing, so the check
  // below shows that the editing ends without its help.
  expect(onNodeUpdated.mock.lastCall?.[0]).toMatchObject({ node: { id: "5" }, newValue: "New name" });
  expect(modelSource.getModel().getNode("5")?.editingInfo).toBeUndefined();
});

test("a spinner waits for what takes longer", async () => {
  const screen = await render(
    <>
      <DelayedSpinner delay={60_000} />
      <DelayedSpinner delay={500} loadStart={new Date(Date.now() - 1000)} />
    </>,
  );
  // The first spinner still has a minute to wait. The second counts from a start 1,000 ms ago,
  // which is past its delay of 500 ms, so it alone is drawn.
  expect(screen.getByTestId("components-delayed-spinner").elements()).toHaveLength(1);
});
