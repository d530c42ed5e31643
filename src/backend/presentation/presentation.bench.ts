/*
 * Measures how long presentation requests take on a building of 100,000 elements: property panes,
 * records, merged values, filters, class groups and labels in order. One database is opened before
 * the test and shared by all measurements, which only send read requests. They are awaited one
 * after the other, so that none slows down another.
 */
import { afterAll, beforeAll, test } from "vitest";
import type { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import type { KeySetProps } from "#common/presentation/KeySetProps.ts";
import type { ContentRequest } from "#common/presentation/PresentationRequests.ts";
import type { Ruleset } from "#common/presentation/Ruleset.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import { PresentationRpcImpl } from "./PresentationRpcImpl.ts";
import { openLargeBuilding } from "./testing/openLargeBuilding.ts";

const rpc = new PresentationRpcImpl();
/**
 * With both times at zero, the iteration counts alone decide how often a request runs.
 */
const options = { iterations: 10, warmupIterations: 3, warmupTime: 0, time: 0 };
const noKeys: KeySetProps = { instanceKeys: [], nodeKeys: [] };
const classes = { schemaName: "SampleBuilding", classNames: ["Part"], arePolymorphic: true };
const table: Ruleset = {
  id: "table",
  rules: [{ ruleType: "Content", specifications: [{ specType: "ContentInstancesOfSpecificClasses", classes }] }],
};
/**
 * Without `groupBy` the specification lacks the property altogether.
 */
const tree = (groupBy?: "class"): Ruleset => ({
  id: "tree",
  rules: [
    {
      ruleType: "Nodes",
      specifications: [{ specType: "NodesOfClasses", classes, ...(groupBy && { groupBy: [{ type: groupBy }] }) }],
    },
  ],
});

let db: StandaloneDb;
let close: () => void;
let ids: string[];

// Filling the database takes long, so the hook may run for up to 120,000 ms.
beforeAll(() => {
  ({ db, close } = openLargeBuilding(100_000));
  ids = [...db.queryEntityIds({ from: "SampleBuilding.Part" })];
}, 120_000);
afterAll(() => close());

function keysOf(wanted: readonly string[]): KeySetProps {
  // All ids stand under the root class in one compressed string, whatever their own classes are.
  // With a single entry and no node keys, `selectKeys` uses the string as it is and doesn't list
  // the keys one by one.
  return { instanceKeys: [["FundoCore:Element", CompressedId64Set.sortAndCompress(wanted)]], nodeKeys: [] };
}

test("100,000 elements", async ({ bench }) => {
  const model = db.getRpcProps();
  const pane = { rulesetOrId: "ElementProperties", descriptor: { displayType: "PropertyPane" } };
  const read = async (request: ContentRequest) => void (await rpc.getPagedContent(model, request));
  const one = keysOf(ids.slice(0, 1));
  // A later id replaces an earlier one with the same remainder, so seven are left. Of 100,000 ids
  // these are the ones at indexes 99,993 to 99,999.
  const spread = keysOf([...new Map(ids.map((id, i) => [i % 7, id])).values()]);
  await bench("pane of one element", () => read({ ...pane, keys: one, withDescriptor: true })).run(options);
  await bench("pane of seven elements", () => read({ ...pane, keys: spread, withDescriptor: true })).run(options);
  for (const count of [100, 1000]) {
    const keys = keysOf(ids.slice(0, count));
    await bench(`${count} records`, () => read({ rulesetOrId: "ElementProperties", keys })).run(options);
  }
  for (const count of [1000, 10_000, 100_000]) {
    const keys = keysOf(ids.slice(0, count));
    await bench(`merge ${count}`, () => read({ ...pane, keys })).run(options);
  }
  // The table finds its instances by the classes in its own rule, so no keys are needed and the
  // filter has to consider every part.
  const filter = async (expression: string, relatedInstances = {}) =>
    void (await rpc.getContentSetSize(model, {
      rulesetOrId: table,
      keys: noKeys,
      descriptor: { instanceFilter: { expression, selectClassName: "", ...relatedInstances } },
    }));
  await bench("filter on a property of two classes", () => filter("this.Thickness > 0.2")).run(options);
  await bench("class groups", async () => void (await rpc.getPagedNodes(model, { rulesetOrId: tree("class") }))).run(
    options,
  );
  // Only 100 nodes are wanted, but the database must order the whole level by label to know which
  // come first.
  await bench("first 100 of a level by label", async () => {
    await rpc.getPagedNodes(model, { rulesetOrId: tree(), paging: { start: 0, size: 100 } });
  }).run(options);
  await bench("first 1000 of a table by label", () => read({ rulesetOrId: table, keys: noKeys })).run(options);
});
