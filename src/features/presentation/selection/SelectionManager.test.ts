/*
 * Runs the selection manager against a started backend and an opened snapshot of the sample model,
 * from keys through the storage to views and listeners. Most tests share one manager and one
 * connection, so they have to empty the selection and end syncing before the next begins. Changes
 * are told asynchronously, which is why the tests wait for events or poll. The last test leaves
 * the manager aside and compares two ways of finding what to highlight.
 */
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import { sampleModelName } from "#common/host/sampleModelName.ts";
import type { Ruleset } from "#common/presentation/Ruleset.ts";
import { HILITE_RULESET } from "#common/presentation/rulesets/HILITE_RULESET.ts";
import { collect } from "#features/presentation/access/collect.ts";
import { createCachingEntoClassHierarchyInspector } from "#features/presentation/access/EntoClassHierarchyInspector.ts";
import { createEntoSchemaProvider } from "#features/presentation/access/EntoSchemaProvider.ts";
import { createEntoSqlQueryExecutor } from "#features/presentation/access/EntoSqlQueryExecutor.ts";
import type { InstanceKey } from "#features/presentation/keys/Key.ts";
import { KeySet } from "#features/presentation/keys/KeySet.ts";
import { PresentationManager } from "#features/presentation/requests/PresentationManager.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { QuantityFormatter } from "#frontend/quantity/QuantityFormatter.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { EmptyLocalization } from "#localization/EmptyLocalization.ts";
import { BackendUnderTest } from "#testing/BackendUnderTest.ts";
import { SessionStateActionId } from "#ui/stage/state/frameworkReducer.ts";
import { updateFrameworkState } from "#ui/stage/state/frameworkStore.ts";
import { HiliteSetProviderImpl } from "./HiliteSetProvider.ts";
import { Selectables } from "./Selectables.ts";
import { SelectionChangeType, SelectionManager } from "./SelectionManager.ts";

const backend = new BackendUnderTest();
let varnix: VarnixConnection;
let presentation: PresentationManager;
let manager: SelectionManager;

// The manager is made before the snapshot is opened, so that its listener for opened connections
// is in place by then. It can tell only of changes in models whose connection it knows.
beforeAll(async () => {
  await backend.start();
  IpcApp.startup(backend.ipc);
  AppServices.set({ localization: new EmptyLocalization(), quantityFormatter: new QuantityFormatter("metric") });
  presentation = new PresentationManager({ activeUnitSystem: "metric" });
  manager = new SelectionManager({ presentation });
  varnix = await VarnixConnection.openSnapshot(sampleModelName);
});
// Goes from the users to what they use: the manager before the presentation it was given, the
// backend last.
afterAll(async () => {
  manager[Symbol.dispose]();
  presentation[Symbol.dispose]();
  AppServices.clear();
  await backend.dispose();
});

const wall: InstanceKey = { className: "SampleBuilding.Wall", id: "0x83" };
const elementsByClass: Ruleset = {
  id: "elements-by-class",
  rules: [
    {
      ruleType: "Nodes",
      specifications: [
        {
          specType: "NodesOfClasses",
          classes: { schemaName: "SampleBuilding", classNames: ["Part"], arePolymorphic: true },
          groupBy: [{ type: "class" }],
        },
      ],
    },
  ],
};

describe("SelectionManager", () => {
  test("a group of a tree stands for its instances, in views too", async () => {
    const { items } = await presentation.getNodesIterator({ varnix, rulesetOrId: elementsByClass });
    const columns = (await collect(items)).find(({ label }) => label.displayValue === "Column");
    if (!columns) return expect.unreachable("There are no columns");
    manager.setSyncWithVarnixToolSelection(varnix);
    // Has to listen before the change is told, because the manager drops a change when there are
    // no listeners at its turn.
    const changed = new Promise<void>((resolve) => manager.selectionChange.addOnce(() => resolve()));
    manager.replaceSelection("test", varnix, [columns.key]);
    await changed;
    // The group stays one node key here; it isn't replaced by the instances behind it.
    expect([...manager.getSelection(varnix)]).toEqual([columns.key]);
    // Polled, since the manager's event doesn't say when the set of the view is filled. One
    // selected node leads to 96 elements there.
    await vi.waitUntil(() => varnix.selectionSet.elements.size === 96);
    manager.clearSelection("test", varnix);
    // No waiting here: clearing has to reach the view within the call.
    expect(varnix.selectionSet.elements.size).toBe(0);
    // Ends the one sync begun above. The wall selected next is then known to the manager only, and
    // the set of the view stays empty.
    manager.setSyncWithVarnixToolSelection(varnix, false);
    manager.replaceSelection("test", varnix, [wall]);
    await new Promise<void>((resolve) => manager.selectionChange.addOnce(() => resolve()));
    expect(varnix.selectionSet.elements.size).toBe(0);
    manager.clearSelection("test", varnix);
  });

  test("a pick in a view selects what people have chosen", async () => {
    // Writes to the same state that `activeScope` reads. Without a choice the getter falls back to
    // "element".
    const choose = (scope?: string) => updateFrameworkState(SessionStateActionId.SetSelectionScope, scope);
    manager.setSyncWithVarnixToolSelection(varnix);
    choose("assembly");
    // "assembly" stands for one step up from the picked element, so a pick of 0x84 has to select
    // its parent, the wall 0x83.
    varnix.selectionSet.replace("0x84");
    await vi.waitUntil(() => manager.getSelection(varnix).has(wall));
    expect([...(await manager.scopes.computeSelection(varnix, "0x84"))]).toEqual([wall]);
    // No scope is passed to `computeSelection`, so it reads the active one at each call. The same
    // pick now yields the element itself and no longer the wall.
    manager.scopes.activeScope = "element";
    expect((await manager.scopes.computeSelection(varnix, "0x84")).has(wall)).toBe(false);
    choose(undefined);
    varnix.selectionSet.emptyAll();
    manager.setSyncWithVarnixToolSelection(varnix, false);
  });

  test("tells of the connection that is open when a model is opened again", async () => {
    // Gets no storage, so it has one of its own and clears a model's selection when its connection
    // closes. `using` disposes of it even if an expectation fails.
    using own = new SelectionManager({ presentation });
    const told: VarnixConnection[] = [];
    own.selectionChange.addListener((args) => told.push(args.varnix));
    const opened: VarnixConnection[] = [];
    for (let time = 0; time < 2; time++) {
      const connection = await VarnixConnection.openSnapshot(sampleModelName);
      own.addToSelection("test", connection, [wall]);
      // Round 0 waits for one entry, round 1 for two. The wait has to come before closing, since
      // the manager forgets a closed connection and can't tell of changes in it any more.
      await vi.waitUntil(() => told.length > time);
      await connection.close();
      opened.push(connection);
    }
    // One entry per round: the clearing on close isn't told. Were the first connection still
    // remembered, a lookup by an equal key could find it instead of the second.
    expect(told).toEqual(opened);
  });

  test("tells of changes in their order, with all keys, even when one can't be loaded", async () => {
    const told: [type: number, count: number][] = [];
    // Resolved by the clearing, the last of the four changes, so everything before it has been
    // told by then.
    const { promise, resolve } = Promise.withResolvers<void>();
    const stop = manager.selectionChange.addListener(({ changeType, keys }) => {
      told.push([changeType, keys.size]);
      if (changeType === SelectionChangeType.Clear) resolve();
    });
    // Goes to the storage directly, as another user of it would. The data is no node key, so the
    // manager has to load the instances to know the keys.
    const select = (identifier: string, loadInstanceKeys: () => AsyncGenerator<InstanceKey>) =>
      manager.selectionStorage.addToSelection({
        varnixKey: varnix.key,
        source: "test",
        selectables: [{ identifier, data: undefined, loadInstanceKeys }],
      });
    // Takes longer than all that follows, yet has to be told first.
    select("slow", async function* () {
      await new Promise((resolve) => setTimeout(resolve, 20));
      yield* [wall, { ...wall, id: "0x84" }];
    });
    // biome-ignore lint/correctness/useYield: it fails before it has anything.
    select("broken", async function* () {
      // Fails the loading. The manager reports the error and tells of the change all the same,
      // with no keys for this group.
      throw new Error("gone");
    });
    manager.addToSelection("test", varnix, [wall]);
    manager.clearSelection("test", varnix);
    await promise;
    stop();
    const { Add, Clear } = SelectionChangeType;
    // The counts are those of each change, not of the whole selection: two instances from the slow
    // group, none from the broken one, one wall, and nothing for the clearing.
    expect(told).toEqual([
      [Add, 2],
      [Add, 0],
      [Add, 1],
      [Clear, 0],
    ]);
  });
});

test.each([
  "FundoCore.Subject",
  "FundoCore.PhysicalModel",
  "FundoCore.SpatialCategory",
  "FundoCore.SubCategory",
  "SampleBuilding.Wall",
  "FundoCore.DrawingGraphic",
])("what stands out for a %s is the same by queries and by rules", async (className) => {
  const reader = varnix.createQueryReader(`SELECT EntoInstanceId FROM ${className} LIMIT 1`);
  // A class without instances makes the destructuring throw, so no case passes for want of an
  // instance.
  const [[id]] = (await reader.toArray()) as [string][];
  const queryExecutor = createEntoSqlQueryExecutor(varnix);
  const schemaProvider = createEntoSchemaProvider(varnix.schemaContext);
  const provider = new HiliteSetProviderImpl({
    varnixAccess: { ...queryExecutor, ...createCachingEntoClassHierarchyInspector({ schemaProvider }) },
  });
  const parts = await collect(provider.getHiliteSet({ selectables: Selectables.create([{ className, id }]) }));
  // The kind goes in front of the id, so that an element isn't taken for a model with the same id.
  const found = parts.flatMap(({ models, subCategories, elements }) => [
    ...models.map((model) => `model ${model}`),
    ...subCategories.map((subCategory) => `subCategory ${subCategory}`),
    ...elements.map((element) => `element ${element}`),
  ]);
  const keys = new KeySet({ className, id });
  const content = await presentation.getContent({ varnix, keys, rulesetOrId: HILITE_RULESET, descriptor: {} });
  // The rules mark models and subcategories in the extended data; whatever has neither mark counts
  // as an element.
  const expected = content?.contentSet.map(({ primaryKeys: [key], extendedData }) => {
    const kind = extendedData?.isModel ? "model" : extendedData?.isSubCategory ? "subCategory" : "element";
    return `${kind} ${key.id}`;
  });
  // Two empty results would be equal as well, and prove nothing.
  expect(found.length).toBeGreaterThan(0);
  // Sorted, because only the members matter and not the order in which either way finds them.
  expect(found.sort()).toEqual(expected?.sort());
});
