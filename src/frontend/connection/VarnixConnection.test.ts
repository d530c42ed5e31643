/*
 * Checks connections of the page against a backend that is started once and serves the whole run.
 * Tests read through the shared `model`, and some open a connection of their own beside it. The
 * order matters: the second to last test closes `model` and the last one kills the backend, so a
 * test that reads `model` has to stand before both.
 */
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import { Placement3d } from "#common/element/Placement3d.ts";
import { sampleModelName } from "#common/host/sampleModelName.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Guid } from "#core/ids/Guid.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { BackendUnderTest } from "#testing/BackendUnderTest.ts";
import { clearEntityClasses, registerEntityState } from "./entityClasses.ts";
import { modelStateClasses, PhysicalModelState, SpatialModelState } from "./ModelState.ts";
import { VarnixConnection } from "./VarnixConnection.ts";

const backend = new BackendUnderTest();
let model: VarnixConnection;

beforeAll(async () => {
  await backend.start();
  // Has to come before the model is opened, because `openSnapshot` reaches the backend through
  // `IpcApp`.
  IpcApp.startup(backend.ipc);
  // A class name can be registered once, whatever its letter case; a second time throws. That is
  // why `afterAll` empties the registry.
  for (const modelClass of modelStateClasses) registerEntityState(modelClass.classFullName, modelClass);
  model = await VarnixConnection.openSnapshot(sampleModelName);
});
afterAll(async () => {
  clearEntityClasses();
  await backend.dispose();
});

describe("models", () => {
  test("are loaded as states of their class, and those that are missing leave the others", async () => {
    const [structure] = await model.models.queryProps({ from: "FundoCore:PhysicalModel", where: "1=1" });
    // One id is real and the other has no model. The call must still resolve, or the test ends
    // here.
    await model.models.load([structure.id ?? "", "0xfffff"]);
    const state = model.models.getLoaded(structure.id ?? "");
    expect(state).toBeInstanceOf(PhysicalModelState);
    expect(state?.name).toBe("Structure");
    expect((await state?.asGeometricModel?.queryModelRange())?.isNull).toBe(false);
  });

  test("a condition with OR doesn't let private ones through", async () => {
    const all = await model.models.queryProps();
    expect(all.length).toBeGreaterThan(2);
    // AND binds tighter than OR. Were this condition joined to a filter without parentheses, as in
    // "filter AND a OR b", its second half alone would let private models in.
    expect(await model.models.queryProps({ where: "IsPrivate=TRUE OR IsPrivate=TRUE" })).toEqual([]);
  });

  test("one that has no geometry has no range", async () => {
    await expect(model.models.queryModelRanges("0x1")).rejects.toMatchObject({ errorNumber: VarnixStatus.WrongModel });
  });
});

test("placements are those of the elements' records", async () => {
  const reader = model.createQueryReader("SELECT EntoInstanceId FROM SampleBuilding.Pipe LIMIT 5");
  const ids = (await reader.toArray()).map((row) => String((row as unknown[])[0]));
  const placements = await model.elements.getPlacements(ids);
  const props = await model.elements.getProps(ids);
  expect(placements).toHaveLength(5);
  for (const placement of placements) {
    // Matched by id, so the answers may come in any order.
    const expected = props.find(({ id }) => id === placement.id) as { placement?: object } | undefined;
    const range = Placement3d.fromJSON(placement as object).calculateRange();
    // Ranges are compared with a tolerance, so the two records may write the same placement
    // differently.
    expect(range.isAlmostEqual(Placement3d.fromJSON(expected?.placement).calculateRange())).toBe(true);
    expect(model.projectExtents.containsPoint(range.center)).toBe(true);
  }
});

test("the picture of a view comes as it was saved, and shared views of the store that the model names", async () => {
  const { views } = model;
  expect(await views.getThumbnail(await views.queryDefaultViewId())).toBeUndefined();
  await expect(views.store.reader.getViewGroups({})).rejects.toThrow("does not have a default ViewStore");

  // Copies of the sample for a project have one.
  const varnixId = await backend.methods.copySampleToDaxel(Guid.createValue(), "Pictured");
  // A connection of its own, since the shared snapshot has neither a saved picture nor a default
  // store.
  const pictured = await VarnixConnection.openCheckpoint({ varnixId, changeset: { index: 0 } });
  const picture = await pictured.views.getThumbnail(await pictured.views.queryDefaultViewId());
  expect(picture).toMatchObject({ format: "jpeg", width: 640, height: 400 });
  // How images of this kind begin and end.
  expect([picture?.image.slice(0, 2), picture?.image.slice(-2)]).toEqual([
    new Uint8Array([0xff, 0xd8]),
    new Uint8Array([0xff, 0xd9]),
  ]);
  await pictured.close();
});

test("bytes are read whole or in stretches", async () => {
  const query = "SELECT EntoInstanceId FROM FundoCore.GeometricElement3d WHERE GeometryStream IS NOT NULL LIMIT 1";
  const [[instanceId]] = (await model.createQueryReader(query).toArray()) as [string][];
  const stream = { className: "FundoCore.GeometricElement3d", instanceId, accessString: "GeometryStream" };
  const bytes = await model.queryBlob(stream);
  // Ensures that the stretch below lies wholly inside: offset 4 with count 8 covers bytes 4 to 11,
  // which is `slice(4, 12)`.
  expect(bytes.length).toBeGreaterThan(12);
  expect(await model.queryBlob({ ...stream, range: { offset: 4, count: 8 } })).toEqual(bytes.slice(4, 12));
  // An element without the property must reject, not give the empty array that `queryBlob` returns
  // for a response without data.
  await expect(model.queryBlob({ ...stream, instanceId: "0x1" })).rejects.toThrow("no bytes");
});

describe("sub-categories", () => {
  test("are loaded once, and again after a change, even one that overtakes the answer", async () => {
    const reader = model.createQueryReader(
      "SELECT EntoInstanceId FROM FundoCore.SpatialCategory WHERE CodeValue='Walls'",
    );
    const [[walls]] = (await reader.toArray()) as [string][];
    const { subcategories } = model;
    expect(await subcategories.load(walls)?.promise).toBe(true);
    // `undefined` means that there is nothing left to request.
    expect(subcategories.load(walls)).toBeUndefined();
    const [subCategory] = subcategories.getSubCategories(walls) ?? [];
    expect(subcategories.getSubCategoryAppearance(subCategory)?.color.tbgr).toBeGreaterThan(0);

    subcategories.invalidate([walls]);
    // `read` is a getter, so the spy counts calls only if every access gives the same client
    // object.
    const query = vi.spyOn(model.read, "querySubCategories");
    const request = subcategories.load(walls);
    // Comes while the first query is under way, which makes its answer stale. The request has to
    // query again before it resolves, hence two calls.
    subcategories.invalidate([walls]);
    expect(await request?.promise).toBe(true);
    expect(query).toHaveBeenCalledTimes(2);
    query.mockRestore();
    expect(subcategories.load(walls)).toBeUndefined();

    subcategories.invalidate([walls]);
    await subcategories.loadAllUsedSpatialSubCategories();
    const canceled = subcategories.load(walls);
    canceled?.cancel();
    // Cancelling resolves the promise with false instead of rejecting it, and the category still
    // counts as not loaded.
    expect(await canceled?.promise).toBe(false);
    expect(subcategories.load(walls)).toBeDefined();
  });
});

test("a reality model is coloured by one classifier, and a dynamic one is never saved", () => {
  const stored = { modelId: "0x9", name: "zones", expand: 0, flags: { inside: 1, outside: 1 } };
  const props = { classFullName: "FundoCore:SpatialModel", modeledElement: { id: "0x1c" } };
  expect(new SpatialModelState(props, model).classifiers).toBeUndefined();
  const reality = new SpatialModelState(
    { ...props, jsonProperties: { rdSourceKey: "a", classifiers: [stored] } },
    model,
  );
  const { classifiers } = reality;
  const [zones] = classifiers ?? [];
  // `Object.assign` adds the tile tree to the clone and returns that clone, so `zones` stays a
  // stored classifier.
  const dynamic = Object.assign(zones.clone({ name: "now" }), { tileTreeReference: {} });
  if (classifiers) classifiers.activeClassifier = dynamic;
  expect(classifiers?.activeClassifier).toBe(dynamic);
  // `JSON.stringify` goes through `toJSON`, so the name "now" would show up if the dynamic
  // classifier were saved.
  expect(JSON.stringify(reality)).not.toContain("now");
  if (classifiers) classifiers.activeClassifier = zones;
  expect(classifiers?.activeClassifier).toBe(zones);
  // The array must match in length too: one entry, now marked active although `stored` had no such
  // mark.
  expect(reality.toJSON().jsonProperties).toMatchObject({ classifiers: [{ name: "zones", isActive: true }] });
});

test("two connections share a model, which the last one closes", async () => {
  const other = await VarnixConnection.openSnapshot(sampleModelName);
  const closed: VarnixConnection[] = [];
  other.onClose.addListener((varnix) => closed.push(varnix));
  await other.close();
  // The second call returns at once because the connection is already closing, so the listener
  // runs once.
  await other.close();
  expect(closed).toEqual([other]);
  // A closed connection answers queries in the page with the status `NotOpen`, which the reader
  // turns into no rows, not an error.
  expect(await other.createQueryReader("SELECT 1").toArray()).toEqual([]);
  expect(await model.createQueryReader("SELECT 1").toArray()).toEqual([[1]]);
  const read = model.read;
  await model.close();
  // Asks the backend directly, because a query reader of the closed connection would never get
  // there. `getRpcProps` still gives the old key, which the backend no longer knows.
  await expect(read.getDefaultViewId(model.getRpcProps())).rejects.toMatchObject({
    errorNumber: VarnixStatus.NotFound,
  });
});

test("with the backend, its models are closed in the page too", async () => {
  const lost = await VarnixConnection.openSnapshot(sampleModelName);
  const closed = new Promise((resolve) => lost.onClose.addListener(resolve));
  // The disconnection makes `openModels.ts` forget its users before it closes them, so no request
  // to close a model goes to the dead backend.
  await backend.kill();
  expect(await closed).toBe(lost);
  // `onClose` is raised while `isOpen` is still true. The flag changes later in the same
  // synchronous run of `close`, before the awaited promise lets this test go on.
  expect(lost.isOpen).toBe(false);
});
