/*
 * Runs a tree over a small in-memory hierarchy in a real browser, on a blank connection. The test
 * goes through listing, searching and selecting in turn, and each step builds on the one before.
 * The search finds its hits through the paths that the test supplies, and selections are gathered
 * from the storage's change event.
 */
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { createPredicateBasedHierarchyDefinition } from "#features/panels/hierarchy/definition/createPredicateBasedHierarchyDefinition.ts";
import type { VarnixAccess } from "#features/panels/hierarchy/VarnixAccess.ts";
import { createStorage } from "#features/presentation/selection/SelectionStorage.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { HierarchyTree, type HierarchyTreeProps } from "./HierarchyTree.tsx";

/**
 * Keys are the root nodes and values their children. Labels double as node keys, so they have to
 * be unique.
 */
const streets: Readonly<Record<string, readonly string[]>> = {
  "Mill Lane": ["Lamp 1", "Lamp 2"],
  "High Street": ["Bench"],
};

const getHierarchyDefinition = (classHierarchyInspector: VarnixAccess) =>
  createPredicateBasedHierarchyDefinition({
    classHierarchyInspector,
    hierarchy: {
      rootNodes: async () => Object.keys(streets).map((label) => ({ node: { key: label, label, children: true } })),
      childNodes: [
        {
          // Accepts any parent, as only streets are declared to have children.
          parentGenericNodePredicate: () => true,
          definitions: async ({ parentNode: { label } }) =>
            (streets[label] ?? []).map((key) => ({ node: { key, label: key, children: false } })),
        },
      ],
    },
  });

/**
 * Each hit is a path from the root down, with ids equal to the node keys above. "Lamp" gives Mill
 * Lane > Lamp 1 and Mill Lane > Lamp 2, and nothing from High Street. The match is case-sensitive.
 */
const findPaths: HierarchyTreeProps["findPaths"] = async (_, text) =>
  Object.entries(streets).flatMap(([street, things]) =>
    things
      .filter((thing) => thing.includes(text))
      .map((thing) => ({ path: [{ id: street }, { id: thing }], options: { autoExpand: true } })),
  );

test("an app lists its own nodes, finds them, and has what people select", async () => {
  const selectionStorage = createStorage();
  const selected: string[] = [];
  // The keys are the identifiers made by `createSelectableForGenericNode`, here the labels.
  selectionStorage.selectionChangeEvent.addListener(({ selectables }) => selected.push(...selectables.custom.keys()));
  const screen = await render(
    <ThemeProvider style={{ display: "flex", height: 400, width: 300 }}>
      <HierarchyTree
        varnix={BlankConnection.create({ name: "Town" })}
        id="streets"
        label="Streets"
        selectionStorage={selectionStorage}
        createSelectableForGenericNode={({ label }) => ({
          identifier: label,
          data: label,
          async *loadInstanceKeys() {},
        })}
        getHierarchyDefinition={getHierarchyDefinition}
        findPaths={findPaths}
      />
    </ThemeProvider>,
  );
  await expect.element(screen.getByRole("treeitem", { name: "Mill Lane" })).toBeVisible();
  // Tab brings the focus into the tree first, since the typed letters go to whatever has it.
  await userEvent.keyboard("{Tab}Lamp");
  await expect.element(screen.getByRole("status")).toMatchTextContent("1 of 2 found");
  await screen.getByRole("treeitem", { name: "Lamp 2" }).click();
  // Eye buttons have the role of a checkbox; this tree is given nothing about visibility, so it
  // must show none.
  expect(screen.getByRole("checkbox").elements()).toHaveLength(0);
  // Exactly one entry also proves that typing and moving to the first hit selected nothing.
  expect(selected).toEqual(["Lamp 2"]);
});
