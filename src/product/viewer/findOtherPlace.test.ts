import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Id64String } from "#core/ids/Id64.ts";
import { NoRenderApp } from "#frontend/app/NoRenderApp.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { BackendUnderTest } from "#testing/BackendUnderTest.ts";
import { createSampleSheet } from "#testing/createSampleSheet.ts";
import { findOtherPlace } from "./findOtherPlace.ts";
import { isDrawing, loadSavedView } from "./savedViews.ts";

const backend = new BackendUnderTest();
let model: VarnixConnection;

beforeAll(async () => {
  await backend.start();
  IpcApp.startup(backend.ipc);
  await NoRenderApp.startup();
  createSampleSheet(join(backend.modelFolder, "sheet.qvf"));
  model = await VarnixConnection.openSnapshot("sheet.qvf");
});
afterAll(async () => {
  await VarnixApp.shutdown();
  await backend.dispose();
});

test("leads from drawings to what is in space, and back to the drawing of what is on one", async () => {
  const findElement = async (dimensions: "2d" | "3d") => {
    const text = `SELECT EntoInstanceId, Model.Id FROM FundoCore.GeometricElement${dimensions} LIMIT 1`;
    const [row] = await model.createQueryReader(text).toArray();
    return row as [element: Id64String, model: Id64String];
  };
  const [[wall, envelope], [line, plan]] = await Promise.all([findElement("3d"), findElement("2d")]);
  const space = await loadSavedView(model, (spec) => !isDrawing(spec));
  if (!space) expect.fail("The sample has views in space");
  const drawing = await (await findOtherPlace(space, line, []))?.loadView();
  expect(drawing?.viewsModel(plan)).toBe(true);
  if (!drawing) return;
  expect((await (await findOtherPlace(drawing, wall, []))?.loadView())?.is3d()).toBe(true);
  expect(await findOtherPlace(drawing, [], envelope)).toMatchObject({ kind: "space" });
  expect(await findOtherPlace(drawing, [wall, line], [])).toBeUndefined();
  expect(await findOtherPlace(space, [wall, line], [])).toBeUndefined();
});
