/*
 * Creates an empty model in a temporary folder and imports a schema made of the given items, for
 * tests that need classes of their own. The test cleans up by itself, so this has to be called
 * while one is running.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { onTestFinished } from "vitest";
import { registerCoreClasses } from "#backend/elements/registerCoreClasses.ts";
import { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import type { SchemaProps } from "#schema/json/SchemaProps.ts";

/** A new model with a schema "Own", open until the test has finished. */
export function openOwnModel(items: Readonly<Record<string, object>>): StandaloneDb {
  registerCoreClasses();
  const folder = mkdtempSync(join(tmpdir(), "own-"));
  const db = StandaloneDb.createEmpty(join(folder, "own.qvf"), { rootSubject: { name: "Own" } });
  // Registered before the import, so that the folder also goes when the items are refused.
  onTestFinished(() => {
    db.close();
    rmSync(folder, { recursive: true, force: true });
  });
  // Lets the items refer to classes of FundoCore, such as a base class.
  const references = [{ name: "FundoCore", version: "1.0.0" }];
  db.nativeDb.importSchemas([{ name: "Own", alias: "own", version: "1.0.0", references, items } as SchemaProps]);
  db.saveChanges();
  return db;
}
