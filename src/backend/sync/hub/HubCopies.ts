import type { StateDb } from "#backend/sqlite/StateDb.ts";
import type { BriefcaseArg, BriefcaseCopy } from "./HubAccess.ts";

/** The copies of briefcases that have asked for locks, with the number under which each of them holds locks. */
export const copyTables = `
CREATE TABLE IF NOT EXISTS copies(briefcaseId INT NOT NULL, id TEXT NOT NULL, holder INT NOT NULL, request INT NOT NULL,
  PRIMARY KEY(briefcaseId,id)) WITHOUT ROWID`;

/** Briefcase ids have 24 bits. The first copy holds locks under the id itself, and others have the number of the copy above it. */
const holdersPerCopy = 2 ** 24;

export function toBriefcaseId(holder: number): number {
  return holder % holdersPerCopy;
}

/** Tells the copies of one briefcase apart, as when people have copied their profile to another computer. */
export class HubCopies {
  private readonly db: StateDb;

  constructor(db: StateDb) {
    this.db = db;
  }

  /** The numbers under which the copies of a briefcase hold locks. */
  findHolders(briefcaseId: number): number[] {
    const rows = this.db.readRows("SELECT holder FROM copies WHERE briefcaseId=?", briefcaseId);
    return [...new Set([briefcaseId, ...rows.map(([holder]) => Number(holder))])];
  }

  /** Notes a question of a copy, and returns the number under which it holds locks. Older programs don't say which copy asks. */
  note({ briefcaseId, copy }: BriefcaseArg): number {
    if (!copy) return briefcaseId;
    return this.db.transact(() => {
      const holder = this.findHolder(briefcaseId, copy);
      const sql = "INSERT OR REPLACE INTO copies(id,briefcaseId,holder,request) VALUES(?,?,?,?)";
      this.db.write("can't note a copy of a briefcase", sql, copy.id, briefcaseId, holder, copy.request);
      return holder;
    });
  }

  /** Whether a copy has asked for something else since it sent this: the network may deliver requests late, or twice. */
  isLate({ briefcaseId, copy }: BriefcaseArg): boolean {
    return copy !== undefined && (this.find(briefcaseId, copy.id)?.request ?? 0) > copy.request;
  }

  private find(briefcaseId: number, id: string): { readonly holder: number; readonly request: number } | undefined {
    const row = this.db.readRow("SELECT holder,request FROM copies WHERE briefcaseId=? AND id=?", briefcaseId, id);
    return row && { holder: Number(row[0]), request: Number(row[1]) };
  }

  private findHolder(briefcaseId: number, copy: BriefcaseCopy): number {
    const known = this.find(briefcaseId, copy.id);
    if (known) return known.holder;
    for (let { origin } = copy; origin; origin = origin.origin) {
      const replaced = this.find(briefcaseId, origin.id);
      if (!replaced) continue;
      if (replaced.request > origin.request) break;
      // Nobody has used that one since: the briefcase has moved.
      const sql = "DELETE FROM copies WHERE briefcaseId=? AND id=?";
      this.db.write("can't note a copy of a briefcase", sql, briefcaseId, origin.id);
      return replaced.holder;
    }
    const last = this.db.readRow("SELECT max(holder) FROM copies WHERE briefcaseId=?", briefcaseId)?.[0] ?? null;
    return last === null ? briefcaseId : Number(last) + holdersPerCopy;
  }
}
