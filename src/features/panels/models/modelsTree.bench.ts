/*
 * Measures how long the tree of models takes to open, expand, search and change visibility on a
 * generated file of 100,000 elements. One backend and one connection are set up before the test
 * and shared by its measurements. The steps build on each other: opening the tree gives a root,
 * reading the root gives a model, and reading the model gives a category. These three nodes are
 * later hidden and shown through an off-screen viewport.
 */
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, test } from "vitest";
import { expectDefined } from "#core/expectDefined.ts";
import type { HierarchyNode } from "#features/panels/hierarchy/HierarchyNode.ts";
import { createVarnixHierarchyProvider } from "#features/panels/hierarchy/provider/VarnixHierarchyProviderImpl.ts";
import { createVarnixAccess } from "#features/panels/hierarchy/VarnixAccess.ts";
import { ContentCounts } from "#features/panels/visibility/ContentCounts.ts";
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
import { createLargeBuilding } from "#testing/createLargeBuilding.ts";
import { findModelsTreePaths } from "./createModelsTreePaths.ts";
import { ModelsTreeDefinition } from "./ModelsTreeDefinition.ts";
import { defaultModelsTreeHierarchyConfig as hierarchyConfig } from "./ModelsTreeHierarchyConfig.ts";
import { ModelsTreeIdsCache } from "./ModelsTreeIdsCache.ts";
import { ModelsTreeVisibilityHandler } from "./ModelsTreeVisibilityHandler.ts";

/**
 * With both times at zero, the iteration counts alone decide when a bench ends: two rounds to warm
 * up, then ten that are measured.
 */
const options = { iterations: 10, warmupIterations: 2, warmupTime: 0, time: 0 };
const backend = new BackendUnderTest();
let varnix: VarnixConnection;

beforeAll(async () => {
  AppServices.set({ renderSystem: new NullRenderSystem(), tileAdmin: new TileAdmin() });
  // The folder has to exist before the file is written into it; `recursive` also keeps the call
  // from failing when it is there already.
  mkdirSync(backend.modelFolder, { recursive: true });
  createLargeBuilding(join(backend.modelFolder, "Large.qvf"), 100_000);
  await backend.start();
  IpcApp.startup(backend.ipc);
  varnix = await VarnixConnection.openSnapshot("Large.qvf");
}, 300_000);
afterAll(async () => {
  AppServices.clear();
  await backend.dispose();
});

/** The tree as a page opens it. Its providers keep nothing of each other. */
async function openTree() {
  const varnixAccess = createVarnixAccess({ varnix, hierarchyLevelSizeLimit: 10_000 });
  const counts = await ContentCounts.load(varnix);
  const idsCache = await ModelsTreeIdsCache.load({ queryExecutor: varnixAccess, hierarchyConfig, counts });
  const content = { varnixAccess, idsCache, hierarchyConfig };
  const hierarchyDefinition = new ModelsTreeDefinition(content);
  // The provider is new for each read, but the ids cache belongs to the opened tree, so what it
  // holds is shared by the reads that follow.
  const read = (parentNode?: HierarchyNode) =>
    collect(createVarnixHierarchyProvider({ varnixAccess, hierarchyDefinition }).getNodes({ parentNode }));
  return { content, read };
}

test("100,000 elements in 1,300 models", { timeout: 300_000 }, async ({ bench }) => {
  // Each round loads the counts and the ids cache again, so their cost is part of this number. The
  // later benches use one tree, opened outside the measurement.
  await bench("open the tree", async () => void (await (await openTree()).read())).run(options);
  const { content, read } = await openTree();
  const [root] = await read();
  const [model] = await read(root);
  const [category] = await read(model);
  await bench("open the root", async () => void (await read(root))).run(options);
  await bench("open a model", async () => void (await read(model))).run(options);
  await bench("open a category", async () => void (await read(category))).run(options);
  await bench("search without hits", async () => void (await findModelsTreePaths(content, "nowhere"))).run(options);

  const view = SpatialViewState.createBlank(varnix, { x: 0, y: 0, z: 0 }, { x: 1, y: 1, z: 1 });
  // The outer keys are models and the inner keys are their categories. Models may share
  // categories, hence the set.
  const { counts } = content.idsCache.counts;
  view.modelSelector.addModels([...counts.keys()]);
  view.categorySelector.addCategories(new Set(Array.from(counts.values(), (used) => [...used.keys()]).flat()));
  // Waiting here keeps the loading of subcategories out of the rounds below.
  await varnix.subcategories.load(view.categorySelector.categories)?.promise;
  const viewport = OffScreenViewport.create({ view, viewRect: new ViewRect(0, 0, 10, 10) });
  using handler = new ModelsTreeVisibilityHandler({ viewport, idsCache: content.idsCache });
  for (const [name, node] of Object.entries({ root, model, category }))
    await bench(`hide and show a ${name}`, async () => {
      // Hiding comes first, so each round ends with the node shown again and the next one starts
      // from there. A round holds two changes and, with three nodes asked after each, six status
      // reads.
      for (const isShown of [false, true]) {
        await handler.changeVisibility([expectDefined(node)], isShown);
        for (const shown of [root, model, category]) await handler.getVisibilityStatus(expectDefined(shown));
      }
    }).run(options);
  viewport.dispose();
});
