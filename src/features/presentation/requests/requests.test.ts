/*
 * Runs the presentation requests against a backend that is started once and shared by the tests,
 * together with one snapshot of the sample model. `findKeys` picks elements from that model with a
 * query, and the tests pass their keys to the manager and compare what comes back with the query's
 * own result or with fixed texts. Variables and streamed answers are also tested alone, with
 * mocked functions in place of the backend, so that a call can be made to fail at a chosen moment.
 */
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import { sampleModelName } from "#common/host/sampleModelName.ts";
import { DefaultContentDisplayTypes } from "#common/presentation/DescriptorProps.ts";
import { PresentationStatus } from "#common/presentation/PresentationStatus.ts";
import type { Ruleset } from "#common/presentation/Ruleset.ts";
import { VariableValueTypes } from "#common/presentation/RulesetVariable.ts";
import { collect } from "#features/presentation/access/collect.ts";
import { createEntoSqlQueryExecutor } from "#features/presentation/access/EntoSqlQueryExecutor.ts";
import type { InstanceKey } from "#features/presentation/keys/Key.ts";
import { KeySet } from "#features/presentation/keys/KeySet.ts";
import { TRANSIENT_ELEMENT_CLASSNAME } from "#features/presentation/selection/transientElements.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { QuantityFormatter } from "#frontend/quantity/QuantityFormatter.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { EmptyLocalization } from "#localization/EmptyLocalization.ts";
import type { UnitSystemKey } from "#quantity/format/FormatsProvider.ts";
import { SchemaContext } from "#schema/context/SchemaContext.ts";
import { SchemaJsonLocater } from "#schema/locating/SchemaJsonLocater.ts";
import { Schema } from "#schema/Schema.ts";
import { getStandardSchemaProps } from "#schema/standard/standardSchemas.ts";
import { BackendUnderTest } from "#testing/BackendUnderTest.ts";
import { PresentationManager } from "./PresentationManager.ts";
import { RulesetRegistrationHelper } from "./RulesetRegistrationHelper.ts";
import { type IpcRequestsHandler, RulesetVariablesManager } from "./RulesetVariablesManager.ts";
import { StreamedResponseGenerator } from "./StreamedResponseGenerator.ts";

const backend = new BackendUnderTest();
let varnix: VarnixConnection;
let manager: PresentationManager;

// The backend has to run before `IpcApp` gets its `ipc`. The connection and the manager come last,
// because they work with what is set up before them.
beforeAll(async () => {
  await backend.start();
  IpcApp.startup(backend.ipc);
  AppServices.set({ localization: new EmptyLocalization(), quantityFormatter: new QuantityFormatter("metric") });
  varnix = await VarnixConnection.openSnapshot(sampleModelName);
  manager = new PresentationManager({ activeUnitSystem: "metric" });
});
// Taken down from the user to the used: the manager first, the backend last.
afterAll(async () => {
  manager[Symbol.dispose]();
  AppServices.clear();
  await backend.dispose();
});

/**
 * `where` goes into the query as it is written, so `TRUE` finds all elements.
 */
async function findKeys(where: string): Promise<InstanceKey[]> {
  const entosql = `SELECT EntoInstanceId AS id, ento_classname(EntoClassId) AS className FROM FundoCore.Element WHERE ${where}`;
  const rows = await collect(createEntoSqlQueryExecutor(varnix).createQueryReader({ entosql }));
  return rows.map(({ id, className }) => ({ id: String(id), className: String(className) }));
}

/**
 * Its content is that of the keys that a request passes in, so the tests can compare counts with
 * the keys they chose.
 */
const selectedInstances: Ruleset = {
  id: "selected",
  rules: [{ ruleType: "Content", specifications: [{ specType: "SelectedNodeInstances" }] }],
};
const grid = { displayType: DefaultContentDisplayTypes.Grid };

test("a variable that the backend didn't get keeps its value", async () => {
  const setRulesetVariable = vi.fn(async () => {});
  const handler = { setRulesetVariable } as Partial<IpcRequestsHandler> as IpcRequestsHandler;
  const variables = new RulesetVariablesManager("a", handler);
  // Both have the id `size` and differ in value, so the second isn't skipped as equal.
  const [before, next] = [1, 2].map((value) => ({ id: "size", type: VariableValueTypes.Int, value }));
  await variables.set(before);
  // Only the next call fails. The first one has gone through, so there is a value to return to.
  setRulesetVariable.mockRejectedValueOnce(new Error("closed"));
  await expect(variables.set(next)).rejects.toThrow("closed");
  // `toBe` asks for the very object that was set first, not for a similar one.
  expect(variables.get("size")).toBe(before);
});

describe("PresentationManager", () => {
  // Both texts stand for the same 0.3 m: 300 mm, or 11.811 inches, which is 11 13/16 when rounded
  // to sixteenths.
  test.each([
    ["metric", "300 mm"],
    ["imperial", `0'-11 13/16"`],
  ] as const)("knows an element in %s units", async (unitSystem, thickness) => {
    const [{ id }] = await findKeys("UserLabel='Roof'");
    const properties = await manager.getElementProperties({ varnix, elementId: id, unitSystem });
    expect(properties).toMatchObject({ class: "Slab", id, label: "Roof" });
    // The outer braces are cut off, which leaves `"Thickness":{...}` as a text that can be found
    // at any depth of the items.
    expect(JSON.stringify(properties?.items)).toContain(
      JSON.stringify({ Thickness: { type: "primitive", value: thickness } }).slice(1, -1),
    );
    // `JSON.stringify` writes this control character as an escape, so the search is for the
    // escaped form.
    expect(JSON.stringify(properties?.items), "keys of texts").not.toContain("\\u0001");
    // An id without an element gives undefined and not an error.
    expect(await manager.getElementProperties({ varnix, elementId: "0xffffff" })).toBeUndefined();
  });

  test("writes in a default format what the model has no format for", async () => {
    const schemaContext = new SchemaContext();
    schemaContext.addLocater(new SchemaJsonLocater(getStandardSchemaProps));
    const references = ["Units", "Formats"].map((name) => ({ name, version: "1.0.0" }));
    // The one presentation format is in feet and inches, so the model has nothing to offer for
    // metric.
    const inFeet = { schemaItemType: "KindOfQuantity", relativeError: 0, presentationUnits: ["Formats.FeetInches"] };
    const items = { Thickness: { ...inFeet, persistenceUnit: "Units.M" } };
    await Schema.fromJson({ name: "SampleBuilding", version: "1.0.0", alias: "s", references, items }, schemaContext);
    const createFormat = (unit: string, ...unitSystems: UnitSystemKey[]) => ({
      unitSystems,
      format: { type: "Decimal", precision: 1, composite: { units: [{ name: `Units.${unit}` }] } },
    });
    // `using` disposes of this second manager when the test ends, whether it passes or not.
    using other = new PresentationManager({
      schemaContextProvider: () => schemaContext,
      defaultFormats: { LENGTH: [createFormat("IN", "imperial"), createFormat("CM", "usSurvey", "metric")] },
    });
    const [{ id }] = await findKeys("UserLabel='Roof'");
    const texts = (["metric", "imperial"] as const).map(async (unitSystem) =>
      JSON.stringify(await other.getElementProperties({ varnix, elementId: id, unitSystem })),
    );
    // 0.3 m are 30 cm: the default format for metric steps in, and it writes the number without a
    // unit.
    expect(await texts[0]).toContain('"Thickness":{"type":"primitive","value":"30"}');
    // There is a default format in inches for imperial too, yet the one of the model comes first.
    expect(await texts[1], "a format of the model").toContain("0'-11 13/16");
  });

  test("brings all records, labels and keys, however many answers that takes", async () => {
    const elements = await findKeys("TRUE");
    // With few elements a single answer could hold them all, and the test would prove little.
    expect(elements.length).toBeGreaterThan(1000);
    const keys = new KeySet(elements);
    const request = { varnix, keys, rulesetOrId: selectedInstances, descriptor: grid };
    const records = await manager.getContentAndSize(request);
    expect(records?.size).toBe(elements.length);
    // Ids are compared as sets, so the order in which they arrive doesn't matter.
    const idsOf = (list: readonly InstanceKey[]) => new Set(list.map(({ id }) => id));
    expect(idsOf(records?.content.contentSet.flatMap(({ primaryKeys }) => primaryKeys) ?? [])).toEqual(idsOf(elements));
    const { total, items } = await manager.getContentInstanceKeys(request);
    expect(total).toBe(elements.length);
    expect(idsOf(await collect(items()))).toEqual(idsOf(elements));

    // No element has this id. Its label comes back as an empty text and isn't dropped, so labels
    // stay in step with the keys: the first text belongs to this key and the last one to the last
    // element.
    const gone = { className: "FundoCore:Element", id: "0xffffff" };
    const labels = await manager.getDisplayLabelDefinitionsIterator({ varnix, keys: [gone, ...elements] });
    const texts = (await collect(labels.items)).map(({ displayValue }) => displayValue);
    expect([labels.total, texts.length, texts[0]]).toEqual([elements.length + 1, elements.length + 1, ""]);
    const last = await manager.getDisplayLabelDefinition({ varnix, key: elements[elements.length - 1] });
    expect(texts.at(-1)).toBe(last?.displayValue);
  });

  test("leaves out what exists in views alone", async () => {
    const [wall] = await findKeys("UserLabel='Wall 2.1'");
    // The second key is of a transient element, so only the wall is counted.
    const keys = new KeySet([wall, { className: TRANSIENT_ELEMENT_CLASSNAME, id: "0xffffff0000000001" }]);
    const size = await manager.getContentSetSize({ varnix, keys, rulesetOrId: selectedInstances, descriptor: grid });
    expect(size).toBe(1);
  });

  // The rulesets are typed as `unknown` and cast below, so that malformed ones can be sent: one
  // without rules, and one with the specification type `Selected`, which isn't among the known
  // ones.
  test.each<[rulesetOrId: unknown, message: string | RegExp]>([
    ["nowhere", 'Unknown ruleset "nowhere"'],
    [{ id: "empty" }, 'The ruleset "empty" has no rules'],
    [{ id: "a", rules: [{ ruleType: "Content", specifications: [{ specType: "Selected" }] }] }, /"Selected"; known: /],
  ])("fails with a status for %j, and says what is wrong", async (rulesetOrId, message) => {
    const keys = new KeySet();
    const request = manager.getContentDescriptor({
      varnix,
      keys,
      rulesetOrId: rulesetOrId as Ruleset,
      displayType: "Grid",
    });
    await expect(request).rejects.toMatchObject({
      errorNumber: PresentationStatus.Error,
      name: "Error",
      message: typeof message === "string" ? message : expect.stringMatching(message),
    });
  });

  test("sends rulesets that are registered, with their variables", async () => {
    const keys = new KeySet(await findKeys("UserLabel IN ('Wall 2.1', 'Roof')"));
    const [rule] = selectedInstances.rules;
    const conditional: Ruleset = { id: "conditional", rules: [{ ...rule, condition: 'Variable("isShown")' }] };
    // Asks by id, so the answer depends on the ruleset being registered and on the variables that
    // the backend has for it.
    const count = async () =>
      (await manager.getContentIterator({ varnix, keys, rulesetOrId: "conditional", descriptor: grid }))?.total;
    const helper = new RulesetRegistrationHelper(manager.rulesets(), conditional);
    // The variable isn't set yet, so the condition doesn't hold. The answer is then undefined, not
    // a total of 0.
    expect(await count()).toBeUndefined();
    const onChanged = vi.fn();
    const variables = manager.vars("conditional");
    variables.onVariableChanged.addListener(onChanged);
    // The second round sets an equal value, which must not raise another event.
    for (let i = 0; i < 2; i++) await variables.set({ id: "isShown", type: "bool", value: true });
    expect(await count()).toBe(keys.size);
    expect(onChanged).toHaveBeenCalledOnce();
    // Only the next call to the backend fails. The variable must still be known after that:
    // `unset` returns early for an id that it doesn't know, and the backend would go on using
    // `true`.
    vi.spyOn(backend.ipc, "invoke").mockRejectedValueOnce(new Error("Gone"));
    await expect(variables.unset("isShown")).rejects.toThrow("Gone");
    await variables.unset("isShown");
    expect(await count()).toBeUndefined();
    // From here on the id alone leads nowhere, as the ruleset is no longer registered.
    helper[Symbol.dispose]();
    await expect(count()).rejects.toThrow("Unknown ruleset");
  });

  test("tells who asks how the answer came about", async () => {
    const handler = vi.fn();
    const diagnostics = { dev: "trace", perf: true, handler } as const;
    await manager.getContentSetSize({
      varnix,
      keys: new KeySet(),
      rulesetOrId: selectedInstances,
      descriptor: grid,
      diagnostics,
    });
    // Checks only that logs arrive, not what they say.
    expect(handler).toHaveBeenCalledWith(expect.objectContaining({ logs: expect.anything() }));
  });
});

describe("a long answer", () => {
  const createGenerator = (start?: number, size?: number) => {
    // Answers like a backend that has the ten items 0 to 9 and brings at most three at a time.
    // From 8 on there are two left, and from 12 on the count would be -2, which is raised to 0.
    const getBatch = vi.fn(async ({ start: from = 0, size: count = 3 }) => ({
      total: 10,
      items: Array.from({ length: Math.max(0, Math.min(count, 3, 10 - from)) }, (_, i) => from + i),
    }));
    return { getBatch, generator: new StreamedResponseGenerator({ paging: { start, size }, getBatch }) };
  };

  // The last column counts the requests. From 2 with 5 items, the first batch is 2, 3, 4 and the
  // second request asks for the 2 items from 5 on. Without a range, batches of 3, 3, 3 and 1 items
  // take four. A start behind the end or a size of 0 takes one, since an empty batch ends the
  // reading.
  test.each([
    [undefined, undefined, [0, 1, 2, 3, 4, 5, 6, 7, 8, 9], 4],
    [2, 5, [2, 3, 4, 5, 6], 2],
    [8, 5, [8, 9], 1],
    [12, 5, [], 1],
    [0, 0, [], 1],
  ])("from %s with %s items comes in order", async (start, size, expected, requestCount) => {
    const { getBatch, generator } = createGenerator(start, size);
    const { total, items } = await generator.createAsyncIteratorResponse();
    expect([total, await collect(items)]).toEqual([10, expected]);
    expect(getBatch).toHaveBeenCalledTimes(requestCount);
  });

  test("fails where a part of it does", async () => {
    const { getBatch, generator } = createGenerator();
    const { items } = await generator.createAsyncIteratorResponse();
    // This is in time although the first batch is already here: the next one is asked for only
    // once reading starts.
    getBatch.mockRejectedValueOnce(new Error("gone"));
    const found: number[] = [];
    const read = async () => {
      for await (const item of items) found.push(item);
    };
    await expect(read()).rejects.toThrow("gone");
    // The failure shows when the second batch is awaited, after the first has been handed out in
    // full.
    expect(found).toEqual([0, 1, 2]);
  });
});
