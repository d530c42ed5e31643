/*
 * Writes changeset files into a fresh temporary folder, alters their bytes by hand where a case
 * needs it, and reads them back. The helper that writes a file also tells where its header ends,
 * so that a test can exchange the header or the packed changes and keep the rest.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { basename, dirname, join } from "node:path";
import { brotliCompressSync } from "node:zlib";
import { expect, onTestFinished, test } from "vitest";
import { ChangesetType } from "#common/element/ChangesetProps.ts";
import { readChangesetFile, writeChangesetFile } from "./changesetFile.ts";

/**
 * The description takes one character but two bytes in UTF-8, so a header length counted in
 * characters would cut the JSON short.
 */
const header = {
  parentId: "",
  changesType: ChangesetType.Regular,
  description: "ä",
  briefcaseId: 2,
  tableChanges: [],
};

/** Returns the bytes of a changeset file, and where its header ends. */
function write(path: string, changes: Uint8Array): readonly [bytes: Buffer, headerEnd: number] {
  writeChangesetFile(path, header, changes);
  const bytes = readFileSync(path);
  return [bytes, 8 + bytes.readUInt32LE(4)];
}

function makePath(): string {
  const folder = mkdtempSync(join(tmpdir(), "changeset-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  return join(folder, "1.changes");
}

test("a small file can't unpack to more than fits into the memory, but what was written can always be read", () => {
  const path = makePath();
  // One byte above the 2 ** 26 that any file may unpack to, so the ratio of 100 decides. Zeros
  // pack to far less than the 671089 bytes this needs, and the writer fills the gap with blanks
  // after the header.
  const changes = Buffer.alloc(2 ** 26 + 1);
  const [bytes, headerEnd] = write(path, changes);
  expect(readChangesetFile(path).changes.length).toBe(changes.length);
  const text = bytes.toString("utf8", 8, headerEnd).trimEnd();
  const length = Buffer.alloc(4);
  length.writeUInt32LE(Buffer.byteLength(text));
  writeFileSync(path, Buffer.concat([bytes.subarray(0, 4), length, Buffer.from(text), bytes.subarray(headerEnd)]));
  expect(() => readChangesetFile(path)).toThrow("would unpack to");
});

test("files of older hubs, which Brotli packed, still open", () => {
  const path = makePath();
  const changes = Buffer.from("changes".repeat(20));
  const [bytes, headerEnd] = write(path, changes);
  // Brotli's bytes don't begin with the mark of Zstandard, which is how the reader tells them
  // apart. The header can stay, as the unpacked size is still 140.
  writeFileSync(path, Buffer.concat([bytes.subarray(0, headerEnd), brotliCompressSync(changes)]));
  expect(readChangesetFile(path)).toMatchObject({ ...header, changes });
});

test("a file that can't be written leaves nothing behind", () => {
  const path = makePath();
  // A file can't be renamed onto a folder, so writing fails only after the bytes are in the ".new"
  // file, which then has to go.
  mkdirSync(path);
  expect(() => write(path, new Uint8Array())).toThrow();
  expect(readdirSync(dirname(path))).toEqual([basename(path)]);
});
