/*
 * Checks that a filter on a level of the tree means the same wherever it is evaluated. Each filter
 * is converted twice: to an instance filter definition, with which the presentation counts
 * content, and to a generic filter, with which the hierarchy provider finds instances. Both must
 * agree with a fixed number or, for random filters, with predicates in plain code. All tests share
 * one backend, connection and provider, which are opened once and only read.
 */
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { sampleModelName } from "#common/host/sampleModelName.ts";
import { expectDefined } from "#core/expectDefined.ts";
import type { HierarchyNode } from "#features/panels/hierarchy/HierarchyNode.ts";
import type { HierarchyProvider } from "#features/panels/hierarchy/HierarchyProvider.ts";
import { createVarnixHierarchyProvider } from "#features/panels/hierarchy/provider/VarnixHierarchyProviderImpl.ts";
import { createVarnixAccess } from "#features/panels/hierarchy/VarnixAccess.ts";
import { toFilterInfo, toGenericFilter } from "#features/panels/tree/filter/convertFilterInfo.ts";
import { ContentCounts } from "#features/panels/visibility/ContentCounts.ts";
import { collect } from "#features/presentation/access/collect.ts";
import { NoopFavoritePropertiesStorage } from "#features/presentation/favorites/FavoritePropertiesStorage.ts";
import { createInstanceFilterDefinition } from "#features/presentation/filter/definition/createInstanceFilterDefinition.ts";
import { PresentationInstanceFilter } from "#features/presentation/filter/PresentationInstanceFilter.ts";
import { createInstanceFilterPropertyInfos } from "#features/presentation/filter/properties/InstanceFilterPropertyInfo.ts";
import { serializeUniqueValues } from "#features/presentation/filter/uniqueValues.ts";
import { KeySet } from "#features/presentation/keys/KeySet.ts";
import { Presentation } from "#features/presentation/Presentation.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { PropertyValueFormat, type RawValue } from "#frontend/property/PropertyValue.ts";
import { QuantityFormatter } from "#frontend/quantity/QuantityFormatter.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { EmptyLocalization } from "#localization/EmptyLocalization.ts";
import { BackendUnderTest } from "#testing/BackendUnderTest.ts";
import type { PropertyFilter, PropertyFilterRule } from "#ui/property/filter/PropertyFilter.ts";
import { createChildrenRuleset } from "./createChildrenRuleset.ts";
import { ModelsTreeDefinition } from "./ModelsTreeDefinition.ts";
import { defaultModelsTreeHierarchyConfig as hierarchyConfig } from "./ModelsTreeHierarchyConfig.ts";
import { ModelsTreeIdsCache } from "./ModelsTreeIdsCache.ts";

const backend = new BackendUnderTest();
let varnix: VarnixConnection;
let provider: HierarchyProvider;

// The order matters: the IPC needs the started backend, the connection needs the services, and the
// ids cache needs the counts of the open connection.
beforeAll(async () => {
  await backend.start();
  IpcApp.startup(backend.ipc);
  AppServices.set({ localization: new EmptyLocalization(), quantityFormatter: new QuantityFormatter("metric") });
  await Presentation.initialize({ favorites: new NoopFavoritePropertiesStorage() });
  varnix = await VarnixConnection.openSnapshot(sampleModelName);
  const varnixAccess = createVarnixAccess({ varnix });
  const counts = await ContentCounts.load(varnix);
  const idsCache = await ModelsTreeIdsCache.load({ queryExecutor: varnixAccess, hierarchyConfig, counts });
  const hierarchyDefinition = new ModelsTreeDefinition({ varnixAccess, idsCache, hierarchyConfig });
  provider = createVarnixHierarchyProvider({ varnixAccess, hierarchyDefinition });
});
// Goes the other way round, from the provider to the backend that serves it.
afterAll(async () => {
  provider[Symbol.dispose]();
  Presentation.terminate();
  AppServices.clear();
  await backend.dispose();
});

/**
 * Starts at the first root node and goes down two levels by label, first to the model and then to
 * the category.
 */
async function findNode(modelLabel: string, categoryLabel: string): Promise<HierarchyNode> {
  let parentNode: HierarchyNode | undefined = (await collect(provider.getNodes({}))).at(0);
  for (const wanted of [modelLabel, categoryLabel])
    parentNode = (await collect(provider.getNodes({ parentNode }))).find(({ label }) => label === wanted);
  return expectDefined(parentNode, `${modelLabel} has no ${categoryLabel}`);
}

/** The level below a category as a filter sees it. */
async function openLevel(modelLabel: string, categoryLabel: string) {
  const parentNode = await findNode(modelLabel, categoryLabel);
  const ruleset = expectDefined(createChildrenRuleset(hierarchyConfig, parentNode));
  // The key set is empty because the ruleset itself names the category and its model.
  const options = { varnix, rulesetOrId: ruleset, keys: new KeySet() };
  const descriptor = await Presentation.presentation.getContentDescriptor({ ...options, displayType: "Grid" });
  return { parentNode, options, descriptor: expectDefined(descriptor) };
}

type Level = Awaited<ReturnType<typeof openLevel>>;

/**
 * Properties are found by the label that people see, and the first one with that label is taken. A
 * label that is missing fails the test with its name.
 */
const findProperty = ({ descriptor }: Level, label: string) =>
  expectDefined(
    createInstanceFilterPropertyInfos(descriptor).find(
      ({ propertyDescription }) => propertyDescription.displayLabel === label,
    ),
    `There is no property ${label}`,
  );

/**
 * Operators such as "is-true" take no value, and their rule then has no value key at all. Only
 * undefined counts as missing, so 0 or false would be kept.
 */
const createRule = (
  level: Level,
  label: string,
  operator: PropertyFilterRule["operator"],
  value?: RawValue,
): PropertyFilterRule => ({
  property: findProperty(level, label).propertyDescription,
  operator,
  ...(value !== undefined && { value: { valueFormat: PropertyValueFormat.Primitive, value } }),
});

/** A rule whose values are chosen among those that there are. */
async function chooseValues(
  level: Level,
  label: string,
  operator: "is-equal" | "is-not-equal",
  isChosen: (displayValue: string, index: number) => boolean,
): Promise<PropertyFilterRule> {
  const { field, propertyDescription: property } = findProperty(level, label);
  const fieldDescriptor = field.getFieldDescriptor();
  // The empty descriptor sets no filter, so the values come from the whole level.
  const { items } = await Presentation.presentation.getDistinctValuesIterator({
    ...level.options,
    descriptor: {},
    fieldDescriptor,
  });
  // The index lets a case take the first value, such as a date or a point, without knowing how it
  // is displayed.
  const chosen = (await collect(items)).filter(({ displayValue }, index) => isChosen(displayValue, index));
  const { displayValues, groupedRawValues } = serializeUniqueValues(chosen);
  // Several chosen values travel as one primitive value: the texts and the raw values are each
  // serialized, and the two belong together.
  const value = { valueFormat: PropertyValueFormat.Primitive, displayValue: displayValues, value: groupedRawValues };
  return { property, operator, value };
}

/**
 * The first member fills the title of the test. The count is expected from both the presentation
 * and the tree.
 */
type Case = [
  what: string,
  level: [model: string, category: string],
  createFilter: (level: Level) => PropertyFilter | Promise<PropertyFilter>,
  count: number,
];

const walls: Case[1] = ["Envelope", "Walls"];

// Walls has 48 elements, as the cases with every category and with the missing parent show.
// Excluding each fire rating that has a text leaves the 4 without one; excluding the empty value
// too leaves 0. The pattern sign and the quotes give 0 because they are searched for as plain
// text. Two different storeys joined by "and" give 0 as no element has both.
test.each<Case>([
  ["a number above another", walls, (level) => createRule(level, "Thickness", "greater", 0.2), 44],
  [
    "a number of some classes only",
    ["Structure", "Structure"],
    (level) => createRule(level, "Thickness", "greater", 0.2),
    6,
  ],
  ["a chosen number", walls, (level) => chooseValues(level, "Storey", "is-equal", (text) => text === "1"), 11],
  ["several chosen values", walls, (level) => chooseValues(level, "Storey", "is-equal", (text) => text > "1"), 26],
  ["none of the chosen values", walls, (level) => chooseValues(level, "Fire rating", "is-not-equal", () => true), 0],
  [
    "no value is none of the chosen",
    walls,
    (level) => chooseValues(level, "Fire rating", "is-not-equal", (text) => text !== ""),
    4,
  ],
  ["a chosen date", walls, (level) => chooseValues(level, "Installed on", "is-equal", (_, index) => index === 0), 11],
  ["a day before another", walls, (level) => createRule(level, "Installed on", "less", new Date("2024-03-01")), 11],
  ["a chosen place", walls, (level) => chooseValues(level, "Origin", "is-equal", (_, index) => index === 0), 1],
  ["a chosen instance", walls, (level) => chooseValues(level, "Category", "is-equal", () => true), 48],
  ["yes", walls, (level) => createRule(level, "Load-bearing", "is-true"), 44],
  ["a missing value", walls, (level) => chooseValues(level, "Parent", "is-equal", () => true), 48],
  ["a text in any case", walls, (level) => createRule(level, "User label", "like", "wALL 2"), 11],
  ["signs of patterns", walls, (level) => createRule(level, "User label", "like", "%"), 0],
  ["signs of expressions", walls, (level) => createRule(level, "User label", "like", '" OR this.Storey = 1 OR "\''), 0],
  [
    "two values at once",
    walls,
    (level) => ({
      operator: "and",
      rules: [createRule(level, "Storey", "is-equal", 1), createRule(level, "Storey", "is-equal", 2)],
    }),
    0,
  ],
])("%s: the tree shows what was counted", async (_, place, createFilter, count) => {
  const level = await openLevel(...place);
  const { descriptor, parentNode, options } = level;
  const filter = PresentationInstanceFilter.fromComponentsPropertyFilter(descriptor, await createFilter(level));
  // An empty list of classes sets no limit by class, so only the rules decide.
  const instanceFilter = await createInstanceFilterDefinition({ filter, usedClasses: [] }, varnix);
  const counted = await Presentation.presentation.getContentSetSize({ ...options, descriptor: { instanceFilter } });

  const generic = PresentationInstanceFilter.toGenericInstanceFilter(filter);
  const shown = await collect(provider.getNodeInstanceKeys({ parentNode, instanceFilter: generic }));
  // Both numbers are compared in one step, so that a failure shows which side is off.
  expect([counted, shown.length]).toEqual([count, count]);

  // The tree keeps filters in generic form. Reading one back with the descriptor and writing it
  // again must lose nothing, which is checked on the generic form.
  const again = PresentationInstanceFilter.fromGenericInstanceFilter(descriptor, generic);
  expect(PresentationInstanceFilter.toGenericInstanceFilter(again)).toEqual(generic);
});

test("kinds of things are a filter by themselves", async () => {
  const { descriptor, parentNode, options } = await openLevel("Structure", "Structure");
  // Takes the second class of the level, so this relies on the order of classes in the descriptor.
  // The filter has classes but no rules, and both sides must find 6 instances.
  const [, { selectClassInfo: slab }] = descriptor.selectClasses;
  const instanceFilter = await createInstanceFilterDefinition({ usedClasses: [slab] }, varnix);
  expect(await Presentation.presentation.getContentSetSize({ ...options, descriptor: { instanceFilter } })).toBe(6);
  const generic = toGenericFilter({ usedClasses: [slab] });
  expect(await collect(provider.getNodeInstanceKeys({ parentNode, instanceFilter: generic }))).toHaveLength(6);
  // The way back must give the same classes and no rules; toEqual would accept a filter key that
  // is undefined.
  expect(toFilterInfo(generic, descriptor)).toEqual({ usedClasses: [slab] });
});

describe("rules joined at random", () => {
  type Test = (value: unknown) => boolean;
  // The fixed seed makes each run create the same filters, so a failure can be repeated.
  const random = seededRandom(7);
  const pick = <T>(items: readonly T[]): T => items[random.integer(0, items.length - 1)];

  /** For each property, some comparisons, and what they mean. What has no value fulfils none but "is-null". */
  const comparisons: Readonly<
    Record<string, readonly (readonly [PropertyFilterRule["operator"], RawValue?, Test?])[]>
  > = {
    Storey: [
      ["greater", 1, (value) => Number(value) > 1],
      ["less-or-equal", 2, (value) => Number(value) <= 2],
      ["is-null"],
    ],
    Length: [
      ["greater-or-equal", 5.6, (value) => Number(value) >= 5.6],
      ["less", 5.6, (value) => Number(value) < 5.6],
    ],
    "Load-bearing": [
      ["is-true", undefined, Boolean],
      ["is-false", undefined, (value) => value === false],
    ],
    "User label": [["like", "wall 1", (value) => /wall 1/i.test(String(value))]],
    "Fire rating": [["is-null"], ["is-not-null", undefined, () => true]],
    "Installed on": [
      ["less-or-equal", new Date("2024-03-15"), (value) => String(value) < "2024-03-16"],
      ["greater", new Date("2024-03-15"), (value) => String(value) >= "2024-03-16"],
    ],
  };

  // The expected result never passes through a filter conversion: property values are read by
  // plain queries, and each random filter is created together with a predicate over them.
  test("find what plain code finds", async () => {
    const level = await openLevel(...walls);
    const { descriptor, parentNode, options } = level;
    // All instances of the unfiltered level, from which the predicates later choose.
    const ids = (await collect(provider.getNodeInstanceKeys({ parentNode }))).map(({ id }) => id);
    const values = new Map<string, ReadonlyMap<string, unknown>>();
    for (const label of Object.keys(comparisons)) {
      const known = new Map<string, unknown>();
      // One field can join properties of several classes, so each class is queried and the results
      // go into one map. The queries cover whole classes, but instances outside the level do no
      // harm, as only the ids above are looked up.
      for (const { property } of findProperty(level, label).field.properties) {
        const query = `SELECT EntoInstanceId, [${property.name}] FROM ${property.classInfo.name.replace(":", ".")}`;
        for (const [id, value] of (await varnix.createQueryReader(query).toArray()) as [string, unknown][])
          known.set(id, value);
      }
      values.set(label, known);
    }
    // Builds the rules and their meaning from the same random choices, so the two can't drift
    // apart. Called with 2, it nests groups at most two deep, because depth 0 always gives a
    // single rule.
    const createRandomFilter = (
      depth: number,
    ): { readonly filter: PropertyFilter; readonly has: (id: string) => boolean } => {
      // Drawing a 0 ends a branch early, so that single rules also occur beside groups and at the
      // top.
      if (depth > 0 && random.integer(0, 4) > 0) {
        const parts = Array.from({ length: random.integer(1, 3) }, () => createRandomFilter(depth - 1));
        const operator = pick(["and", "or"] as const);
        return {
          filter: { operator, rules: parts.map(({ filter }) => filter) },
          // A group has at least one part, so the question of what an empty "and" or "or" means
          // doesn't arise.
          has: (id) => (operator === "and" ? parts.every(({ has }) => has(id)) : parts.some(({ has }) => has(id))),
        };
      }
      const label = pick(Object.keys(comparisons));
      // A comparison may consist of the operator alone, as "is-null" does; value and test are then
      // undefined.
      const [operator, value, fulfils] = pick(comparisons[label]);
      const has = (id: string) => {
        // A stored null becomes undefined, so it is treated like an instance that has no row for
        // this property.
        const own = values.get(label)?.get(id) ?? undefined;
        // Without a value only "is-null" holds, so "less-or-equal" 2 fails although Number(null)
        // is 0. With a value the test decides, and "is-null", which has no test, gives false. For
        // dates the tests compare text: "2024-03-15T10:00" sorts before "2024-03-16", so all of
        // the 15th counts as "less-or-equal" to it.
        return own === undefined ? operator === "is-null" : (fulfils?.(own) ?? false);
      };
      return { filter: createRule(level, label, operator, value), has };
    };
    for (let i = 0; i < 60; i++) {
      const { filter: rules, has } = createRandomFilter(2);
      const filter = PresentationInstanceFilter.fromComponentsPropertyFilter(descriptor, rules);
      const instanceFilter = await createInstanceFilterDefinition({ filter, usedClasses: [] }, varnix);
      const counted = await Presentation.presentation.getContentSetSize({ ...options, descriptor: { instanceFilter } });
      const generic = PresentationInstanceFilter.toGenericInstanceFilter(filter);
      const shown = await collect(provider.getNodeInstanceKeys({ parentNode, instanceFilter: generic }));
      // Both lists of ids are sorted, since the filter decides which instances appear and not
      // their order.
      const wanted = ids.filter(has).sort();
      // Shown when the comparison fails. Each property is cut down to its label, as whole
      // descriptions would bury the operators and values.
      const text = JSON.stringify(rules, (key, value) => (key === "property" ? value.displayLabel : value));
      expect([counted, shown.map(({ id }) => id).sort()], text).toEqual([wanted.length, wanted]);
    }
  });
});
