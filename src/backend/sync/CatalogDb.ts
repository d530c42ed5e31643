/*
 * Publishes catalogs as versions in cloud containers, and opens them for reading or editing from a
 * container or a local file. An edit in a container needs a fixed order of calls: take the write
 * lock, create a version or open one for editing, close the catalog, and release the lock, which
 * uploads the changes unless they are abandoned. These steps meet in the container object that the
 * writeable cache keeps for each id, because the lock is looked up on that object. Readers go
 * through the other cache, with tokens for reading. Each way of opening a catalog ends in
 * `makeCatalog`, which checks the file before it wraps it.
 */
import { closeOnFailure, type OpenDbOptions, openQvfDb } from "#backend/db/openQvfDb.ts";
import { VarnixDb } from "#backend/db/VarnixDb.ts";
import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import { hostState } from "#backend/state/hostState.ts";
import { CloudCaches } from "#backend/workspace/cloud/CloudCaches.ts";
import { CloudSqlite } from "#backend/workspace/cloud/CloudSqlite.ts";
import { DbAccess } from "#backend/workspace/cloud/DbAccess.ts";
import { BriefcaseIdValue } from "#common/element/BriefcaseIdValue.ts";
import { CloudSqliteError } from "#common/errors/CloudSqliteError.ts";
import type {
  CatalogContainerProps,
  CatalogInfo,
  CatalogManifest,
  CatalogVersion,
  NewCatalogContainerArgs,
  NewCatalogVersionArgs,
  OpenCatalogArgs,
} from "#common/ipc/CatalogFunctions.ts";
import { VarnixNotFoundResponse } from "#common/rpc/RpcControlResponse.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { Guid } from "#core/ids/Guid.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { NativeCloudCache, NativeCloudContainer, NativeQvfDb } from "#native/VarnixNative.ts";
import { StandaloneDb } from "./StandaloneDb.ts";

const defaultCatalogName = "catalog-db";
const manifestValue = "CatalogManifest";

/** There is one cache for reading and one for writing, so that their access tokens stay apart. */
interface CatalogCache extends NativeCloudCache {
  /**
   * Connected containers by their id. `getCatalogContainerObj` fills the map, and a container
   * stays in it after its catalogs are closed.
   */
  readonly catalogContainers: Map<string, NativeCloudContainer>;
  /**
   * Decides whether tokens are requested for writing or for reading.
   */
  readonly writeable: boolean;
}

interface CatalogDbArgs {
  readonly nativeDb: NativeQvfDb;
  /**
   * Without a key the constructor makes a new Guid, so two openings of the same version don't
   * collide.
   */
  readonly key?: string;
  /** The full name in the container, or the path of a file. */
  readonly fullName: string;
  /**
   * Missing for a local file, and also while `createNewContainer` prepares the file it is going to
   * upload.
   */
  readonly cloudContainer?: NativeCloudContainer;
}

/** An open catalog: a model with content that is used again and again. */
export class CatalogDbImpl extends StandaloneDb {
  readonly cloudContainer: NativeCloudContainer | undefined;
  private readonly fullName: string;

  constructor({ nativeDb, key = Guid.createValue(), fullName, cloudContainer }: CatalogDbArgs) {
    // The mode follows from how the native file was really opened, so the two can't disagree.
    const openMode = nativeDb.isReadonly ? OpenMode.Readonly : OpenMode.ReadWrite;
    super({ nativeDb, key, openMode, briefcaseId: BriefcaseIdValue.Unassigned });
    this.fullName = fullName;
    this.cloudContainer = cloudContainer;
  }

  /**
   * Works as a type guard: after a check with `true`, the compiler allows the methods of the
   * editable class.
   */
  isEditable(): this is EditableCatalogDbImpl {
    return false;
  }

  /** `undefined` for a file that was never published. */
  getManifest(): CatalogManifest | undefined {
    const text = this.nativeDb.queryLocalValue(manifestValue);
    return text === undefined ? undefined : JSON.parse(text);
  }

  getVersion(): string {
    // The version is taken from the name under which the catalog was opened, not from its content.
    // A name whose version isn't valid is left to `validateDbVersion`.
    return CloudSqlite.validateDbVersion(CloudSqlite.parseDbFileName(this.fullName).version);
  }

  getInfo(): CatalogInfo {
    return { manifest: this.getManifest(), version: this.getVersion() };
  }
}

/** A catalog that can be changed. It keeps no transactions, and its manifest names the last editor. */
export class EditableCatalogDbImpl extends CatalogDbImpl {
  override isEditable(): this is EditableCatalogDbImpl {
    return true;
  }

  /**
   * Replaces the whole manifest. Whoever wants to change one field has to pass the others along,
   * as `beforeClose` does.
   */
  updateCatalogManifest(manifest: CatalogManifest): void {
    this.nativeDb.saveLocalValue(manifestValue, JSON.stringify(manifest));
  }

  /**
   * Runs while the native file is still open, since both the manifest and the transactions are
   * written through it. An error in the steps after the call of `super` is logged and doesn't keep
   * the catalog from closing.
   */
  protected override beforeClose(): void {
    // Only what is saved can be without transactions.
    super.beforeClose();
    try {
      const manifest = this.getManifest();
      // A local file has no lock and so no known editor, and a catalog without a manifest doesn't
      // get one here. In both cases the transactions are still deleted.
      if (manifest && this.cloudContainer) {
        // The name is the one given to `acquireWriteLock`. The lock must therefore still be held
        // when the catalog closes: close first, release afterwards.
        const lastEditedBy = CloudSqlite.getWriteLockHeldBy(this.cloudContainer);
        this.updateCatalogManifest({ ...manifest, lastEditedBy });
      }
      this.nativeDb.txns.deleteAllTxns();
    } catch (error) {
      // The content is saved, which is what matters.
      Logger.logException(BackendLoggerCategory.VarnixDb, error);
    }
  }
}

/** Catalogs in containers, in versions that stay as they were published, and in local files. */
export const CatalogDb = {
  /** Publishes a model file as the first version of a catalog. */
  async createNewContainer(args: NewCatalogContainerArgs): Promise<CatalogContainerProps> {
    const { dbName = defaultCatalogName, daxelId, label, description, manifest, localCatalogFile, version } = args;
    // Checked before the container is created, so that a bad name doesn't leave an empty container
    // behind.
    CloudSqlite.validateDbName(dbName);
    const metadata = { label, description, containerType: "catalogVarnix" };
    const props = await DbAccess.createBlobContainer({ scope: { daxelId }, metadata });
    // This opens the caller's own file, not a copy: the manifest is written into it, and its
    // transactions are deleted when it closes.
    const catalog = makeCatalog(localCatalogFile, OpenMode.ReadWrite, {}, EditableCatalogDbImpl);
    catalog.updateCatalogManifest(manifest);
    // The file has to be closed before the upload, so that the manifest is in it and no connection
    // is writing to it. No container was passed, so closing adds no `lastEditedBy`, and a first
    // version has none.
    catalog.close();
    const accessToken = await CloudSqlite.requestToken({ ...props, accessLevel: "write" });
    const container = CloudSqlite.createCloudContainer({ ...props, writeable: true, accessToken });
    await container.initialize({ blockSize: 4 * 1024 * 1024 });
    await container.connect(getCatalogCache(true));
    try {
      // The version becomes part of the name, which is how several versions of one catalog lie
      // side by side in a container.
      const database = { dbName: CloudSqlite.makeSemverName(dbName, version), localFileName: localCatalogFile };
      await CloudSqlite.withWriteLock({ user: hostState.userMoniker ?? "initialize", container }, () =>
        CloudSqlite.transferDb("upload", container, database),
      );
    } finally {
      // This container object isn't put into `catalogContainers`, so it is detached here whether
      // the upload worked or not. A later `acquireWriteLock` connects an object of its own.
      container.disconnect({ detach: true });
    }
    const { baseUri, containerId, storageType } = props;
    return { baseUri, containerId, storageType };
  },

  async acquireWriteLock(args: { readonly containerId: string; readonly username: string }): Promise<void> {
    // The object comes from the map of the writeable cache, so `openEditable` and
    // `createNewVersion` find the lock on the same object later.
    const container = await getCatalogContainerObj(getCatalogCache(true), args.containerId);
    await container.acquireWriteLock(args.username);
  },

  async releaseWriteLock(args: { readonly containerId: string; readonly abandon?: boolean }): Promise<void> {
    const container = await getCatalogContainerObj(getCatalogCache(true), args.containerId);
    // The upload comes first, while the lock still keeps other writers out. If it fails, the error
    // leaves this method before the release, and the lock stays held for another try.
    if (!args.abandon) await container.uploadChanges();
    await container.releaseWriteLock();
  },

  async openReadonly(args: OpenCatalogArgs): Promise<CatalogDbImpl> {
    const { containerId, dbName = defaultCatalogName, syncWithCloud, key } = args;
    // Without a container, `dbName` is the path of a file, and the version isn't looked at.
    if (containerId === undefined) return makeCatalog(dbName, OpenMode.Readonly, { key }, CatalogDbImpl);
    const container = await getCatalogContainerObj(getCatalogCache(false), containerId);
    // Versions that others have published since the container was connected may be missed without
    // this step, so it has to come before the query for a version.
    if (syncWithCloud) await CloudSqlite.lookForChanges(container);
    // `version` may be a range: with 1.0.0 and 1.1.0 in the container, `^1.0.0` gives the full
    // name of 1.1.0. The default name is put in after the spread, so that a missing `dbName` is
    // filled.
    const fullName = CloudSqlite.querySemverMatch(container, { ...args, dbName });
    await container.load(fullName);
    return makeCatalog(fullName, OpenMode.Readonly, { key, container }, CatalogDbImpl);
  },

  /** A catalog in a container takes the write lock. */
  async openEditable(args: OpenCatalogArgs): Promise<EditableCatalogDbImpl> {
    const { containerId, dbName = defaultCatalogName, key } = args;
    if (containerId === undefined) return makeCatalog(dbName, OpenMode.ReadWrite, { key }, EditableCatalogDbImpl);
    // Fails before a version is looked up or opened when the lock isn't held.
    const container = await getLockedContainer(containerId, "open for editing");
    const fullName = CloudSqlite.querySemverMatch(container, { ...args, dbName });
    await container.edit(fullName);
    return makeCatalog(fullName, OpenMode.ReadWrite, { key, container }, EditableCatalogDbImpl);
  },

  async createNewVersion(
    args: NewCatalogVersionArgs,
  ): Promise<{ readonly oldDb: CatalogVersion; readonly newDb: CatalogVersion }> {
    const container = await getLockedContainer(args.containerId, "create a new version");
    // A caller may name only the version to start from, or nothing at all. The name of the catalog
    // is filled in either way, and the other fields of `fromDb` are kept.
    const fromDb = { ...args.fromDb, dbName: args.fromDb?.dbName ?? defaultCatalogName };
    return CloudSqlite.createNewDbVersion(container, { ...args, fromDb });
  },

  /** The open catalog with a key. */
  findCatalogByKey(key: string): CatalogDbImpl {
    // The lookup covers open models of other kinds too. One that isn't a catalog is answered as
    // not found instead of being returned under a wrong type.
    const db = VarnixDb.findByKey(key);
    if (!(db instanceof CatalogDbImpl)) throw new VarnixNotFoundResponse(`${db.pathName} is no catalog`);
    return db;
  },
} as const;

/**
 * Opens the native file and wraps it in the given class. If the check or the constructor throws,
 * `closeOnFailure` closes the native file, which would otherwise stay open without an owner.
 */
function makeCatalog<Db extends CatalogDbImpl>(
  fullName: string,
  openMode: OpenMode,
  options: OpenDbOptions,
  CatalogClass: new (args: CatalogDbArgs) => Db,
): Db {
  const nativeDb = openQvfDb(fullName, openMode, options);
  const { key, container: cloudContainer } = options;
  return closeOnFailure(nativeDb, () => {
    StandaloneDb.checkStandalone(nativeDb, fullName);
    return new CatalogClass({ nativeDb, key, fullName, cloudContainer });
  });
}

function getCatalogCache(writeable: boolean): CatalogCache {
  const cache = CloudCaches.getCache({ cacheName: writeable ? "writeable-catalogs" : "catalogs" });
  // The same name leads to the same cache, so the two properties are added on the first call only.
  // Adding a new map each time would lose the connected containers and their locks.
  if ("catalogContainers" in cache) return cache as CatalogCache;
  const withContainers = CloudSqlite.addHiddenProperty(
    cache,
    "catalogContainers",
    new Map<string, NativeCloudContainer>(),
  );
  return CloudSqlite.addHiddenProperty(withContainers, "writeable", writeable);
}

/**
 * Returns the one container object that a cache uses for an id, and connects it on first use. An
 * id that the service doesn't know ends in a not-found error.
 */
async function getCatalogContainerObj(cache: CatalogCache, containerId: string): Promise<NativeCloudContainer> {
  const known = cache.catalogContainers.get(containerId);
  if (known) return known;
  const { writeable } = cache;
  const accessLevel = writeable ? "write" : "read";
  const requestToken = async () => {
    // The user token is fetched anew for each request, because this function also runs much later,
    // when the container needs a new token.
    const userToken = await hostState.getAccessToken();
    return CloudSqlite.getBlobService().requestToken({ containerId, accessLevel, userToken });
  };
  const answer = await requestToken();
  if (!answer) throw new VarnixNotFoundResponse(`There is no container ${containerId}`);
  const { baseUri, provider: storageType, token: accessToken } = answer;
  // The container is used for as long as the host runs, which is longer than a token lasts.
  const tokenFn = async () => (await requestToken())?.token ?? "";
  const place = { baseUri, containerId, storageType, writeable };
  const container = CloudSqlite.createCloudContainer({ ...place, accessToken, tokenFn });
  await container.connect(cache);
  // Stored only after the connection stands, so a failed request or connection is tried again by
  // the next call.
  cache.catalogContainers.set(containerId, container);
  return container;
}

async function getLockedContainer(containerId: string, operation: string): Promise<NativeCloudContainer> {
  const container = await getCatalogContainerObj(getCatalogCache(true), containerId);
  // Only the lock of this process's writeable container counts. A lock held elsewhere under the
  // same user name doesn't help here.
  if (!container.hasWriteLock)
    CloudSqliteError.throwError("write-lock-not-held", {
      message: `The write lock must be held to ${operation}`,
      containerId,
    });
  return container;
}
