import { ChannelAdmin } from "#backend/db/access/ChannelAdmin.ts";
import type { CodeService } from "#backend/db/access/CodeService.ts";
import { type ElementReservations, NoReservations } from "#backend/db/access/ElementReservations.ts";
import { type LockControl, NoLocks } from "#backend/db/access/LockControl.ts";
import type { BehaviorClass, EntityConstructor, EntityObject } from "#backend/db/classes/BehaviorClass.ts";
import { ClassMetaDataRegistry } from "#backend/db/classes/ClassMetaDataRegistry.ts";
import { ClassRegistry } from "#backend/db/classes/ClassRegistry.ts";
import type { EntityMetaData } from "#backend/db/classes/EntityMetaData.ts";
import { SchemaMap, Schemas } from "#backend/db/classes/SchemaMap.ts";
import type { VarnixDbFonts } from "#backend/db/fonts/VarnixDbFonts.ts";
import { VarnixDbFontsImpl } from "#backend/db/fonts/VarnixDbFontsImpl.ts";
import { CodeSpecs } from "#backend/db/instances/CodeSpecs.ts";
import { Elements } from "#backend/db/instances/Elements.ts";
import { Models } from "#backend/db/instances/Models.ts";
import { type EntityQueryParams, queryEntityIds } from "#backend/db/instances/queryEntityIds.ts";
import { queryAllUsedSpatialSubCategories, querySubCategories } from "#backend/db/instances/querySubCategories.ts";
import { Relationships } from "#backend/db/instances/Relationships.ts";
import { Views } from "#backend/db/instances/Views.ts";
import { exportSchemas } from "#backend/db/schemas/exportSchemas.ts";
import { importSchemas } from "#backend/db/schemas/importSchemas.ts";
import { VarnixIncrementalSchemaLocater } from "#backend/db/schemas/VarnixIncrementalSchemaLocater.ts";
import type { EditTxn } from "#backend/db/txn/EditTxn.ts";
import { ImplicitWriteTxn } from "#backend/db/txn/ImplicitWriteTxn.ts";
import { checkAttachAlias } from "#backend/sqlite/entosql/checkAttachAlias.ts";
import type { EntoSqlStatement } from "#backend/sqlite/entosql/EntoSqlStatement.ts";
import { EntoSqlStatements } from "#backend/sqlite/entosql/EntoSqlStatements.ts";
import type { EntoSqlSyncReader } from "#backend/sqlite/entosql/EntoSqlSyncReader.ts";
import { SqliteStatements } from "#backend/sqlite/SqliteStatements.ts";
import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import { hostState } from "#backend/state/hostState.ts";
import { pageConnection } from "#backend/state/pageConnection.ts";
import type { BriefcaseDb } from "#backend/sync/BriefcaseDb.ts";
import { getDaxelSettingsSources } from "#backend/workspace/SettingsEditor.ts";
import { WorkspaceImpl } from "#backend/workspace/WorkspaceImpl.ts";
import type { ChangesetIdWithIndex } from "#common/element/ChangesetProps.ts";
import type { CodeProps } from "#common/element/Code.ts";
import type { EntityProps } from "#common/element/EntityProps.ts";
import type { SubCategoryProps } from "#common/element/SubCategoryProps.ts";
import { Varnix } from "#common/element/Varnix.ts";
import type { VarnixRpcProps } from "#common/element/VarnixRpcProps.ts";
import type {
  GeoCoordinatesRequestProps,
  GeoCoordinatesResponseProps,
  VarnixCoordinatesRequestProps,
  VarnixCoordinatesResponseProps,
} from "#common/geo/coordinateConversion.ts";
import type { QueryOptions } from "#common/query/DbRequest.ts";
import type { EntoSqlReader } from "#common/query/EntoSqlReader.ts";
import { QueryBinder } from "#common/query/QueryBinder.ts";
import type { ElementMeshesRequest } from "#common/rpc/model/ElementMeshesRequest.ts";
import type { ElementGroup, ElementsInAreaRequest } from "#common/rpc/model/ElementsInArea.ts";
import type { MassPropertiesRequestProps, MassPropertiesResponseProps } from "#common/rpc/model/MassProperties.ts";
import type { SnapRequestProps, SnapResponseProps } from "#common/rpc/model/SnapRequestProps.ts";
import { VarnixNotFoundResponse } from "#common/rpc/RpcControlResponse.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import { Guid, type GuidString } from "#core/ids/Guid.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Range3dProps } from "#geometry/foundation/XYZProps.ts";
import type { SqliteStatement } from "#native/VarnixNative.ts";
import {
  type FilePropertyKey,
  type InstanceKeyArg,
  type NativeQvfDb,
  type ProjectExtentsOptions,
  type TextRanges,
  type TextRangesArgs,
  VarnixNative,
} from "#native/VarnixNative.ts";
import { SchemaContext } from "#schema/context/SchemaContext.ts";
import { EntoVersion } from "#schema/EntoVersion.ts";
import type { SchemaProps } from "#schema/json/SchemaProps.ts";
import { SchemaJsonLocater } from "#schema/locating/SchemaJsonLocater.ts";
import { QueriedSchemaView } from "#schema/view/QueriedSchemaView.ts";
import type { SchemaView } from "#schema/view/SchemaView.ts";
import { SchemaViewManager } from "#schema/view/SchemaViewManager.ts";
import { firstTiles } from "./firstTiles.ts";
import { forwardModelChanges } from "./forwardModelChanges.ts";
import { loadVarnixSettings } from "./loadVarnixSettings.ts";
import { VarnixSettings } from "./VarnixSettings.ts";

export interface SaveChangesArgs {
  readonly description?: string;
}

export interface CloseOptions {
  /** Packs the file and prepares it for fast queries first. */
  readonly optimize?: boolean;
}

export interface ComputedExtents {
  readonly extents: Range3d;
  /** When asked for. */
  readonly extentsWithOutliers?: Range3d;
  readonly outliers?: readonly Id64String[];
}

/** An open model file: what all that the backend does to a model goes through. Its three forms open files. */
export abstract class VarnixDb extends Varnix {
  /** In the order in which they were opened. */
  private static readonly openDbs = new Set<VarnixDb>();

  readonly key: string;
  /** The file itself. Only code of the backend's library uses it. */
  readonly nativeDb: NativeQvfDb;
  readonly pathName: string;
  readonly varnixId: GuidString;
  /** The project that the model belongs to; all zeros when it belongs to none. */
  daxelId: GuidString;
  /** Where in its history the model stands. */
  changeset: ChangesetIdWithIndex;

  readonly models = new Models(this);
  readonly elements = new Elements(this);
  readonly views = new Views(this);
  readonly codeSpecs = new CodeSpecs(this);
  readonly relationships = new Relationships(this);
  readonly channels = new ChannelAdmin(this);
  readonly fonts: VarnixDbFonts = new VarnixDbFontsImpl(this);
  locks: LockControl = new NoLocks();
  codeService: CodeService | undefined;
  reservations: ElementReservations = new NoReservations();

  /** The settings that hold for the model, and what they name. */
  readonly workspace = new WorkspaceImpl(new VarnixSettings());

  /** The transaction that has been started, if any. Transactions set it themselves. */
  activeTxn: EditTxn | undefined;
  /** Takes the writes of those who have no transaction. */
  readonly implicitTxn: EditTxn = new ImplicitWriteTxn(this);

  /** The snaps that are asked for, by session. */
  private readonly snapRequests = new Map<string, SnapRequestProps>();

  /** Generated behaviour classes, for `ClassRegistry`. */
  readonly entityClasses = new Map<string, BehaviorClass>();
  private metaData: ClassMetaDataRegistry | undefined;
  private schemas: SchemaMap | undefined;
  private context: SchemaContext | undefined;
  private readonly schemaViews = new SchemaViewManager(new QueriedSchemaView((query) => this.createQueryReader(query)));
  private readonly sqliteStatements: SqliteStatements;
  private readonly entoSqlStatements: EntoSqlStatements;
  private isInitialized = false;
  private readonly cancelShutdown: () => void;

  /** `nativeDb` is open, and this object's own from now on. */
  protected constructor({ nativeDb, key }: { readonly nativeDb: NativeQvfDb; readonly key: string }) {
    super();
    if (!Schemas.get("FundoCore"))
      throw new Error("Start the host before you open a model: await VarnixHost.startup()");
    this.key = key;
    this.nativeDb = nativeDb;
    this.pathName = nativeDb.getFilePath();
    this.varnixId = nativeDb.getVarnixId();
    this.daxelId = nativeDb.ids.daxelId;
    this.changeset = nativeDb.getCurrentChangeset();
    this.sqliteStatements = new SqliteStatements(nativeDb);
    this.entoSqlStatements = new EntoSqlStatements(nativeDb, BackendLoggerCategory.VarnixDb);
    nativeDb.setVarnixDb(this);
    this.initializeVarnixDb();
    this.loadVarnixSettings();
    VarnixDb.openDbs.add(this);
    this.cancelShutdown = hostState.onBeforeShutdown.addListener(() => this.close());
  }

  // The open models

  /** Throws the response that the RPC layer sends as "not found". */
  static findByKey(key: string): VarnixDb {
    const db = VarnixDb.tryFindByKey(key);
    if (!db) throw new VarnixNotFoundResponse();
    return db;
  }

  /** Returns the database with this key; of several, the one opened last. */
  static tryFindByKey(key: string): VarnixDb | undefined {
    return [...VarnixDb.openDbs].findLast((db) => db.key === key);
  }

  /** Returns the database that was opened with this very path. */
  static findByFilename(fileName: string): VarnixDb | undefined {
    return [...VarnixDb.openDbs].find((db) => db.isOpen && db.pathName === fileName);
  }

  // Opening and closing

  get isOpen(): boolean {
    return this.nativeDb.isOpen;
  }

  get isReadonly(): boolean {
    return this.nativeDb.isReadonly;
  }

  isBriefcaseDb(): this is BriefcaseDb {
    return false;
  }

  /** Whether a thread is changing the file: what was read before can be old at any moment. */
  get isChanging(): boolean {
    return false;
  }

  override getRpcProps(): VarnixRpcProps {
    const { key, daxelId, varnixId, changeset } = this;
    return { key, daxelId, varnixId, changeset };
  }

  /** Reads what holds for the model as a whole; again after others have changed it. */
  initializeVarnixDb(): void {
    const props = this.nativeDb.getVarnixProps();
    this.initialize(props.rootSubject.name, props);
    if (this.isInitialized) return;
    this.isInitialized = true;
    if (this.isBriefcaseDb() && pageConnection.isValid) forwardModelChanges(this);
  }

  /** Adds the settings that the file holds to those of the workspace. */
  loadVarnixSettings(): void {
    loadVarnixSettings(this);
  }

  /** Adds the settings of the project that the model belongs to. */
  async loadWorkspaceSettings(): Promise<void> {
    const sources = this.daxelId === Guid.empty ? undefined : await getDaxelSettingsSources(this.daxelId);
    if (sources) await this.workspace.loadSettingsDictionary(sources);
  }

  /** Renews the access to the container that the model was opened from, for a user who goes on reading. */
  async refreshContainerForRpc(_userToken: string): Promise<void> {}

  /** A second call does nothing. */
  close({ optimize = false }: CloseOptions = {}): void {
    if (!this.isOpen) return;
    // Before the form of the model saves what is left.
    if (!this.isReadonly) (this.activeTxn ?? this.implicitTxn).onClose();
    this.beforeClose();
    this.activeTxn = undefined;
    if (optimize) this.optimize();
    VarnixDb.openDbs.delete(this);
    this.cancelShutdown();
    this.workspace.close();
    this.views.close();
    this.locks.close();
    this.reservations._close();
    this.codeService?.close();
    const { isReadonly, pathName } = this;
    this.nativeDb.closeFile();
    firstTiles.pause();
    if (!isReadonly && !VarnixDb.findByFilename(pathName)) firstTiles.prepareLater(pathName);
  }

  /** Leaves no statement open on the file. Forms add what they have to do, after this. */
  protected beforeClose(): void {
    this.clearCaches();
  }

  private optimize(): void {
    if (this.isReadonly || this.nativeDb.hasUnsavedChanges()) return;
    try {
      this.nativeDb.connection.execute("VACUUM; ANALYZE");
    } catch (error) {
      // The file is unchanged. Another process may have it open.
      Logger.logException(BackendLoggerCategory.VarnixDb, error);
    }
  }

  /** Commits what was written. `args` is a description, or a record with one. */
  saveChanges(args?: string | SaveChangesArgs): void {
    if (this.isReadonly)
      throw new VarnixError(DbResult.QO_SQLITE_READONLY, `${this.pathName} is open for reading only`);
    this.nativeDb.saveChanges(typeof args === "object" ? JSON.stringify(args) : args);
  }

  /** Drops what was written since the last save. */
  abandonChanges(): void {
    const { schemas } = this.nativeDb;
    this.nativeDb.abandonChanges();
    this.clearCaches({ instanceCachesOnly: this.nativeDb.schemas === schemas });
    this.initializeVarnixDb();
  }

  /** Forgets what was read of the file. Call this before its tables change, since open statements keep it busy. */
  clearCaches({ instanceCachesOnly = false }: { readonly instanceCachesOnly?: boolean } = {}): void {
    if (!instanceCachesOnly) {
      this.entoSqlStatements.clear();
      this.sqliteStatements.clear();
      this.metaData = undefined;
      this.entityClasses.clear();
      this.schemas = undefined;
      this.context = undefined;
      this.schemaViews.reset();
      this.nativeDb.clearEntoDbCache();
    }
    this.elements.clearCaches();
    this.models.clearCaches();
    this.codeSpecs.clearCache();
    this.channels.clearCache();
    this.fonts.clearCache();
  }

  // Statements and queries

  /** Calls `callback` with a reader that returns the rows of a query synchronously. */
  withQueryReader<T>(entoSql: string, callback: (reader: EntoSqlSyncReader) => T, params?: QueryBinder): T {
    return this.entoSqlStatements.withReader(entoSql, callback, params);
  }

  /** Reads rows page by page, with all else going on in between. */
  createQueryReader(entoSql: string, params?: QueryBinder, options?: QueryOptions): EntoSqlReader {
    return this.entoSqlStatements.createReader(entoSql, params, options);
  }

  /** Lends an EntoSql statement that runs often. */
  withPreparedStatement<T>(entoSql: string, callback: (statement: EntoSqlStatement) => T): T {
    return this.entoSqlStatements.withPrepared(entoSql, callback);
  }

  /** A statement that the caller disposes; `undefined` when the text is wrong. */
  tryPrepareStatement(entoSql: string): EntoSqlStatement | undefined {
    return this.entoSqlStatements.tryPrepare(entoSql);
  }

  /** A statement that the caller disposes. */
  prepareSqliteStatement(sql: string, logErrors = true): SqliteStatement {
    return this.sqliteStatements.prepare(sql, logErrors);
  }

  /** Lends a statement that runs once. */
  withSqliteStatement<T>(sql: string, callback: (statement: SqliteStatement) => T, logErrors = true): T {
    return this.sqliteStatements.withStatement(sql, callback, logErrors);
  }

  /** Lends a statement that runs often. */
  withPreparedSqliteStatement<T>(sql: string, callback: (statement: SqliteStatement) => T): T {
    return this.sqliteStatements.withPrepared(sql, callback);
  }

  /** The ids of the instances of a class. */
  queryEntityIds(params: EntityQueryParams): Set<Id64String> {
    return queryEntityIds(this, params);
  }

  /** The sub-categories of categories. */
  querySubCategories(categoryIds: Iterable<Id64String>): Promise<SubCategoryProps[]> {
    return querySubCategories(this, categoryIds);
  }

  queryAllUsedSpatialSubCategories(): Promise<SubCategoryProps[]> {
    return queryAllUsedSpatialSubCategories(this);
  }

  /** The box around all that is in the model, without what went astray. The project extents stay as they are. */
  computeProjectExtents(options: ProjectExtentsOptions = {}): ComputedExtents {
    const { extents, extentsWithOutliers, outliers } = this.nativeDb.computeProjectExtents(options);
    return {
      extents: Range3d.fromJSON(extents),
      ...(extentsWithOutliers && { extentsWithOutliers: Range3d.fromJSON(extentsWithOutliers) }),
      ...(outliers && { outliers }),
    };
  }

  /** The spatial coordinates of places on the earth. */
  async getVarnixCoordinatesFromGeoCoordinates(
    props: VarnixCoordinatesRequestProps,
  ): Promise<VarnixCoordinatesResponseProps> {
    return { ...this.nativeDb.getVarnixCoordinatesFromGeoCoordinates(props), fromCache: 0 };
  }

  /** The places on the earth of spatial coordinates. */
  async getGeoCoordinatesFromVarnixCoordinates(
    props: GeoCoordinatesRequestProps,
  ): Promise<GeoCoordinatesResponseProps> {
    return { ...this.nativeDb.getGeoCoordinatesFromVarnixCoordinates(props), fromCache: 0 };
  }

  // Texts

  /** How much room characters take up, from the start of their base line. */
  computeRangesForText(args: TextRangesArgs): TextRanges {
    return this.nativeDb.computeRangesForText(args);
  }

  // Geometry

  /** Makes the graphics that pages show. */
  get tiles(): NativeQvfDb["tiles"] {
    return this.nativeDb.tiles;
  }

  /**
   * Finds the exact point of an element that is meant by a point near it; `undefined` when it has none of the kinds asked
   * for. While the cursor moves on, only the last request of a session is answered.
   */
  async requestSnap(sessionId: string, request: SnapRequestProps): Promise<SnapResponseProps | undefined> {
    this.snapRequests.set(sessionId, request);
    await new Promise((resolve) => setImmediate(resolve));
    if (this.snapRequests.get(sessionId) !== request) return undefined;
    this.snapRequests.delete(sessionId);
    if (!this.isOpen) return undefined;
    const { geometry, tiles } = this.nativeDb;
    const ids = [request.element, ...(request.others ?? [])];
    const isLarge = ids.some((id) => geometry.isLarge(id));
    return isLarge ? tiles.findSnap(request, geometry.readUnsaved(ids)) : geometry.findSnap(request);
  }

  /** Adds up the lengths, areas or volumes of elements. */
  getMassProperties(request: MassPropertiesRequestProps): Promise<MassPropertiesResponseProps> {
    return this.nativeDb.geometry.measure(request);
  }

  /** Finds the elements that a view shows in a rectangle, also behind others. */
  findElementsInArea(request: ElementsInAreaRequest): Promise<ElementGroup[]> {
    return this.nativeDb.geometry.findInArea(request);
  }

  /** Returns the box around elements in space; a null range if there are none. */
  findElementRange(ids: CompressedId64Set): Promise<Range3dProps> {
    return this.nativeDb.geometry.findRange(ids);
  }

  /** Returns the facets of an element, as `readElementMeshes` reads them. */
  generateElementMeshes(request: ElementMeshesRequest): Promise<Uint8Array> {
    return this.nativeDb.geometry.generateMeshes(request);
  }

  // Instances and their classes

  /** Says in the file's terms which instance is meant: by id and base class, federation GUID or code. */
  getInstanceArgs(
    instanceId?: Id64String,
    baseClassName?: string,
    federationGuid?: GuidString,
    code?: CodeProps,
  ): InstanceKeyArg {
    if (instanceId && baseClassName) return { partialKey: { id: instanceId, baseClassName } };
    if (federationGuid) return { federationGuid };
    if (code) return { code };
    throw new VarnixError(
      VarnixStatus.InvalidId,
      "Either instanceId and baseClassName or federationGuid or code must be specified",
    );
  }

  /** The class that gives the instances of an Ento class their behaviour, by "Schema:Class". */
  getJsClass(classFullName: string): BehaviorClass {
    try {
      return ClassRegistry.getClass(classFullName, this);
    } catch (error) {
      if (!ClassRegistry.isNotFoundError(error)) throw error;
      this.loadMetaData(classFullName);
      return ClassRegistry.getClass(classFullName, this);
    }
  }

  /** Returns the object for the record of an instance. */
  constructEntity(props: EntityProps): EntityObject {
    const JsClass = this.getJsClass(props.classFullName);
    return new JsClass(props, this);
  }

  /** Like `constructEntity`; `undefined` when the result is no `entityClass`. */
  constructEntityOf<T extends EntityObject>(props: EntityProps, entityClass?: EntityConstructor<T>): T | undefined {
    const entity = this.constructEntity(props);
    const isWanted = !entityClass || Object.prototype.isPrototypeOf.call(entityClass.prototype, entity);
    return isWanted ? (entity as T) : undefined;
  }

  get classMetaDataRegistry(): ClassMetaDataRegistry {
    this.metaData ??= new ClassMetaDataRegistry(this.nativeDb);
    return this.metaData;
  }

  /** Loads a class with its bases. Throws when the file has no such class. */
  loadMetaData(classFullName: string): void {
    this.classMetaDataRegistry.load(classFullName);
  }

  getMetaData(classFullName: string): EntityMetaData {
    return this.classMetaDataRegistry.load(classFullName);
  }

  /** "Schema:Class". */
  getClassNameFromId(classId: Id64String): string {
    if (!Id64.isValidId64(classId)) throw new VarnixError(VarnixStatus.BadRequest, `Class Id ${classId} is invalid`);
    const name = this.nativeDb.classIdToName(classId);
    if (name === undefined) throw new VarnixError(VarnixStatus.NotFound, `Class not found: ${classId}`);
    return name;
  }

  // Schemas

  /** The schemas that have behaviour in this process, and stand-ins for others. */
  get schemaMap(): SchemaMap {
    if (!this.schemas) {
      this.schemas = new SchemaMap();
      for (const schema of Schemas) this.schemas.registerSchema(schema);
    }
    return this.schemas;
  }

  /** The file's schemas as objects, loaded as they are asked for. */
  get schemaContext(): SchemaContext {
    if (!this.context) {
      this.context = new SchemaContext();
      if (hostState.configuration?.incrementalSchemaLoading === "enabled")
        this.context.addLocater(new VarnixIncrementalSchemaLocater(this));
      this.context.addLocater(new SchemaJsonLocater((name) => this.tryGetSchemaProps(name)));
    }
    return this.context;
  }

  /** The file's schemas for quick look-ups: all of them, or at least those that are named and what they refer to. */
  getSchemaView(schemas?: readonly string[], forceReload?: boolean): Promise<SchemaView> {
    return this.schemaViews.getSchemaView(schemas, forceReload);
  }

  /** Throws when the file has no such schema. */
  getSchemaProps(schemaName: string): SchemaProps {
    return this.nativeDb.getSchemaProps(schemaName);
  }

  /** `undefined` when the file has no such schema. */
  tryGetSchemaProps(schemaName: string): SchemaProps | undefined {
    return VarnixNative.getSchemaProps(this.nativeDb, schemaName);
  }

  /** `undefined` when the file has no such schema. */
  querySchemaVersionNumbers(schemaName: string): EntoVersion | undefined {
    return this.withQueryReader(
      "SELECT VersionMajor,VersionWrite,VersionMinor FROM EntoDbMeta.EntoSchemaDef WHERE Name=:schemaName LIMIT 1",
      (reader) => {
        if (!reader.step()) return undefined;
        const [read, write, minor] = reader.current.map(Number);
        return new EntoVersion(read, write, minor);
      },
      new QueryBinder().bindString("schemaName", schemaName),
    );
  }

  /** Imports the schemas of files, all of them or none. They are saved at once unless other changes are pending. */
  importSchemas(fileNames: readonly string[]): Promise<void> {
    return importSchemas(this, fileNames);
  }

  /** Writes schemas into a folder as XML, a file each: those that are named, or all. */
  exportSchemas(folder: string, schemaNames?: readonly string[]): Promise<void> {
    return exportSchemas(this, folder, schemaNames);
  }

  /** Saves after work on schemas, if there is something to save. */
  saveSchemaChanges(args?: string | SaveChangesArgs): void {
    if (this.nativeDb.hasUnsavedChanges()) this.saveChanges(args);
  }

  // Other files, and properties of this one

  /** Opens another model file in addition to this one: queries reach its classes as "alias.Schema.Class". */
  attachDb(fileName: string, alias: string): void {
    checkAttachAlias(alias);
    this.nativeDb.attachDb(fileName, alias);
  }

  detachDb(alias: string): void {
    checkAttachAlias(alias);
    this.clearCaches();
    this.nativeDb.detachDb(alias);
  }

  queryFilePropertyString(property: FilePropertyKey): string | undefined {
    return this.nativeDb.properties.queryString(property);
  }

  queryFilePropertyBlob(property: FilePropertyKey): Uint8Array | undefined {
    return this.nativeDb.properties.queryBlob(property);
  }

  queryNextAvailableFileProperty(property: FilePropertyKey): number {
    return this.nativeDb.properties.queryNextAvailableId(property);
  }
}
