import { SQLiteDb } from "#backend/sqlite/SQLiteDb.ts";
import { hostState } from "#backend/state/hostState.ts";
import {
  isSettingsContainer,
  SETTING_CHANGES_NAME,
  type SettingChange,
  type SettingsContainer,
} from "#common/host/Setting.ts";

/** The file of a workspace database: named texts and bytes, and files that it has taken in. */
export class WorkspaceSqliteDb extends SQLiteDb {
  static readonly operations = [
    "updateSettingsResource",
    "changeSettings",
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
    this.writeSettings(settings, name);
  }

  /**
   * Changes single settings of a dictionary, which is made if need be; `null` takes a setting away. Keeps who changed
   * each last. Refuses values that their schema doesn't allow.
   */
  changeSettings(changes: SettingsContainer, name: string, user?: string): void {
    const settings = new Map(Object.entries(this.readSettings(name)));
    const lastChanges = new Map(Object.entries(settings.get(SETTING_CHANGES_NAME) ?? {}));
    const change: SettingChange = { user, time: new Date().toISOString() };
    for (const [settingName, value] of Object.entries(changes))
      if (value === null || value === undefined) {
        settings.delete(settingName);
        lastChanges.delete(settingName);
      } else {
        hostState.settingsSchemas?.validateSetting(settingName, value);
        settings.set(settingName, value);
        lastChanges.set(settingName, { ...change });
      }
    settings.set(SETTING_CHANGES_NAME, Object.fromEntries(lastChanges));
    this.writeSettings(Object.fromEntries(settings), name);
  }

  private readSettings(name: string): SettingsContainer {
    const text = this.withSqliteStatement("SELECT value FROM strings WHERE id=?", (statement) => {
      statement.bindString(1, name);
      return statement.nextRow() ? statement.getValueString(0) : "{}";
    });
    const settings: unknown = JSON.parse(text);
    if (!isSettingsContainer(settings)) throw new Error(`"${name}" has no settings`);
    return settings;
  }

  private writeSettings(settings: SettingsContainer, name: string): void {
    this.withSqliteStatement("REPLACE INTO strings(id,value) VALUES(?,?)", (statement) => {
      statement.bindValues([name, JSON.stringify(settings)]);
      statement.stepForWrite();
    });
  }

  /** Does nothing when there is none. */
  removeString(name: string): void {
    this.withSqliteStatement("DELETE FROM strings WHERE id=?", (statement) => {
      statement.bindString(1, name);
      statement.stepForWrite();
    });
  }
}
