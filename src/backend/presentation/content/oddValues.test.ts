/*
 * Runs content requests on a small schema whose classes and properties have names such as Group,
 * Order, Select and Values, which are also words of the query language. It stores one element of a
 * class and one of its subclass in a temporary database, then reads their display values, a
 * member's constraint, the distinct values and the sorted records through the RPC implementation.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { registerCoreClasses } from "#backend/elements/registerCoreClasses.ts";
import { PresentationRpcImpl } from "#backend/presentation/PresentationRpcImpl.ts";
import { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import { Code } from "#common/element/Code.ts";
import type { KeySetProps } from "#common/presentation/KeySetProps.ts";
import type { SchemaProps } from "#schema/json/SchemaProps.ts";

/**
 * `HEAVY_STEP` is stored in metres but presented in kilograms, between which no conversion exists;
 * the test expects the stored 5 to appear as plain "5". `Table` declares `Order` again with its
 * own label, and its value is expected under "Odd.Table.Order".
 */
const schema = {
  name: "Odd",
  alias: "odd",
  version: "1.0.0",
  references: ["FundoCore", "Units", "Formats"].map((name) => ({ name, version: "1.0.0" })),
  items: {
    HEAVY_STEP: {
      schemaItemType: "KindOfQuantity",
      relativeError: 0,
      persistenceUnit: "Units.M",
      presentationUnits: ["Formats.DefaultRealU[Units.KG]"],
    },
    Part: {
      schemaItemType: "StructClass",
      properties: [
        { name: "Where", type: "PrimitiveProperty", typeName: "point2d" },
        { name: "Count", type: "PrimitiveProperty", typeName: "int", minValue: 1 },
      ],
    },
    Group: {
      schemaItemType: "EntityClass",
      baseClass: "FundoCore.InformationRecordElement",
      properties: [
        { name: "Order", type: "PrimitiveProperty", typeName: "string", maxLength: 10 },
        { name: "Select", type: "StructProperty", typeName: "Odd.Part" },
        { name: "Values", type: "StructArrayProperty", typeName: "Odd.Part" },
        { name: "Steps", type: "PrimitiveProperty", typeName: "long", kindOfQuantity: "Odd.HEAVY_STEP" },
        { name: "Built", type: "PrimitiveArrayProperty", typeName: "dateTime" },
        { name: "Key", type: "PrimitiveProperty", typeName: "binary" },
      ],
    },
    Table: {
      schemaItemType: "EntityClass",
      baseClass: "Odd.Group",
      properties: [{ name: "Order", type: "PrimitiveProperty", typeName: "string", label: "Its order" }],
    },
  },
} as SchemaProps;

test("reads, orders and lists structs, lists and properties that are called like words of queries", async () => {
  // A day is the same day everywhere.
  vi.stubEnv("TZ", "America/New_York");
  onTestFinished(() => void vi.unstubAllEnvs());
  registerCoreClasses();
  const folder = mkdtempSync(join(tmpdir(), "odd-"));
  const db = StandaloneDb.createEmpty(join(folder, "odd.qvf"), { rootSubject: { name: "Odd" } });
  // The database is closed before its folder is removed, since some platforms refuse to delete a
  // file that is still open.
  onTestFinished(() => {
    db.close();
    rmSync(folder, { recursive: true });
  });
  // The classes must be in the database before elements of them can be inserted.
  db.nativeDb.importSchemas([schema]);
  db.saveChanges();
  // The date is midnight in UTC, when it is still the evening before in New York, so formatting it
  // in local time would give Dec 31, 2023. Each entry of the list lacks one member, which the
  // expected display values lack as well. `Key` gets no value.
  const values = {
    order: "first",
    select: { where: { x: 1, y: 2 }, count: 3 },
    values: [{ count: 1 }, { where: { x: 5, y: 6 } }],
    steps: 5,
    built: ["2024-01-01T00:00:00.000Z"],
  };
  // Both elements get the same values. The first id belongs to the `Odd:Group` element and the
  // second to the `Odd:Table` one, and the items below are expected in that order.
  const ids = withEditTxn(db, (txn) =>
    ["Odd:Group", "Odd:Table"].map((classFullName) =>
      txn.insertElement({ classFullName, model: "0x1", code: Code.createEmpty(), ...values }),
    ),
  );
  const rpc = new PresentationRpcImpl();
  const keys: KeySetProps = { instanceKeys: [["FundoCore:Element", ids]], nodeKeys: [] };
  const base = { rulesetOrId: "ElementProperties", locale: "en", keys };
  const { result } = await rpc.getPagedContent(db.getRpcProps(), { ...base, withDescriptor: true });
  expect(result?.items[0].displayValues).toMatchObject({
    "Odd.Group.Order": "first",
    "Odd.Group.Select": { Where: "(1, 2)", Count: "3" },
    "Odd.Group.Values": [{ Count: "1" }, { Where: "(5, 6)" }],
    "Odd.Group.Steps": "5",
    "Odd.Group.Built": ["Jan 1, 2024"],
  });
  expect(result?.items[1].displayValues).toMatchObject({ "Odd.Table.Order": "first" });

  const field = result?.descriptor?.fields.find(({ name }) => name === "Odd.Group.Select");
  // The second member is `Count`, as in the schema. If the field were missing or had no members,
  // `count` would be `undefined` and the next line would fail.
  const [, count] = (field && "memberFields" in field && field.memberFields) || [];
  expect(count.properties[0].property.constraints).toEqual({ minimumValue: 1 });
  for (const name of ["Order", "Select", "Values", "Steps", "Built"]) {
    const properties = [{ class: "Odd:Group", name }];
    const fieldDescriptor = { type: "Properties", pathFromSelectToPropertyClass: [], properties } as const;
    const distinct = await rpc.getPagedDistinctValues(db.getRpcProps(), { ...base, fieldDescriptor });
    const sorting = { field: fieldDescriptor, direction: "Ascending" } as const;
    const sorted = await rpc.getPagedContent(db.getRpcProps(), { ...base, descriptor: { sorting } });
    // Equal values in both elements make one distinct value, and sorting by any of these
    // properties, even a struct or a list, has to keep both records. The name is part of the
    // comparison so that a failure tells which property it was.
    expect([name, distinct.result?.total, sorted.result?.items.length]).toEqual([name, 1, 2]);
  }
});
