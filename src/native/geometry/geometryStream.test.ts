import { getHeapStatistics } from "node:v8";
import { expect, test } from "vitest";
import { checkMemoryFor, packGeometry } from "./geometryStream.ts";

test("a stream that would take more than the memory of its thread is refused", () => {
  const usual = packGeometry({ geom: [{ pointString: [[0, 0, 0]] }] });
  const huge = new Uint8Array(getHeapStatistics().heap_size_limit / 10);
  huge[0] = usual?.[0] ?? 0;
  expect(() => checkMemoryFor(usual ?? huge)).not.toThrow();
  expect(() => checkMemoryFor(huge)).toThrow("there is memory for");
});
