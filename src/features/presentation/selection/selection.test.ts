/*
 * Checks with a running backend and a sample model what picks select, and how
 * `VarnixSelectionHandler` keeps the storage and the views the same. The model is opened once and
 * shared, so what a test leaves in its selection set or in spies must be undone afterwards; the
 * second group makes a new storage and handler for each test. Most of its tests change one side,
 * wait for `settle` and then compare: `stored` reads level 0 of the storage, `shown` the elements
 * that stand out in the views.
 */
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import { sampleModelName } from "#common/host/sampleModelName.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { collect } from "#features/presentation/access/collect.ts";
import { createVarnixKey } from "#features/presentation/access/createVarnixKey.ts";
import { createCachingEntoClassHierarchyInspector } from "#features/presentation/access/EntoClassHierarchyInspector.ts";
import { createEntoSchemaProvider } from "#features/presentation/access/EntoSchemaProvider.ts";
import { createEntoSqlQueryExecutor } from "#features/presentation/access/EntoSqlQueryExecutor.ts";
import { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { BackendUnderTest } from "#testing/BackendUnderTest.ts";
import { computeSelection } from "./computeSelection.ts";
import { HiliteSetProviderImpl } from "./HiliteSetProvider.ts";
import { Selectables } from "./Selectables.ts";
import type { SelectionScopeProps } from "./SelectionScope.ts";
import { createStorage, type SelectionStorage } from "./SelectionStorage.ts";
import { TRANSIENT_ELEMENT_CLASSNAME } from "./transientElements.ts";
import { VarnixSelectionHandler } from "./VarnixSelectionHandler.ts";

const backend = new BackendUnderTest();
let model: VarnixConnection;

beforeAll(async () => {
  await backend.start();
  IpcApp.startup(backend.ipc);
  model = await VarnixConnection.openSnapshot(sampleModelName);
});
afterAll(() => backend.dispose());

/**
 * The window has the wall as its parent; the wall and the first column have none. The cases with
 * an ancestor level rest on this.
 */
const [wall, window, column, otherColumn, subject] = ["0x83", "0x84", "0x22", "0x23", "0x1"];
const transient = "0xffffff0000000001";
const wallKey = { className: "SampleBuilding.Wall", id: wall };
const columnKey = { className: "SampleBuilding.Column", id: column };

describe("a pick selects", () => {
  // With `ancestorLevel` 1 the window goes up to the wall, and the wall, which has no parent,
  // stays: one key for two picks. With -1 the column stays for the same reason. No functional
  // element belongs to the wall, so `functional` finds nothing.
  test.each<[SelectionScopeProps, Id64String[], string[]]>([
    ["element", [window, wall], ["Window 0x84", "Wall 0x83"]],
    [{ id: "element", ancestorLevel: 1 }, [window, wall], ["Wall 0x83"]],
    [{ id: "element", ancestorLevel: -1 }, [window, column], ["Wall 0x83", "Column 0x22"]],
    ["category", [wall, column], ["SpatialCategory 0x5", "SpatialCategory 0x7"]],
    ["model", [wall, window], ["PhysicalModel 0x82"]],
    ["functional", [wall], []],
    ["element", [wall, transient], [`${TRANSIENT_ELEMENT_CLASSNAME} ${transient}`, "Wall 0x83"]],
  ])("by the scope %j, %j", async (scope, elementIds, expected) => {
    const queryExecutor = createEntoSqlQueryExecutor(model);
    const keys = await collect(computeSelection({ queryExecutor, elementIds, scope }));
    const texts = keys.map(({ className, id }) => `${className.replace(/^\w+\./, "")} ${id}`);
    expect(texts.sort()).toEqual(expected.sort());
  });
});

describe("the selection in the storage and in views", () => {
  let storage: SelectionStorage;
  let handler: VarnixSelectionHandler;
  const varnixKey = () => createVarnixKey(model);
  const stored = () => Array.from(Selectables.iterate(storage.getSelection({ varnixKey: varnixKey() })));
  const change = (selectables: readonly { className: string; id: Id64String }[]) => ({
    varnixKey: varnixKey(),
    source: "test",
    selectables,
  });
  const shown = () => [...model.selectionSet.elements].sort();

  beforeEach(() => {
    storage = createStorage();
    handler = new VarnixSelectionHandler({ varnix: model, selectionStorage: storage });
  });
  afterEach(() => {
    // The handler goes first: while it listens, emptying the set would count as a pick and clear
    // the storage.
    handler[Symbol.dispose]();
    model.selectionSet.emptyAll();
    vi.restoreAllMocks();
  });

  test("what is selected stands out with all that belongs to it", async () => {
    storage.replaceSelection(change([wallKey]));
    await handler.settle();
    expect(shown()).toContain(window);
    expect(stored()).toEqual([wallKey]);
    const windows = shown().length;

    storage.addToSelection(change([{ className: "SampleBuilding.Window", id: window }, columnKey]));
    await handler.settle();
    expect(shown()).toHaveLength(windows + 1);
    // The window belongs to the wall, too.
    storage.removeFromSelection(change([{ className: "SampleBuilding.Window", id: window }, columnKey]));
    await handler.settle();
    expect(shown()).toHaveLength(windows);

    storage.replaceSelection(change([{ className: "FundoCore.Subject", id: subject }]));
    await handler.settle();
    // A subject stands out by its models and a category by its subcategory, so each replacement
    // must also take away the other kind of ids that the one before has left.
    expect([model.selectionSet.elements.size, model.selectionSet.models.size]).toEqual([0, 8]);
    storage.replaceSelection(change([{ className: "FundoCore.SpatialCategory", id: "0x5" }]));
    await handler.settle();
    expect([model.selectionSet.models.size, ...model.selectionSet.subcategories]).toEqual([0, "0x6"]);
  });

  test("a class is looked up again after that has failed", async () => {
    const schemaProvider = createEntoSchemaProvider(model.schemaContext);
    const inspector = createCachingEntoClassHierarchyInspector({ schemaProvider });
    // The spy must be in place before `inspector` is spread below, since the spread copies the
    // function it finds. It fails once; if the failure were cached, the second `getType` would
    // reject, too.
    vi.spyOn(inspector, "classDerivesFrom").mockRejectedValueOnce(new Error("offline"));
    const provider = new HiliteSetProviderImpl({
      varnixAccess: { ...createEntoSqlQueryExecutor(model), ...inspector },
    });
    await expect(provider.getType(wallKey)).rejects.toThrow("offline");
    expect(await provider.getType(wallKey)).toBe("geometricElement");
  });

  test("a pick in a view is selected everywhere, and can be taken back", async () => {
    model.selectionSet.replace(wall);
    await handler.settle();
    expect(stored()).toEqual([wallKey]);
    model.selectionSet.add(column);
    // Both picks are queued and worked out in this order, so the wall goes only after the column
    // has come.
    model.selectionSet.remove(wall);
    await handler.settle();
    expect(stored()).toEqual([columnKey]);
    model.selectionSet.emptyAll();
    // No `settle` is needed: clearing takes no lookup, so the handler passes it on within the
    // event.
    expect(stored()).toEqual([]);
  });

  test("a part of what is selected can't be taken out of the views alone, but be picked by itself", async () => {
    storage.replaceSelection(change([wallKey]));
    await handler.settle();
    // The storage has the wall and not the window, so the removal changes nothing there, and the
    // handler brings all that belongs to the wall back to the views.
    model.selectionSet.remove(window);
    await handler.settle();
    expect(shown()).toContain(window);
    model.selectionSet.replace(window);
    await handler.settle();
    expect(stored()).toEqual([{ className: "SampleBuilding.Window", id: window }]);
  });

  test.each<[string, () => void, Id64String[]]>([
    [
      "a tree clears what a view has just picked",
      () => {
        model.selectionSet.replace(column);
        // A replacement that doesn't come from the views cancels the pick, whose lookup could
        // otherwise bring the column back after the clearing.
        storage.replaceSelection(change([wallKey]));
        storage.clearSelection(change([]));
      },
      [],
    ],
    [
      "a view picks after a tree",
      () => {
        storage.replaceSelection(change([wallKey]));
        model.selectionSet.replace(column);
      },
      [column],
    ],
    [
      "a tree selects after a view",
      () => {
        model.selectionSet.replace(wall);
        storage.replaceSelection(change([columnKey]));
      },
      [column],
    ],
    [
      "a view picks another one before the first has been looked up",
      () => {
        model.selectionSet.replace(column);
        // The first pick replaces the selection under the handler's own source, so it doesn't
        // cancel this one, which waits behind it.
        model.selectionSet.add(otherColumn);
      },
      [column, otherColumn],
    ],
    [
      "what is added is taken out at once",
      () => {
        storage.replaceSelection(change([columnKey]));
        storage.addToSelection(change([wallKey]));
        // A removal cancels the hiliting that is queued for the wall and works everything out
        // again from what is stored.
        storage.removeFromSelection(change([wallKey]));
      },
      [column],
    ],
    [
      "details that a panel selects are no elements of the view",
      () => storage.addToSelection({ ...change([wallKey]), level: 1 }),
      [otherColumn],
    ],
  ])("the last change counts: %s", async (_, act, expected) => {
    storage.replaceSelection(change([{ ...columnKey, id: otherColumn }]));
    await handler.settle();
    act();
    await handler.settle();
    await handler.settle();
    expect(shown()).toEqual(expected);
    expect(stored().map((selectable) => "id" in selectable && selectable.id)).toEqual(expected);
  });

  test("picks stay out of the selection until all who want that have ended it", async () => {
    const suspensions = [1, 2].map(() => handler.suspendVarnixToolSelectionSync());
    const [first, second] = suspensions;
    // The count goes from 2 to 1, stays at 1 because ending the first again does nothing, and
    // reaches 0 with the second. Each pick comes before the disposal in its round, so all three
    // are still held back.
    for (const suspension of [first, first, second]) {
      model.selectionSet.replace(wall);
      await handler.settle();
      expect(stored()).toEqual([]);
      // Emptied while still suspended, so that the storage doesn't hear of it.
      model.selectionSet.emptyAll();
      suspension[Symbol.dispose]();
    }
    model.selectionSet.replace(wall);
    await handler.settle();
    expect(stored()).toEqual([wallKey]);
  });

  test("a pick that can't be looked up leaves the selection as it was", async () => {
    storage.replaceSelection(change([columnKey]));
    await handler.settle();
    // `WorkQueue` reads `UnexpectedErrors.handle` when work is added, so the spy has to be there
    // before the pick.
    const report = vi.spyOn(UnexpectedErrors, "handle").mockReturnValue();
    // Just the first query fails, the one for the picked wall. The pick then counts as not taken,
    // and the handler shows the stored column again with queries that work.
    vi.spyOn(model, "createQueryReader").mockImplementationOnce(() => {
      throw new Error("The backend is busy");
    });
    model.selectionSet.replace(wall);
    await handler.settle();
    expect(report).toHaveBeenCalledOnce();
    expect(shown()).toEqual([column]);
    expect(stored()).toEqual([columnKey]);
  });
});
