/*
 * Checks the tree of categories and its eyes against a real backend with a detailed model, without
 * drawing anything. The model is opened and its cache loaded once, and the tests share both.
 * `readTree` flattens the whole hierarchy into a map of paths, so a test can compare the structure
 * and order at once, or pick a node by its path for the visibility handler. The last test opens an
 * altered copy of the model, so the order of the tests matters.
 */
import { copyFileSync, mkdirSync } from "node:fs";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { afterAll, beforeAll, expect, test } from "vitest";
import { expectDefined } from "#core/expectDefined.ts";
import type { HierarchyNode } from "#features/panels/hierarchy/HierarchyNode.ts";
import type { HierarchyFilter } from "#features/panels/hierarchy/HierarchyProvider.ts";
import { createVarnixHierarchyProvider } from "#features/panels/hierarchy/provider/VarnixHierarchyProviderImpl.ts";
import { createVarnixAccess } from "#features/panels/hierarchy/VarnixAccess.ts";
import { ContentCounts } from "#features/panels/visibility/ContentCounts.ts";
import { enableCategoryDisplay } from "#features/panels/visibility/displayCategories.ts";
import { collect } from "#features/presentation/access/collect.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { NullRenderSystem } from "#frontend/render/NullRenderSystem.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import { TileAdmin } from "#frontend/tiles/TileAdmin.ts";
import { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import { OffScreenViewport } from "#frontend/viewport/OffScreenViewport.ts";
import { BackendUnderTest } from "#testing/BackendUnderTest.ts";
import { createDetailedModel } from "#testing/createDetailedModel.ts";
import {
  type CategoriesTreeDefinitionProps,
  createCategoriesTreeDefinition,
  findCategoriesTreePaths,
} from "./CategoriesTreeDefinition.ts";
import { CategoriesTreeIdsCache, defaultCategoriesTreeHierarchyConfig } from "./CategoriesTreeIdsCache.ts";
import { CategoriesVisibilityHandler } from "./CategoriesVisibilityHandler.ts";

const backend = new BackendUnderTest();
let varnix: VarnixConnection;
let content: CategoriesTreeDefinitionProps;

// The order counts: the model file has to be written before the snapshot is opened, and the
// backend must run before the app connects to it through `ipc`.
beforeAll(async () => {
  AppServices.set({ renderSystem: new NullRenderSystem(), tileAdmin: new TileAdmin() });
  mkdirSync(backend.modelFolder, { recursive: true });
  createDetailedModel(join(backend.modelFolder, "Detailed.qvf"));
  await backend.start();
  IpcApp.startup(backend.ipc);
  varnix = await VarnixConnection.openSnapshot("Detailed.qvf");
  content = await loadContent(varnix);
});
afterAll(async () => {
  AppServices.clear();
  await backend.dispose();
});

/**
 * The default config leaves out categories without elements, so the expected lists below hold only
 * categories that are used. `counts` goes in as a promise, which the cache awaits.
 */
async function loadContent(varnix: VarnixConnection): Promise<CategoriesTreeDefinitionProps> {
  const varnixAccess = createVarnixAccess({ varnix });
  const idsCache = await CategoriesTreeIdsCache.load({
    queryExecutor: varnixAccess,
    viewType: "3d",
    hierarchyConfig: defaultCategoriesTreeHierarchyConfig,
    counts: ContentCounts.load(varnix),
  });
  return { varnixAccess, idsCache };
}

/** All nodes of the tree by their labels, with those of what they lie in. */
async function readTree(filtering?: HierarchyFilter, of = content): Promise<Map<string, HierarchyNode>> {
  const hierarchyDefinition = createCategoriesTreeDefinition(of);
  const { varnixAccess } = of;
  // Disposed when the function ends; the nodes collected from it are used afterwards.
  using provider = createVarnixHierarchyProvider({ varnixAccess, hierarchyDefinition, filtering });
  const nodes = new Map<string, HierarchyNode>();
  // Goes depth first and one node at a time, so the order of the map is the order in which an
  // expanded tree shows its rows.
  const walk = async (path: string, parentNode?: HierarchyNode) => {
    for (const node of await collect(provider.getNodes({ parentNode }))) {
      // The path is the key because labels repeat: the category "Site/Cranes" has a sub-category
      // "Site/Cranes/Cranes", and with labels alone one would overwrite the other.
      nodes.set(path + node.label, node);
      if (node.children) await walk(`${path}${node.label}/`, node);
    }
  };
  await walk("");
  return nodes;
}

/**
 * Categories at the root without children, which come before "Site" in the order by label.
 */
const plain = ["Ducts", "Equipment", "Furniture", "Glazing", "Pipes"];

test("categories lie in their containers, and have sub-categories where there are several", async () => {
  // A container, a category in it, and the two sub-categories of that category.
  const cranes = ["Site", "Site/Cranes", "Site/Cranes/Cranes", "Site/Cranes/Ropes"];
  expect([...(await readTree()).keys()]).toEqual([...plain, ...cranes, "Structure", "Walls", "Windows"]);
  // The text is found in "Ropes" regardless of case. The sub-category "Cranes" beside it doesn't
  // match and drops out, while the nodes on the way stay.
  const paths = await findCategoriesTreePaths(content, "rope");
  expect([...(await readTree({ paths })).keys()]).toEqual(["Site", "Site/Cranes", "Site/Cranes/Ropes"]);
});

test("an eye changes a category in all models, and shows them if need be", async () => {
  const { counts } = content.idsCache;
  const view = SpatialViewState.createBlank(varnix, { x: 0, y: 0, z: 0 }, { x: 1, y: 1, z: 1 });
  const viewport = OffScreenViewport.create({ view, viewRect: new ViewRect(0, 0, 10, 10) });
  const nodes = await readTree();
  // The counts are kept by model, so a category used in several models comes up several times; the
  // set keeps it once.
  const used = new Set(Array.from(counts.counts.values(), (categories) => [...categories.keys()]).flat());
  // With the categories switched on in the view, the models that aren't shown are what keeps
  // everything hidden at first.
  await enableCategoryDisplay(viewport, used, true);
  await varnix.subcategories.load(used)?.promise;
  using handler = new CategoriesVisibilityHandler({ viewport, idsCache: content.idsCache });
  const getStates = async (...names: string[]) => {
    const states = names.map(async (name) => (await handler.getVisibilityStatus(expectDefined(nodes.get(name)))).state);
    return (await Promise.all(states)).join();
  };
  const change = (name: string, isShown: boolean) =>
    handler.changeVisibility([expectDefined(nodes.get(name))], isShown);

  // Its models aren't shown.
  expect(await getStates("Walls", "Windows", "Site")).toBe("hidden,hidden,hidden");
  // Showing the walls has to show their models. Windows and glazing are switched on in the view as
  // well, so this checks that they don't appear along with those models.
  await change("Walls", true);
  expect(await getStates("Walls", "Windows", "Glazing")).toBe("visible,hidden,hidden");
  // `expectDefined` makes the test fail if the model has no private model, instead of passing
  // without having checked one.
  const [privateModel] = await varnix.models.queryProps({ where: "IsPrivate IS TRUE", wantPrivate: true });
  expect(viewport.viewsModel(expectDefined(privateModel?.id))).toBe(false);
  await change("Site", true);
  // One hidden sub-category out of two makes its category partial, and that makes the container
  // partial as well.
  await change("Site/Cranes/Ropes", false);
  expect(await getStates("Site", "Site/Cranes", "Site/Cranes/Cranes", "Site/Cranes/Ropes")).toBe(
    "partial,partial,visible,hidden",
  );
  await change("Site/Cranes", false);
  // Showing one sub-category of a hidden category has to show the category too, yet the other
  // sub-category must stay hidden.
  await change("Site/Cranes/Ropes", true);
  expect(await getStates("Site/Cranes/Cranes", "Site/Cranes/Ropes")).toBe("hidden,visible");
  viewport.dispose();
});

// The last one: its copy takes the key of the model above.
test("a model from before there were containers has its categories in one list", async () => {
  const path = join(backend.modelFolder, "Early.qvf");
  copyFileSync(join(backend.modelFolder, "Detailed.qvf"), path);
  const file = new DatabaseSync(path);
  // Renames the class in the file itself, so the lookup in the schema finds no containers, as in a
  // model whose schema never had them.
  file.exec("UPDATE ento_Class SET Name='Unknown' WHERE Name='DefinitionContainer'");
  // Closed before the backend opens the same file.
  file.close();
  const early = await loadContent(await VarnixConnection.openSnapshot("Early.qvf"));
  const paths = await findCategoriesTreePaths(early, "rope");
  // "Site" is gone from the paths: no model counts as a container any more, so "Cranes" moves up
  // to the root and keeps its sub-categories.
  expect([...(await readTree({ paths }, early)).keys()]).toEqual(["Cranes", "Cranes/Ropes"]);
});
