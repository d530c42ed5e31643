/*
 * Gives the first parse worker a script that throws on every message, and checks that the tile is
 * ready all the same after exactly one failure.
 */
import { expect, test, vi } from "vitest";
import { AppServices } from "#frontend/AppServices.ts";
import { showBoxes } from "#frontend/tools/testing/showBoxes.ts";

test("a model appears although the worker fails that reads its first tile", async () => {
  const { Worker } = globalThis;
  const broken = URL.createObjectURL(new Blob(["onmessage = () => { throw new Error('No memory') }"]));
  let [starts, failures] = [0, 0];
  vi.stubGlobal(
    "Worker",
    class extends Worker {
      constructor(script: URL, options?: WorkerOptions) {
        // The name is compared first, so workers of other kinds don't count as starts.
        const isFirst = options?.name === "parse-vxtl-worker" && starts++ === 0;
        super(isFirst ? broken : script, options);
        if (!isFirst) return;
        this.addEventListener("error", (event) => {
          failures++;
          // Keeps the expected error from being reported as uncaught.
          event.preventDefault();
        });
      }
    },
  );
  const { viewport, close } = await showBoxes({ "0x21": [0, 0, 0] });
  expect([failures, AppServices.tileAdmin.getTilesForUser(viewport)?.ready.size]).toEqual([1, 1]);
  await close();
  vi.unstubAllGlobals();
});
