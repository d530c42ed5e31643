/*
 * Checks the merged record of a selection against the separate records of the same instances,
 * field by field. Each case first reads all single records page by page, then asks for the merged
 * one, and compares both as JSON texts. The cases share one plant, which is opened once before
 * them and closed after the last.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { PresentationRpcImpl } from "#backend/presentation/PresentationRpcImpl.ts";
import { openPlant } from "#backend/presentation/testing/openPlant.ts";
import type { ItemProps } from "#common/presentation/ContentProps.ts";
import { ContentFlags } from "#common/presentation/DescriptorProps.ts";
import { listInstanceKeys } from "#common/presentation/listInstanceKeys.ts";
import type { ContentRequest } from "#common/presentation/PresentationRequests.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";

const rpc = new PresentationRpcImpl();
let plant: ReturnType<typeof openPlant>;
beforeAll(() => {
  plant = openPlant(3000, 5);
});
afterAll(() => plant.close());

test.each([
  ["all", () => true],
  ["every second one", (index: number) => index % 2 === 0],
  ["a tenth", (index: number) => index % 10 === 0],
  ["a few", (index: number) => index < 20],
])("the merged record of %s says what comparing their records says", async (_, isWanted) => {
  const { db, ids } = plant;
  const wanted = ids.filter((_id, index) => isWanted(index));
  // The added id 0xffffff isn't in `wanted`, and the keys of the merged record are later expected
  // to equal `wanted` alone.
  const request: ContentRequest = {
    rulesetOrId: "ElementProperties",
    keys: {
      instanceKeys: [["FundoCore:Element", CompressedId64Set.sortAndCompress([...wanted, "0xffffff"])]],
      nodeKeys: [],
    },
  };
  const read = async (more: Partial<ContentRequest>) =>
    (await rpc.getPagedContent(db.getRpcProps(), { ...request, ...more })).result;
  const records: ItemProps[] = [];
  const descriptor = { contentFlags: ContentFlags.ShowLabels };
  // One answer may have fewer records than wanted, so each page starts after those already
  // collected.
  while (records.length < wanted.length) {
    const page = await read({ descriptor, paging: { start: records.length } });
    records.push(...(page?.items ?? []).filter((item) => "primaryKeys" in item));
  }
  const merged = await read({ descriptor: { displayType: "PropertyPane" }, withDescriptor: true });
  const [item] = merged?.items ?? [];
  // Both lists are sorted as text, because the merged keys come by class and not in the order of
  // `wanted`.
  expect(
    "instanceKeys" in item &&
      listInstanceKeys(item.instanceKeys)
        .map(({ id }) => id)
        .sort(),
  ).toEqual(wanted.sort());

  const expected: Record<string, unknown> = {};
  const actual: Record<string, unknown> = {};
  for (const { name } of merged?.descriptor?.fields ?? []) {
    // A record without the field gives `undefined`, which counts as a text of its own: a field
    // that only some records have differs, and one that none has is `undefined` on both sides.
    const texts = new Set(records.map(({ values }) => JSON.stringify(values[name])));
    const [text] = texts;
    expected[name] = texts.size > 1 ? "differs" : text;
    actual[name] = item.mergedFieldNames.includes(name) ? "differs" : JSON.stringify(item.values[name]);
  }
  expect(actual).toEqual(expected);
  // More than three distinct outcomes are needed, so the comparison can't pass merely because
  // every field differs or is absent.
  expect(new Set(Object.values(actual)).size).toBeGreaterThan(3);
});
