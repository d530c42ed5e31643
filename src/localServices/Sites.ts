import type { StateDb } from "#backend/sqlite/StateDb.ts";

/** What is known of a project's site. Pins are kept by their layer. */
export type SiteRecordName =
  "boundary" | "layers" | `pins/${string}` | "photos" | "gis" | "gis/data" | "gis/options" | "crs";

/** Keeps what the maps of projects' sites show. */
export class Sites {
  private readonly db: StateDb;

  constructor(db: StateDb) {
    this.db = db;
  }

  read(daxelId: string, name: SiteRecordName): unknown {
    const row = this.db.readRow("SELECT value FROM sites WHERE daxelId=? AND name=?", daxelId, name);
    return row && JSON.parse(String(row[0]));
  }

  save(daxelId: string, name: SiteRecordName, value: unknown): void {
    const sql = "INSERT OR REPLACE INTO sites(daxelId,name,value) VALUES(?,?,?)";
    this.db.write("can't save what is known of a site", sql, daxelId, name, JSON.stringify(value));
  }

  delete(daxelId: string, name: SiteRecordName): void {
    const sql = "DELETE FROM sites WHERE daxelId=? AND name=?";
    this.db.write("can't forget what is known of a site", sql, daxelId, name);
  }
}
