import { closeSync, mkdirSync, openSync, readdirSync, readFileSync, readSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { Base64EncodedString } from "#common/Base64EncodedString.ts";
import { DbOpcode } from "#core/database/DbOpcode.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { ChangesetCursor } from "#native/changeset/ChangesetCursor.ts";
import type { EntoFile } from "#native/schema/EntoFile.ts";
import { readSchemaProps } from "#native/schema/readSchemaProps.ts";
import type { SchemaProps } from "#schema/json/SchemaProps.ts";
import type { InstancePatch } from "./InstancePatch.ts";
import { readInstancePatches } from "./readInstancePatches.ts";
import type { TxnChanges, TxnProps } from "./TxnStore.ts";

const schemasFolder = "schemas";
const dataFolder = "instances";
const dataFileName = "changes.json";
/** In bytes. */
const pieceSize = 2 ** 20;

/**
 * Files that say what local transactions have done, whatever tables and ids the schemas of the model lead to: a folder
 * for each, with the schemas that it imported and the instances that it changed. They serve a merge that brings other
 * schemas.
 */
export class TxnArchive {
  readonly folder: string;

  constructor(folder: string) {
    this.folder = folder;
  }

  folderOf(txnId: Id64String): string {
    return join(this.folder, txnId);
  }

  schemasFolderOf(txnId: Id64String): string {
    return join(this.folderOf(txnId), schemasFolder);
  }

  dataFolderOf(txnId: Id64String): string {
    return join(this.folderOf(txnId), dataFolder);
  }

  /** Writes the files of a transaction. The model file is as the transaction has left it. */
  write(file: EntoFile, { id, type }: TxnProps, { changes }: TxnChanges): void {
    rmSync(this.folderOf(id), { recursive: true, force: true });
    if (type === "Schema") this.writeSchemas(file, id, changes);
    mkdirSync(this.dataFolderOf(id), { recursive: true });
    const output = openSync(join(this.dataFolderOf(id), dataFileName), "w");
    try {
      // `writeSync` may write a part only, when the disk is nearly full.
      let text = "[\n";
      for (const patch of readInstancePatches(file, changes)) {
        text += `${JSON.stringify(patch, Base64EncodedString.replacer)},\n`;
        if (text.length < pieceSize) continue;
        writeFileSync(output, text);
        text = "";
      }
      writeFileSync(output, `${text}]\n`);
    } finally {
      closeSync(output);
    }
  }

  private writeSchemas({ connection }: EntoFile, txnId: Id64String, changes: Uint8Array): void {
    const folder = this.schemasFolderOf(txnId);
    mkdirSync(folder, { recursive: true });
    const cursor = new ChangesetCursor(changes);
    while (cursor.next()) {
      if (cursor.table.name !== "ento_Schema" || cursor.opcode === DbOpcode.Delete) continue;
      const id = cursor.keyValue(0) as bigint;
      const name = String(connection.readRow("SELECT Name FROM ento_Schema WHERE Id=?", id)?.[0]);
      writeFileSync(join(folder, `${name}.json`), JSON.stringify(readSchemaProps(connection, name)));
    }
  }

  /** The files of the schemas that a transaction has imported. Throws when it has no such folder. */
  findSchemaFiles(txnId: Id64String): string[] {
    const folder = this.schemasFolderOf(txnId);
    return readdirSync(folder).map((name) => join(folder, name));
  }

  readSchemas(txnId: Id64String): SchemaProps[] {
    return this.findSchemaFiles(txnId).map((path) => JSON.parse(readFileSync(path, "utf8")));
  }

  /** The instances that a transaction has changed, one after the other. */
  *readPatches(txnId: Id64String): Generator<InstancePatch, void> {
    for (const line of readLines(join(this.dataFolderOf(txnId), dataFileName)))
      if (line !== "" && line !== "[" && line !== "]")
        yield JSON.parse(line.trim().replace(/,$/, ""), Base64EncodedString.reviver);
  }
}

function* readLines(path: string): Generator<string, void> {
  const input = openSync(path, "r");
  try {
    const piece = Buffer.allocUnsafe(pieceSize);
    /** The beginning of a line whose end hasn't been read yet. */
    let begun: Buffer[] = [];
    for (let size = readSync(input, piece); size > 0; size = readSync(input, piece)) {
      let start = 0;
      for (let end = piece.indexOf(10); end >= 0 && end < size; end = piece.indexOf(10, start)) {
        yield Buffer.concat([...begun, piece.subarray(start, end)]).toString();
        begun = [];
        start = end + 1;
      }
      begun.push(Buffer.from(piece.subarray(start, size)));
    }
    yield Buffer.concat(begun).toString();
  } finally {
    closeSync(input);
  }
}
