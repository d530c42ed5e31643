import { readFileSync, statSync, writeFileSync } from "node:fs";
import { extname } from "node:path";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { SqliteConnection } from "./SqliteConnection.ts";

/** What a database tells of a file that it holds. */
export interface EmbeddedFile {
  /** In bytes. */
  readonly size: number;
  /** When the file was last changed, in milliseconds since 1970. */
  readonly date: number;
  /** Without its point; may be empty. */
  readonly fileExt: string;
}

const table =
  "qo_File(Name TEXT PRIMARY KEY, Size INT NOT NULL, Date INT NOT NULL, Ext TEXT NOT NULL, Data BLOB NOT NULL)";

/** Takes in a file of the disk under a name; what was there under this name is replaced. */
export function embedFile(connection: SqliteConnection, name: string, source: string, fileExt?: string): void {
  const data = readFileSync(source);
  const date = Math.round(statSync(source).mtimeMs);
  connection.write(`CREATE TABLE IF NOT EXISTS ${table}`);
  connection.write(
    "REPLACE INTO qo_File VALUES(?,?,?,?,?)",
    name,
    data.length,
    date,
    fileExt ?? extname(source).slice(1),
    data,
  );
}

/** `undefined` when the database holds no such file. */
export function queryEmbeddedFile(connection: SqliteConnection, name: string): EmbeddedFile | undefined {
  const row = hasFiles(connection) && connection.readRow("SELECT Size,Date,Ext FROM qo_File WHERE Name=?", name);
  return row ? { size: Number(row[0]), date: Number(row[1]), fileExt: String(row[2]) } : undefined;
}

/** Writes a file to the disk. The target must not exist yet, its folder must. */
export function extractEmbeddedFile(connection: SqliteConnection, name: string, target: string): void {
  const data = hasFiles(connection) && connection.readRow("SELECT Data FROM qo_File WHERE Name=?", name)?.[0];
  if (!(data instanceof Uint8Array)) throw new CorvaneError(VarnixStatus.NotFound, `There is no embedded file ${name}`);
  writeFileSync(target, data, { flag: "wx" });
}

function hasFiles(connection: SqliteConnection): boolean {
  return connection.readRow("SELECT 1 FROM sqlite_schema WHERE name='qo_File'") !== undefined;
}
