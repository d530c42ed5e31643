/*
 * Counts how often `run` is called, to show when requests share a result.
 */
import { expect, test } from "vitest";
import { TileRequestMemoizer } from "./TileRequestMemoizer.ts";

test("a request is carried out once for all that ask at the same time, and anew for whoever asks later", async () => {
  let count = 0;
  const requests = new TileRequestMemoizer({
    operationName: "count",
    makeKey: ({ treeId }) => treeId,
    stringify: ({ treeId }) => treeId,
    describe: () => ({}),
    timeout: () => 60_000,
    run: async () => ++count,
  });
  const ask = () => requests.perform({ tokenProps: { key: "", varnixId: "" }, treeId: "0x1" });
  // Both simultaneous calls share the first run and get 1. Its entry is then forgotten, so the
  // last call gets 2.
  expect([await Promise.all([ask(), ask()]), await ask()]).toEqual([[1, 1], 2]);
});
