import { chmodSync, mkdtempSync, readdirSync, rmSync, statSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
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
  expect(readdirSync(join(folder, "keys"))).toEqual(["key"]);
  if (process.platform !== "win32") expect(statSync(keyFile).mode & 0o777).toBe(0o600);

  const memory = new SafeStorage(keyFile);
  memory.useMemoryKey();
  expect(() => memory.decryptString(encrypted)).toThrow();
  for (let i = 0; i < encrypted.length; i++) {
    const changed = Buffer.from(encrypted);
    changed[i] ^= 1;
    expect(() => new SafeStorage(keyFile).decryptString(changed), `byte ${i}`).toThrow();
  }
});
