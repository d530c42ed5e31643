/*
 * Checks that two ways of filtering, a content request for tables and a query for trees, return
 * just the rows that plain predicates pick from the same random things. One backend and one
 * initialized presentation serve all the seeds, while each seed has a file and a connection of its
 * own. For each property that has a value somewhere, the test takes one such value and tries three
 * operators with it on both sides. At the end it does the same for a property that is reached over
 * a relationship.
 */
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { expectDefined } from "#core/expectDefined.ts";
import { createVarnixAccess } from "#features/panels/hierarchy/VarnixAccess.ts";
import { collect } from "#features/presentation/access/collect.ts";
import { NoopFavoritePropertiesStorage } from "#features/presentation/favorites/FavoritePropertiesStorage.ts";
import type { GenericInstanceFilter } from "#features/presentation/filter/GenericInstanceFilter.ts";
import { KeySet } from "#features/presentation/keys/KeySet.ts";
import { Presentation } from "#features/presentation/Presentation.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { QuantityFormatter } from "#frontend/quantity/QuantityFormatter.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { EmptyLocalization } from "#localization/EmptyLocalization.ts";
import { BackendUnderTest } from "#testing/BackendUnderTest.ts";
import { createRandomThings, type RandomThing } from "#testing/createRandomThings.ts";
import { createInstanceFilterClauses } from "./createInstanceFilterClauses.ts";

const backend = new BackendUnderTest();
beforeAll(async () => {
  await backend.start();
  IpcApp.startup(backend.ipc);
  AppServices.set({ localization: new EmptyLocalization(), quantityFormatter: new QuantityFormatter("metric") });
  await Presentation.initialize({ favorites: new NoopFavoritePropertiesStorage() });
  // The tests write their files here; `recursive` also lets the call pass when the folder exists
  // already.
  mkdirSync(backend.modelFolder, { recursive: true });
});
// Takes things down in the reverse order of the setup, so the backend goes last.
afterAll(async () => {
  Presentation.terminate();
  AppServices.clear();
  await backend.dispose();
});

/**
 * Undefined stands for a thing that has no value for the property.
 */
type Value = string | number | undefined;

/**
 * Each row has the sign for a table's expression, the operator for a tree's rule and the predicate
 * that says what both should find. With an undefined value "<>" holds, while "=" and ">" don't, as
 * the value compared with is always defined.
 */
const operators = [
  ["=", "is-equal", (a: Value, b: Value) => a === b],
  ["<>", "is-not-equal", (a: Value, b: Value) => a !== b],
  [">", "greater", (a: Value, b: Value) => a !== undefined && b !== undefined && a > b],
] as const;

const classes = { schemaName: "Own", classNames: ["Thing"], arePolymorphic: true };
const table = {
  id: "things",
  rules: [{ ruleType: "Content", specifications: [{ specType: "ContentInstancesOfSpecificClasses", classes }] }],
} as const;
const check = {
  alias: "check",
  path: [
    {
      sourceClassName: "Own:Thing",
      relationshipClassName: "FundoCore:ElementOwnsAspect",
      targetClassName: "Own:Check",
      isForwardRelationship: true,
    },
  ],
};

test.each([1, 2, 3, 4])("tables and trees have the rows that a filter wants (random things %i)", async (seed) => {
  const name = `Things ${seed}.qvf`;
  const things = createRandomThings(join(backend.modelFolder, name), seed);
  const varnix = await VarnixConnection.openSnapshot(name);
  const access = createVarnixAccess({ varnix });
  // Keeps the order of `things`. The results are compared as ordered lists, so the things have to
  // come in ascending order of their ids, as both readers return them.
  const idsOf = (isWanted: (thing: RandomThing) => boolean) => things.filter(isWanted).map(({ id }) => id);

  const readTable = async (descriptor: object) => {
    const request = {
      varnix,
      rulesetOrId: table,
      keys: new KeySet(),
      descriptor: { displayType: "Grid", ...descriptor },
    };
    const content = await Presentation.presentation.getContentIterator(request);
    const ids = (await collect(expectDefined(content).items)).map(({ primaryKeys: [{ id }] }) => id);
    // Ids are compared as numbers, because as text "10" would come before "9".
    return ids.sort((a, b) => Number(a) - Number(b));
  };
  const readTree = async (filter: GenericInstanceFilter) => {
    // The alias has to be the one that the query below gives to the class, and the one that the
    // rules have as `sourceAlias`.
    const contentClass = { fullName: "Own.Thing", alias: "this" };
    const { from, where } = await createInstanceFilterClauses(access, { filter, contentClass });
    const entosql = `SELECT this.EntoInstanceId FROM ${from} this WHERE ${where} ORDER BY 1`;
    return (await collect(access.createQueryReader({ entosql }, { rowFormat: "Indexes" }))).map((row) =>
      String(row[0]),
    );
  };

  // The owner is part of the name, so properties of the same name from different classes are tried
  // one by one. The set leaves one entry for a property that many things share.
  const fields = new Set(
    things.flatMap(({ properties }) =>
      Object.entries(properties).map(([property, { owner }]) => `${owner}.${property}`),
    ),
  );
  for (const field of fields) {
    const [owner, propertyName] = field.split(".");
    const found = things.flatMap(({ properties }) => properties[propertyName] ?? []);
    // Taking a value that some thing really has means that "=" must find at least one row. A
    // property without any value is skipped.
    const rawValue = found.find((entry) => entry.owner === owner && entry.value !== undefined)?.value;
    if (rawValue === undefined) continue;
    for (const [sign, operator, compare] of operators) {
      const message = `${field} ${sign} ${rawValue}`;
      // In a table, things without a value don't count, not even for "<>".
      const ofField = ({ properties }: RandomThing) => {
        const property = properties[propertyName];
        return property?.owner === owner && property.value !== undefined && compare(property.value, rawValue);
      };
      // Stringifying puts quotes around texts and leaves numbers bare: "A.Size" with 5 gives
      // `[Own.A.Size] > 5`.
      const fieldsFilterExpression = `[Own.${field}] ${sign} ${JSON.stringify(rawValue)}`;
      expect(await readTable({ fieldsFilterExpression }), `table: ${message}`).toEqual(idsOf(ofField));

      // Trees go by the names of properties. Of equal names, "Size" alone is the same property.
      const isMeant = (thing: RandomThing) =>
        propertyName === "Size" || thing.properties[propertyName]?.owner === owner;
      const rules = {
        sourceAlias: "this",
        propertyName,
        propertyTypeName: typeof rawValue === "string" ? "string" : "int",
        operator,
        value: { rawValue, displayValue: String(rawValue) },
      };
      const filter = { rules, propertyClassNames: [`Own:${owner}`], relatedInstances: [] };
      // Unlike in the table, a missing value isn't sorted out first, so "<>" wants the things
      // without one, too.
      const wanted = idsOf((thing) => isMeant(thing) && compare(thing.properties[propertyName]?.value, rawValue));
      expect(await readTree(filter), `tree: ${message}`).toEqual(wanted);
    }
  }

  const step = check.path[0];
  // The table's request has the relationship under another key than the tree's filter, so the same
  // step is passed with both.
  const pathFromSelectToPropertyClass = [{ ...step, relationshipName: step.relationshipClassName }];
  const relatedInstances = [{ alias: "check", pathFromSelectToPropertyClass }];
  // A thing with the results "passed" and "failed" is wanted, and its id is listed once, so a row
  // repeated for each check would fail the test. One with "passed" alone isn't wanted.
  const isOther = idsOf(({ results }) => results.length === 0 || results.some((result) => result !== "passed"));
  const expression = 'check.Result <> "passed" OR check.Result = NULL';
  const instanceFilter = { expression, selectClassName: "Own:Thing", relatedInstances };
  expect(await readTable({ instanceFilter }), "table: not passed").toEqual(isOther);
  // The rule has no part for null, unlike the expression above, yet the tree has to find the same
  // things.
  const rules = {
    sourceAlias: "check",
    propertyName: "Result",
    propertyTypeName: "string",
    operator: "is-not-equal",
    value: { rawValue: "passed", displayValue: "passed" },
  } as const;
  const filter = { rules, propertyClassNames: ["Own:Thing"], relatedInstances: [check] };
  expect(await readTree(filter), "tree: not passed").toEqual(isOther);
  await varnix.close();
});
