/*
 * Tests the loading of rows, columns and distinct column values against a started backend and a
 * model generated with 10,000 elements. The setup puts the ids of the model's parts into one key
 * set, which the tests share and don't change. A typical path starts at `loadColumns`, whose field
 * and descriptor let `loadUniqueValues` list values. `createValuesExpression` turns chosen ones
 * into a filter, and `loadRows` gets that as an option. Results are mostly compared with each
 * other or with a direct query, so few expectations depend on the exact content of the model.
 */
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { toArray } from "rxjs";
import { afterAll, beforeAll, expect, test } from "vitest";
import { ELEMENT_PROPERTIES_RULESET } from "#common/presentation/rulesets/ELEMENT_PROPERTIES_RULESET.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { NoopFavoritePropertiesStorage } from "#features/presentation/favorites/FavoritePropertiesStorage.ts";
import { loadUniqueValues, maxUniqueValues } from "#features/presentation/filter/loadUniqueValues.ts";
import { KeySet } from "#features/presentation/keys/KeySet.ts";
import { Presentation } from "#features/presentation/Presentation.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { isPrimitiveValue } from "#frontend/property/PropertyValue.ts";
import { QuantityFormatter } from "#frontend/quantity/QuantityFormatter.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { EmptyLocalization } from "#localization/EmptyLocalization.ts";
import { BackendUnderTest } from "#testing/BackendUnderTest.ts";
import { createLargeBuilding } from "#testing/createLargeBuilding.ts";
import { createValuesExpression, isFilterable } from "./ColumnValuesFilter.tsx";
import {
  createReloadObs,
  createRowsLoader,
  loadRowKeys,
  loadRows,
  type RowsPage,
  type TableOptions,
} from "./createRowsLoader.ts";
import { loadColumns } from "./useColumns.ts";

const backend = new BackendUnderTest();
const ruleset = ELEMENT_PROPERTIES_RULESET.id;
let varnix: VarnixConnection;
let keys: KeySet;

// The order matters: the IPC connection comes from the started backend, and the snapshot can be
// opened by its file name only after the file has been written into the model folder.
beforeAll(async () => {
  await backend.start();
  IpcApp.startup(backend.ipc);
  AppServices.set({ localization: new EmptyLocalization(), quantityFormatter: new QuantityFormatter("metric") });
  await Presentation.initialize({ favorites: new NoopFavoritePropertiesStorage() });
  mkdirSync(backend.modelFolder, { recursive: true });
  createLargeBuilding(join(backend.modelFolder, "Large.qvf"), 10_000);
  varnix = await VarnixConnection.openSnapshot("Large.qvf");
  // The reader gives each row as an array, here with the id as its single entry.
  const ids = (await varnix.createQueryReader("SELECT EntoInstanceId FROM SampleBuilding.Part").toArray()) as [
    string,
  ][];
  // Every id goes under the one class name `FundoCore:Element`, not under the class it was queried
  // from, so the set holds a single class.
  keys = new KeySet(ids.map(([id]) => ({ className: "FundoCore:Element", id })));
});
// What uses the backend ends before the backend itself does.
afterAll(async () => {
  Presentation.terminate();
  AppServices.clear();
  await backend.dispose();
});

/** The texts of a column. */
const listTexts = ({ rowDefinitions }: RowsPage, name: string) =>
  rowDefinitions.map(({ cells }) => {
    // A cell's key is the name of its field. A row without the cell, or with a value that isn't
    // primitive, gives `undefined`, so the list still has one entry per row, in the order of the
    // rows.
    const value = cells.find(({ key }) => key === name)?.record.value;
    return value && isPrimitiveValue(value) ? value.displayValue : undefined;
  });

/**
 * Loads the columns anew at each call. A label that no column has fails here, not later in the
 * test.
 */
const findColumn = async (label: string) =>
  expectDefined((await loadColumns({ varnix, ruleset, keys })).find(({ field }) => field.label === label));

const load = (options: TableOptions, start: number) =>
  loadRows({ varnix, ruleset, keys, options }, { start, size: 500 });

test("all pages of 10,000 elements have each of them once, and the one behind them is empty", async () => {
  const { total } = await load({}, 0);
  expect(total).toBe(keys.size);
  // With a total of 10,000 this makes 20 + 1 requests, from 0 to 10,000, and the last starts just
  // behind the final row. A total of 9,990 would also give 21, as the division is rounded up.
  const pages = await Promise.all(
    Array.from({ length: Math.ceil(total / 500) + 1 }, (_, index) => load({}, index * 500)),
  );
  // If a row came twice in place of another, the set would be smaller than the total, even though
  // the number of loaded rows was right.
  expect(new Set(pages.flatMap(({ rowDefinitions }) => rowDefinitions.map(({ key }) => key))).size).toBe(total);
  expect(pages.at(-1)?.rowDefinitions).toEqual([]);
});

test("the whole table is sorted and filtered, not only what is loaded", async () => {
  const { field, name, descriptor } = await findColumn("Storey");
  // `unreachable` throws; the `return` is there to narrow the type of `field` for the lines below.
  if (!isFilterable(field)) return expect.unreachable();
  const sorted = await load({ sorting: { field: field.getFieldDescriptor(), direction: "Descending" } }, 0);
  // Only 500 rows are loaded. They can all be of the highest storey only if sorting came before
  // the page was cut out.
  expect(new Set(listTexts(sorted, name))).toEqual(new Set(["4"]));
  const label = await findColumn("User label");
  if (!isFilterable(label.field)) return expect.unreachable();
  const sorting = { field: label.field.getFieldDescriptor(), direction: "Ascending" } as const;
  // `numeric` compares runs of digits as numbers, so that "2" comes before "10".
  const { compare } = new Intl.Collator(undefined, { numeric: true });
  // The second round has no sorting, and its rows are expected in the order of their labels as
  // well.
  for (const options of [{ sorting }, {}]) {
    const labels = listTexts(await load(options, 0), label.name).map((text) => text ?? "");
    expect(labels, "by the numbers in texts").toEqual(labels.toSorted(compare));
  }
  const values = await loadUniqueValues(field, { varnix, descriptor, descriptorInputKeys: keys });
  const chosen = values.filter(({ displayValue }) => displayValue === "1" || displayValue === "2");
  const filtered = await load({ fieldsFilterExpression: createValuesExpression(field, chosen) }, 0);
  expect(new Set(listTexts(filtered, name))).toEqual(new Set(["1", "2"]));
  expect(filtered.total).toBeLessThan(keys.size);
  const options = { fieldsFilterExpression: createValuesExpression(field, chosen) };
  // Takes the same options as the rows but no page, so its distinct ids have to add up to the
  // filtered total.
  const found = await loadRowKeys({ varnix, ruleset, keys, options });
  expect(new Set(found.map(({ id }) => id)).size, "also the rows that aren't loaded").toBe(filtered.total);
});

test.each(["Category", "Installed on", "Length", "Federation GUID", "Fire rating", "Load-bearing", "Parent"])(
  "the values of %s together leave all rows, each value its own",
  async (label) => {
    const { field, descriptor } = await findColumn(label);
    if (!isFilterable(field)) return expect.unreachable();
    const values = await loadUniqueValues(field, { varnix, descriptor, descriptorInputKeys: keys });
    // Counts by `total`, which covers all rows that pass the filter, while the page itself ends at
    // 500.
    const count = async (chosen: typeof values) =>
      (await load({ fieldsFilterExpression: createValuesExpression(field, chosen) }, 0)).total;
    const [first, ...others] = values;
    // A column with a single value leaves nothing for the second count, which is then 0 without a
    // request.
    const counts = [await count([first]), others.length > 0 ? await count(others) : 0];
    expect(counts[0]).toBeGreaterThan(0);
    // A row that matched both the first value and another would be counted twice. With 3 rows for
    // the first, 8 for the others and one of them in both, the sum would be 11, but the filter by
    // all values would give 10.
    expect(counts[0] + counts[1]).toBe(await count(values));
  },
);

test("of more values than are loaded at once, those with a text are found", async () => {
  const find = async (label: string, text?: string) => {
    const { field, descriptor } = await findColumn(label);
    if (!isFilterable(field)) return expect.unreachable();
    const values = await loadUniqueValues(field, { varnix, descriptor, descriptorInputKeys: keys, text });
    return values.map(({ displayValue }) => displayValue);
  };
  expect(await find("User label")).toHaveLength(maxUniqueValues);
  const query = "SELECT UserLabel FROM SampleBuilding.Part WHERE UserLabel LIKE '%wall 2.1%'";
  const labels = await varnix.createQueryReader(query).toArray();
  // Both lists are sorted because neither promises an order. `flat` unpacks the rows of the query,
  // which are arrays of one label.
  expect((await find("User label", "wall 2.1")).sort()).toEqual(labels.flat().sort());
  const { field } = await findColumn("User label");
  // The expression is made from the text itself here, not from a list of values, so the limit on
  // loaded values doesn't cut the result short.
  const { total } = await load({ fieldsFilterExpression: createValuesExpression(field, "wall 2.1") }, 0);
  expect(total, "also when even those are too many").toBe(labels.length);
  // Empty texts are dropped, and the second of the remaining values is taken.
  const [, guid] = (await find("Federation GUID")).filter((value) => value !== "");
  // The slice leaves out both ends of the GUID, so it is found only if the text may match in the
  // middle of a value.
  expect(await find("Federation GUID", guid.slice(3, 30))).toEqual([guid]);
});

test("a reload asks for as many rows as there were, and for none without any", async () => {
  const source = { varnix, ruleset, keys, options: {} };
  const sizes = async (count: number) => {
    // `toArray` emits once, when the reload completes, so the promise resolves with all of its
    // pages together.
    const pages = await new Promise<RowsPage[]>((resolve, reject) => {
      createReloadObs(source, count).pipe(toArray()).subscribe({ next: resolve, error: reject });
    });
    // Pages may arrive in any order; sorting by offset makes the sizes comparable.
    return pages.sort((a, b) => a.offset - b.offset).map(({ rowDefinitions }) => rowDefinitions.length);
  };
  // 2,500 rows are asked for as 1,000, 1,000 and the remaining 500. For 0 rows the observable
  // completes without a page.
  expect([await sizes(0), await sizes(2000), await sizes(2500)]).toEqual([[], [1000, 1000], [1000, 1000, 500]]);
  let starts = 0;
  // Without keys, `loadPage` must neither report a start nor emit a page.
  const loader = createRowsLoader({ ...source, keys: new KeySet(), pageSize: 10, onPageLoadStart: () => starts++ });
  loader.observable.subscribe(() => expect.unreachable());
  loader.loadPage(0);
  expect(starts).toBe(0);
});
