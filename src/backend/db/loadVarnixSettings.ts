import { EditTxn } from "#backend/db/txn/EditTxn.ts";
import { SettingsPriority } from "#backend/workspace/SettingsPriority.ts";
import { Workspace } from "#backend/workspace/WorkspaceImpl.ts";
import { isSettingsContainer } from "#common/host/Setting.ts";
import type { VarnixDb } from "./VarnixDb.ts";

/** Adds the dictionaries that a model file holds to the model's settings. One that can't be read is left out. */
export function loadVarnixSettings(db: VarnixDb): void {
  if (!db.isOpen) return;
  db.withSqliteStatement("SELECT Name,StrData FROM qo_Prop WHERE Namespace=?", (statement) => {
    statement.bindString(1, EditTxn.settingNamespace);
    while (statement.nextRow()) {
      const name = statement.getValueString(0);
      try {
        const settings: unknown = JSON.parse(statement.getValueString(1));
        if (!isSettingsContainer(settings)) throw new Error("expected an object of settings");
        db.workspace.settings.addDictionary({ name, priority: SettingsPriority.varnix }, settings);
      } catch (error) {
        Workspace.exceptionDiagnosticFn(error);
      }
    }
  });
}
