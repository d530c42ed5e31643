import type { StateDb } from "#backend/sqlite/StateDb.ts";
import type { BriefcaseArg } from "./HubAccess.ts";

/** The copies of briefcases that have asked for locks, with the number under which each of them holds locks. */
export const copyTables = `
CREATE TABLE IF NOT EXISTS copies(id TEXT PRIMARY KEY, briefcaseId INT NOT NULL, holder INT NOT NULL, request INT NOT NULL) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS ix_copies ON copies(briefcaseId)`;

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
  isLate({ copy }: BriefcaseArg): boolean {
    const request = copy && this.db.readRow("SELECT request FROM copies WHERE id=?", copy.id)?.[0];
    return copy !== undefined && request !== undefined && Number(request) > copy.request;
  }

  private findHolder(briefcaseId: number, { id, origin }: NonNullable<BriefcaseArg["copy"]>): number {
    const find = (copyId: string) =>
      this.db.readRow("SELECT holder,request FROM copies WHERE id=? AND briefcaseId=?", copyId, briefcaseId);
    const known = find(id);
    if (known) return Number(known[0]);
    const replaced = origin && find(origin.id);
    // Nobody has used that one since: the briefcase has moved.
    if (replaced && Number(replaced[1]) <= origin.request) {
      this.db.write("can't note a copy of a briefcase", "DELETE FROM copies WHERE id=?", origin.id);
      return Number(replaced[0]);
    }
    const last = this.db.readRow("SELECT max(holder) FROM copies WHERE briefcaseId=?", briefcaseId)?.[0] ?? null;
    return last === null ? briefcaseId : Number(last) + holdersPerCopy;
  }
}
