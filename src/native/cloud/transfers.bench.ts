/*
 * Measures sending a 16 MB file through block storage in a folder and fetching it back, beside two
 * plain file copies of the same size as the yardstick. Both work on one source file, written once
 * before the tests.
 */
import { copyFileSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, test } from "vitest";
import { downloadBlocks, uploadBlocks } from "./databaseBlocks.ts";
import { FolderStorage } from "./FolderStorage.ts";

const folder = mkdtempSync(join(tmpdir(), "transfers-"));
const source = join(folder, "source");
const size = 16 * 1024 * 1024;
const blockSize = 4 * 1024 * 1024;

beforeAll(() => {
  const bytes = new Uint32Array(size / 4);
  // Wraps at 32 bits: 1 gives 1015568748, and so on. The content is the same in each run of the
  // benchmark, without long repeats.
  for (let i = 0, value = 1; i < bytes.length; i++) bytes[i] = value = Math.imul(value, 1664525) + 1013904223;
  writeFileSync(source, bytes);
});
afterAll(() => rmSync(folder, { recursive: true }));

test("16 MB through a container in a folder, there and back", async ({ bench }) => {
  let run = 0;
  await bench("ours", async () => {
    // A fresh name for each round.
    const target = join(folder, `ours${run++}`);
    const storage = new FolderStorage(target);
    const database = await uploadBlocks(storage, source, blockSize, new Set());
    await downloadBlocks(storage, database, blockSize, `${target}.db`);
    rmSync(target, { recursive: true });
    rmSync(`${target}.db`);
  }).run();
  await bench("peer: plain copies", () => {
    const target = join(folder, "plain");
    copyFileSync(source, target);
    copyFileSync(target, `${target}.db`);
    rmSync(target);
    rmSync(`${target}.db`);
  }).run();
});
