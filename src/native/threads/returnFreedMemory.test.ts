import { expect, test } from "vitest";
import { returnFreedMemory } from "./returnFreedMemory.ts";

test.runIf(process.platform === "linux")("freed memory goes back although some between is still in use", () => {
  const pieces = Array.from({ length: 20_000 }, () => new Uint8Array(5000).fill(1).buffer);
  const kept = pieces.filter((_, i) => i % 1000 === 999);
  // Moving a buffer into an empty one frees it, most of them at once.
  for (const piece of pieces) if (!kept.includes(piece)) piece.transfer(0);
  const before = process.memoryUsage.rss();
  returnFreedMemory();
  expect(before - process.memoryUsage.rss()).toBeGreaterThan(10e6);
  expect(kept.every(({ byteLength }) => byteLength === 5000)).toBe(true);
});
