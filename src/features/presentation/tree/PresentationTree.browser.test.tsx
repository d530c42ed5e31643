/*
 * Renders the tree component in a browser over a data source that answers from memory: a root node
 * "Walls" with two walls below it. The tests filter a level, change a ruleset variable, and
 * search. They share `addition`, which changes the labels that the source returns, and `filters`,
 * which records the requests for the walls. `filters` is never emptied, so the test that compares
 * all of it has to run before others that open the node.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import type { NodeProps } from "#common/presentation/NodeProps.ts";
import wallContent from "#common/presentation/testing/wallContent.json" with { type: "json" };
import { Descriptor } from "#features/presentation/content/Descriptor.ts";
import { Presentation } from "#features/presentation/Presentation.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { QuantityFormatter } from "#frontend/quantity/QuantityFormatter.ts";
import { EmptyLocalization } from "#localization/EmptyLocalization.ts";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { PresentationTree, PresentationTreeRenderer } from "./PresentationTree.tsx";
import type { PresentationTreeDataProviderProps } from "./PresentationTreeDataProvider.ts";
import { usePresentationTreeState } from "./usePresentationTreeState.ts";

beforeAll(async () => {
  AppServices.set({ localization: new EmptyLocalization(), quantityFormatter: new QuantityFormatter("metric") });
  await Presentation.initialize();
});
afterAll(() => {
  Presentation.terminate();
  AppServices.clear();
});

/** What the model adds to all labels. */
let addition = "";

/**
 * The key is built from the plain label, without the addition, so a node keeps its identity when
 * its text changes. Only nodes without parents have children and can be filtered.
 */
const createNode = (label: string, parents: readonly string[] = []): NodeProps => ({
  key: { type: "instances", pathFromRoot: [...parents, label], instanceKeys: [{ className: "A:B", id: "0x1" }] },
  label: { displayValue: label + addition, rawValue: label, typeName: "string" },
  hasChildren: parents.length === 0,
  supportsFiltering: parents.length === 0,
});

/** What requests for the walls were filtered by. */
const filters: (string | undefined)[] = [];
/**
 * The connection is a blank one, so the nodes come from the overrides.
 */
const dataProviderProps: PresentationTreeDataProviderProps = {
  varnix: BlankConnection.create({ name: "Blank" }),
  ruleset: "walls",
  dataSourceOverrides: {
    // Requests for the root level have no `parentKey` and aren't recorded. An unfiltered request
    // for the walls adds `undefined`. The filter is only noted: both walls are returned either
    // way.
    getNodesAndCount: async ({ parentKey, instanceFilter }) => {
      if (parentKey) filters.push(instanceFilter?.expression);
      const nodes = parentKey
        ? ["Wall 1", "Wall 2"].map((label) => createNode(label, ["Walls"]))
        : [createNode("Walls")];
      return { nodes, count: nodes.length };
    },
    // Puts the text searched for into the label of the result, so "Beam" finds "Beam found" below
    // "Walls".
    getFilteredNodePaths: async ({ filterText }) => [
      { node: createNode("Walls"), children: [{ node: createNode(`${filterText} found`, ["Walls"]), children: [] }] },
    ],
  },
};

function Walls({ filter = "" }: { readonly filter?: string }) {
  const state = usePresentationTreeState({
    dataProviderProps,
    pageSize: 10,
    filteringParams: { filter, activeMatchIndex: 0 },
  });
  return (
    <ThemeProvider style={{ display: "flex", height: 400, width: 300 }}>
      <PresentationTree
        aria-label="Walls"
        state={state}
        treeRenderer={(props) => <PresentationTreeRenderer {...props} />}
      />
    </ThemeProvider>
  );
}

test("people filter the level below a node, and clear that again", async () => {
  const descriptor = Descriptor.fromJSON(wallContent.descriptor as never);
  // The filter dialog gets its properties and its number of matches from these two replacements.
  vi.spyOn(Presentation.presentation, "getNodesDescriptor").mockResolvedValue(descriptor);
  vi.spyOn(Presentation.presentation, "getNodesCount").mockResolvedValue(7);
  const screen = await render(<Walls />);
  const row = screen.getByRole("treeitem", { name: /^Walls/ });
  await row.hover();
  await screen.getByRole("button", { name: /filter-hierarchy-level|Filter what/ }).click();
  await userEvent.click(screen.getByRole("combobox", { name: "Property" }));
  // Typing narrows the list of properties, and Enter takes the match. No value is entered, yet the
  // expression expected below compares with `TRUE`.
  await userEvent.keyboard("Load{Enter}");
  // The 7 comes from the replaced `getNodesCount`.
  await expect.element(screen.getByRole("status")).toMatchTextContent(/: 7$/);
  await screen.getByRole("button", { name: /apply/i }).click();
  await expect.element(screen.getByRole("treeitem", { name: /^Wall 2/ })).toBeVisible();
  // The node wasn't opened before, so the filtered request is the only one for its children.
  expect(filters).toEqual(["this.IsLoadBearing = TRUE"]);
  await screen.getByRole("button", { name: /clear/i }).click();
  // Clearing loads the level again without a filter, which adds `undefined`. That request follows
  // the click with a delay, hence the waiting.
  await vi.waitFor(() => expect(filters).toEqual(["this.IsLoadBearing = TRUE", undefined]));
});

test("a change that the tree depends on shows in it, and what is open stays open", async () => {
  const screen = await render(<Walls />);
  await screen.getByRole("treeitem", { name: /^Walls/ }).click();
  await userEvent.keyboard("{ArrowRight}");
  await expect.element(screen.getByRole("treeitem", { name: /^Wall 2/ })).toBeVisible();
  // Changing the text alone tells the tree nothing. Setting a variable of the ruleset "walls", the
  // one the tree uses, is what makes it ask for its nodes again.
  addition = ", painted";
  await Presentation.presentation.vars("walls").set({ id: "isPainted", type: "bool", value: true });
  // A wall is visible only while its parent is open, so this shows both the new label and the kept
  // expansion.
  await expect.element(screen.getByRole("treeitem", { name: /^Wall 2, painted/ })).toBeVisible();
  // The variable belongs to the module, so the nodes of later tests would have the addition too.
  addition = "";
});

test("a search takes the place of the tree as long as there is a text", async () => {
  const screen = await render(<Walls filter="Beam" />);
  await expect.element(screen.getByRole("treeitem", { name: "Beam found" })).toBeVisible();
  // The matching part of the label is marked, not the whole "Beam found".
  expect(screen.container.querySelector("mark")?.textContent).toBe("Beam");
  // Without the property, `filter` falls back to an empty text, which brings back the normal tree.
  await screen.rerender(<Walls />);
  await expect.element(screen.getByRole("treeitem", { name: "Beam found" })).not.toBeInTheDocument();
  await expect.element(screen.getByRole("treeitem", { name: /^Walls/ })).toBeVisible();
});
