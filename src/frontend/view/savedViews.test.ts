import { afterAll, beforeAll, expect, test } from "vitest";
import { sampleModelName } from "#common/host/sampleModelName.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { clearEntityClasses, registerEntityState } from "#frontend/connection/entityClasses.ts";
import { modelStateClasses } from "#frontend/connection/ModelState.ts";
import { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { NullRenderSystem } from "#frontend/render/NullRenderSystem.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { TileAdmin } from "#frontend/tiles/TileAdmin.ts";
import { BackendUnderTest } from "#testing/BackendUnderTest.ts";
import { SpatialViewState } from "./SpatialViewState.ts";

const backend = new BackendUnderTest();
let model: VarnixConnection;

beforeAll(async () => {
  await backend.start();
  IpcApp.startup(backend.ipc);
  AppServices.set({ renderSystem: new NullRenderSystem(), tileAdmin: new TileAdmin() });
  for (const entityClass of [...modelStateClasses, SpatialViewState])
    registerEntityState(entityClass.classFullName, entityClass);
  model = await VarnixConnection.openSnapshot(sampleModelName);
}, 60_000);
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
  for (const category of view.categorySelector.categories)
    expect(model.subcategories.getSubCategories(category)?.size).toBeGreaterThan(0);

  const again = SpatialViewState.createFromProps(JSON.parse(JSON.stringify(view.toProps())), model);
  expect(again.savePose().equal(view.savePose())).toBe(true);
  expect(again.toProps()).toEqual(view.toProps());
  const clone = view.clone();
  clone.categorySelector.categories.clear();
  expect(view.categorySelector.categories.size).toBeGreaterThan(0);
});
