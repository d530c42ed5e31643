import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { brotliCompressSync } from "node:zlib";
import { expect, onTestFinished, test } from "vitest";
import { ChangesetType } from "#common/element/ChangesetProps.ts";
import { readChangesetFile, writeChangesetFile } from "./changesetFile.ts";

test("files of older hubs, which Brotli packed, still open", () => {
  const folder = mkdtempSync(join(tmpdir(), "changeset-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const path = join(folder, "1.changes");
  const changes = Buffer.from("changes".repeat(20));
  const header = {
    parentId: "",
    changesType: ChangesetType.Regular,
    description: "ä",
    briefcaseId: 2,
    tableChanges: [],
  };
  writeChangesetFile(path, header, changes);
  const bytes = readFileSync(path);
  const headerEnd = 8 + bytes.readUInt32LE(4);
  writeFileSync(path, Buffer.concat([bytes.subarray(0, headerEnd), brotliCompressSync(changes)]));
  expect(readChangesetFile(path)).toMatchObject({ ...header, changes });
});
