import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { pageConnection } from "#backend/state/pageConnection.ts";
import { PresentationIpcEvents, type UpdateInfo, type UpdateReport } from "#common/presentation/presentationChannel.ts";

/** The rulesets that pages have asked of each model that can change. */
const watchedRulesets = new WeakMap<VarnixDb, Set<string>>();

/** Notifies the page after each change of a model that what a ruleset shows of it may be different. */
export function reportUpdates(db: VarnixDb, rulesetId: string): void {
  if (!db.isBriefcaseDb()) return;
  let rulesets = watchedRulesets.get(db);
  if (!rulesets) {
    const watched = new Set<string>();
    const report = () => sendReport(db, watched);
    // Queries see changes only after they are saved.
    db.txns.onCommitted.addListener(report);
    db.txns.onChangesApplied.addListener(report);
    watchedRulesets.set(db, watched);
    rulesets = watched;
  }
  rulesets.add(rulesetId);
}

function sendReport(db: VarnixDb, rulesets: ReadonlySet<string>): void {
  const all: UpdateInfo = { content: "FULL", hierarchy: "FULL" };
  const report: UpdateReport = { [db.key]: Object.fromEntries(Array.from(rulesets, (id) => [id, all])) };
  pageConnection.notify(PresentationIpcEvents.Update, report);
}
