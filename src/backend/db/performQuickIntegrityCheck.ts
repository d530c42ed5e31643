import type { VarnixDb } from "./VarnixDb.ts";

export interface QuickIntegrityCheckResultRow {
  /** What was checked, for people. */
  readonly check: string;
  readonly passed: boolean;
  readonly elapsedSeconds: number;
}

/**
 * Keyed by the check name in a row's first column. A name without an entry here is shown as it
 * stands.
 */
const displayNames: Readonly<Record<string, string>> = {
  file: "File structure",
  columns: "Columns of properties",
  class_ids: "Classes of instances",
  rows: "Rows of instances",
  navigation_ids: "Related elements",
  link_ids: "Ends of relationships",
};

/** Looks for faults of the file, as far as that is quick. */
export async function performQuickIntegrityCheck(db: VarnixDb): Promise<QuickIntegrityCheckResultRow[]> {
  const reader = db.createQueryReader("PRAGMA integrity_check ENTOSQLOPTIONS ENABLE_EXPERIMENTAL_FEATURES", undefined, {
    usePrimaryConn: true,
  });
  const results: QuickIntegrityCheckResultRow[] = [];
  for await (const row of reader) {
    const [check, result, elapsedSeconds] = row.toArray();
    results.push({
      check: displayNames[String(check)] ?? String(check),
      passed: Boolean(result),
      elapsedSeconds: Number(elapsedSeconds),
    });
  }
  return results;
}
