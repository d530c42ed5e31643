/*
 * Times four passes over one packed table of a million features: two loops over the raw words as
 * yardsticks, then the table's own lookup and its iterator. The three passes that decode features
 * add up the same values, so their sums have to agree before timing starts.
 */
import { test } from "vitest";
import { PackedFeature, PackedFeatureTable } from "./PackedFeatureTable.ts";

const count = 1_000_000;
const subCategories = 100;

/** A table as a tile brings it. */
function makeTable(): PackedFeatureTable {
  const data = new Uint32Array(count * 3 + subCategories * 2);
  // The top byte stays 0, so the class is 0 and the word is just the sub-category number: feature
  // 4 gets 124 % 100 = 24.
  for (let i = 0; i < count; i++) data.set([0x20000 + i, 0x100, (i * 31) % subCategories], i * 3);
  for (let i = 0; i < subCategories; i++) data[count * 3 + i * 2] = 0x100 + i;
  return new PackedFeatureTable(data, "0x1", count);
}

function sumOfWords(data: Uint32Array): number {
  let sum = 0;
  for (let i = 0; i < data.length; i++) sum = (sum + data[i]) | 0;
  return sum;
}

/** Takes what the table does for each feature, but by hand: the words of the ids and the class. */
function readByHand({ data }: PackedFeatureTable): number {
  let sum = 0;
  for (let i = 0; i < count; i++) {
    const word = data[i * 3 + 2];
    // Sub-category ids start behind all features, two words each: number 24 is at 3,000,000 + 48.
    const at = count * 3 + (word & 0xffffff) * 2;
    sum = (sum + data[i * 3] + data[i * 3 + 1] + data[at] + data[at + 1] + (word >>> 24)) | 0;
  }
  return sum;
}

function lookUp(table: PackedFeatureTable): number {
  // One object is refilled for each feature, so the loop doesn't measure allocation.
  const feature = PackedFeature.create();
  let sum = 0;
  for (let i = 0; i < count; i++) {
    const { elementId, subCategoryId, geometryClass } = table.getPackedFeature(i, feature);
    sum = (sum + elementId.lower + elementId.upper + subCategoryId.lower + subCategoryId.upper + geometryClass) | 0;
  }
  return sum;
}

function enumerate(table: PackedFeatureTable): number {
  let sum = 0;
  for (const { elementId, subCategoryId, geometryClass } of table.iterable(PackedFeature.createWithIndex())) {
    sum = (sum + elementId.lower + elementId.upper + subCategoryId.lower + subCategoryId.upper + geometryClass) | 0;
  }
  return sum;
}

test("1,000,000 features", async ({ bench }) => {
  const table = makeTable();
  // Wrapping to 32 bits after each feature keeps the sums exact, so they can be compared strictly.
  if (lookUp(table) !== readByHand(table) || enumerate(table) !== readByHand(table)) throw new Error("Wrong features");
  await bench("peer: sum up the words", () => void sumOfWords(table.data)).run();
  await bench("peer: read the features by hand", () => void readByHand(table)).run();
  await bench("look up each feature", () => void lookUp(table)).run();
  await bench("enumerate the features", () => void enumerate(table)).run();
});
