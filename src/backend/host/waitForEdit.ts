import { setTimeout } from "node:timers/promises";
import type { BriefcaseDb } from "#backend/sync/BriefcaseDb.ts";
import { findFailedApp } from "#common/host/nameFailedApp.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { ChangeSetStatus } from "#core/errors/ChangeSetStatus.ts";

/** In milliseconds. */
const usualPatience = 5000;
const interval = 20;

/**
 * Waits until apps have saved what they are changing: a model has one edit at a time. Call this before people's own changes.
 * Throws when it takes long; the error's `app` is the id of the app, where that is known.
 */
export async function waitForEdit(db: BriefcaseDb, patience: number = usualPatience): Promise<void> {
  const end = performance.now() + patience;
  while (db.isOpen && (db.activeTxn || db.nativeDb.hasUnsavedChanges())) {
    if (performance.now() >= end) {
      const message = "An app is still changing the model: try again when it has finished";
      const app = findFailedApp(db.activeTxn?.origin);
      throw Object.assign(new VarnixError(ChangeSetStatus.HasUncommittedChanges, message), { app });
    }
    await setTimeout(interval);
  }
}
