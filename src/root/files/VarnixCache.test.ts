/*
 * Adds models to the cache, flushes it to a real file in a temporary folder, damages that file by
 * hand, and expects later reads to take up what is on disk without the broken entries.
 */
import { mkdtempDisposable, readdir, readFile, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { VarnixCache } from "./VarnixCache.ts";

afterEach(() => {
  vi.unstubAllEnvs();
});

test("remembers opened models, most recent first, and leaves out damaged entries", async () => {
  await using folder = await mkdtempDisposable(join(tmpdir(), "lumaro-"));
  vi.stubEnv("LUMARO_IN_E2E_TESTS_TEMP_DIR", folder.path);
  const open = (daxelId: string, varnixId: string) =>
    VarnixCache.addVarnix(
      { daxelId, displayName: `Project ${daxelId}`, daxelNumber: "1" },
      { varnixId, displayName: varnixId, description: "", bimFiles: { default: `/models/${varnixId}` } },
    );
  // Opening a in x again moves both to the end: the file then holds y before x, and in x the model
  // c before a. Reads reverse that.
  for (const [daxelId, varnixId] of [
    ["x", "a"],
    ["y", "b"],
    ["x", "c"],
    ["y", "d"],
    ["x", "a"],
  ]) {
    open(daxelId, varnixId);
  }
  // The host may end while the updates are being written: its end waits for them.
  void VarnixCache.getCachedDaxels();
  await VarnixCache.flushCache();

  const path = join(folder.path, "v99", "varnixCache.json");
  const contents = JSON.parse(await readFile(path, "utf8"));
  // Costs y this one model, whereas z below lacks texts of its own and is dropped whole.
  contents.y.varnixs.b.bimFiles = null;
  contents.z = { daxelId: 3 };
  await writeFile(path, JSON.stringify(contents));

  expect((await VarnixCache.getCachedDaxels()).map((daxel) => daxel.daxelId)).toEqual(["x", "y"]);
  expect((await VarnixCache.getCachedVarnixs("x")).map((varnix) => varnix.varnixId)).toEqual(["a", "c"]);
  expect((await VarnixCache.getCachedVarnixs("y")).map((varnix) => varnix.varnixId)).toEqual(["d"]);
  expect(await readdir(join(folder.path, "v99"))).toEqual(["varnixCache.json"]);
});
