import { mkdir, mkdtempDisposable, readdir, readFile, rm, utimes, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { describe, expect, test, vi } from "vitest";
import { CacheHandler } from "./CacheHandler.ts";

type Names = string[];

function openCache(folder: string): CacheHandler<Names> {
  return new CacheHandler<Names>(join(folder, "cache.json"), { getDefaultValue: () => [], validate: Array.isArray });
}

const add = (name: string) => (names: Names) => [...names, name];

describe("CacheHandler", () => {
  test.each([
    ["valid", '["a"]', ["a"], true],
    ["empty", "", [], true],
    ["broken by hand", '["a", /* mine */ "b",]', ["a", "b"], true],
    ["cut off", '["a", "b', [], false],
    ["not JSON", "hello", [], false],
    ["of another form", '{"a": 1}', [], false],
  ])("reads a file that is %s", async (_, text, expected, isKept) => {
    await using folder = await mkdtempDisposable(join(tmpdir(), "lumaro-"));
    await writeFile(join(folder.path, "cache.json"), text);
    expect(await openCache(folder.path).getCached()).toEqual(expected);
    expect(await readdir(folder.path)).toEqual(isKept ? ["cache.json"] : []);
  });

  test("keeps the updates of all writers", async () => {
    await using folder = await mkdtempDisposable(join(tmpdir(), "lumaro-"));
    const writers = [openCache(folder.path), openCache(folder.path), openCache(folder.path)];
    const names = Array.from({ length: 12 }, (_, i) => `name ${i}`);
    await Promise.all(
      names.map((name, i) => {
        const writer = writers[i % writers.length];
        writer.update(add(name));
        return writer.flushCache();
      }),
    );
    const written: Names = JSON.parse(await readFile(join(folder.path, "cache.json"), "utf8"));
    expect(written.sort()).toEqual(names.sort());
    expect(await readdir(folder.path)).toEqual(["cache.json"]);
  });

  test("keeps updates that can't be written for the next attempt", async () => {
    await using folder = await mkdtempDisposable(join(tmpdir(), "lumaro-"));
    const cache = openCache(folder.path);
    await mkdir(join(folder.path, "cache.json"));
    cache.pendingUpdates.push(add("first"));
    expect(await cache.flushCache()).toBeUndefined();
    await rm(join(folder.path, "cache.json"), { recursive: true });
    cache.pendingUpdates.push(add("second"));
    expect(await cache.flushCache()).toEqual(["first", "second"]);
  });

  test("takes over the lock of a process that died", async () => {
    await using folder = await mkdtempDisposable(join(tmpdir(), "lumaro-"));
    const lock = join(folder.path, "cache.json.lock");
    await mkdir(lock);
    await utimes(lock, 0, Date.now() / 1000 - 21);
    const cache = openCache(folder.path);
    cache.pendingUpdates.push(add("a"));
    expect(await cache.flushCache()).toEqual(["a"]);
  });

  test("writes updates that come close together at once, two seconds after the first", async () => {
    await using folder = await mkdtempDisposable(join(tmpdir(), "lumaro-"));
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    try {
      const cache = openCache(folder.path);
      cache.update(add("a"));
      vi.advanceTimersByTime(500);
      cache.update(add("b"));
      vi.advanceTimersByTime(1499);
      expect(cache.pendingUpdates).toHaveLength(2);
      vi.advanceTimersByTime(1);
      expect(cache.pendingUpdates).toHaveLength(0);
      expect(await cache.flushCache()).toEqual(["a", "b"]);
    } finally {
      vi.useRealTimers();
    }
  });
});
