/*
 * Checks that a file survives the sudden death of a process that writes it. `crash` runs a writer
 * in a process of its own and kills it at a random moment; the test then opens the file here and
 * compares the counter that the writer keeps with the rows and transactions in the file. Four
 * files go through this side by side, and each round goes on with what the last one left.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { OpenMode } from "#core/database/OpenMode.ts";
import { createModelFile } from "#native/createModelFile.ts";
import { QvfDb } from "#native/QvfDb.ts";
import { counter, partsInTxn } from "./testing/keepWriting.ts";
import { insertModel } from "./testing/modelContent.ts";
import { redo } from "./testing/undo.ts";

let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "crash-"));
});
afterEach(() => rmSync(folder, { recursive: true }));

/** Ends a process at some moment while it writes the file. */
async function crash(path: string): Promise<void> {
  const script = join(import.meta.dirname, "testing", "keepWriting.ts");
  const env = { ...process.env, NODE_COMPILE_CACHE: join(folder, "compiled") };
  const writer = spawn(process.execPath, [script, path], { env, stdio: ["ignore", "pipe", "inherit"] });
  // Listens before anything is awaited, as an exit that came earlier would be missed. It also ends
  // the race below when the writer stops without output; the signal then isn't SIGKILL, and the
  // test fails instead of hanging.
  const ended = once(writer, "exit");
  await Promise.race([once(writer.stdout, "data"), ended]);
  await new Promise((resolve) => setTimeout(resolve, Math.random() * 10));
  writer.kill("SIGKILL");
  const [, signal] = await ended;
  expect(signal).toBe("SIGKILL");
}

test("a file whose writer is killed again and again has all of each transaction or nothing", {
  timeout: 300_000,
}, async () => {
  const lane = async (number: number) => {
    const path = join(folder, `${number}.qvf`);
    createModelFile(path, { rootSubject: { name: "Site" } });
    const db = new QvfDb();
    db.openVarnix(path, OpenMode.ReadWrite);
    db.resetBriefcaseId(2);
    insertModel(db);
    db.saveChanges();
    db.closeFile();
    let saved = 0;
    for (let round = 0; round < 6; round++) {
      await crash(path);
      db.openVarnix(path, OpenMode.ReadWrite);
      const count = Number(db.properties.queryString(counter));
      const undone = db.txns.store.readAll(true).length;
      const rows = (table: string) => Number(db.connection.readRow(`SELECT count(*) FROM ${table}`)?.[0]);
      const parts = count * partsInTxn;
      expect([rows("fundo_GeometricElement3d"), rows("fundo_Geometry"), rows("qvf_Spatial")]).toEqual([
        parts,
        parts,
        parts,
      ]);
      // The one more is the transaction with the model, saved before the first round.
      expect(db.txns.store.readAll(false).length).toBe(count + 1);
      expect(count + undone).toBeGreaterThan(saved);
      saved = count + undone;
      // Brings back what the writer had undone, so that the next one starts from the count in
      // `saved`.
      while (redo(db) === 0);
      expect(db.connection.readRows("PRAGMA integrity_check")).toEqual([["ok"]]);
      db.closeFile();
    }
  };
  await Promise.all([1, 2, 3, 4].map(lane));
});
