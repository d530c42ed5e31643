/*
 * Runs connections against a real backend and checks that what the page holds of a model stays in
 * step with it. Each test has `createEditedBriefcase` write a file of its own whose edits can be
 * undone, opens it, and then mostly goes back and forth through those edits. Notifications arrive
 * apart from the answers to calls, so tests wait for the events before they compare.
 */
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { GeometricModelProps } from "#common/element/ModelProps.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { BackendUnderTest } from "#testing/BackendUnderTest.ts";
import { createEditedBriefcase } from "#testing/createEditedBriefcase.ts";
import { BriefcaseConnection } from "./BriefcaseConnection.ts";
import { CatalogConnection } from "./CatalogConnection.ts";
import { clearEntityClasses, registerEntityState } from "./entityClasses.ts";
import { modelStateClasses } from "./ModelState.ts";

const backend = new BackendUnderTest();
beforeAll(async () => {
  // The backend comes first, as `IpcApp` talks to it through the `ipc` that it offers.
  await backend.start();
  IpcApp.startup(backend.ipc);
  for (const modelClass of modelStateClasses) registerEntityState(modelClass.classFullName, modelClass);
});
afterAll(async () => {
  // The registry is shared by the whole page, so the classes registered above are taken out again.
  clearEntityClasses();
  await backend.dispose();
});

test("the page can undo and redo, and is told of it", { timeout: 120_000 }, async () => {
  const building = createEditedBriefcase(join(backend.modelFolder, "edited.qvf"));
  const model = await BriefcaseConnection.openFile({ fileName: "edited.qvf" });
  const { txns } = model;
  const told: unknown[] = [];
  txns.onBeforeUndoRedo.addListener((isUndo) => told.push(["before", isUndo]));
  // Reads `isRedoPossible` inside the listener, to show that the state is already refreshed when
  // the event is raised.
  txns.onAfterUndoRedo.addListener((isUndo) => told.push(["after", isUndo, txns.isRedoPossible]));
  const readLabel = async () => (await model.elements.loadProps(building))?.userLabel;
  expect([model.isReadonly, model.briefcaseId, txns.isUndoPossible, txns.isRedoPossible]).toEqual([
    false,
    2,
    true,
    false,
  ]);
  expect(await readLabel()).toBe("Edited");

  await txns.reverseSingleTxnAsync();
  // The call may return before the second event, which waits for a refresh of its own.
  await vi.waitUntil(() => told.length === 2, { timeout: 20_000 });
  expect([await readLabel(), txns.isUndoPossible]).toEqual([undefined, false]);
  await txns.reinstateTxnAsync();
  await vi.waitUntil(() => told.length === 4, { timeout: 20_000 });
  expect([await readLabel(), txns.isUndoPossible]).toEqual(["Edited", true]);
  expect(told).toEqual([
    ["before", true],
    ["after", true, true],
    ["before", false],
    ["after", false, false],
  ]);

  const scope = await model.enterEditingScope();
  // A connection has one scope at a time, and the failed attempt must leave the first one usable.
  await expect(model.enterEditingScope()).rejects.toThrow("already has one");
  await scope.exit();
  await expect(scope.exit()).rejects.toThrow("disconnected");
  expect(model.editingScope).toBeUndefined();
  await model.close();
});

test("views are told of models that look different after undo, also when only a colour was changed", async () => {
  // Two transactions: the first deletes a column, the second recolours a sub-category. Undo meets
  // them in reverse, redo in this order.
  createEditedBriefcase(join(backend.modelFolder, "recoloured.qvf"), [
    (txn) => txn.deleteElement([...txn.varnix.queryEntityIds({ from: "SampleBuilding.Column" })].slice(0, 1)),
    (txn) => {
      const [id] = txn.varnix.queryEntityIds({ from: "FundoCore.SubCategory" });
      txn.updateElement({ id, properties: JSON.stringify({ color: 255 }) });
    },
  ]);
  const model = await BriefcaseConnection.openFile({ fileName: "recoloured.qvf" });
  const [structure, envelope] = await model.models.queryProps({ from: "FundoCore:PhysicalModel" });
  const ids = [structure.id ?? "", envelope.id ?? ""];
  // Only loaded models are compared after a change, so without this nothing would be told.
  await model.models.load(ids);
  const told: string[][] = [];
  model.txns.onModelGeometryChanged.addListener((changes) => told.push(changes.map(({ id }) => id)));
  // Waits after each undo, so that the two changes aren't read together and told as one.
  for (const count of [1, 2]) {
    await model.txns.reverseSingleTxnAsync();
    await vi.waitUntil(() => told.length === count, { timeout: 20_000 });
  }
  // The colour may be used anywhere, so its undo names both models. The column's return changes
  // the geometry of the first alone.
  expect(told).toEqual([ids, [structure.id]]);
  // The views go on with them.
  expect(model.models.filterLoaded(ids)).toBeUndefined();

  // Both edits are undone here, so the list includes the column that the next redo deletes.
  const columns = await model.createQueryReader("SELECT EntoInstanceId FROM SampleBuilding.Column").toArray();
  model.selectionSet.replace(columns.flat() as string[]);

  // What couldn't be read after one change is read after the next.
  const failing = vi.spyOn(model.models, "getProps").mockRejectedValueOnce(new Error("no answer"));
  await model.txns.reinstateTxnAsync();
  // The second redo must not start before the first read has failed, or the failure could hit the
  // wrong change.
  await vi.waitUntil(() => failing.mock.settledResults[0]?.type === "rejected", { timeout: 20_000 });
  await model.txns.reinstateTxnAsync();
  // Three and not four, as the failed read told nothing.
  await vi.waitUntil(() => told.length === 3, { timeout: 20_000 });
  const [{ geometryGuid }] = (await model.models.getProps(ids[0])) as GeometricModelProps[];
  // The last redo only changed a colour, so the new GUID of the geometry shows that the model was
  // remembered from the redo before.
  expect(model.models.getLoaded(ids[0])?.asGeometricModel?.geometryGuid).toBe(geometryGuid);
  expect(model.selectionSet.elements.size, "what is deleted isn't selected any more").toBe(columns.length - 1);
  await model.close();
});

test("the box around a model that isn't loaded follows its elements", async () => {
  const placement = { origin: [1000, 0, 0], angles: {} };
  createEditedBriefcase(join(backend.modelFolder, "moved.qvf"), [
    (txn) => {
      const [id] = txn.varnix.queryEntityIds({ from: "SampleBuilding.Column" });
      txn.updateElement({ id, placement });
    },
  ]);
  const model = await BriefcaseConnection.openFile({ fileName: "moved.qvf" });
  const [{ id: structure = "" }] = await model.models.queryProps({ from: "FundoCore:PhysicalModel" });
  // The column moved to x = 1000 stretches the box beyond 900. Asking now also gives the
  // connection a range that it has to forget later.
  expect((await model.models.queryRange(structure)).high.x).toBeGreaterThan(900);
  const { promise, resolve } = Promise.withResolvers<void>();
  // Added before the undo, so that the event can't be missed. The connection's own listener, added
  // when it was opened, has dropped the old range by then.
  model.txns.onModelsChanged.addListener(() => resolve());
  await model.txns.reverseSingleTxnAsync();
  await promise;
  expect((await model.models.queryRange(structure)).high.x).toBeLessThan(900);
  await model.close();
});

test("a catalog has a manifest that can be changed, but no history", async () => {
  createEditedBriefcase(join(backend.modelFolder, "catalog.qvf"));
  const args = { dbName: "catalog.qvf" };
  const editable = await CatalogConnection.openEditable(args);
  await editable.updateManifest({ catalogName: "Doors" });
  await expect(editable.pullChanges()).rejects.toThrow("Catalogs have no timeline");
  // Closed before the same file is opened again, to read the name from what was stored.
  await editable.close();
  const catalog = await CatalogConnection.openReadonly(args);
  expect([catalog.isEditable(), (await catalog.getCatalogInfo()).manifest?.catalogName]).toEqual([false, "Doors"]);
  await catalog.close();
});

test("a model comes with its default view, which is read again after a change", async () => {
  createEditedBriefcase(join(backend.modelFolder, "viewed.qvf"), [
    (txn) => txn.updateElement({ id: txn.varnix.views.getDefaultViewId(), userLabel: "Edited" }),
  ]);
  // Both rounds open the same file, so the one that undoes its only edit comes last.
  for (const isUndone of [false, true]) {
    const model = await BriefcaseConnection.openFile({ fileName: "viewed.qvf" });
    expect(model.views.takeFirstTextures(), "that of the sample's bricks").toHaveLength(1);
    // Counts reads from here on. The default view came with the opening, so the first round needs
    // none; the undo makes the connection forget it, so the second needs one.
    const read = vi.spyOn(model.read, "getViewStateProps");
    const { promise: isTold, resolve } = Promise.withResolvers<void>();
    model.views.onChanged.addOnce(resolve);
    if (isUndone) {
      await model.txns.reverseSingleTxnAsync();
      // Lists of views show them again.
      await isTold;
    }
    const { viewDefinitionProps } = await model.views.getViewStateProps(await model.views.queryDefaultViewId());
    expect([viewDefinitionProps.userLabel, read.mock.calls.length]).toEqual(isUndone ? [undefined, 1] : ["Edited", 0]);
    read.mockRestore();
    await model.close();
  }
});
