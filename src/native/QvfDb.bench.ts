/*
 * Times opening, reading and closing a model file in both modes, next to a bare SQLite open with
 * one query on the same file, which gives a floor to compare with. A second test times making a
 * file from nothing.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { afterAll, beforeAll, test } from "vitest";
import { OpenMode } from "#core/database/OpenMode.ts";
import { createModelFile } from "./createModelFile.ts";
import { QvfDb } from "./QvfDb.ts";

let folder: string;
let path: string;

beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), "qvf-"));
  path = join(folder, "model.qvf");
  createModelFile(path, { rootSubject: { name: "Bridge" } });
});
afterAll(() => rmSync(folder, { recursive: true }));

test("open a model file, read its properties and schemas, close it", async ({ bench }) => {
  // Returns the function to be timed, so that each run pays for a new `QvfDb` and a full open and
  // close.
  const open = (mode: OpenMode) => () => {
    const db = new QvfDb();
    db.openVarnix(path, mode);
    db.getVarnixProps();
    db.schemas.findClass("FundoCore", "Element");
    db.closeFile();
  };
  await bench("for reading", open(OpenMode.Readonly)).run();
  await bench("for writing", open(OpenMode.ReadWrite)).run();
  await bench("peer: bare SQLite", () => {
    const db = new DatabaseSync(path);
    db.prepare("SELECT CodeValue FROM fundo_Element").get();
    db.close();
  }).run();
});

test("make a model file", async ({ bench }) => {
  const made = join(folder, "made.qvf");
  await bench("with all schemas", () => {
    createModelFile(made, { rootSubject: { name: "Bridge" } });
    // Belongs to the timed run: `createModelFile` refuses a path that exists, so the next run
    // needs it gone.
    rmSync(made);
  }).run();
});
