import { flushCompileCache } from "node:module";
import { OpenMode } from "#core/database/OpenMode.ts";
import { QvfDb } from "#native/QvfDb.ts";
import { insertPart } from "./modelContent.ts";
import { redo, undo } from "./undo.ts";

// Run as a process of its own, with the path of a model file: saves transactions until somebody ends it, ten seconds at
// most. Each adds as many parts as the last, and counts itself; some are undone and redone.

export const partsInTxn = 10;
export const counter = { namespace: "test", name: "count" };

if (process.argv[1] === import.meta.filename) {
  // A killed process keeps nothing for the next one by itself.
  flushCompileCache();
  const db = new QvfDb();
  db.openVarnix(process.argv[2], OpenMode.ReadWrite);
  const end = performance.now() + 10_000;
  for (let txn = Number(db.properties.queryString(counter) ?? 0); performance.now() < end; txn++) {
    for (let part = 0; part < partsInTxn; part++) insertPart(db, 0x1000 + txn * partsInTxn + part, part);
    db.properties.save(counter, String(txn + 1));
    db.saveChanges();
    if (txn % 4 === 0) {
      undo(db, 2);
      while (redo(db) === 0);
    }
    process.stdout.write(".");
  }
}
