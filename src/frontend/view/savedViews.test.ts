/*
 * Runs saved views of a sample model against a real backend, from loading and recording them to
 * choosing the tiles of a frame. All tests share one open model, while the views are loaded anew.
 * What a view draws is judged by the models of the tiles that `selectModels` finds, with a render
 * system that stands in for a real one. Tile trees arrive late, so `loadTrees` has to run before a
 * selection is compared.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import type { CategorySelectorProps, ModelSelectorProps } from "#common/element/ViewStateProps.ts";
import { sampleModelName } from "#common/host/sampleModelName.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { clearEntityClasses, registerEntityState } from "#frontend/connection/entityClasses.ts";
import { modelStateClasses } from "#frontend/connection/ModelState.ts";
import { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { NullRenderSystem } from "#frontend/render/NullRenderSystem.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import { SceneContext } from "#frontend/tiles/SceneContext.ts";
import { TileAdmin } from "#frontend/tiles/TileAdmin.ts";
import { OffScreenViewport } from "#frontend/viewport/OffScreenViewport.ts";
import { ClipMaskXYZRangePlanes, ClipShape } from "#geometry/clip/ClipPrimitive.ts";
import { ClipVector } from "#geometry/clip/ClipVector.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { BackendUnderTest } from "#testing/BackendUnderTest.ts";
import { SpatialViewState } from "./SpatialViewState.ts";

const backend = new BackendUnderTest();
let model: VarnixConnection;

beforeAll(async () => {
  await backend.start();
  IpcApp.startup(backend.ipc);
  AppServices.set({ renderSystem: new NullRenderSystem(), tileAdmin: new TileAdmin() });
  // The classes are registered under their full names before any view is loaded; the first test
  // relies on getting a `SpatialViewState` back.
  for (const entityClass of [...modelStateClasses, SpatialViewState])
    registerEntityState(entityClass.classFullName, entityClass);
  model = await VarnixConnection.openSnapshot(sampleModelName);
});
afterAll(async () => {
  await backend.dispose();
  clearEntityClasses();
  AppServices.clear();
});

test("the default view of the sample shows its models, and comes back from its record the same", async () => {
  const view = await model.views.load(await model.views.queryDefaultViewId());
  expect(view).toBeInstanceOf(SpatialViewState);
  const modelNames: string[] = [];
  view.forEachModel(({ name }) => modelNames.push(name));
  expect(modelNames).toContain("Structure");
  // Loading the view must have brought the subcategories along: for a category without them the
  // size is `undefined`, which fails the check too.
  for (const category of view.categorySelector.categories)
    expect(model.subcategories.getSubCategories(category)?.size).toBeGreaterThan(0);

  // Going through text leaves only what JSON can hold, as in a stored record.
  const again = SpatialViewState.createFromProps(JSON.parse(JSON.stringify(view.toProps())), model);
  expect(again.savePose().equal(view.savePose())).toBe(true);
  expect(again.toProps()).toEqual(view.toProps());
  const clone = view.clone();
  clone.categorySelector.categories.clear();
  expect(view.categorySelector.categories.size).toBeGreaterThan(0);
});

test("a view still shows the rest when a category and a model were deleted, and its properties are damaged", async () => {
  const props = (await model.views.load(await model.views.queryDefaultViewId())).toProps();
  (props.categorySelectorProps as CategorySelectorProps).categories.push("0xfffff");
  (props.modelSelectorProps as ModelSelectorProps).models.push("0xffffe");
  // A lone brace is no complete JSON, so parsing these properties fails.
  for (const record of [props.viewDefinitionProps, props.displayStyleProps])
    Object.assign(record, { jsonProperties: "{" });
  const view = SpatialViewState.createFromProps(props, model);
  await view.load();
  await loadTrees(view);
  expect(selectModels(view).size).toBeGreaterThan(1);
  // It isn't asked for again and again.
  expect(model.subcategories.load("0xfffff")).toBeUndefined();
});

describe("of its models, a view draws", () => {
  let view: SpatialViewState;

  beforeEach(async () => {
    view = (await model.views.load(await model.views.queryDefaultViewId())) as SpatialViewState;
    await loadTrees(view);
  });

  test("what its clip leaves, as long as it clips", () => {
    const all = selectModels(view).size;
    const { low, high } = model.projectExtents;
    // Moves a box of the project's size along x until its low side is at `x`. At `low.x` it covers
    // the project exactly and keeps all models; at `high.x + 1000` it lies wholly beyond the
    // project and leaves none.
    const clipTo = (x: number) => {
      const box = Range3d.create({ x, y: low.y, z: low.z }, { x: x + high.x - low.x, y: high.y, z: high.z });
      const shape = ClipShape.createBlock(box, ClipMaskXYZRangePlanes.All);
      view.setViewClip(ClipVector.createCapture([shape]));
      return selectModels(view).size;
    };
    expect([clipTo(low.x), clipTo(high.x + 1000)]).toEqual([all, 0]);
    // The clip that leaves nothing is still set here, so the models can only come back because the
    // flag is off.
    view.displayStyle.viewFlags = view.displayStyle.viewFlags.with("clipVolume", false);
    expect(selectModels(view).size).toBe(all);
  });

  test("what isn't deactivated", () => {
    const [first, ...others] = selectModels(view);
    view.setTileTreeReferencesDeactivated(first, true, "primary");
    expect([...selectModels(view)]).toEqual(others);
    // Without a model all are meant, and without a state each one is flipped: the first, just
    // deactivated, comes back and the others go.
    view.setTileTreeReferencesDeactivated(undefined, undefined, [0]);
    expect([...selectModels(view)]).toEqual([first]);
    view.setTileTreeReferencesDeactivated(undefined, true, "animated");
    expect([...selectModels(view)]).toEqual([first]);
  });
});

async function loadTrees(view: SpatialViewState): Promise<void> {
  // Only the call matters here, not its result: it makes the view ask for its trees, which the
  // next line waits for. If they take longer than a minute, the wait throws and the test fails.
  selectModels(view);
  await vi.waitUntil(() => view.areAllTileTreesLoaded, 60_000);
}

/** Returns the models of the tiles that the next frame of a view would need. */
function selectModels(view: SpatialViewState): Set<string> {
  const { renderSystem, tileAdmin } = AppServices;
  const viewport = OffScreenViewport.create({ view, viewRect: new ViewRect(0, 0, 400, 200) });
  const context = new SceneContext(viewport, renderSystem, tileAdmin);
  view.addToScene(context);
  viewport.dispose();
  // Tiles that still have to be fetched count as well, so the result doesn't hang on how fast
  // their contents arrive. The set names a model once, however many of its tiles are needed.
  return new Set([...context.selected, ...context.missingTiles].map(({ tree }) => tree.modelId));
}
