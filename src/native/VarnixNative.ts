import type { SchemaProps } from "#schema/json/SchemaProps.ts";
import { modelSchemas } from "./builtin/builtInSchemas.ts";
import { CloudCache } from "./cloud/CloudCache.ts";
import { CloudContainer } from "./cloud/CloudContainer.ts";
import { CloudPrefetch } from "./cloud/CloudPrefetch.ts";
import { createModelFile } from "./createModelFile.ts";
import { EntoDb } from "./EntoDb.ts";
import { EntoSqlStatement } from "./entosql/EntoSqlStatement.ts";
import { EntoSqlValueIterator } from "./entosql/EntoSqlValueIterator.ts";
import { prepareTiles } from "./prepareTiles.ts";
import { QvfDb } from "./QvfDb.ts";
import { ConcurrentQuery } from "./query/ConcurrentQuery.ts";
import { queryThreads } from "./query/queryThreads.ts";
import { isSchemaSyncEnabled } from "./qvf/schemaSync.ts";
import { readSchemaProps } from "./schema/readSchemaProps.ts";
import { BlobIO } from "./sqlite/BlobIO.ts";
import { SQLiteDb } from "./sqlite/SQLiteDb.ts";
import type { SqliteConnection } from "./sqlite/SqliteConnection.ts";
import { SqliteStatement } from "./sqlite/SqliteStatement.ts";
import { tileThreads } from "./tiles/serve/TileGenerator.ts";
import { setMaxTileCacheSize } from "./tiles/serve/tileCacheFolder.ts";

/** All that the backend calls on this layer. The types of its objects are exported below. */
export const VarnixNative = {
  /** An open model file. */
  QvfDb,
  /** An open file with schemas and instances that is no model. */
  EntoDb,
  /** An open plain SQLite file. */
  SQLiteDb,
  BlobIO,
  EntoSqlStatement,
  EntoSqlValueIterator,
  SqliteStatement,
  ConcurrentQuery,
  createModelFile,
  /** The document of one schema of a file, as far as it isn't damaged; `undefined` when the file doesn't have it. */
  getSchemaProps: ({ connection, schemas }: QvfDb | EntoDb, schemaName: string): SchemaProps | undefined =>
    readSchemaProps(connection, schemaName, schemas.documents),
  /** Local copies of databases that are in containers. */
  CloudCache,
  /** Databases in a store that others use too. */
  CloudContainer,
  CloudPrefetch,
  setMaxTileCacheSize,
  prepareTiles,
  /**
   * Starts the threads that make tiles and run queries, before a model is opened.
   * @param isBusy whether processors are: then only one of each, as others would hold up all that runs
   */
  startThreads: (isBusy: boolean): void => {
    tileThreads.start(isBusy ? 1 : undefined);
    queryThreads.start(isBusy ? 1 : 2);
  },
  /** Whether every model has a schema of this name by itself. */
  isBuiltInSchema: (name: string): boolean => modelSchemas.some((schema) => schema.name === name),
  /** Whether the copies of a model share their schemas through a container. False for a file that is no model. */
  isSchemaSyncEnabled: ({ connection }: SqlDatabase): boolean =>
    connection.readRow("SELECT 1 FROM sqlite_schema WHERE name='qo_Prop'") !== undefined &&
    isSchemaSyncEnabled(connection),
} as const;

/** Any of the open databases, as plain SQL statements need it. */
export interface SqlDatabase {
  readonly connection: SqliteConnection;
}

export type NativeQvfDb = QvfDb;
export type NativeBlobIO = BlobIO;
export type NativeCloudCache = CloudCache;
export type NativeCloudContainer = CloudContainer;
export type NativeCloudPrefetch = CloudPrefetch;

export { varnixChange } from "./builtin/builtInSchemas.ts";
export type { ChangesetConflict } from "./changeset/ChangesetConflict.ts";
export { readChangesetFile, readChangesetId } from "./changeset/changesetFile.ts";
export type { CloudCacheProps } from "./cloud/CloudCache.ts";
export type { CloudContainerProps } from "./cloud/CloudContainer.ts";
export type { PrefetchOptions } from "./cloud/CloudPrefetch.ts";
export type { TransferProgress } from "./cloud/databaseBlocks.ts";
export { createFirstVersion } from "./createFirstVersion.ts";
export type { CreateModelFileProps } from "./createModelFile.ts";
export type { EntoSqlValue } from "./entosql/EntoSqlValueIterator.ts";
export type { QueriedFile } from "./entosql/QueriedFile.ts";
export type { RowOptions } from "./entosql/RowReader.ts";
export { embeddedFaceKey, type FontFaceProps } from "./fonts/ModelFonts.ts";
export type { TextRanges, TextRangesArgs } from "./fonts/measureText.ts";
export { TrueTypeFont } from "./fonts/TrueTypeFont.ts";
export type { TilePreparation } from "./prepareTiles.ts";
export { renewTriggers } from "./qvf/coreTables.ts";
export type { ComputedProjectExtents, ProjectExtentsOptions } from "./qvf/extents.ts";
export type { FilePropertyKey } from "./qvf/FileProperties.ts";
export type { CloneContext } from "./qvf/instances/CloneContext.ts";
export type { InstanceKey, InstanceKeyArg, InstanceRow } from "./qvf/instances/InstanceRow.ts";
export type { DeletedElement, ElementInsertOptions, InstanceBehavior } from "./qvf/instances/ModelDatabase.ts";
export { schemaSyncProperty } from "./qvf/schemaSync.ts";
export { runHubTask } from "./runHubTask.ts";
export { SchemaWriteStatus } from "./schema/exportSchemas.ts";
export type { EmbeddedFile } from "./sqlite/embeddedFiles.ts";
export { guidFromBytes, guidFromName, idFromInteger, idToInteger } from "./sqlite/ids.ts";
export { renameDbFile } from "./sqlite/renameDbFile.ts";
export type { SqliteStatement, SqlValue } from "./sqlite/SqliteStatement.ts";
export { CancelToken } from "./threads/CancelToken.ts";
export { ChangedInstances, type ChangedPart } from "./txn/ChangedInstances.ts";
export { ChangedRowReader } from "./txn/ChangedRowReader.ts";
export type { NewChangesetProps } from "./txn/Changesets.ts";
export type { ChangedEntity, EntityKind } from "./txn/changedEntities.ts";
export {
  type ChangeReport,
  changeInThread,
  createChangesetInThread,
  type HubTask,
  listPendingInThread,
  mergeInThread,
  runHubTaskInThread,
  startChangeThread,
  type ThreadChange,
} from "./txn/changeThreads.ts";
export { findChangedElements } from "./txn/findNeededLocks.ts";
export type { TouchedElements } from "./txn/findTouchedElements.ts";
export type { InstancePatch, PatchValue } from "./txn/InstancePatch.ts";
export type { PendingElementGroup } from "./txn/PendingElements.ts";
export { type CopyState, readCopyState } from "./txn/readCopyState.ts";
export { copyTxnsToStash, hasNewTxns, withStashFile } from "./txn/stashedTxns.ts";
export { TxnArchive } from "./txn/TxnArchive.ts";
export type { TxnDatabase, TxnListener } from "./txn/TxnListener.ts";
export type { TxnProps } from "./txn/TxnStore.ts";
export type { UnkeptChange } from "./txn/UnkeptChange.ts";
