/*
 * Exercises the shared view store through the RPC entry point with a sample database whose default
 * view store is a newly made cloud container. The hook before each test replaces `db` and
 * `categories`, so views added by one test don't reach the next. `call` sends one request by
 * method name, and `addView` uses it to store the parts of a view before the view that refers to
 * them.
 */
import { beforeEach, describe, expect, onTestFinished, test } from "vitest";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { VarnixReadRpcImpl } from "#backend/host/VarnixReadRpcImpl.ts";
import { openSample } from "#backend/sample/testing/openSample.ts";
import type { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import { startCloud } from "#backend/workspace/testing/startCloud.ts";
import type { ViewDefinitionProps } from "#common/element/ViewStateProps.ts";
import { type ViewStoreReads, ViewStoreRpc, type ViewStoreWrites } from "#common/rpc/model/ViewStoreRpc.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import { Guid } from "#core/ids/Guid.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { ViewStore } from "./ViewStore.ts";

let db: StandaloneDb;
let categories: Id64String[];

beforeEach(async () => {
  const cloud = startCloud();
  db = openSample();
  // Registered before the container is made, so a failure further down still cleans up. The
  // database closes first, while the cloud that holds its view store is still there.
  onTestFinished(() => {
    db.close();
    cloud[Symbol.dispose]();
  });
  const scope = { daxelId: "d" };
  const props = await ViewStore.CloudAccess.createNewContainer({ scope, metadata: { label: "views" } });
  // Requests carry only the props of `db` and name no container, so the store has to be saved as
  // its default.
  withEditTxn(db, (txn) => txn.saveDefaultViewStore(props));
  categories = [...db.queryEntityIds({ from: "FundoCore.SpatialCategory" })];
});

type Calls = ViewStoreReads & ViewStoreWrites;

/** Calls the store as pages do. */
function call<Name extends keyof Calls>(
  name: Name,
  ...args: Parameters<Calls[Name]>
): Promise<ReturnType<Calls[Name]>> {
  // The access kind follows from the list of writes, so tests can't ask for the wrong one. A name
  // that isn't in the list goes out as a read.
  const isWrite = ViewStoreRpc.writes.some((write) => write === name);
  const rpc = new VarnixReadRpcImpl();
  return rpc.callViewStore(db.getRpcProps(), ViewStoreRpc.version, isWrite, name, ...args) as never;
}

/**
 * Takes a view of the sample as a template and gives it parts of its own. The name goes into the
 * code value, which the store reports as the name of the view. `others` holds further arguments of
 * the request, such as group, tags or owner.
 */
async function addView(name: string, others: Partial<Parameters<Calls["addView"]>[0]> = {}): Promise<string> {
  const [id] = db.queryEntityIds({ from: "FundoCore.SpatialViewDefinition" });
  const view = db.elements.getElementProps<ViewDefinitionProps>(id);
  const displayStyle = await call("addDisplayStyle", { className: "FundoCore:DisplayStyle3d", settings: {} });
  // The parts are added first because the view refers to them by the ids that the store returns.
  // The categories are a fixed list of two, the models a query.
  const viewDefinition = {
    ...view,
    code: { ...view.code, value: name },
    categorySelector: { id: await call("addCategorySelector", { selector: { ids: categories.slice(0, 2) } }) },
    modelSelector: { id: await call("addModelSelector", { selector: { query: { from: "FundoCore.PhysicalModel" } } }) },
    displayStyle: { id: displayStyle },
  };
  return call("addView", { viewDefinition, ...others });
}

describe("a store of shared views", () => {
  test("keeps a view with all that it is made of, until the view goes", async () => {
    const image = new Uint8Array([1, 2]);
    const thumbnail = { format: "png", width: 2, height: 1, image } as const;
    const viewId = await addView("Facade", { tags: ["south", "draft"], thumbnail, owner: "Ann" });
    const info = await call("getViewInfo", { viewId });
    // The tags went in as south, draft and come back as draft, south. Naming an owner alone
    // doesn't make the view private.
    expect(info).toMatchObject({ name: "Facade", owner: "Ann", isPrivate: false, tags: ["draft", "south"] });
    const view = await call("getViewDefinition", { viewId });
    expect(view).toMatchObject({
      id: viewId,
      categorySelector: { id: info?.categorySelectorId },
      categorySelectorId: info?.categorySelectorId,
    });
    const categorySelector = { id: info?.categorySelectorId ?? "" };
    expect((await call("getCategorySelector", categorySelector)).categories).toEqual(categories.slice(0, 2));
    const models = await call("getModelSelector", { id: info?.modelSelectorId ?? "" });
    // The selector was stored as a query and comes back as the models it finds. Comparing sets
    // leaves their order out of it.
    expect(new Set(models.models)).toEqual(db.queryEntityIds({ from: "FundoCore.PhysicalModel" }));
    expect(await call("getThumbnail", { viewId })).toEqual(thumbnail);

    // Another view that has the same parts keeps them.
    const viewDefinition = { ...view, code: { ...view.code, value: "Copy" } };
    const copy = await call("addView", { viewDefinition });
    await call("deleteView", { viewId });
    expect((await call("getCategorySelector", categorySelector)).categories).toHaveLength(2);
    // This was the last view with these parts, so the selector goes along with it.
    await call("deleteView", { viewId: copy });
    await expect(call("getCategorySelector", categorySelector)).rejects.toThrow("CategorySelector not found");
    // The name is free again after the deletion. The new view must not show the thumbnail or tags
    // of the old one.
    const next = await addView("Facade");
    expect(await call("getThumbnail", { viewId: next })).toBeUndefined();
    expect((await call("getViewInfo", { viewId: next }))?.tags).toBeUndefined();
  });

  test("files views in groups, which are found by path or id", async () => {
    const a = await call("addViewGroup", { name: "a" });
    const b = await call("addViewGroup", { name: "b", parentId: "a" });
    const viewId = await addView("v", { group: "a/b" });
    // A path with leading, doubled or trailing slashes leads to the same group as the plain path
    // and the id.
    for (const groupId of ["a/b", "/a//b/", b]) {
      expect((await call("getViewGroupInfo", { groupId }))?.id, groupId).toBe(b);
      expect((await call("getViewByName", { name: "v", groupId }))?.id, groupId).toBe(viewId);
    }
    // The name can carry the path itself: "a/b/v" is view "v" in group "a/b".
    expect((await call("getViewByName", { name: "a/b/v" }))?.id).toBe(viewId);
    // Without a parent only the top level is listed, so "b" is left out.
    expect(await call("getViewGroups", {})).toEqual([{ id: a, name: "a" }]);
    expect(await call("getViewGroupInfo", { groupId: "a/x" })).toBeUndefined();
    await expect(call("getViewGroupInfo", { groupId: "@zz" })).rejects.toThrow("missing: @zz");
    // A default view must be in the group it is set for, and without a group this one isn't found
    // there.
    await expect(call("changeDefaultViewId", { defaultView: viewId })).rejects.toThrow("not in the specified group");
    await call("changeDefaultViewId", { defaultView: viewId, group: b });
    expect((await call("getViewGroupInfo", { groupId: b }))?.defaultView).toBe(viewId);
    await expect(addView("v", { group: b })).rejects.toThrow('There is another view "v"');
    await call("deleteView", { viewId });
    expect((await call("getViewGroupInfo", { groupId: b }))?.defaultView).toBeUndefined();
  });

  test("finds what a style refers to in any copy of the model", async () => {
    const [subCategory] = db.queryEntityIds({ from: "FundoCore.SubCategory" });
    const [modelId] = db.queryEntityIds({ from: "FundoCore.PhysicalModel" });
    // The ids are compared as compressed text below, so they need one fixed order.
    const elementIds = CompressedId64Set.sortAndCompress([
      ...db.queryEntityIds({ from: "FundoCore.PhysicalElement", limit: 3 }),
    ]);
    // The model is referred to as a property, in a compressed list, as an object key and as a
    // plain value, so each form has to survive the round trip.
    const settings = {
      subCategoryOvr: [{ subCategory, color: 3 }],
      planarClipOvr: [{ modelId, mode: 3, modelIds: CompressedId64Set.compressArray([modelId]) }],
      planProjections: { [modelId]: { transparency: 0.5 } },
      renderTimeline: modelId,
      scheduleScript: [{ modelId, elementTimelines: [{ batchId: 1, elementIds }] }],
    };
    const id = await call("addDisplayStyle", { className: "FundoCore:DisplayStyle3d", settings });
    expect((await call("getDisplayStyle", { id })).jsonProperties?.styles).toEqual(settings);
    // What counts is the GUID: another element with the same id isn't meant.
    const props = db.elements.getElementProps(modelId);
    withEditTxn(db, (txn) => txn.updateElement({ ...props, federationGuid: Guid.createValue() }));
    // Entries that need the model are dropped, leaving empty containers, and `renderTimeline` goes
    // altogether. The override stays because its subcategory kept its GUID.
    expect((await call("getDisplayStyle", { id })).jsonProperties?.styles).toEqual({
      subCategoryOvr: settings.subCategoryOvr,
      scheduleScript: [],
      planarClipOvr: [],
      planProjections: {},
    });
  });

  test("refuses what makes no sense", async () => {
    const selector = { query: { from: "FundoCore.PhysicalModel" } };
    await expect(call("addCategorySelector", { selector })).rejects.toThrow(
      "query must select from FundoCore:Category",
    );
    await expect(call("addModelSelector", { selector: {} as never })).rejects.toThrow(
      "Selector must specify at least one",
    );
    await expect(addView("mine", { isPrivate: true })).rejects.toThrow("owner must be defined");
    // The refused view left nothing behind, or its name would be taken here.
    const viewId = await addView("mine");
    await expect(call("updateViewShared", { viewId, isShared: false })).rejects.toThrow("owner must be defined");
    await call("updateViewShared", { viewId, isShared: false, owner: "Ann" });
    // Sharing with another owner also hands the view over: Ann's list becomes empty and Ben's has
    // it.
    await call("updateViewShared", { viewId, isShared: true, owner: "Ben" });
    expect(await call("findViewsByOwner", { owner: "Ann" })).toEqual([]);
    expect(await call("findViewsByOwner", { owner: "Ben" })).toMatchObject([{ id: viewId, isPrivate: false }]);
    // The cast lets a name through that the typed `call` would reject at compile time.
    const callAnything = call as (name: string) => Promise<unknown>;
    await expect(callAnything("closeDb")).rejects.toMatchObject({ errorNumber: VarnixStatus.FunctionNotFound });
  });
});
