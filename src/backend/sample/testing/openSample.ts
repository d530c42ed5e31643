import { copyFileSync, existsSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { onTestFinished } from "vitest";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { registerCoreClasses } from "#backend/elements/registerCoreClasses.ts";
import { createSampleModel } from "#backend/sample/createSampleModel.ts";
import { StandaloneDb } from "#backend/sync/StandaloneDb.ts";

registerCoreClasses();

let folder: string | undefined;
let copies = 0;

/** A copy of the sample model for one test. The file is made once for all tests of a process. */
export function copySample(): string {
  if (!folder) {
    const created = mkdtempSync(join(tmpdir(), "sample-"));
    process.once("exit", () => rmSync(created, { recursive: true, force: true }));
    createSampleModel(join(created, "sample.qvf"));
    folder = created;
  }
  const path = join(folder, `copy-${++copies}.qvf`);
  copyFileSync(join(folder, "sample.qvf"), path);
  onTestFinished(() => rmSync(path, { force: true }));
  return path;
}

/** The same, open for writing until the test has finished. */
export function openSample(path = copySample()): StandaloneDb {
  const db = StandaloneDb.openFile(path);
  onTestFinished(() => {
    if (existsSync(path)) db.close();
  });
  return db;
}

/** The id of the sample's element with a label. */
export function findPart(db: VarnixDb, label: string): string {
  const [id] = db.queryEntityIds({ from: "FundoCore.PhysicalElement", where: `UserLabel='${label}'` });
  if (id === undefined) throw new Error(`The sample has no "${label}"`);
  return id;
}
