import { copyFileSync } from "node:fs";
import { openLargeBuilding } from "#backend/presentation/testing/openLargeBuilding.ts";

/** Makes a model file of the sample building many times over, with this many parts in models of their own. */
export function createLargeBuilding(path: string, partCount: number): void {
  const { db, close } = openLargeBuilding(partCount);
  try {
    db.saveChanges();
    copyFileSync(db.pathName, path);
  } finally {
    close();
  }
}
