import type { ChangesetFileProps, ChangesetIdWithIndex } from "#common/element/ChangesetProps.ts";
import type { EntityMetaDataProps } from "#common/element/EntityMetaDataProps.ts";
import type { UpgradeOptions } from "#common/element/upgradeOptions.ts";
import type { VarnixProps } from "#common/element/VarnixProps.ts";
import type {
  GeoCoordinatesRequestProps,
  GeoCoordinatesResponseProps,
  VarnixCoordinatesRequestProps,
  VarnixCoordinatesResponseProps,
} from "#common/geo/coordinateConversion.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { ChangeSetStatus } from "#core/errors/ChangeSetStatus.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Guid, type GuidString } from "#core/ids/Guid.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { Range3dProps } from "#geometry/foundation/XYZProps.ts";
import type { SavedFile } from "#native/entosql/QueriedFile.ts";
import type { RowOptions } from "#native/entosql/RowReader.ts";
import type { ModelFonts } from "#native/fonts/ModelFonts.ts";
import { computeRangesForText, type TextRanges, type TextRangesArgs } from "#native/fonts/measureText.ts";
import { GeometryQueries } from "#native/query/GeometryQueries.ts";
import { queryThreads } from "#native/query/queryThreads.ts";
import { createClassViews } from "#native/schema/createClassViews.ts";
import { EntoFile } from "#native/schema/EntoFile.ts";
import { exportSchemas, type SchemaExportOptions, type SchemaWriteStatus } from "#native/schema/exportSchemas.ts";
import type { FileSchemas, PropertyModel } from "#native/schema/FileSchemas.ts";
import type { SchemaImport } from "#native/schema/importSchemas.ts";
import { fullNameOf, readClassMetadata } from "#native/schema/readClassMetadata.ts";
import { readSchemaProps } from "#native/schema/readSchemaProps.ts";
import { idFromInteger, idToInteger } from "#native/sqlite/ids.ts";
import { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { TileGenerator } from "#native/tiles/serve/TileGenerator.ts";
import { ChangedInstances } from "#native/txn/ChangedInstances.ts";
import { Changesets } from "#native/txn/Changesets.ts";
import { cancelChanges } from "#native/txn/changeThreads.ts";
import type { TxnDatabase } from "#native/txn/TxnListener.ts";
import { type TxnMode, Txns } from "#native/txn/Txns.ts";
import type { UnkeptChange } from "#native/txn/UnkeptChange.ts";
import type { SchemaProps } from "#schema/json/SchemaProps.ts";
import type { SchemaSelection } from "#schema/view/SchemaSelection.ts";
import type { SchemaViewBlob } from "#schema/view/SchemaViewBlob.ts";
import {
  explainMissingLocation,
  findEcefLocation,
  hasPlaceOfLastSystem,
  toGeoCoordinates,
  toVarnixCoordinates,
} from "./qvf/convertCoordinates.ts";
import { addLaterTables } from "./qvf/coreTables.ts";
import {
  type ComputedProjectExtents,
  computeProjectExtents,
  type ProjectExtentsOptions,
  queryModelExtents,
} from "./qvf/extents.ts";
import { FileIds } from "./qvf/FileIds.ts";
import { FileProperties } from "./qvf/FileProperties.ts";
import { checkFileFormat, upgradeFile } from "./qvf/fileFormat.ts";
import { Aspects } from "./qvf/instances/Aspects.ts";
import { CloneContext } from "./qvf/instances/CloneContext.ts";
import { CodeSpecs } from "./qvf/instances/CodeSpecs.ts";
import { Elements } from "./qvf/instances/Elements.ts";
import { ElementUpdates } from "./qvf/instances/ElementUpdates.ts";
import { InstanceStore } from "./qvf/instances/InstanceStore.ts";
import { Instances } from "./qvf/instances/Instances.ts";
import type { ModelDatabase } from "./qvf/instances/ModelDatabase.ts";
import { Models } from "./qvf/instances/Models.ts";
import { Relationships } from "./qvf/instances/Relationships.ts";
import { deleteLocalValue, queryLocalValue, saveLocalValue } from "./qvf/localValues.ts";
import { readModelProps, writeModelProps } from "./qvf/modelProps.ts";
import { isSchemaSyncEnabled } from "./qvf/schemaSync.ts";
import { restoreLostRows } from "./schema/restoreLostRows.ts";
import { toDbError } from "./sqlite/errors.ts";

/** One open model file. Its groups of operations are objects of their own: `db.elements.insert(props)`. */
export class QvfDb {
  /** Measures elements, and finds them by their geometry. */
  readonly geometry = new GeometryQueries(this);
  private parts: ModelParts | undefined;

  // Opening and closing

  /** Opens a model file. When it can't be opened, or not in this way, nothing stays open. */
  openVarnix(path: string, openMode: OpenMode, upgrade: UpgradeOptions = {}): void {
    if (this.isOpen) throw new CorvaneError(VarnixStatus.AlreadyOpen, `${this.getFilePath()} is open already`);
    const connection = new SqliteConnection(path, { readonly: openMode === OpenMode.Readonly });
    try {
      const file = new EntoFile(connection);
      checkFileFormat(connection, upgrade);
      if (openMode === OpenMode.ReadWrite) restoreLostRows(connection);
      const txns = new Txns(file);
      if (openMode === OpenMode.ReadWrite) {
        connection.keepWriteAheadLog();
        addLaterTables(connection);
        txns.noteSchemaImport(upgradeFile(connection, upgrade));
        txns.saveChanges("Upgrade schemas");
      }
      this.parts = openParts(file, txns);
    } catch (error) {
      connection.close();
      throw toDbError(error);
    }
  }

  /** Closes the file. What was not saved is lost. */
  closeFile(): void {
    const { parts } = this;
    if (!parts) return;
    this.parts = undefined;
    const { connection } = parts.file;
    // Threads that read the file would keep its log alive.
    parts.tiles.close();
    queryThreads.closeFile(connection.path);
    cancelChanges(connection);
    try {
      parts.txns.close();
    } finally {
      connection.close();
    }
  }

  /** Starts the threads that make tiles and run queries, so that they are there when a page asks. */
  startThreads(): void {
    this.tiles.prepare();
    // A page asks for several things at first.
    queryThreads.start(2);
  }

  get isOpen(): boolean {
    return this.parts !== undefined;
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

  private get open(): ModelParts {
    if (!this.parts) throw new CorvaneError(VarnixStatus.BadRequest, "The model file is not open");
    return this.parts;
  }

  private get file(): EntoFile {
    return this.open.file;
  }

  // Its groups of operations

  get elements(): Elements {
    return this.open.elements;
  }

  get models(): Models {
    return this.open.models;
  }

  get aspects(): Aspects {
    return this.open.aspects;
  }

  get relationships(): Relationships {
    return this.open.relationships;
  }

  /** Finds and reads elements, models, aspects and relationships alike. */
  get instances(): Instances {
    return this.open.instances;
  }

  get codeSpecs(): CodeSpecs {
    return this.open.codeSpecs;
  }

  /** Which model the file holds, and which copy of it it is. */
  get ids(): FileIds {
    return this.open.ids;
  }

  get properties(): FileProperties {
    return this.open.properties;
  }

  get txns(): Txns {
    return this.open.txns;
  }

  get changesets(): Changesets {
    return this.open.changesets;
  }

  /** Makes the tiles of the models in the file. */
  get tiles(): TileGenerator {
    return this.open.tiles;
  }

  /** The fonts that the model's texts are drawn with. */
  get fonts(): ModelFonts {
    return this.open.store.fonts;
  }

  /** Sets the open model above the file, whose classes are notified of writes. Closing the file lets go of it. */
  setVarnixDb(database: (ModelDatabase & TxnDatabase) | undefined): void {
    this.open.store.database = database;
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

  /** The schemas of an attached file; `undefined` for an alias that is not in use. */
  schemasOf(alias: string): FileSchemas | undefined {
    return this.file.schemasOf(alias);
  }

  get savedFile(): SavedFile | undefined {
    if (!this.parts) return undefined;
    const { connection, attached } = this.parts.file;
    return { path: connection.path, attached: attached.paths };
  }

  lookForNewSchemas(): void {
    this.file.lookForNewSchemas();
  }

  readSchemaView(selection: SchemaSelection): SchemaViewBlob {
    return this.file.readSchemaView(selection);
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

  /** "Schema:Class"; `undefined` for an id that no class has. */
  classIdToName(classId: Id64String): string | undefined {
    const entoClass = this.schemas.classById(Number(idToInteger(classId)));
    return entoClass && fullNameOf(entoClass);
  }

  /** Finds a class by "Schema.Class" or "Schema:Class"; `undefined` when there is none. */
  classNameToId(classFullName: string): Id64String | undefined {
    const entoClass = this.schemas.findClassByFullName(classFullName);
    return entoClass && idFromInteger(entoClass.id);
  }

  /** Whether the file has lost something of a class, or of what it inherits. */
  isClassDamaged(classFullName: string): boolean {
    const entoClass = this.schemas.findClassByFullName(classFullName);
    return entoClass !== undefined && this.schemas.documents.isDamaged(entoClass);
  }

  /** Finds a class by "Schema.Class" or "Schema:Class"; `undefined` when there is none. */
  getClassMetadata(classFullName: string): EntityMetaDataProps | undefined {
    const entoClass = this.schemas.findClassByFullName(classFullName);
    return entoClass && readClassMetadata(this.connection, this.schemas, entoClass);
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
    const props = readModelProps(this.connection);
    const ecefLocation = findEcefLocation(props);
    return ecefLocation ? { ...props, ecefLocation } : props;
  }

  updateVarnixProps(props: Partial<VarnixProps>): void {
    const isOutdated = hasPlaceOfLastSystem(this.getVarnixProps(), props);
    writeModelProps(this.connection, isOutdated ? { ...props, ecefLocation: undefined } : props);
    if (!props.geographicCoordinateSystem || readModelProps(this.connection).ecefLocation) return;
    const model = this.getVarnixProps();
    if (model.ecefLocation) writeModelProps(this.connection, { ecefLocation: model.ecefLocation });
    else Logger.logWarning("VarnixNative.Qvf", explainMissingLocation(model));
  }

  queryModelExtents(modelId: Id64String): { modelExtents: Range3dProps } {
    return { modelExtents: queryModelExtents(this.connection, this.schemas, modelId) };
  }

  computeProjectExtents(options?: ProjectExtentsOptions): ComputedProjectExtents {
    return computeProjectExtents(this.connection, this.schemas, options);
  }

  getVarnixId(): GuidString {
    return this.ids.varnixId;
  }

  /** Makes the file another copy of its model. Throws while it has transactions: they belong to the copy that it was. */
  resetBriefcaseId(briefcaseId: number): void {
    if (this.txns.hasUnsavedChanges || !this.txns.store.isEmpty)
      throw new CorvaneError(ChangeSetStatus.HasLocalChanges, `${this.getFilePath()} has local changes`);
    this.ids.briefcaseId = briefcaseId;
    this.open.store.ids.reset();
  }

  getCurrentChangeset(): ChangesetIdWithIndex {
    return this.ids.changeset;
  }

  // Elements, models, aspects and relationships

  /** The local part of the last instance id that this briefcase has given out and saved. */
  getCurrentLocalId(): number {
    return this.open.store.ids.lastSaved;
  }

  newQoGuid(): GuidString {
    return Guid.createValue();
  }

  isLinkTableRelationship(classFullName: string): boolean {
    return this.relationships.isLinkTableRelationship(classFullName);
  }

  /** Creates what collects updates of elements for `changeInThread`. */
  createElementUpdates(): ElementUpdates {
    return new ElementUpdates(this.open.store);
  }

  // Transactions and changesets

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

  /** Starts or ends reports of changed geometry. Returns whether they are on now. */
  setGeometricModelTrackingEnabled(isEnabled: boolean): { result: boolean } {
    this.txns.isTrackingGeometry = isEnabled;
    return { result: isEnabled };
  }

  /** Reads changed rows as parts of instances, with the properties that `isWanted` lets through. */
  readChangedInstances(options: RowOptions, isWanted: (property: PropertyModel) => boolean): ChangedInstances {
    return new ChangedInstances(this.file, options, isWanted);
  }

  /** Returns the local changes that couldn't be kept. */
  applyChangeset(props: ChangesetFileProps, fastForward?: boolean, noUpdateLoop?: boolean): UnkeptChange[] {
    return this.changesets.applyChangeset(props, fastForward, noUpdateLoop);
  }

  /** Creates what copies elements of this file, within it or into another one. */
  createCloneContext(target: QvfDb): CloneContext {
    return new CloneContext(this.open.store, target.open.store);
  }

  // Places on the earth

  getVarnixCoordinatesFromGeoCoordinates(request: VarnixCoordinatesRequestProps): VarnixCoordinatesResponseProps {
    return toVarnixCoordinates(this.connection, request);
  }

  getGeoCoordinatesFromVarnixCoordinates(request: GeoCoordinatesRequestProps): GeoCoordinatesResponseProps {
    return toGeoCoordinates(this.connection, request);
  }

  // File properties and local values

  computeRangesForText(args: TextRangesArgs): TextRanges {
    return computeRangesForText(this.fonts, args);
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

type ModelParts = ReturnType<typeof openParts>;

function openParts(file: EntoFile, txns: Txns) {
  const { connection } = file;
  const store = new InstanceStore(file);
  txns.beforeSaving = () => store.ids.save();
  return {
    file,
    txns,
    store,
    changesets: new Changesets(file, txns, store),
    tiles: TileGenerator.open(connection.path),
    elements: new Elements(store),
    models: new Models(store),
    aspects: new Aspects(store),
    relationships: new Relationships(store),
    instances: new Instances(store),
    codeSpecs: new CodeSpecs(store),
    ids: new FileIds(connection),
    properties: new FileProperties(connection),
  };
}
