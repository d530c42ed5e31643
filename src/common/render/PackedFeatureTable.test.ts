/*
 * Checks that features survive packing, unpacking and iteration, that several models can share a
 * table, and how the collecting table treats duplicates and its limit. It also covers when a table
 * counts as defined and how wide the array of animation node ids gets. Most cases pack the same
 * four features, while others lay out the words by hand.
 */
import { describe, expect, test } from "vitest";
import { BatchType } from "./BatchType.ts";
import { Feature } from "./Feature.ts";
import { MultiModelPackedFeatureTable } from "./MultiModelPackedFeatureTable.ts";
import { FeatureTable, PackedFeature, PackedFeatureTable, populateAnimationNodeIds } from "./PackedFeatureTable.ts";

/**
 * Ids that need both words, a class that fills the top byte, repeated ids and a feature of
 * defaults.
 */
const features = [
  new Feature("0x10000000001", "0x5", 3),
  new Feature("0x2", "0xffffffff00000001", 255 as never),
  new Feature("0x2", "0x5"),
  new Feature(),
];

function pack(...list: readonly Feature[]): PackedFeatureTable {
  const table = new FeatureTable(list.length, "0x12000000034");
  for (const feature of list) table.insert(feature);
  return PackedFeatureTable.pack(table);
}

describe("PackedFeatureTable", () => {
  test("gives the features back that were packed", () => {
    const table = pack(...features);
    expect([...table.unpack()]).toEqual(features);
    // Sub-categories are numbered by first appearance, so packing again in the same order gives
    // identical words.
    expect(PackedFeatureTable.pack(table.unpack()).data).toEqual(table.data);
    // Each entry is the same refilled object, so only the length tells anything here.
    const read = [...table.iterable(PackedFeature.createWithIndex())];
    expect(read).toHaveLength(4);
    // The index stays 0 although feature 1 was read, because only the iterator sets it.
    expect(table.getPackedFeature(1, PackedFeature.createWithIndex())).toEqual({
      elementId: { lower: 2, upper: 0 },
      subCategoryId: { lower: 1, upper: 0xffffffff },
      modelId: { lower: 0x34, upper: 0x120 },
      geometryClass: 255,
      animationNodeId: 0,
      index: 0,
    });
  });

  test("knows the model of each feature when there are several", () => {
    const elements = [1, 2, 3, 4].flatMap((id) => [id, 0, 0]);
    // Words 0 to 11 are the features, 12 and 13 the sub-category; the first model ends before
    // feature 1, the second before 4.
    const data = Uint32Array.from([...elements, 5, 0, ...[0x10, 0, 1], ...[0x20, 1, 4]]);
    const table = MultiModelPackedFeatureTable.create(data, "0x30", 4, BatchType.Primary, 1);
    expect([0, 1, 2, 3].map((i) => table.getFeature(i).modelId)).toEqual(["0x10", ...Array(3).fill("0x100000020")]);
    expect(table.getPackedFeature(0, PackedFeature.create()).modelId).toEqual({ lower: 0x10, upper: 0 });
    // With four sub-categories the models would start at word 12 + 8 = 20, the end of the data, so
    // none is found.
    expect(() => MultiModelPackedFeatureTable.create(data, "0x30", 4, BatchType.Primary, 4)).toThrow("which models");
  });

  test("shares equal features, and says when it is full", () => {
    const table = new FeatureTable(1);
    // The second insert succeeds in a full table because equal features are looked up first.
    expect([table.insert(new Feature("0x1")), table.insert(new Feature("0x1"))]).toEqual([0, 0]);
    expect(() => table.insert(new Feature("0x2"))).toThrow("full");
  });

  test("knows whether a feature is defined", () => {
    expect(pack().anyDefined).toBe(false);
    expect(pack(new Feature()).anyDefined).toBe(false);
    expect(pack(new Feature("0x1")).anyDefined).toBe(true);
    // Two features count as defined even with all ids 0.
    expect(new PackedFeatureTable(new Uint32Array(8), "0", 2).anyDefined).toBe(true);
  });

  test.each([
    [255, Uint8Array],
    [256, Uint16Array],
    [65536, Uint32Array],
  ])("animation node ids up to %i are %o", (maxNodeId, type) => {
    const table = pack(...features);
    const compute = ({ index }: { index: number }): number => (index === 2 ? maxNodeId : 0);
    expect(populateAnimationNodeIds(table, compute, maxNodeId)).toEqual(type.of(0, 0, maxNodeId, 0));
    // The array is created at the first id other than 0.
    expect(populateAnimationNodeIds(table, () => 0, maxNodeId)).toBeUndefined();
  });
});
