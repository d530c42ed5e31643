/*
 * Exercises class lookup, query execution, the writing and formatting of values, instance labels
 * and change events. One backend and one snapshot are opened before the first test and shared
 * through `model`; no test here writes to it, so the tests do not depend on each other's order.
 * The `query` helper carries definitions through the executor to that snapshot and returns the
 * rows as an array. The change events need no backend: plain event objects stand for the
 * transactions of a model.
 */
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import { sampleModelName } from "#common/host/sampleModelName.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { QuantityFormatter } from "#frontend/quantity/QuantityFormatter.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { EmptyLocalization } from "#localization/EmptyLocalization.ts";
import { SchemaContext } from "#schema/context/SchemaContext.ts";
import { BackendUnderTest } from "#testing/BackendUnderTest.ts";
import { type ConcatenatedValue, formatConcatenatedValue } from "./ConcatenatedValue.ts";
import { createDefaultValueFormatter } from "./createDefaultValueFormatter.ts";
import { createCachingEntoClassHierarchyInspector } from "./EntoClassHierarchyInspector.ts";
import { createEntoSchemaProvider } from "./EntoSchemaProvider.ts";
import { createEntoSqlQueryExecutor, type EntoSqlQueryDef, type EntoSqlQueryRow } from "./EntoSqlQueryExecutor.ts";
import { getClass } from "./getClass.ts";
import {
  createDefaultInstanceLabelSelectClauseFactory,
  createFundoInstanceLabelSelectClauseFactory,
  type InstanceLabelSelectClauseFactory,
} from "./InstanceLabelSelectClauseFactory.ts";
import type { TypedValueSelectClauseProps } from "./PrimitiveValue.ts";
import { registerTxnListeners } from "./registerTxnListeners.ts";
import { getNavigationProperty, getRelationshipPathStepClasses } from "./relationshipPaths.ts";
import {
  createConcatenatedValueJsonSelector,
  createConcatenatedValueStringSelector,
  createRawPrimitiveValueSelector,
} from "./valueSelectors.ts";

const backend = new BackendUnderTest();
/**
 * Set in `beforeAll`, so it may be read inside tests and the functions they call, but not while
 * the bodies of `describe` run.
 */
let model: VarnixConnection;

// The order matters: the IPC link needs a started backend, and the snapshot is opened through that
// link.
beforeAll(async () => {
  await backend.start();
  IpcApp.startup(backend.ipc);
  AppServices.set({ localization: new EmptyLocalization(), quantityFormatter: new QuantityFormatter("metric") });
  model = await VarnixConnection.openSnapshot(sampleModelName);
});
afterAll(async () => {
  AppServices.clear();
  await backend.dispose();
});

/**
 * Without `rowFormat` the executor leaves the option unset and turns each row into an object by
 * column name.
 */
async function query(definition: EntoSqlQueryDef, rowFormat?: "Indexes") {
  const rows: EntoSqlQueryRow[] = [];
  for await (const row of createEntoSqlQueryExecutor(model).createQueryReader(definition, { rowFormat }))
    rows.push(row);
  return rows;
}

describe("schemas", () => {
  test("a class is found by either form of its name; what is missing is said", async () => {
    const provider = createEntoSchemaProvider(model.schemaContext);
    expect((await getClass(provider, "SampleBuilding:Wall")).fullName).toBe("SampleBuilding.Wall");
    await expect(getClass(provider, "Nowhere.Wall")).rejects.toThrow('Schema "Nowhere" not found');
    await expect(getClass(provider, "SampleBuilding.Nothing")).rejects.toThrow(
      'Class "Nothing" not found in schema "SampleBuilding"',
    );
    // Each name breaks another rule. "Wall" has no second part; ".Wall" has its period at index 0,
    // so it is split at colons and stays whole; ":Wall" has an empty schema and "SampleBuilding."
    // an empty class. "A.B.C" and "A:B:C" leave a third part, and "A.B:C" keeps a colon in its
    // class.
    for (const name of ["Wall", ".Wall", ":Wall", "SampleBuilding.", "A.B.C", "A.B:C", "A:B:C"])
      await expect(getClass(provider, name), name).rejects.toThrow(`Invalid full class name: ${name}`);
  });

  test("a class is found once a change has brought its schema", async () => {
    // An empty context knows no schemas. The provider keeps its loads per context, so the
    // `undefined` remembered for this one does not answer for the context that replaces it.
    let context = new SchemaContext();
    const provider = createEntoSchemaProvider(() => context);
    await expect(getClass(provider, "SampleBuilding.Wall")).rejects.toThrow('Schema "SampleBuilding" not found');
    context = model.schemaContext;
    expect((await getClass(provider, "SampleBuilding.Wall")).fullName).toBe("SampleBuilding.Wall");
  });

  test("a question about classes is asked once, and anew when it has failed", async () => {
    const context = new SchemaContext();
    // The one rejection is used up by the first call, and later calls reach the model's own
    // context. Its message matches neither text that `loadSchema` handles, so the error passes
    // through to the caller, and both the provider and the inspector forget the failed attempt.
    const getSchema = vi.spyOn(context, "getSchema").mockRejectedValueOnce(new Error("The backend is busy"));
    getSchema.mockImplementation((...args) => model.schemaContext.getSchema(...args));
    const schemaProvider = createEntoSchemaProvider(context);
    const inspector = createCachingEntoClassHierarchyInspector({ schemaProvider, cacheSize: 10 });
    const ask = () => inspector.classDerivesFrom("SampleBuilding.Wall", "FundoCore.GeometricElement");
    await expect(ask()).rejects.toThrow("busy");
    // Both calls are made before anything is awaited, so the second finds the pending promise of
    // the first in the cache. `toBe` checks that it is the very same promise.
    const [first, second] = [ask(), ask()];
    expect(first).toBe(second);
    expect(await first).toBe(true);
    // Once settled, the cached promise is replaced by its boolean, so this call returns plain
    // `true` with nothing to await.
    expect(ask()).toBe(true);
    expect(await inspector.classDerivesFrom("FundoCore.Element", "SampleBuilding.Wall")).toBe(false);
  });

  // Source and target are both Element, so swapping them for a reversed step leads to the same
  // property. The last case has no navigation property on either side and gives `undefined`.
  test.each([
    [false, "FundoCore.ElementOwnsChildElements", "Parent"],
    [true, "FundoCore.ElementOwnsChildElements", "Parent"],
    [false, "FundoCore.ElementRefersToElements", undefined],
  ])("the navigation property of a step, reversed %s over %s, is %s", async (relationshipReverse, name, expected) => {
    const step = await getRelationshipPathStepClasses(createEntoSchemaProvider(model.schemaContext), {
      sourceClassName: "FundoCore.Element",
      relationshipName: name,
      targetClassName: "FundoCore.Element",
      relationshipReverse,
    });
    expect((await getNavigationProperty(step))?.name).toBe(expected);
  });
});

describe("queries", () => {
  test("take tables of their own and values of all types", async () => {
    // The recursive table yields 1, 2 and 3, and the last binding, 2, drops the 1. The `int`
    // without a value is bound as null and keeps its place in the list. The double blank must
    // survive, while the blanks around the statement are trimmed.
    const rows = await query(
      {
        ctes: ["Numbers(n) AS (SELECT 1 UNION ALL SELECT n+1 FROM Numbers WHERE n<3)", "Others(n) AS (SELECT 7)"],
        entosql: "\n SELECT n, ? AS text, ? AS missing, (SELECT count(*) FROM Others) AS one FROM Numbers WHERE n>=? ",
        bindings: [{ type: "string", value: "two  blanks" }, { type: "int" }, { type: "int", value: 2 }],
      },
      "Indexes",
    );
    expect(rows).toEqual([
      [2, "two  blanks", null, 1],
      [3, "two  blanks", null, 1],
    ]);
  });

  test("ids may be bound in any order", async () => {
    const entosql = "SELECT count(*) AS found FROM FundoCore.Element WHERE InVirtualSet(?, EntoInstanceId)";
    // The larger id comes first, 16 before 1. The array is compared again afterwards because
    // binding must not reorder the caller's list.
    const value = ["0x10", "0x1"];
    expect(await query({ entosql, bindings: [{ type: "idset", value }] })).toEqual([{ found: 2 }]);
    expect(value).toEqual(["0x10", "0x1"]);
  });
});

describe("values in queries", () => {
  // The apostrophe must be escaped in the query. The Integer has a fraction on purpose, to tell
  // the raw value from the formatted one.
  const parts: TypedValueSelectClauseProps[] = [
    { value: "it's ", type: "String" },
    { value: 1234.5, type: "Integer" },
    { value: " ", type: "String" },
    { value: 1.23456, type: "Double", koqName: "AecUnits.LENGTH" },
    { selector: "' m'" },
    { value: { x: 1, y: 2 }, type: "Point2d" },
  ];

  test("come back as they were written, and are formatted", async () => {
    const [{ label, text }] = await query({
      entosql: `SELECT ${createConcatenatedValueJsonSelector(parts)} AS label,
        ${createConcatenatedValueStringSelector(parts)} AS text`,
    });
    const value = JSON.parse(String(label)) as ConcatenatedValue;
    // Formatting rounds 1234.5 to 1,235 and gives doubles and coordinates two decimals; the text
    // joined by the query below keeps the numbers as they were.
    expect(await formatConcatenatedValue({ value, valueFormatter: createDefaultValueFormatter() })).toBe(
      "it's 1,235 1.23 m(1.00, 2.00)",
    );
    expect(text).toBe("it's 1234.5 1.23456 m(1, 2)");
  });

  test("a date is the same day in the query and in the page", async () => {
    const date = new Date("2024-02-29T12:34:56.789Z");
    const [{ day }] = await query({ entosql: `SELECT ${createRawPrimitiveValueSelector(date)} AS day` });
    const format = createDefaultValueFormatter();
    // Uses the zone and locale of the running process, as the formatter does, so the comparison
    // holds wherever the test runs.
    const text = date.toLocaleString(undefined, { dateStyle: "medium", timeStyle: "short" });
    expect(await format({ value: Number(day), type: "DateTime" })).toBe(text);
    expect(await format({ value: date, type: "DateTime", extendedType: "ShortDate" })).toBe("Feb 29, 2024");
  });

  test("a day without a time is the same day everywhere", async () => {
    // Midnight UTC on March 1 is still 19:00 on February 29 in New York, so reading the day in
    // local time would show the wrong date.
    vi.stubEnv("TZ", "America/New_York");
    const value = { value: "2024-03-01T00:00:00.000Z", type: "DateTime", extendedType: "ShortDate" } as const;
    expect(await createDefaultValueFormatter()(value)).toBe("Mar 1, 2024");
    vi.unstubAllEnvs();
  });

  test("instances are called by their names where these are known, or by class and id", async () => {
    const classHierarchyInspector = createCachingEntoClassHierarchyInspector({
      schemaProvider: createEntoSchemaProvider(model.schemaContext),
    });
    const byName = createFundoInstanceLabelSelectClauseFactory({ classHierarchyInspector });
    const byId = createDefaultInstanceLabelSelectClauseFactory();
    const label = async (factory: InstanceLabelSelectClauseFactory, className: string) => {
      // The alias must match the `x` after FROM, since the clause refers to the instance through
      // it. Only the factory by name looks at `className`.
      const clause = await factory.createSelectClause({ classAlias: "x", className });
      const entosql = `SELECT ${clause} AS label FROM ${className} x ORDER BY x.EntoInstanceId LIMIT 1`;
      return (await query({ entosql }))[0].label;
    };
    // The id is 0x1: its bits above the lowest 40 give 0 and the rest gives 1, hence "[0-1]".
    expect(await label(byId, "FundoCore.Subject")).toBe("Subject [0-1]");
    expect(await label(byName, "FundoCore.Subject")).toBe("Sample building");
    expect(await label(byName, "FundoCore.PhysicalModel")).toBe("Structure");
  });
});

test("changes of a model are reported once they are saved", () => {
  const txns = { onCommit: new QoEvent(), onCommitted: new QoEvent<() => void>(), onChangesApplied: new QoEvent() };
  const onChanged = vi.fn();
  const remove = registerTxnListeners(txns, onChanged);
  // Clears earlier calls first, so each result counts only the events just raised. The listener's
  // pending flag is not reset and carries over between calls.
  const raise = (...names: (keyof typeof txns)[]) => {
    onChanged.mockClear();
    for (const name of names) txns[name].raiseEvent();
    return onChanged.mock.calls.length;
  };
  expect(raise("onCommitted")).toBe(0);
  expect(raise("onCommit")).toBe(0);
  // The commit raised in the line before is still pending; the first event reports it and the
  // second finds nothing left.
  expect(raise("onCommitted", "onCommitted")).toBe(1);
  expect(raise("onChangesApplied")).toBe(1);
  remove();
  expect(raise("onCommit", "onCommitted", "onChangesApplied")).toBe(0);
});
