/*
 * Tests the tree's data provider against a started backend and the sample model, with a ruleset
 * that shows models, below them groups by class, and in these the elements. `openTree` joins a
 * provider, a paged loader and a model source, and opens nodes by label as a person would. On top
 * of that the tests check filtered levels, reloading, paging, the size limit and the search. The
 * last test needs no backend, as it only computes a range of rows. The expected counts, such as 96
 * columns and 6 slabs, are those of the sample model.
 */
import { lastValueFrom } from "rxjs";
import { afterAll, beforeAll, expect, test } from "vitest";
import { sampleModelName } from "#common/host/sampleModelName.ts";
import type { Ruleset } from "#common/presentation/Ruleset.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { collect } from "#features/presentation/access/collect.ts";
import { NoopFavoritePropertiesStorage } from "#features/presentation/favorites/FavoritePropertiesStorage.ts";
import { createInstanceFilterPropertyInfos } from "#features/presentation/filter/properties/InstanceFilterPropertyInfo.ts";
import { KeySet } from "#features/presentation/keys/KeySet.ts";
import { Presentation } from "#features/presentation/Presentation.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { isPrimitiveValue, PropertyValueFormat } from "#frontend/property/PropertyValue.ts";
import { QuantityFormatter } from "#frontend/quantity/QuantityFormatter.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { EmptyLocalization } from "#localization/EmptyLocalization.ts";
import { BackendUnderTest } from "#testing/BackendUnderTest.ts";
import { PagedTreeNodeLoader } from "#ui/tree/load/PagedTreeNodeLoader.ts";
import type { TreeModel, TreeModelNode } from "#ui/tree/model/TreeModel.ts";
import { TreeModelSource } from "#ui/tree/model/TreeModelSource.ts";
import { applyHierarchyLevelFilter } from "./filter/applyHierarchyLevelFilter.ts";
import {
  PresentationTreeDataProvider,
  type PresentationTreeDataProviderProps,
} from "./PresentationTreeDataProvider.ts";
import { isFilterablePresentationTreeNodeItem } from "./PresentationTreeNodeItem.ts";
import { getVisibleRange, reloadTree } from "./reload/reloadTree.ts";
import { FilteredPresentationTreeDataProvider } from "./search/FilteredPresentationTreeDataProvider.ts";

/** The models, with their elements by class. */
const ruleset: Ruleset = {
  id: "models",
  rules: [
    {
      ruleType: "Nodes",
      specifications: [
        { specType: "NodesOfClasses", classes: { schemaName: "FundoCore", classNames: ["PhysicalModel"] } },
      ],
    },
    {
      ruleType: "Nodes",
      parent: { schemaName: "FundoCore", classNames: ["PhysicalModel"] },
      specifications: [
        {
          specType: "RelatedNodes",
          path: [{ relationship: "FundoCore:ModelContainsElements", direction: "Forward" }],
          groupBy: [{ type: "class" }],
        },
      ],
    },
  ],
};
/**
 * The provider, the loader and the reload all use this size, so that they cut a level into the
 * same pages.
 */
const pageSize = 20;
const backend = new BackendUnderTest();
let varnix: VarnixConnection;

// The IPC connection comes from the started backend, and opening the snapshot needs both that
// connection and the initialized services.
beforeAll(async () => {
  await backend.start();
  IpcApp.startup(backend.ipc);
  AppServices.set({ localization: new EmptyLocalization(), quantityFormatter: new QuantityFormatter("metric") });
  await Presentation.initialize({ favorites: new NoopFavoritePropertiesStorage() });
  varnix = await VarnixConnection.openSnapshot(sampleModelName);
});
afterAll(async () => {
  Presentation.terminate();
  AppServices.clear();
  await backend.dispose();
});

/**
 * Given props come last and so replace the defaults. The counts in labels such as "Column (96)"
 * come from `appendChildrenCountForGroupingNodes`, and the tests find groups by these texts.
 */
function createProvider(props?: Partial<PresentationTreeDataProviderProps>): PresentationTreeDataProvider {
  const provider = new PresentationTreeDataProvider({
    varnix,
    ruleset,
    appendChildrenCountForGroupingNodes: true,
    ...props,
  });
  provider.pagingSize = pageSize;
  return provider;
}

const getText = ({ label: { value } }: Pick<TreeModelNode, "label">) =>
  isPrimitiveValue(value) ? value.displayValue : undefined;

/** The labels of the loaded nodes below a parent. */
const listLabels = (model: TreeModel, parentId?: string) =>
  Array.from(model.getChildren(parentId)?.iterateValues() ?? [], ([id]) => getText(expectDefined(model.getNode(id))));

/** A tree in which people open nodes by their labels. */
function openTree(dataProvider = createProvider()) {
  const modelSource = new TreeModelSource();
  const nodeLoader = new PagedTreeNodeLoader(dataProvider, modelSource, pageSize);
  // Without a label this loads the root level. A label is looked up only among nodes that are
  // already loaded, so levels have to be opened from the top down. If none has it, the root level
  // is loaded and `undefined` returned, which callers catch with `expectDefined`.
  const expand = async (label?: string): Promise<TreeModelNode | undefined> => {
    const model = modelSource.getModel();
    const node =
      label === undefined ? undefined : [...model.iterateTreeModelNodes()].find((other) => getText(other) === label);
    // The node is fetched again by its id, since changes have to be made on the writable model.
    if (node)
      modelSource.modifyModel((writable) => {
        const opened = writable.getNode(node.id);
        if (opened) opened.isExpanded = true;
      });
    // Waits until loading completes, so the children can be read right after `expand`. Index 0
    // asks for the page with the first child.
    await lastValueFrom(nodeLoader.loadNode(node ?? model.getRootNode(), 0));
    return node;
  };
  return { modelSource, nodeLoader, expand };
}

test("a filtered level stays filtered in its groups, and when the tree is loaded anew", async () => {
  const { modelSource, nodeLoader, expand } = openTree();
  await expand();
  const structure = expectDefined(await expand("Structure"));
  // Gets the model at each call, so it also sees what was loaded or filtered since.
  const list = (parentId?: string) => listLabels(modelSource.getModel(), parentId);
  expect(list(structure.id)).toEqual(["Column (96)", "Slab (6)"]);

  const { item } = structure;
  // The descriptor may be a function that loads it. Anything else leads to an empty list of fields
  // here, and the search for "Storey" then fails.
  const descriptor = isFilterablePresentationTreeNodeItem(item) ? item.filtering.descriptor : undefined;
  const infos = createInstanceFilterPropertyInfos(
    typeof descriptor === "function" ? await descriptor() : { fields: [] },
  );
  const { field } = expectDefined(
    infos.find(({ propertyDescription }) => propertyDescription.displayLabel === "Storey"),
  );
  const value = { valueFormat: PropertyValueFormat.Primitive, value: 2 };
  const filter = { filter: { field, operator: "is-equal", value }, usedClasses: [] } as const;
  // The promise resolves when the filter calls back, which keeps the checks below from reading the
  // level too early.
  await new Promise<string>((resolve) => {
    applyHierarchyLevelFilter(nodeLoader, modelSource, structure.id, resolve, filter);
  });
  // The groups are counted anew under the filter: of 96 columns 24 are left, and of 6 slabs one.
  expect(list(structure.id)).toEqual(["Column (24)", "Slab (1)"]);
  // The group has no filter of its own. That it lists a single slab shows that the filter of the
  // level above applies in it as well.
  const slabs = expectDefined(await expand("Slab (1)"));
  expect(list(slabs.id)).toEqual(["Slab 2"]);

  // The provider is a new one that has never seen the filter, so the filter can only come from the
  // old model. The ids of the nodes have to survive too, as the checks look them up in the new
  // model.
  const reloaded = await lastValueFrom(
    reloadTree(modelSource.getModel(), createProvider(), pageSize, { visibleStartIndex: 0, visibleStopIndex: 9 }),
  );
  expect(listLabels(reloaded.getModel(), structure.id)).toEqual(["Column (24)", "Slab (1)"]);
  expect(listLabels(reloaded.getModel(), slabs.id)).toEqual(["Slab 2"]);
});

test("a group stands for its instances, and pages join to each of them once", async () => {
  const provider = createProvider();
  const { modelSource, expand } = openTree(provider);
  await expand();
  await expand("Structure");
  const columns = expectDefined(await expand("Column (96)"));
  // Asks for the pages at the same time: 96 nodes make four pages of 20 and one of 16, and the
  // page from 100 on lies behind the end and is empty.
  const pages = await Promise.all(
    [0, 20, 40, 60, 80, 100].map((start) => provider.getNodes(columns.item, { start, size: 20 })),
  );
  expect(pages.map(({ length }) => length)).toEqual([20, 20, 20, 20, 16, 0]);
  // Pages that overlapped would repeat ids and make the set smaller than 96.
  expect(new Set(pages.flat().map(({ id }) => id)).size).toBe(96);
  // The model knows the full number of children, although `expand` asked only for the page at
  // index 0.
  expect(modelSource.getModel().getChildren(columns.id)?.length).toBe(96);
  const key = "key" in columns.item ? columns.item.key : undefined;
  // The key of the group alone is passed on, under another ruleset, and has to lead to the same 96
  // instances.
  const keys = await Presentation.presentation.getContentInstanceKeys({
    varnix,
    rulesetOrId: "ElementProperties",
    keys: new KeySet(key as Parameters<KeySet["has"]>[0]),
  });
  expect((await collect(keys.items())).length).toBe(96);
});

test("a level that is too large has a message in place of its nodes", async () => {
  let exceeded = 0;
  // The limit of 80 lies between the two groups below "Structure" and the 96 columns, so it is
  // exceeded only when the columns are opened.
  const provider = createProvider({ hierarchyLevelSizeLimit: 80, onHierarchyLimitExceeded: () => exceeded++ });
  const { modelSource, expand } = openTree(provider);
  await expand();
  await expand("Structure");
  const columns = expectDefined(await expand("Column (96)"));
  // The single child is the message, with an id made from that of its parent.
  expect(Array.from(modelSource.getModel().getChildren(columns.id) ?? [])).toEqual([`${columns.id}/info-node`]);
  expect(exceeded).toBe(1);
});

test("a search shows the ways to what it finds, and knows each match", async () => {
  const provider = createProvider();
  const paths = await provider.getFilteredNodePaths("slab 2");
  const found = new FilteredPresentationTreeDataProvider({ parentDataProvider: provider, filter: "slab 2", paths });
  // Follows the first node of each level down the found path: model, group, element.
  const [model] = await found.getNodes();
  const [group] = await found.getNodes(model);
  const [slab] = await found.getNodes(group);
  expect([model, group, slab].map(getText)).toEqual(["Structure", "Slab (6)", "Slab 2"]);
  // Only "Slab 2" contains the text, in whatever case; the model and the group "Slab (6)" are just
  // the way to it. With one match, index 1 is past the end and gives `undefined`.
  expect([found.countFilteringResults(paths), found.getActiveMatch(0), found.getActiveMatch(1)]).toEqual([
    1,
    { nodeId: slab.id, matchIndex: 0 },
    undefined,
  ]);
});

// A range past the end moves up and keeps its length: 40 to 60 of 50 rows ends at 49 and starts at
// 49 - 20 = 29. For 10 rows the start would be 9 - 20 = -11 and becomes 0. Without rows both ends
// are 0, not -1.
test.each([
  [5, 15, 50, [5, 15]],
  [40, 60, 50, [29, 49]],
  [0, 20, 10, [0, 9]],
  [0, 20, 0, [0, 0]],
])("of rows %i to %i, people see of %i rows %o", (visibleStartIndex, visibleStopIndex, count, expected) => {
  // The range needs nothing of the model but its number of nodes, so an object with that one
  // method will do.
  const { start, end } = getVisibleRange({ visibleStartIndex, visibleStopIndex }, { getNumNodes: () => count });
  expect([start, end]).toEqual(expected);
});
