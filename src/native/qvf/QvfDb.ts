import type { ChangesetFileProps } from "#common/element/ChangesetProps.ts";
import type { EntityMetaDataProps } from "#common/element/EntityMetaDataProps.ts";
import type { UpgradeOptions } from "#common/element/upgradeOptions.ts";
import type { VarnixProps } from "#common/element/VarnixProps.ts";
import { CorvaneError } from "#core/CorvaneError.ts";
import { CorvaneStatus } from "#core/CorvaneStatus.ts";
import type { GuidString } from "#core/Guid.ts";
import type { Id64String } from "#core/Id64.ts";
import { OpenMode } from "#core/OpenMode.ts";
import { VarnixStatus } from "#core/VarnixStatus.ts";
import type { Range3dProps } from "#geometry/foundation/XYZProps.ts";
import { idToInteger } from "#native/ids.ts";
import { createClassViews } from "#native/schema/createClassViews.ts";
import { EntoFile } from "#native/schema/EntoFile.ts";
import { exportSchemas, type SchemaExportOptions, type SchemaWriteStatus } from "#native/schema/exportSchemas.ts";
import type { FileSchemas } from "#native/schema/FileSchemas.ts";
import type { SchemaImport } from "#native/schema/importSchemas.ts";
import { fullNameOf, readClassMetadata } from "#native/schema/readClassMetadata.ts";
import { readSchemaProps } from "#native/schema/readSchemaProps.ts";
import { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { Changesets } from "#native/txn/Changesets.ts";
import type { TxnDatabase } from "#native/txn/TxnListener.ts";
import { type TxnMode, Txns } from "#native/txn/Txns.ts";
import type { SchemaProps } from "#schema/json/SchemaProps.ts";
import {
  type ComputedProjectExtents,
  computeProjectExtents,
  type ProjectExtentsOptions,
  queryModelExtents,
} from "./extents.ts";
import {
  type ChangesetIdWithIndex,
  readCurrentChangeset,
  readFileIds,
  writeCurrentChangeset,
  writeFileIds,
} from "./fileIds.ts";
import {
  type FilePropertyKey,
  queryFilePropertyBlob,
  queryFilePropertyString,
  queryNextAvailableFileProperty,
  saveFileProperty,
} from "./fileProperties.ts";
import { deleteLocalValue, queryLocalValue, saveLocalValue } from "./localValues.ts";
import { readModelProps, writeModelProps } from "./modelProps.ts";
import { checkProfile, upgradeFile } from "./profile.ts";
import { isSchemaSyncEnabled } from "./schemaSync.ts";

/**
 * One open model file. Each group of operations has a file of its own, whose functions take what they need;
 * this class joins them.
 */
export class QvfDb {
  private openFile: EntoFile | undefined;
  private openTxns: Txns | undefined;
  private openChangesets: Changesets | undefined;

  // Opening and closing

  /** Opens a model file. When it can't be opened, or not in this way, nothing stays open. */
  openVarnix(path: string, openMode: OpenMode, upgrade: UpgradeOptions = {}): void {
    if (this.isOpen) throw new CorvaneError(VarnixStatus.AlreadyOpen, `${this.getFilePath()} is open already`);
    const connection = new SqliteConnection(path, { readonly: openMode === OpenMode.Readonly });
    const file = new EntoFile(connection);
    const txns = new Txns(file);
    try {
      checkProfile(connection, upgrade);
      if (openMode === OpenMode.ReadWrite) {
        connection.keepWriteAheadLog();
        txns.noteSchemaImport(upgradeFile(connection, upgrade));
        txns.saveChanges("Upgrade schemas");
      }
    } catch (error) {
      connection.close();
      throw error;
    }
    this.openFile = file;
    this.openTxns = txns;
  }

  /** Closes the file; what was not saved is lost. */
  closeFile(): void {
    const file = this.openFile;
    this.openFile = undefined;
    this.openTxns = undefined;
    this.openChangesets = undefined;
    file?.connection.close();
  }

  get isOpen(): boolean {
    return this.openFile !== undefined;
  }

  get isReadonly(): boolean {
    return this.connection.isReadonly;
  }

  getFilePath(): string {
    return this.connection.path;
  }

  get connection(): SqliteConnection {
    return this.file.connection;
  }

  private get file(): EntoFile {
    if (!this.openFile) throw new CorvaneError(VarnixStatus.BadRequest, "The model file is not open");
    return this.openFile;
  }

  /** Sets the open model above the file, which is told of changes. Closing the file lets go of it. */
  setVarnixDb(database: TxnDatabase | undefined): void {
    this.txns.database = database;
  }

  attachDb(path: string, alias: string): void {
    this.file.attached.attach(path, alias);
  }

  detachDb(alias: string): void {
    this.file.attached.detach(alias);
  }

  // Schemas

  /** The schemas as they are now: ask for them each time. */
  get schemas(): FileSchemas {
    return this.file.schemas;
  }

  /** The schemas of an attached file; nothing for an alias that is not in use. */
  schemasOf(alias: string): FileSchemas | undefined {
    return this.file.schemasOf(alias);
  }

  readSchemaView(schemaNames?: readonly string[]): { data: Uint8Array; schemaToken: string } {
    return this.file.readSchemaView(schemaNames);
  }

  clearEntoDbCache(): void {
    this.file.clearCache();
  }

  importSchemas(schemas: readonly SchemaProps[]): SchemaImport {
    const schemaImport = this.file.importSchemas(schemas);
    this.txns.noteSchemaImport(schemaImport);
    return schemaImport;
  }

  getSchemaProps(schemaName: string): SchemaProps {
    const props = readSchemaProps(this.connection, schemaName);
    if (!props) throw new CorvaneError(VarnixStatus.NotFound, `There is no schema ${schemaName}`);
    return props;
  }

  /** Writes schemas into a folder; see `exportSchemas` for their files. */
  exportSchemas(folder: string, options?: SchemaExportOptions): Promise<SchemaWriteStatus> {
    return exportSchemas(this.connection, folder, options);
  }

  get isSchemaSyncEnabled(): boolean {
    return isSchemaSyncEnabled(this.connection);
  }

  /** "Schema:Class"; nothing for an id that no class has. */
  classIdToName(classId: Id64String): string | undefined {
    const entoClass = this.schemas.classById(Number(idToInteger(classId)));
    return entoClass && fullNameOf(entoClass);
  }

  /** By "Schema.Class" or "Schema:Class"; nothing when there is no such class. */
  getClassMetadata(classFullName: string): EntityMetaDataProps | undefined {
    const entoClass = this.schemas.findClassByFullName(classFullName);
    return entoClass && readClassMetadata(this.connection, entoClass);
  }

  /** Makes views that show the instances to any SQLite tool. The caller saves them. */
  createClassViewsInDb(): CorvaneStatus {
    try {
      createClassViews(this.connection, this.schemas);
      return CorvaneStatus.SUCCESS;
    } catch (error) {
      this.connection.noteError(error);
      return CorvaneStatus.ERROR;
    }
  }

  // The model as a whole

  getVarnixProps(): VarnixProps {
    return readModelProps(this.connection);
  }

  updateVarnixProps(props: Partial<VarnixProps>): void {
    writeModelProps(this.connection, props);
  }

  queryModelExtents(modelId: Id64String): { modelExtents: Range3dProps } {
    return { modelExtents: queryModelExtents(this.connection, this.schemas, modelId) };
  }

  computeProjectExtents(options?: ProjectExtentsOptions): ComputedProjectExtents {
    return computeProjectExtents(this.connection, this.schemas, options);
  }

  getVarnixId(): GuidString {
    return readFileIds(this.connection).varnixId;
  }

  getDaxelId(): GuidString {
    return readFileIds(this.connection).daxelId;
  }

  setDaxelId(daxelId: GuidString): void {
    writeFileIds(this.connection, { daxelId });
  }

  getBriefcaseId(): number {
    return readFileIds(this.connection).briefcaseId;
  }

  resetBriefcaseId(briefcaseId: number): void {
    writeFileIds(this.connection, { briefcaseId });
  }

  getCurrentChangeset(): ChangesetIdWithIndex {
    return readCurrentChangeset(this.connection);
  }

  setCurrentChangeset(changeset: ChangesetIdWithIndex): void {
    writeCurrentChangeset(this.connection, changeset);
  }

  // Transactions and changesets

  get txns(): Txns {
    if (!this.openTxns) throw new CorvaneError(VarnixStatus.BadRequest, "The model file is not open");
    return this.openTxns;
  }

  get changesets(): Changesets {
    this.openChangesets ??= new Changesets(this.file, this.txns);
    return this.openChangesets;
  }

  /** `args` is a description, or a JSON record that has one. */
  saveChanges(args?: string): void {
    this.txns.saveChanges(args);
  }

  abandonChanges(): void {
    this.txns.abandonChanges();
  }

  hasUnsavedChanges(): boolean {
    return this.txns.hasUnsavedChanges;
  }

  getTxnMode(): TxnMode {
    return this.txns.mode;
  }

  setTxnMode(mode: TxnMode): void {
    this.txns.mode = mode;
  }

  /** Lets go of what reads that are still open see, so that they go on with the file as others have left it. */
  restartDefaultTxn(): void {
    this.connection.clearStatements();
  }

  /** Answers whether the listener is told of changed geometry from now on. */
  setGeometricModelTrackingEnabled(isEnabled: boolean): { result: boolean } {
    this.txns.isTrackingGeometry = isEnabled;
    return { result: isEnabled };
  }

  applyChangeset(props: ChangesetFileProps, fastForward?: boolean, noUpdateLoop?: boolean): void {
    this.changesets.applyChangeset(props, fastForward, noUpdateLoop);
  }

  // File properties and local values

  queryFilePropertyString(key: FilePropertyKey): string | undefined {
    return queryFilePropertyString(this.connection, key);
  }

  queryFilePropertyBlob(key: FilePropertyKey): Uint8Array | undefined {
    return queryFilePropertyBlob(this.connection, key);
  }

  saveFileProperty(key: FilePropertyKey, text: string | undefined, bytes?: Uint8Array): void {
    saveFileProperty(this.connection, key, text, bytes);
  }

  queryNextAvailableFileProperty(key: FilePropertyKey): number {
    return queryNextAvailableFileProperty(this.connection, key);
  }

  queryLocalValue(name: string): string | undefined {
    return queryLocalValue(this.connection, name);
  }

  saveLocalValue(name: string, value: string): void {
    saveLocalValue(this.connection, name, value);
  }

  deleteLocalValue(name: string): void {
    deleteLocalValue(this.connection, name);
  }
}
