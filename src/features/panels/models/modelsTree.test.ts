/*
 * Checks the tree of models, its search and its eyes against a small sample file that is read
 * through a real backend. A direct query for the elements gives the expected content, so the tree
 * isn't compared with itself. The connection, the loaded content and the unfiltered provider are
 * shared by the tests, while each search makes a filtered provider on the same content. The tests
 * of eyes get a new viewport and handler each time, change visibility through nodes, and compare
 * the reported states with what the feature overrides would draw.
 */
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test } from "vitest";
import { Feature } from "#common/render/Feature.ts";
import { defaultSubCategoryId } from "#common/symbology/defaultSubCategoryId.ts";
import { expectDefined } from "#core/expectDefined.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { HierarchyNode } from "#features/panels/hierarchy/HierarchyNode.ts";
import type { HierarchyProvider } from "#features/panels/hierarchy/HierarchyProvider.ts";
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
import { createFeatureOverrides } from "#frontend/viewport/createFeatureOverrides.ts";
import { OffScreenViewport } from "#frontend/viewport/OffScreenViewport.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { BackendUnderTest } from "#testing/BackendUnderTest.ts";
import { createDetailedModel } from "#testing/createDetailedModel.ts";
import { findModelsTreePaths, type ModelsTreePathsProps } from "./createModelsTreePaths.ts";
import { ModelsTreeDefinition } from "./ModelsTreeDefinition.ts";
import { defaultModelsTreeHierarchyConfig } from "./ModelsTreeHierarchyConfig.ts";
import { ModelsTreeIdsCache } from "./ModelsTreeIdsCache.ts";
import { ModelsTreeVisibilityHandler } from "./ModelsTreeVisibilityHandler.ts";

const backend = new BackendUnderTest();
let varnix: VarnixConnection;
let content: ModelsTreePathsProps;
/**
 * The whole tree, without a filter. Searches are compared with it.
 */
let provider: HierarchyProvider;
/** All elements in space that people can see, with the category of each. */
let elements: readonly {
  readonly id: Id64String;
  readonly label: string;
  readonly modelId: Id64String;
  readonly categoryId: Id64String;
}[];

beforeAll(async () => {
  AppServices.set({ renderSystem: new NullRenderSystem(), tileAdmin: new TileAdmin() });
  await backend.start();
  IpcApp.startup(backend.ipc);
  mkdirSync(backend.modelFolder, { recursive: true });
  const path = join(backend.modelFolder, "Detailed.qvf");
  createDetailedModel(path);
  // Damaged properties mustn't keep the tree from being read.
  const file = new DatabaseSync(path);
  file.exec("UPDATE fundo_Element SET JsonProperties='{' WHERE Id=1");
  // The file is let go before the connection opens it, so the damaged row is in place by then.
  file.close();
  varnix = await VarnixConnection.openSnapshot("Detailed.qvf");
  const varnixAccess = createVarnixAccess({ varnix });
  const hierarchyConfig = defaultModelsTreeHierarchyConfig;
  const counts = await ContentCounts.load(varnix);
  const idsCache = await ModelsTreeIdsCache.load({ queryExecutor: varnixAccess, hierarchyConfig, counts });
  content = { varnixAccess, idsCache, hierarchyConfig };
  provider = createProvider();
  // The aliases must match the fields of `elements`, because the rows are cast to that type
  // without a check.
  const query = `SELECT EntoInstanceId id, UserLabel label, Model.Id modelId, Category.Id categoryId
    FROM FundoCore.GeometricElement3d
    WHERE Model.Id NOT IN (SELECT EntoInstanceId FROM FundoCore.Model WHERE IsPrivate IS TRUE)`;
  elements = (await collect(varnix.createQueryReader(query))).map((row) => row.toRow() as (typeof elements)[number]);
});
afterAll(async () => {
  AppServices.clear();
  await backend.dispose();
});

/**
 * Without `filtering` the provider gives the whole tree, with paths it gives the result of a
 * search. Either way it reads from the shared `content`, which `beforeAll` must have filled.
 */
function createProvider(filtering?: Parameters<HierarchyProvider["setHierarchyFilter"]>[0]): HierarchyProvider {
  const hierarchyDefinition = new ModelsTreeDefinition(content);
  return createVarnixHierarchyProvider({ varnixAccess: content.varnixAccess, hierarchyDefinition, filtering });
}

/** Goes down a tree by labels. */
async function find(tree: HierarchyProvider, ...path: readonly string[]): Promise<HierarchyNode> {
  // An undefined parent stands for the top level, so the first label is looked up among the roots.
  // Each match then becomes the parent for the next label.
  let found: HierarchyNode | undefined;
  for (const label of path) {
    const nodes = await collect(tree.getNodes({ parentNode: found }));
    found = expectDefined(
      nodes.find((node) => node.label === label),
      `No "${label}" among ${nodes.map((node) => node.label)}`,
    );
  }
  // An empty path finds nothing and fails here instead of returning `undefined`.
  return expectDefined(found);
}

test("the tree has each element once, below its model and category", async () => {
  // A list rather than a set, so that an element which turns up twice makes the comparison fail.
  const found: Id64String[] = [];
  const walk = async (parentNode?: HierarchyNode) => {
    for await (const node of provider.getNodes({ parentNode })) {
      // Grouping nodes aren't counted themselves, but the walk still goes through them to the
      // elements they group.
      if (node.extendedData?.categoryId && node.key.type === "instances") found.push(node.key.instanceKeys[0].id);
      if (node.children) await walk(node);
    }
  };
  await walk();
  // The walk and the query give different orders, so both sides are sorted before they are
  // compared.
  expect(found.sort()).toEqual(elements.map(({ id }) => id).sort());
});

test.each([
  ["anchor", 1, "what shows a wall in more detail"],
  ["wall 2.2", 1, "that wall"],
  ["structure", 4, "a subject, its model, a category there, and that of the anchor"],
  ["crane", 2, "below a subject that is left out"],
  ["hidden", 0, "that subject"],
  ["definitions", 0, "what has no models in space"],
  ["draft", 0, "a private model"],
])("a search for %s shows %i nodes of that name: %s", async (text, count) => {
  // Lists the nodes whose label contains the text, each as its full path of labels. Two trees give
  // equal lists only if the same nodes sit in the same places.
  const list = async (tree: HierarchyProvider, above: string, parentNode?: HierarchyNode): Promise<string[]> => {
    const nodes = await collect(tree.getNodes({ parentNode }));
    const below = nodes.map(async (node) => {
      const path = `${above} > ${node.label}`;
      // Labels are put in lower case but the text isn't, so the texts in the table have to be in
      // lower case. Grouping nodes add to the path without being counted.
      const own = node.label.toLowerCase().includes(text) && node.key.type === "instances" ? [path] : [];
      return [...own, ...(node.children ? await list(tree, path, node) : [])];
    });
    // `Promise.all` keeps the order of the nodes, whichever branch is read first, so the lists can
    // be compared as they are.
    return (await Promise.all(below)).flat();
  };
  const paths = await findModelsTreePaths(content, text);
  using found = createProvider({ paths });
  // Without paths there is no search result to read, so the list is empty by definition and must
  // match an unfiltered tree that has no such label either.
  const shown = paths.length > 0 ? await list(found, "") : [];
  expect(shown).toEqual(await list(provider, ""));
  expect([paths.length > 0, shown.length]).toEqual([count > 0, count]);
});

test("the number of a model is the sum of those below it: windows are parts of walls, and aren't counted again", async () => {
  const envelope = await find(provider, "Sample building", "Envelope");
  const categories = await collect(provider.getNodes({ parentNode: envelope }));
  const counts = categories.map(({ label, extendedData }) => [label, extendedData?.elementCount]);
  // The glazing and the walls add up to the model: 15 + 48 = 63. The comparison also fixes the
  // order in which the categories come.
  expect([...counts, envelope.extendedData?.elementCount]).toEqual([["Glazing", 15], ["Walls", 48], 63]);
});

describe("eyes", () => {
  let viewport: OffScreenViewport;
  let handler: ModelsTreeVisibilityHandler;

  beforeEach(async () => {
    const definition = { x: 0, y: 0, z: 0 };
    const view = SpatialViewState.createBlank(varnix, definition, { x: 1, y: 1, z: 1 });
    // Each test starts with the counted models and the categories of the elements switched on, so
    // that what is missing later was hidden by the test itself.
    view.modelSelector.addModels([...content.idsCache.counts.counts.keys()]);
    view.categorySelector.addCategories(new Set(elements.map(({ categoryId }) => categoryId)));
    viewport = OffScreenViewport.create({ view, viewRect: new ViewRect(0, 0, 10, 10) });
    // There may be nothing to load, in which case there is no promise to wait for.
    await varnix.subcategories.load(view.categorySelector.categories)?.promise;
    handler = new ModelsTreeVisibilityHandler({ viewport, idsCache: content.idsCache });
  });
  afterEach(() => {
    // The handler was made for the viewport, so it goes first.
    handler[Symbol.dispose]();
    viewport.dispose();
  });

  /** Returns the elements that are drawn. */
  function getDrawn(): string[] {
    // Overrides are made anew on each call, so the answer follows the state of the viewport at
    // that moment.
    const overrides = createFeatureOverrides(viewport);
    return elements
      .filter(({ id, modelId, categoryId }) => {
        // An element is judged by the default subcategory of its category; other subcategories
        // play no part in these tests.
        const feature = new Feature(id, defaultSubCategoryId(categoryId));
        // Both conditions are needed: the model has to be viewed, and the overrides must give the
        // element an appearance, as `undefined` means that it isn't drawn.
        return viewport.viewsModel(modelId) && overrides.getFeatureAppearance(feature, modelId) !== undefined;
      })
      .map(({ label }) => label);
  }
  // Gives the state of each node on the way, from the top down. For three labels the result reads
  // like "partial,partial,hidden", where the last state belongs to the node that the whole path
  // leads to.
  const getStates = async (tree: HierarchyProvider, ...path: readonly string[]) => {
    const states: (string | undefined)[] = [];
    for (let depth = 1; depth <= path.length; depth++)
      states.push((await handler.getVisibilityStatus(await find(tree, ...path.slice(0, depth))))?.state);
    return states.join();
  };
  const change = async (isShown: boolean, tree: HierarchyProvider, ...path: readonly string[]) =>
    handler.changeVisibility([await find(tree, ...path)], isShown);

  test("a category goes alone, and eyes above a part of it are half open", async () => {
    const walls = ["Sample building", "Envelope", "Walls"];
    const all = getDrawn();
    await change(false, provider, ...walls);
    const hidden = all.filter((label) => !getDrawn().includes(label));
    // With what shows one of them in more detail.
    expect(hidden).toHaveLength(48 + 1);
    // Comparing the list with its own filtered copy makes a failure print the labels that don't
    // belong.
    expect(hidden).toEqual(hidden.filter((label) => /^(Wall|Parapet|Anchor)/.test(label)));
    expect(await getStates(provider, ...walls)).toBe("partial,partial,hidden");
    await change(true, provider, ...walls, "Wall 2.2");
    // Of the 49 that were hidden, the wall and the anchor that details it are back, which leaves
    // 47 missing.
    expect(getDrawn()).toHaveLength(all.length - 47);
    expect(getDrawn()).toContain("Anchor");
    expect(await getStates(provider, ...walls, "Wall 2.2")).toBe("partial,partial,partial,visible");
    await change(true, provider, ...walls);
    expect(getDrawn()).toEqual(all);
    expect(await getStates(provider, ...walls)).toBe("visible,visible,visible");
  });

  test("what is hidden while something is isolated stays hidden when more is shown", async () => {
    const walls = ["Sample building", "Envelope", "Walls"];
    const isolated = elements.filter(({ label }) => label.startsWith("Wall 2."));
    // The second argument isolates the elements: apart from them nothing is drawn, although models
    // and categories are still switched on.
    viewport.setAlwaysDrawn(new Set(isolated.map(({ id }) => id)), true);
    // Even the wall itself is half open, because its windows are parts of it and aren't among the
    // isolated elements.
    expect(await getStates(provider, ...walls, "Wall 2.2")).toBe("partial,partial,partial,partial");
    await change(false, provider, ...walls, "Wall 2.2");
    // Commands hide elements without taking them from what is isolated.
    const other = isolated.filter(({ label }) => label === "Wall 2.3");
    viewport.setNeverDrawn(new Set(other.map(({ id }) => id)));
    // Eleven walls were isolated. One was hidden by its eye and one by the command, so 9 are left.
    expect(getDrawn()).toHaveLength(9);
    await change(true, provider, "Sample building", "Interior");
    // The interior adds 30 to the 9. If either hidden wall had come back, the number would be
    // higher.
    expect(getDrawn()).toHaveLength(39);
    expect(getDrawn()).not.toContain("Wall 2.2");
    expect(await getStates(provider, ...walls, "Wall 2.2")).toBe("partial,partial,partial,hidden");
  });

  test("in a search, an eye stands for what was found, and below that for all again", async () => {
    using found = createProvider({ paths: await findModelsTreePaths(content, "wall 2") });
    const walls = ["Sample building", "Envelope", "Walls"];
    const all = getDrawn();
    // The same labels lead to the same category as in the whole tree, but the node from the search
    // carries the paths to what was found, and these limit the change.
    await change(false, found, ...walls);
    const hidden = all.filter((label) => !getDrawn().includes(label));
    expect(hidden.filter((label) => label.startsWith("Wall"))).toHaveLength(11);
    // Nothing beyond the walls found and their windows may go, except the anchor, which follows
    // the wall that it details.
    expect(hidden.filter((label) => !/^(Wall|Window) 2\./.test(label))).toEqual(["Anchor"]);
    expect(await getStates(found, ...walls)).toBe("hidden,hidden,hidden");
    // The whole tree still has visible walls in this category, so the same three nodes are half
    // open there.
    expect(await getStates(provider, ...walls)).toBe("partial,partial,partial");
    await change(true, found, ...walls, "Wall 2.3", "Window 2.3.1");
    // One window is back while its wall stays hidden, so the wall's own eye is half open and the
    // window's is open.
    expect(getDrawn()).toHaveLength(all.length - hidden.length + 1);
    expect(await getStates(found, ...walls, "Wall 2.3", "Window 2.3.1")).toBe(
      "partial,partial,partial,partial,visible",
    );
  });

  test("whatever people click, what they see is what the eyes say", async () => {
    // A fixed seed repeats the same clicks in each run, so the click number in a failure message
    // is enough to find the case again.
    const random = seededRandom(1);
    const pick = <T>(items: readonly T[]) => items[Math.floor(random.next() * items.length)];
    // Depth 3 takes the top level and three levels below it.
    const nodes = await collectNodes(provider, 3);
    for (let click = 0; click < 60; click++) {
      // Isolates a random choice at clicks 7, 22, 37 and 52, so that later clicks also meet this
      // state. Elements picked twice fall together, so there may be fewer than 40.
      if (click % 15 === 7) viewport.setAlwaysDrawn(new Set(Array.from({ length: 40 }, () => pick(elements).id)), true);
      const node = pick(nodes);
      const isShown = random.next() < 0.5;
      await handler.changeVisibility([node], isShown);
      const drawn = new Set(getDrawn());
      const message = `click ${click} on ${node.label}, ${isShown}`;
      // The node that was clicked must end fully open or fully closed, whatever the clicks before
      // it left behind.
      expect((await handler.getVisibilityStatus(node)).state, message).toBe(isShown ? "visible" : "hidden");
      for (const model of nodes.filter(({ extendedData }) => extendedData?.isModel)) {
        const [id] = model.key.type === "instances" ? model.key.instanceKeys.map((key) => key.id) : [];
        // Models that show details of this one count towards its eye, so their elements are
        // included in the expected state.
        const shown = [id, ...content.idsCache.counts.getDetailModels(id)];
        const own = elements.filter(({ modelId }) => shown.includes(modelId));
        // `getDrawn` gives labels, so this count relies on labels that tell the elements apart.
        const count = own.filter(({ label }) => drawn.has(label)).length;
        const { state } = await handler.getVisibilityStatus(model);
        expect(state, `${model.label} after ${message}`).toBe(
          count === own.length ? "visible" : count === 0 ? "hidden" : "partial",
        );
      }
    }
  });
});

/** All nodes down to a depth. */
async function collectNodes(
  tree: HierarchyProvider,
  depth: number,
  parentNode?: HierarchyNode,
): Promise<HierarchyNode[]> {
  const nodes = await collect(tree.getNodes({ parentNode }));
  // At depth 0 the nodes themselves are still returned, but their children are no longer read.
  const below = nodes.filter(({ children }) => children && depth > 0);
  return [...nodes, ...(await Promise.all(below.map((node) => collectNodes(tree, depth - 1, node)))).flat()];
}
