/*
 * Compares `LRUMap` with the lru-cache package as a cache that is filled on each miss, with the
 * same keys and limit.
 */
import { LRUCache } from "lru-cache";
import { test } from "vitest";
import { LRUMap } from "./LRUCache.ts";

const limit = 1000;

test.for<[string, number]>([
  ["all found", 900],
  ["most pushed out before they come again", 5000],
])("20,000 look-ups, %s", async ([, keyCount], { bench }) => {
  // 7919 is prime and divides neither count, so all keys come once before one repeats.
  const keys = Array.from({ length: 20_000 }, (_, i) => `key ${(i * 7919) % keyCount}`);
  const ours = new LRUMap<string, number>(limit);
  const peer = new LRUCache<string, number>({ max: limit });

  await bench("ours", () => {
    for (const key of keys) if (ours.get(key) === undefined) ours.set(key, 1);
  }).run();
  await bench("peer: lru-cache", () => {
    for (const key of keys) if (peer.get(key) === undefined) peer.set(key, 1);
  }).run();
});
