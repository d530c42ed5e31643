import { test } from "vitest";
import { PackedFeature, PackedFeatureTable } from "./PackedFeatureTable.ts";

const count = 1_000_000;
const subCategories = 100;

/** A table as a tile brings it. */
function makeTable(): PackedFeatureTable {
  const data = new Uint32Array(count * 3 + subCategories * 2);
  for (let i = 0; i < count; i++) data.set([0x20000 + i, 0x100, (i * 31) % subCategories], i * 3);
  for (let i = 0; i < subCategories; i++) data[count * 3 + i * 2] = 0x100 + i;
  return new PackedFeatureTable(data, "0x1", count);
}

test("1,000,000 features", async ({ bench }) => {
  const table = makeTable();
  const { data } = table;
  const results = new Set<number>();

  await bench("a loop over the words", () => {
    let sum = 0;
    for (let i = 0; i < data.length; i++) sum = (sum + data[i]) | 0;
    results.add(sum);
  }).run();
  await bench("look up each feature", () => {
    const feature = PackedFeature.create();
    let sum = 0;
    for (let i = 0; i < count; i++) {
      table.getPackedFeature(i, feature);
      sum = (sum + feature.elementId.lower + feature.subCategoryId.lower) | 0;
    }
    results.add(sum);
  }).run();
  await bench("enumerate the features", () => {
    let sum = 0;
    for (const feature of table.iterable(PackedFeature.createWithIndex())) {
      sum = (sum + feature.elementId.lower + feature.subCategoryId.lower) | 0;
    }
    results.add(sum);
  }).run();
  if (results.size !== 2) throw new Error("Features are missing");
});
