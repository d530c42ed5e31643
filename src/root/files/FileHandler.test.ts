import { mkdtempDisposable, readdir, readFile, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { FileHandler } from "./FileHandler.ts";
import { JSONFileHandler } from "./JSONFileHandler.ts";

const encryption = {
  encrypt: (text: string) => Buffer.from(text).toString("base64"),
  decrypt(text: string): string {
    if (!/^[A-Za-z0-9+/=]*$/.test(text)) throw new Error("not encrypted");
    return Buffer.from(text, "base64").toString();
  },
};

test("reads what it wrote, encrypted on disk", async () => {
  await using folder = await mkdtempDisposable(join(tmpdir(), "lumaro-"));
  const file = new JSONFileHandler(join(folder.path, "file.json"), { encryption });
  await file.write({ key: "secret" });
  expect(await readFile(file.path, "utf8")).not.toContain("secret");
  expect(file.readSync()).toEqual({ key: "secret" });
  await writeFile(file.path, "{}");
  await expect(file.read()).rejects.toMatchObject({ kind: "file-encryption-error" });
});

test("writes recovered data back and keeps the damaged file as a backup", async () => {
  await using folder = await mkdtempDisposable(join(tmpdir(), "lumaro-"));
  const file = new JSONFileHandler(join(folder.path, "file.json"));
  await writeFile(file.path, "{a: 1,}");
  expect(await file.read()).toEqual({ a: 1 });
  expect(JSON.parse(await readFile(file.path, "utf8"))).toEqual({ a: 1 });
  expect(await readFile(`${file.path}.bak`, "utf8")).toBe("{a: 1,}");
});

test("refuses to write anything but text without a transform", async () => {
  await using folder = await mkdtempDisposable(join(tmpdir(), "lumaro-"));
  const file = new FileHandler<unknown>({ path: join(folder.path, "file") });
  await expect(file.write(5)).rejects.toMatchObject({
    kind: "file-invalid-data-error",
    details: { received: "number" },
  });
  expect(await readdir(folder.path)).toEqual([]);
});
