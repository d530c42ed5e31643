import { closeOnFailure, type OpenDbOptions, openQvfDb } from "#backend/db/openQvfDb.ts";
import { VarnixDb } from "#backend/db/VarnixDb.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import {
  type CreateModelFileProps,
  type NativeCloudContainer,
  type NativeQvfDb,
  VarnixNative,
} from "#native/VarnixNative.ts";
import { CheckpointManager, type CheckpointProps } from "./CheckpointManager.ts";
import { RefreshV2CheckpointSas } from "./RefreshV2CheckpointSas.ts";
import { V2CheckpointManager } from "./V2CheckpointManager.ts";

export interface CreateSnapshotOptions {
  /** Adds views on closing that show the instances to any SQLite tool. */
  readonly createClassViews?: boolean;
}

/** In milliseconds: by then, the page has read what it needs to show the model. */
const restartDelay = 10 * 60_000;

/** A model at one point of its history: written while it is made, and read from then on. */
export class SnapshotDb extends VarnixDb {
  static readonly onOpen = new QoEvent<(path: string, options: OpenDbOptions) => void>();
  static readonly onOpened = new QoEvent<(db: SnapshotDb) => void>();
  private createClassViewsOnClose = false;
  private restartTimer: NodeJS.Timeout | undefined;
  /** Renews the token of the container that the model was opened from. */
  private renewAccess: ((userToken: string) => Promise<void>) | undefined;

  /** Makes a new file, to be written until it is closed. Refuses a path that exists. */
  static createEmpty(path: string, props: CreateModelFileProps, options: CreateSnapshotOptions = {}): SnapshotDb {
    VarnixNative.createModelFile(path, props);
    const db = SnapshotDb.make(openQvfDb(path, OpenMode.ReadWrite));
    db.createClassViewsOnClose = options.createClassViews === true;
    return db;
  }

  static openFile(path: string, options: OpenDbOptions = {}): SnapshotDb {
    SnapshotDb.onOpen.raiseEvent(path, options);
    const db = SnapshotDb.make(openQvfDb(path, OpenMode.Readonly, options), options.key);
    SnapshotDb.onOpened.raiseEvent(db);
    return db;
  }

  /** Opens a shared model as it was after a changeset. */
  static async attachAndOpenCheckpoint(checkpoint: CheckpointProps): Promise<SnapshotDb> {
    return (await attachAndOpen(checkpoint)).db;
  }

  /** Like `attachAndOpenCheckpoint`, for a client that may go on reading for long. */
  static async openCheckpointFromRpc(checkpoint: CheckpointProps): Promise<SnapshotDb> {
    const { container, db } = await attachAndOpen(checkpoint);
    if (checkpoint.daxelId) db.daxelId = checkpoint.daxelId;
    try {
      CheckpointManager.validateCheckpointGuids(checkpoint, db);
    } catch (error) {
      db.close();
      throw error;
    }
    db.restartTimer = setTimeout(() => db.nativeDb.restartDefaultTxn(), restartDelay).unref();
    if (container) {
      const refresher = new RefreshV2CheckpointSas(container.accessToken, checkpoint.reattachSafetySeconds);
      db.renewAccess = async (accessToken) => {
        // A request without a user goes on with the access that the model was opened with.
        const userAccess = accessToken === "" ? {} : { accessToken };
        const requestToken = () => V2CheckpointManager.requestToken({ ...checkpoint, ...userAccess });
        container.accessToken = (await refresher.renewIfDue(requestToken)) ?? container.accessToken;
      };
    }
    return db;
  }

  override async refreshContainerForRpc(userToken: string): Promise<void> {
    await this.renewAccess?.(userToken);
  }

  private static make(nativeDb: NativeQvfDb, key?: string): SnapshotDb {
    return closeOnFailure(nativeDb, () => {
      const ownKey = `${nativeDb.getVarnixId()}:${nativeDb.getCurrentChangeset().id}`;
      return new SnapshotDb({ nativeDb, key: key ?? ownKey });
    });
  }

  protected override beforeClose(): void {
    super.beforeClose();
    clearTimeout(this.restartTimer);
    if (!this.createClassViewsOnClose) return;
    // Without them, it can still be closed.
    this.createClassViewsOnClose = false;
    if (this.nativeDb.createClassViewsInDb() !== CorvaneStatus.SUCCESS)
      throw new VarnixError(VarnixStatus.SQLiteError, "Error creating class views");
    this.saveChanges();
  }
}

async function attachAndOpen(
  checkpoint: CheckpointProps,
): Promise<{ readonly db: SnapshotDb; readonly container?: NativeCloudContainer }> {
  const { dbName, container } = await CheckpointManager.attach(checkpoint);
  const db = SnapshotDb.openFile(dbName, { key: CheckpointManager.getKey(checkpoint), container });
  await db.loadWorkspaceSettings();
  return { db, container };
}
