import { setTimeout } from "node:timers/promises";
import type { BriefcaseDb } from "#backend/sync/BriefcaseDb.ts";
import { findFailedApp } from "#common/host/nameFailedApp.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { ChangeSetStatus } from "#core/errors/ChangeSetStatus.ts";

/** How long people's own changes wait for those of apps, and how often to check, in milliseconds. */
const usualPatience = 5000;
const interval = 20;

/**
 * Waits until apps have saved what they have changed. Call this before people undo or exchange changes. Throws when it takes
 * long; the error's `app` is the id of the app, where that is known.
 */
export function waitForSave(db: BriefcaseDb, patience?: number): Promise<void> {
  return waitWhile(() => db.nativeDb.hasUnsavedChanges(), db, patience);
}

/** Also waits for the end of an edit that has changed nothing yet: a model has one at a time. Call this before people's own. */
export function waitForEdit(db: BriefcaseDb, patience?: number): Promise<void> {
  return waitWhile(() => db.activeTxn !== undefined || db.nativeDb.hasUnsavedChanges(), db, patience);
}

async function waitWhile(isBusy: () => boolean, db: BriefcaseDb, patience: number = usualPatience): Promise<void> {
  const end = performance.now() + patience;
  while (db.isOpen && isBusy()) {
    if (performance.now() >= end) {
      const message = "An app is still changing the model: try again when it has finished";
      const app = findFailedApp(db.activeTxn?.origin);
      throw Object.assign(new VarnixError(ChangeSetStatus.HasUncommittedChanges, message), { app });
    }
    await setTimeout(interval);
  }
}
