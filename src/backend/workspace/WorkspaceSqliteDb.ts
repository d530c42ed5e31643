import { SQLiteDb } from "#backend/sqlite/SQLiteDb.ts";
import { hostState } from "#backend/state/hostState.ts";
import type { SettingsContainer } from "./Setting.ts";

/** The file of a workspace database: named texts and bytes, and files that it has taken in. */
export class WorkspaceSqliteDb extends SQLiteDb {
  static readonly operations = [
    "updateSettingsResource",
    "removeString",
  ] as const satisfies readonly (keyof WorkspaceSqliteDb)[];

  static createNewDb(path: string): void {
    const db = new WorkspaceSqliteDb();
    db.createDb(path);
    db.createTable({ tableName: "strings", columns: "id TEXT PRIMARY KEY NOT NULL,value TEXT", addTimestamp: true });
    db.createTable({ tableName: "blobs", columns: "id TEXT PRIMARY KEY NOT NULL,value BLOB", addTimestamp: true });
    db.closeDb(true);
  }

  /** Keeps a dictionary of settings, in place of the one with this name. Refuses values that their schema doesn't allow. */
  updateSettingsResource(settings: SettingsContainer, name: string): void {
    for (const [settingName, value] of Object.entries(settings))
      hostState.settingsSchemas?.validateSetting(settingName, value);
    this.withSqliteStatement("REPLACE INTO strings(id,value) VALUES(?,?)", (statement) => {
      statement.bindValues([name, JSON.stringify(settings)]);
      statement.stepForWrite();
    });
  }

  /** One that isn't there is no error. */
  removeString(name: string): void {
    this.withSqliteStatement("DELETE FROM strings WHERE id=?", (statement) => {
      statement.bindString(1, name);
      statement.stepForWrite();
    });
  }
}
