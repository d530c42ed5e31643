import { schemaLockId } from "#backend/db/access/LockControl.ts";
import { LockState } from "#common/element/LockState.ts";
import { SchemaState } from "#common/element/SchemaState.ts";
import { DomainOptions, ProfileOptions, type UpgradeOptions } from "#common/element/upgradeOptions.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { type NativeQvfDb, VarnixNative } from "#native/VarnixNative.ts";
import { getHub } from "./getHub.ts";
import { ServerBasedLocks } from "./ServerBasedLocks.ts";

/** Upgrades the schemas of a briefcase that isn't open, if it can't be opened otherwise. It takes the schema lock. */
export async function upgradeBriefcaseSchemas(fileName: string): Promise<SchemaState> {
  const open = (upgrade?: UpgradeOptions) => withFile(fileName, OpenMode.ReadWrite, () => {}, upgrade);
  const state = await findState(async () => open());
  if (state !== SchemaState.TooOld) return state;
  return findState(async () => {
    await acquireSchemaLock(fileName);
    open({ profile: ProfileOptions.Upgrade, domain: DomainOptions.Upgrade, schemaLockHeld: true });
  });
}

/** Opens a file and returns the state of its schemas. */
async function findState(openFile: () => Promise<void>): Promise<SchemaState> {
  try {
    await openFile();
    return SchemaState.UpToDate;
  } catch (error) {
    if (VarnixError.isError(error, VarnixStatus.VersionTooNew)) return SchemaState.TooNew;
    if (VarnixError.isError(error, VarnixStatus.VersionTooOld)) return SchemaState.TooOld;
    throw error;
  }
}

/** Takes the lock at the hub alone. The briefcase records it when it is opened. */
async function acquireSchemaLock(fileName: string): Promise<void> {
  const briefcase = withFile(fileName, OpenMode.Readonly, (db) => ({
    varnixId: db.getVarnixId(),
    briefcaseId: db.ids.briefcaseId,
    changeset: db.getCurrentChangeset(),
    isShared: db.queryLocalValue(ServerBasedLocks.localValue) !== undefined,
  }));
  if (briefcase.isShared) await getHub().acquireLocks(briefcase, new Map([[schemaLockId, LockState.Exclusive]]));
}

function withFile<T>(fileName: string, openMode: OpenMode, read: (db: NativeQvfDb) => T, upgrade?: UpgradeOptions): T {
  const db = new VarnixNative.QvfDb();
  try {
    db.openVarnix(fileName, openMode, upgrade);
    return read(db);
  } finally {
    db.closeFile();
  }
}
