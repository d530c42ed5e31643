/*
 * Tests how ModelFiles looks after the sample model, on real files in a temporary folder for each
 * test. Resolving the sample's name is what creates, repairs or upgrades it, so the tests alter
 * the folder and then resolve the name again.
 */
import { mkdtempSync, readdirSync, rmSync, truncateSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import { sampleModelName } from "#common/host/sampleModelName.ts";
import { ModelFiles } from "./ModelFiles.ts";

test("a sample from an earlier host gets the schemas of this one", () => {
  const folder = mkdtempSync(join(tmpdir(), "models-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const files = new ModelFiles(folder);
  /** Runs in the file as it is handed out. */
  const inSample = <T>(run: (db: StandaloneDb) => T): T => {
    // Each call resolves the name anew, so the second one runs the upgrade on what the first has
    // left.
    const db = StandaloneDb.openFile(files.tryResolveFileName(sampleModelName) ?? "");
    try {
      return run(db);
    } finally {
      db.close();
    }
  };
  const version = inSample((db) => {
    const current = String(db.querySchemaVersionNumbers("Generic"));
    // Makes the schema look older than the one this host brings.
    db.nativeDb.connection.write("UPDATE ento_Schema SET VersionMinor=0 WHERE Name='Generic'");
    db.saveChanges();
    return current;
  });
  expect(inSample((db) => String(db.querySchemaVersionNumbers("Generic")))).toBe(version);
});

test("a damaged sample is made anew", () => {
  const folder = mkdtempSync(join(tmpdir(), "models-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const files = new ModelFiles(folder);
  // The first cut leaves a valid SQLite header without most of its pages, the second leaves no
  // database at all.
  const damages = [(path: string) => truncateSync(path, 200_000), (path: string) => writeFileSync(path, "no model")];
  // The first round damages nothing: it creates the file that the next ones need.
  for (const damage of [() => {}, ...damages]) {
    damage(join(folder, sampleModelName));
    const db = StandaloneDb.openFile(files.tryResolveFileName(sampleModelName) ?? "");
    expect(db.nativeDb.connection.readRow("PRAGMA quick_check")).toEqual(["ok"]);
    db.close();
  }
});

test("what a backend has left that was killed while it made the sample is deleted, and nothing else", () => {
  const folder = mkdtempSync(join(tmpdir(), "models-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const files = new ModelFiles(folder);
  // These names come close to those of unfinished samples, but one is a set-aside sample and the
  // other belongs to another model.
  const kept = [`${sampleModelName}.damaged`, "Tower.qvf.1.new"];
  const left = [`${sampleModelName}.1.new`, `${sampleModelName}.1.new-wal`, `${sampleModelName}.1.new-journal`];
  for (const name of [...kept, ...left]) writeFileSync(join(folder, name), "half");
  files.tryResolveFileName(sampleModelName);
  // Both sides are sorted, as the order of readdirSync isn't guaranteed.
  expect(readdirSync(folder).sort()).toEqual([...kept, sampleModelName].sort());
});
