/*
 * Checks how a model's schemas are loaded, viewed and imported, against a new standalone model in
 * a temporary folder for each test. The locater tests put a locater for that model into a context
 * of their own, and one compares the result with the model's own `schemaContext`. The view tests
 * follow one view as it grows and is replaced when schemas change. The last two tests write JSON
 * schema files, import them, and look at what is stored or logged. `folder` and `db` are shared
 * through the hooks, so a test must leave `db` for `afterEach` to close.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { InformationRecordModel } from "#backend/elements/models/informationModels.ts";
import { registerCoreClasses } from "#backend/elements/registerCoreClasses.ts";
import { hostState } from "#backend/state/hostState.ts";
import { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import { Code } from "#common/element/Code.ts";
import type { ElementProps } from "#common/element/ElementProps.ts";
import { Logger } from "#core/logging/Logger.ts";
import { SchemaContext } from "#schema/context/SchemaContext.ts";
import { EntityClass } from "#schema/model/classes/EntityClass.ts";
import { SchemaKey } from "#schema/SchemaKey.ts";
import { QueriedSchemaView } from "#schema/view/QueriedSchemaView.ts";
import { SchemaViewManager } from "#schema/view/SchemaViewManager.ts";
import { VarnixIncrementalSchemaLocater } from "./VarnixIncrementalSchemaLocater.ts";

// Runs once while the module loads, before the hooks make a model.
registerCoreClasses();

let folder: string;
let db: StandaloneDb;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "schemas-"));
  db = StandaloneDb.createEmpty(join(folder, "model.qvf"), { rootSubject: { name: "Bridge" } });
});
afterEach(() => {
  // Closing comes first: some platforms don't remove a folder while a file in it is open.
  db.close();
  rmSync(folder, { recursive: true });
});

describe("VarnixIncrementalSchemaLocater", () => {
  test.each([false, true])("the schemas are those of the file, by many queries: %s", async (useMultipleQueries) => {
    const context = new SchemaContext();
    context.addLocater(new VarnixIncrementalSchemaLocater(db, { useMultipleQueries }));
    for (const name of ["Generic", "CoreCustomAttributes", "FundoCore", "EntoDbMeta", "Functional"]) {
      const schema = await context.getSchema(new SchemaKey(name));
      // Items arrive after the schema itself. Without this wait, `toJSON` could be compared while
      // the schema is still being filled.
      await schema?.loadingController?.wait();
      const expected = await db.schemaContext.getSchema(new SchemaKey(name));
      expect(schema?.toJSON()).toEqual(expected?.toJSON());
    }
    expect(await context.getSchema(new SchemaKey("Roads"))).toBeUndefined();
  });

  test("a schema is there before its items, which are waited for", async () => {
    const context = new SchemaContext();
    context.addLocater(new VarnixIncrementalSchemaLocater(db));
    // Both requests start before either has finished, and their names differ in case alone. They
    // have to share one load and yield the same object, not two copies of the schema.
    const [schema, same] = await Promise.all([
      context.getSchema(new SchemaKey("Generic")),
      context.getSchema(new SchemaKey("generic")),
    ]);
    expect(same).toBe(schema);
    expect(schema?.references.map(({ name }) => name)).toContain("FundoCore");
    // `getItems` lists what has arrived so far, which is nothing yet, while `getItem` below waits
    // for the items.
    expect([...(schema?.getItems() ?? [])]).toEqual([]);
    const physicalObject = await schema?.getItem("PhysicalObject", EntityClass);
    expect((await physicalObject?.getProperty("Model"))?.fullName).toBe("FundoCore.Element.Model");
  });

  test("models load their schemas in stages when the host wants that", async () => {
    hostState.configuration = { incrementalSchemaLoading: "enabled" };
    // The configuration belongs to the whole host, so it is put back even when an expectation
    // fails. Otherwise later tests would load in stages too.
    onTestFinished(() => {
      hostState.configuration = undefined;
    });
    const schema = await db.schemaContext.getSchema(new SchemaKey("FundoCore"));
    expect(schema?.loadingController?.inProgress).toBe(true);
    expect((await schema?.getItem("Element"))?.name).toBe("Element");
  });

  test("only what is wanted is read", async () => {
    const context = new SchemaContext();
    context.addLocater(new VarnixIncrementalSchemaLocater(db, { loadPartialSchemaOnly: true }));
    const schema = await context.getSchema(new SchemaKey("Generic"));
    // The alias comes with the schema's header. The item stays undefined although the class
    // exists, because a partial load doesn't go on to read items.
    expect([schema?.alias, await schema?.getItem("PhysicalObject")]).toEqual(["generic", undefined]);
  });

  test("a schema is read while those that it refers to are still on their way", async () => {
    const asked = Promise.withResolvers<void>();
    class SlowLocater extends VarnixIncrementalSchemaLocater {
      /**
       * Holds back each read until the one for Generic has begun. If the locater finished the
       * referenced schemas before it asked for Generic, nothing would resolve the promise and the
       * test would time out.
       */
      protected override async getSchemaJson(schemaKey: SchemaKey, context: SchemaContext) {
        if (schemaKey.name === "Generic") asked.resolve();
        await asked.promise;
        return super.getSchemaJson(schemaKey, context);
      }
    }
    const context = new SchemaContext();
    context.addLocater(new SlowLocater(db));
    expect((await context.getSchemaItem("Generic.PhysicalObject"))?.name).toBe("PhysicalObject");
  });

  test("a schema whose items can't be read is forgotten, and read again when somebody asks", async () => {
    // Holds a single error: the first read takes it out and throws it, and reads after that find
    // the list empty and go to the real locater.
    const faults = [new Error("no such table")];
    class FaultyLocater extends VarnixIncrementalSchemaLocater {
      protected override async getSchemaJson(schemaKey: SchemaKey, context: SchemaContext) {
        const fault = faults.pop();
        if (fault) throw fault;
        return super.getSchemaJson(schemaKey, context);
      }
    }
    const context = new SchemaContext();
    context.addLocater(new FaultyLocater(db));
    // Getting the schema succeeds, since the fault strikes when its items are read. It surfaces in
    // `getItem`, and the next request must not be given this broken schema again.
    const broken = await context.getSchema(new SchemaKey("CoreCustomAttributes"));
    await expect(broken?.getItem("HiddenClass")).rejects.toThrow("no such table");
    expect((await context.getSchemaItem("CoreCustomAttributes.HiddenClass"))?.name).toBe("HiddenClass");
  });
});

describe("SchemaViewManager", () => {
  const road = {
    name: "Road",
    alias: "r",
    version: "1.0.0",
    references: [{ name: "FundoCore", version: "1.0.0" }],
    items: { Lane: { schemaItemType: "EntityClass", baseClass: "FundoCore.PhysicalElement" } },
  };

  test("one view grows with what is asked for, until the schemas change", async () => {
    const manager = new SchemaViewManager(new QueriedSchemaView((query) => db.createQueryReader(query)));
    const view = await manager.getSchemaView(["fundocore"]);
    const element = view.findClass("FundoCore.Element");
    // Generic isn't in the view yet, as nobody has asked for it. The call without names then adds
    // all schemas to the same view, and classes found earlier remain usable with it.
    expect([element?.name, view.findSchema("Generic")]).toEqual(["Element", undefined]);
    expect(await manager.getSchemaView()).toBe(view);
    expect(view.findClass("Generic.PhysicalObject")?.is(element ?? "")).toBe(true);
    await manager.invalidateIfChanged();
    expect(await manager.getSchemaView(["Generic"])).toBe(view);

    // Goes straight to the native layer, without the cache clearing of `importSchemas`, so the
    // manager has to notice the change through its own check.
    db.nativeDb.importSchemas([road]);
    // The second one must not get the view that is just being checked.
    const [, next] = await Promise.all([manager.invalidateIfChanged(), manager.getSchemaView()]);
    expect([view.isOutdated, next.isOutdated]).toEqual([true, false]);
    expect(next.findClass("r.Lane")?.is("FundoCore.Element")).toBe(true);
    // A reset gives up the view even though the schemas are the same as before.
    manager.reset();
    expect(await manager.getSchemaView()).not.toBe(next);
    expect(next.isOutdated).toBe(true);
  });

  test("a view that is extended after the schemas changed is made anew", async () => {
    const view = await db.getSchemaView(["FundoCore"]);
    db.nativeDb.importSchemas([road]);
    // No check is asked for here. Road isn't in the old view, so it has to be loaded, and that is
    // when the change must be noticed: mixing old and new schemas in one view would be wrong.
    const next = await db.getSchemaView(["Road"]);
    expect([view.isOutdated, next === view, next.findClass("r.Lane")?.name]).toEqual([true, false, "Lane"]);
  });

  test("a view that can't be loaded or checked is given up", async () => {
    const source = new QueriedSchemaView((query) => db.createQueryReader(query));
    const manager = new SchemaViewManager(source);
    const first = await manager.getSchemaView(["FundoCore"]);
    // A failed load costs the view it was meant to extend: `first` counts as outdated at the end,
    // although the schemas never changed.
    await expect(manager.getSchemaView(["Roads"])).rejects.toThrow("no schema Roads");
    const second = await manager.getSchemaView();
    // From here on the check itself fails. `invalidateIfChanged` doesn't pass the error on, but
    // drops the view as if the schemas had changed.
    source.fetchSchemaToken = () => Promise.reject(new Error("offline"));
    await manager.invalidateIfChanged();
    const third = await manager.getSchemaView();
    expect(third).not.toBe(second);
    // The second argument forces a new view without any change, which makes `third` outdated as
    // well.
    const fourth = await manager.getSchemaView([], true);
    expect([first, second, third, fourth].map(({ isOutdated }) => isOutdated)).toEqual([true, true, true, false]);
  });
});

test("a file that names what isn't there is refused, instead of stored without it", async () => {
  const properties = [
    { name: "Height", type: "PrimitiveProperty", typeName: "double", kindOfQuantity: "Bridges.HEIGHT" },
  ];
  const file = join(folder, "Bridges.json");
  const importWith = (items: object) => {
    writeFileSync(file, JSON.stringify({ name: "Bridges", version: "1.0.0", alias: "b", items }));
    return db.importSchemas([file]);
  };
  const pier = { schemaItemType: "StructClass", properties };
  // The property refers to a kind of quantity that its own schema doesn't define, so the whole
  // import is rejected.
  await expect(importWith({ Pier: pier })).rejects.toThrow(
    'Bridges.Pier.Height has the kindOfQuantity "Bridges.HEIGHT"',
  );
  const height = { schemaItemType: "KindOfQuantity", relativeError: 0, persistenceUnit: "" };
  // Same name and version as the refused file. Had a part of that been stored, this import would
  // be skipped as already known, and the items below would differ.
  await importWith({ Pier: pier, HEIGHT: height });
  expect(db.tryGetSchemaProps("Bridges")?.items).toEqual({ Pier: pier, HEIGHT: height });
});

test("the log names what isn't stored", async () => {
  const logWarning = vi.spyOn(Logger, "logWarning").mockReturnValue();
  onTestFinished(() => logWarning.mockRestore());
  // Each call overwrites the file but keeps version 1.0.0, so a second import finds the schema
  // already known.
  const importWith = (...names: string[]) => {
    const properties = names.map((name) => ({ name, type: "PrimitiveProperty", typeName: "string" }));
    const pier = { schemaItemType: "EntityClass", baseClass: "FundoCore.InformationRecordElement", properties };
    const references = [{ name: "FundoCore", version: "1.0.0" }];
    const file = join(folder, "Bridges.json");
    writeFileSync(
      file,
      JSON.stringify({ name: "Bridges", version: "1.0.0", alias: "b", references, items: { Pier: pier } }),
    );
    return db.importSchemas([file]);
  };
  await importWith("Stone");
  // The model knows `Pier` and `Pier.Stone`, and the file adds `Pier.Mortar`. That one name is
  // left after filtering and ends up in the warning.
  await importWith("Stone", "Mortar");
  const classFullName = "Bridges:Pier";
  withEditTxn(db, (txn) => {
    const model = InformationRecordModel.insert(txn, StandaloneDb.rootSubjectId, "Piers");
    const pier: ElementProps & { Stone: string } = { classFullName, model, code: Code.createEmpty(), Stone: "granite" };
    // Two elements with the same misspelt key give one warning: the list below has a single entry
    // for "Stone".
    for (let i = 0; i < 2; i++) txn.insertElement(pier);
  });
  expect(logWarning.mock.calls.map(([, message]) => message)).toEqual([
    expect.stringMatching(/without Pier.Mortar: .* higher version/),
    expect.stringMatching(/no "Stone".* Records have "stone"/),
  ]);
});
