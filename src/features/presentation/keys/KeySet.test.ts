/*
 * Pins down how a `KeySet` stores, compares, serializes and splits keys. The tests share one
 * instance key and one node key, and vary them by spreading `wall` with another id. Keys are read
 * back by iteration, so the expected order matters too: instance keys come before the node key
 * here.
 */
import { describe, expect, test } from "vitest";
import type { NodeKey } from "./Key.ts";
import { KeySet } from "./KeySet.ts";

const wall = { className: "SampleBuilding:Wall", id: "0x1" };
const node: NodeKey = { type: "fixed", pathFromRoot: ["0:Walls"], nodeId: "Walls" };

describe("KeySet", () => {
  test("knows a class by any spelling of its name, and reports the last one", () => {
    const keys = new KeySet([
      wall,
      { className: "samplebuilding.wall", id: "0x2" },
      { classFullName: "A:B", id: "0x3" },
    ]);
    // The first wall was added with another spelling, yet it is reported with the one that came
    // second.
    expect([...keys]).toEqual([
      { className: "samplebuilding.wall", id: "0x1" },
      { className: "samplebuilding.wall", id: "0x2" },
      { className: "A.B", id: "0x3" },
    ]);
    expect(keys.has({ classFullName: "SAMPLEBUILDING.WALL", id: "0x1" })).toBe(true);
    expect(keys.delete({ className: "SampleBuilding.Wall", id: "0x1" }).size).toBe(2);
  });

  test("survives the way through JSON, with and without compressed ids", () => {
    const keys = new KeySet([wall, { ...wall, id: "0x20000000001" }, { className: "A.B", id: "0" }, node]);
    // Leaves a class without ids behind, which must not show up in the JSON: the two instance keys
    // expected below are those of the wall and of A.B.
    keys.add({ className: "A.C", id: "0x1" }).delete({ className: "A.C", id: "0x1" });
    const json = JSON.parse(JSON.stringify(keys));
    expect(json.instanceKeys).toHaveLength(2);
    expect([...KeySet.fromJSON(json)]).toEqual([...keys]);
    // Ids may also come as a plain list instead of one compressed text.
    expect([...KeySet.fromJSON({ instanceKeys: [["A:B", ["0x1", "0x2"]]], nodeKeys: [] })]).toHaveLength(2);
  });

  test("has another name after each change, and only then", () => {
    const keys = new KeySet();
    const names = [keys.guid];
    for (const change of [
      () => keys.add(wall),
      () => keys.add([wall, node], () => false),
      () => keys.add(node),
      () => keys.delete({ ...wall, id: "0x2" }),
      () => keys.delete(new KeySet([node])),
    ]) {
      change();
      names.push(keys.guid);
    }
    // The first entry has no predecessor and is compared with `undefined`, hence true. The two
    // that are false are the addition whose predicate refuses every key and the deletion of an id
    // the set lacks.
    expect(names.map((name, index) => name !== names[index - 1])).toEqual([true, true, false, true, false, true]);
  });

  test("compares with other sets by their keys", () => {
    const keys = new KeySet([wall, node]);
    const other = new KeySet([wall, { className: "A.B", id: "0x1" }]);
    // The wall is in both sets, which is enough for "any", but A.B is missing from `keys`, which
    // fails "all".
    expect([keys.hasKeySet(other, "all"), keys.hasKeySet(other, "any")]).toEqual([false, true]);
    // A class without ids counts for nothing.
    other.delete({ className: "A.B", id: "0x1" });
    expect([keys.hasKeySet(other, "all"), other.hasKeySet(keys, "all")]).toEqual([true, false]);
    // Duplicates in an array count: three entries don't match a set of two keys, though each of
    // them is in it.
    expect([keys.hasKeysArray([wall, node], "all"), keys.hasKeysArray([wall, node, node], "all")]).toEqual([
      true,
      false,
    ]);
  });

  // Three keys in batches of two give sizes 2 and 1. If all fit into one batch, the set itself is
  // handed out and not a copy, so a callback that changes its batch would change the set.
  test.each([
    [5, [3], true],
    [3, [3], true],
    [2, [2, 1], false],
    [1, [1, 1, 1], false],
  ])("is handed out in batches of %d", (batchSize, sizes, isItself) => {
    const keys = new KeySet([wall, { ...wall, id: "0x2" }, node]);
    const batches: KeySet[] = [];
    keys.forEachBatch(batchSize, (batch, index) => {
      batches[index] = batch;
    });
    expect(batches.map(({ size }) => size)).toEqual(sizes);
    expect(batches[0] === keys).toBe(isItself);
    expect(batches.flatMap((batch) => [...batch])).toEqual([...keys]);
    // An empty set has no batches, so the callback must not run even once.
    new KeySet().forEachBatch(batchSize, () => expect.unreachable());
  });
});
