import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { CloudSqlite, type ContainerProps } from "#backend/workspace/cloud/CloudSqlite.ts";
import { type CreateContainerArgs, DbAccess } from "#backend/workspace/cloud/DbAccess.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Guid } from "#core/ids/Guid.ts";
import { type NativeQvfDb, schemaSyncProperty, VarnixNative } from "#native/VarnixNative.ts";
import type { SchemaProps } from "#schema/json/SchemaProps.ts";
import { findNewSchemas, SchemaSyncDb } from "./SchemaSyncDb.ts";

/** An open model, or the file of one that may be closed. */
export type VarnixOrFile = VarnixDb | { readonly fileName: string };

export interface LocalSyncProps {
  /** Missing when the model doesn't share its schemas. */
  readonly containerProps?: ContainerProps;
  /** The cache to use for the container in place of the usual one. */
  readonly testCacheName?: string;
}

export interface CreateSchemaSyncContainerArgs {
  readonly varnix: VarnixDb;
  readonly label?: string;
  readonly description?: string;
}

const dbName = "SchemaSyncDb";
const testCacheValue = "schemaSyncTestCache";

/** The schemas in one container. */
class CloudAccess extends DbAccess<SchemaSyncDb> {
  constructor(props: ContainerProps, cacheName?: string) {
    super({ dbType: SchemaSyncDb, props, dbName, cacheName });
  }

  /** Makes a container with no schemas yet. */
  static createNewContainer({ scope, metadata }: CreateContainerArgs): Promise<ContainerProps> {
    const typed = { ...metadata, containerType: "schema-sync" };
    return DbAccess._createNewContainer({ scope, metadata: typed, dbType: SchemaSyncDb, dbName });
  }

  /** Runs an import into a model that has all of the shared schemas, and shares what it has brought. */
  importTogether(varnix: VarnixDb, importMore: () => void): Promise<void> {
    return this.withLockedDb({ operationName: "importSchemas" }, () => {
      importNewSchemas(varnix, this.db.getSchemas());
      importMore();
      this.db.saveSchemas(readNewSchemas(varnix, this.db.getSchemas()));
    });
  }
}

interface SharedAccess {
  readonly access: CloudAccess;
  readonly key: string;
  referenceCount: number;
}

const accessByKey = new Map<string, SharedAccess>();
const sharedByAccess = new Map<CloudAccess, SharedAccess>();

/** Runs a read on an open model, or on a closed file, which is open meanwhile. */
function readFromVarnix<T>(varnixOrFile: VarnixOrFile, operation: (nativeDb: NativeQvfDb) => T): T {
  if ("nativeDb" in varnixOrFile) return operation(varnixOrFile.nativeDb);
  const nativeDb = new VarnixNative.QvfDb();
  nativeDb.openVarnix(varnixOrFile.fileName, OpenMode.Readonly);
  try {
    return operation(nativeDb);
  } finally {
    nativeDb.closeFile();
  }
}

function readLocalSyncProps(varnixOrFile: VarnixOrFile): LocalSyncProps {
  return readFromVarnix(varnixOrFile, (nativeDb) => {
    const text = nativeDb.properties.queryString(schemaSyncProperty);
    const testCacheName = nativeDb.queryLocalValue(testCacheValue);
    return { containerProps: text === undefined ? undefined : parseContainerProps(text), testCacheName };
  });
}

/** What can't be read doesn't count as missing: the copy would import schemas for itself alone. */
function parseContainerProps(text: string): ContainerProps {
  try {
    return JSON.parse(text);
  } catch (error) {
    const reason = error instanceof Error ? error.message : error;
    throw new VarnixError(
      DbResult.QO_SQLITE_CORRUPT,
      `Varnix names a SchemaSyncDb container but the property cannot be read: ${reason}`,
    );
  }
}

/** Whether the copies of the model share their schemas. */
function isEnabled(varnixOrFile: VarnixOrFile): boolean {
  return readLocalSyncProps(varnixOrFile).containerProps !== undefined;
}

/** The access that all who work with the model's shared schemas use. Each gives it back with `releaseCloudAccess`. */
function getCloudAccess(varnixOrFile: VarnixOrFile): CloudAccess {
  const { containerProps, testCacheName } = readLocalSyncProps(varnixOrFile);
  if (!containerProps) throw new VarnixError(DbResult.QO_SQLITE_ERROR, "The Varnix does not share its schemas");
  const { baseUri, containerId } = containerProps;
  const key = JSON.stringify([baseUri, containerId, testCacheName]);
  let shared = accessByKey.get(key);
  if (!shared) {
    // A read may be followed by a write.
    const tokenFn = () => CloudSqlite.requestToken({ baseUri, containerId, accessLevel: "write" });
    const access = new CloudAccess({ ...containerProps, writeable: true, tokenFn }, testCacheName);
    shared = { access, key, referenceCount: 0 };
    accessByKey.set(key, shared);
    sharedByAccess.set(access, shared);
  }
  shared.referenceCount++;
  return shared.access;
}

/** The last one to give an access back closes it. */
async function releaseCloudAccess(access: CloudAccess): Promise<void> {
  const shared = sharedByAccess.get(access);
  if (shared) {
    if (--shared.referenceCount > 0) return;
    sharedByAccess.delete(access);
    if (accessByKey.get(shared.key) === shared) accessByKey.delete(shared.key);
  }
  await access.close();
}

/** Makes a container for the schemas of a model. It goes when the model is deleted. */
async function createContainerForVarnix(args: CreateSchemaSyncContainerArgs): Promise<ContainerProps> {
  const { daxelId, varnixId, name } = args.varnix;
  if (!daxelId || daxelId === Guid.empty)
    throw new VarnixError(
      DbResult.QO_SQLITE_ERROR,
      "Cannot create a SchemaSync container for an Varnix that has no Daxel",
    );
  const { label = `SchemaSync for ${name}`, description } = args;
  return CloudAccess.createNewContainer({ scope: { daxelId, varnixId }, metadata: { label, description } });
}

/**
 * Starts sharing the schemas of a model's copies through a container. The others learn of it with the model's next
 * changes.
 */
async function initializeForVarnix(args: {
  readonly varnix: VarnixDb;
  readonly containerProps: ContainerProps;
}): Promise<void> {
  const { baseUri, containerId, storageType } = args.containerProps;
  // The token is only sent to this store.
  const text = JSON.stringify({ baseUri, containerId, storageType });
  withEditTxn(args.varnix, "share schemas", (txn) => txn.saveFileProperty(schemaSyncProperty, text));
  await updateDbSchema(args.varnix);
  if (args.varnix.isBriefcaseDb()) args.varnix.initializeSharedElementReservations();
}

/**
 * Brings the schemas of a model in line with the shared ones, and the other way round: of each schema, both have the
 * newer version then. Does nothing for a model that shares none.
 */
async function updateDbSchema(varnix: VarnixDb): Promise<void> {
  if (!isEnabled(varnix)) return;
  const access = getCloudAccess(varnix);
  try {
    const shared = await access.reader.getSchemas();
    importNewSchemas(varnix, shared);
    const own = readNewSchemas(varnix, shared);
    if (own.length > 0) await access.writeLocker.saveSchemas(own);
  } finally {
    await releaseCloudAccess(access);
  }
}

/**
 * Runs an import of schemas into a model that shares them, and shares these too. Others wait meanwhile: no two copies
 * get different schemas of one name and version.
 */
async function withSharedSchemas(varnix: VarnixDb, importMore: () => void): Promise<void> {
  if (varnix.nativeDb.hasUnsavedChanges())
    throw new VarnixError(VarnixStatus.BadRequest, "Cannot import shared schemas while there are unsaved changes");
  const access = getCloudAccess(varnix);
  try {
    await access.importTogether(varnix, importMore);
  } finally {
    await releaseCloudAccess(access);
  }
}

/** Takes over what the model lacks, or has in an older version. */
function importNewSchemas(varnix: VarnixDb, shared: readonly SchemaProps[]): void {
  const missing = findNewSchemas(shared, readSchemaVersions(varnix));
  if (missing.length === 0) return;
  // Statements that are open keep the tables as they are.
  varnix.clearCaches();
  withEditTxn(varnix, "import shared schemas", () => varnix.nativeDb.importSchemas(missing));
  varnix.clearCaches();
}

/** What the model has to share. */
function readNewSchemas(varnix: VarnixDb, shared: readonly SchemaProps[]): SchemaProps[] {
  return findNewSchemas(readSchemaVersions(varnix), shared).map(({ name }) => varnix.nativeDb.getSchemaProps(name));
}

/** Returns the versions of the schemas that came with models. Those that every model has belong to the program. */
function readSchemaVersions({ nativeDb }: VarnixDb): { readonly name: string; readonly version: string }[] {
  const schemas = nativeDb.schemas.schemas.filter(({ name }) => !VarnixNative.isBuiltInSchema(name));
  return schemas.map(({ name, version: { major, write, minor } }) => ({ name, version: `${major}.${write}.${minor}` }));
}

/** Lets the copies of one model share their schemas through a container. */
export const SchemaSync = {
  CloudAccess,
  readFromVarnix,
  readLocalSyncProps,
  isEnabled,
  getCloudAccess,
  releaseCloudAccess,
  createContainerForVarnix,
  initializeForVarnix,
  updateDbSchema,
  withSharedSchemas,
} as const;
