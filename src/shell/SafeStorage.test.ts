/*
 * Exercises `SafeStorage` on real key files in a temporary folder, which is removed after the
 * tests. One test follows a single key file through creation, reuse and tampering; the other lets
 * worker threads race to create the same files.
 */
import { chmodSync, mkdtempSync, readdirSync, rmSync, statSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Worker } from "node:worker_threads";
import { afterAll, expect, test } from "vitest";
import { SafeStorage } from "./SafeStorage.ts";

const folder = mkdtempSync(join(tmpdir(), "storage-"));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

test("only the same key opens what was encrypted, and only unchanged", () => {
  const keyFile = join(folder, "keys/key");
  const secret = "clé 🔑";
  const encrypted = new SafeStorage(keyFile).encryptString(secret);
  // As after it was copied.
  chmodSync(keyFile, 0o644);
  expect(new SafeStorage(keyFile).decryptString(encrypted)).toBe(secret);
  // The temporary file that the key was linked from must be gone.
  expect(readdirSync(join(folder, "keys"))).toEqual(["key"]);
  if (process.platform !== "win32") expect(statSync(keyFile).mode & 0o777).toBe(0o600);

  const memory = new SafeStorage(keyFile);
  memory.useMemoryKey();
  expect(() => memory.decryptString(encrypted)).toThrow();
  // Flips the lowest bit of each byte in turn, so the 12 of the IV, the 16 of the tag and the
  // encrypted text are all covered.
  for (let i = 0; i < encrypted.length; i++) {
    const changed = Buffer.from(encrypted);
    changed[i] ^= 1;
    expect(() => new SafeStorage(keyFile).decryptString(changed), `byte ${i}`).toThrow();
  }
});

test("several that make the key file at the same moment use one key", async () => {
  const count = 2;
  const url = new URL("./SafeStorage.ts", import.meta.url).href;
  const files = Array.from({ length: 30 }, (_, i) => join(folder, `key${i}`));
  // One counter per file, 4 bytes each, shared by the workers.
  const arrived = new Int32Array(new SharedArrayBuffer(4 * files.length));
  // Each worker spins until `count` workers have reached the same file, so that they look for its
  // key at nearly the same time.
  const encryptAll = `const { parentPort, workerData: { url, files, arrived, count } } = require("node:worker_threads");
    import(url).then(({ SafeStorage }) => parentPort.postMessage(files.map((file, i) => {
      for (Atomics.add(arrived, i, 1); Atomics.load(arrived, i) < count; );
      return new SafeStorage(file).encryptString("secret");
    })));`;
  const run = () =>
    new Promise<Uint8Array[]>((resolve, reject) => {
      const worker = new Worker(encryptAll, { eval: true, workerData: { url, files, arrived, count } });
      worker.once("message", resolve).once("error", reject);
    });
  // A fresh storage reads the key from the file, so a worker that had encrypted with a key of its
  // own would fail here.
  for (const encrypted of await Promise.all(Array.from({ length: count }, run)))
    expect(encrypted.map((bytes, i) => new SafeStorage(files[i]).decryptString(bytes))).toEqual(
      files.map(() => "secret"),
    );
});
