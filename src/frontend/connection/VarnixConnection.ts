import { Varnix } from "#common/element/Varnix.ts";
import type { VarnixRpcProps } from "#common/element/VarnixRpcProps.ts";
import { Cartographic } from "#common/geo/Cartographic.ts";
import type { GeoDatum } from "#common/geo/coordinateConversion.ts";
import { EcefLocation } from "#common/geo/EcefLocation.ts";
import type { EcefLocationProps } from "#common/geo/EcefLocationProps.ts";
import { GeoCoordStatus } from "#common/geo/GeoCoordStatus.ts";
import { mapToGeoServiceStatus } from "#common/geo/mapToGeoServiceStatus.ts";
import type { OpenCheckpointProps, OpenedModelProps } from "#common/ipc/IpcAppFunctions.ts";
import { DbQueryError } from "#common/query/DbQueryError.ts";
import type { DbBlobRequest, DbQueryRequest, QueryOptions } from "#common/query/DbRequest.ts";
import { type DbQueryResponse, DbResponseKind, DbResponseStatus } from "#common/query/DbResponse.ts";
import { EntoSqlReader } from "#common/query/EntoSqlReader.ts";
import type { QueryBinder } from "#common/query/QueryBinder.ts";
import type { ElementMeshesRequest } from "#common/rpc/model/ElementMeshesRequest.ts";
import type { ElementGroup, ElementsInAreaRequest } from "#common/rpc/model/ElementsInArea.ts";
import type { MassPropertiesRequestProps, MassPropertiesResponseProps } from "#common/rpc/model/MassProperties.ts";
import { VarnixReadRpcInterface } from "#common/rpc/model/VarnixReadRpcInterface.ts";
import { FontMap } from "#common/text/FontMap.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { GeoServiceStatus } from "#core/errors/GeoServiceStatus.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { VarnixRoutingContext } from "#frontend/services/VarnixRoutingContext.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ, XYZProps } from "#geometry/foundation/XYZProps.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import type { SchemaContext } from "#schema/context/SchemaContext.ts";
import type { SchemaView } from "#schema/view/SchemaView.ts";
import type { BriefcaseConnection } from "./BriefcaseConnection.ts";
import { ConnectionCategories } from "./ConnectionCategories.ts";
import { ConnectionCodeSpecs } from "./ConnectionCodeSpecs.ts";
import { ConnectionElements } from "./ConnectionElements.ts";
import { ConnectionModels } from "./ConnectionModels.ts";
import { ConnectionSchemas } from "./ConnectionSchemas.ts";
import { ConnectionViews } from "./ConnectionViews.ts";
import { lookupEntityClass, registerEntityState } from "./entityClasses.ts";
import { GeoServices } from "./GeoServices.ts";
import { HiliteSet } from "./HiliteSet.ts";
import { releaseOpenModel, retainOpenModel } from "./openModels.ts";
import { ProjectHeights } from "./ProjectHeights.ts";
import { SelectionSet } from "./SelectionSet.ts";
import type { SubCategoriesCache } from "./SubCategoriesCache.ts";
import { TileTreeRegistry } from "./TileTreeRegistry.ts";
import { TransientIds } from "./TransientIds.ts";

/**
 * A model that the backend has open, for everything in the page that reads or shows it.
 *
 *     const model = await VarnixConnection.openSnapshot("bridge.qvf");
 *     const view = await model.views.load(await model.views.queryDefaultViewId());
 */
export class VarnixConnection extends Varnix {
  /** Raised before a model is opened. */
  static readonly onBeforeOpen = new QoEvent();
  /** Raised with each connection that opens. */
  static readonly onOpen = new QoEvent<(varnix: VarnixConnection) => void>();
  /** Raised with each connection that closes, while it can still be read. */
  static readonly onClose = new QoEvent<(varnix: VarnixConnection) => void>();

  /** Raised when this connection closes, while it can still be read. */
  readonly onClose = new QoEvent<(varnix: VarnixConnection) => void>();
  routingContext = VarnixRoutingContext.default;
  /** Raised when a height has come that is needed to place maps. */
  readonly onMapElevationLoaded = new QoEvent<(varnix: VarnixConnection) => void>();
  readonly models = new ConnectionModels(this);
  readonly elements = new ConnectionElements(this);
  readonly codeSpecs = new ConnectionCodeSpecs(this);
  readonly views: ConnectionViews;
  readonly categories = new ConnectionCategories(this);
  readonly selectionSet = new SelectionSet(this);
  readonly hilited = new HiliteSet(this);
  readonly tiles = new TileTreeRegistry(this);
  readonly transientIds = new TransientIds();
  readonly geoServices = new GeoServices(this);
  private readonly schemas = new ConnectionSchemas(this);
  /** The fonts of the model; `undefined` until `loadFontMap` has finished. */
  fontMap: FontMap | undefined;
  private fontMapLoad: Promise<FontMap> | undefined;
  private readonly heights = new ProjectHeights(this);
  private rpcProps: VarnixRpcProps;
  private isClosing = false;
  private isGcsDisabled = false;

  protected constructor(props: OpenedModelProps) {
    super();
    this.views = new ConnectionViews(this, props.firstView);
    const { key, daxelId, varnixId, changeset } = props;
    this.rpcProps = { key, daxelId, varnixId, changeset };
    this.initialize(props.name ?? "<undefined>", props);
  }

  /** Opens a model for reading. `fileName` is a name that the backend knows. */
  static async openSnapshot(fileName: string): Promise<VarnixConnection> {
    VarnixConnection.onBeforeOpen.raiseEvent();
    const connection = new SnapshotConnection(await IpcApp.appFunctionIpc.openSnapshot(fileName));
    VarnixConnection.onOpen.raiseEvent(connection);
    return connection;
  }

  /** Opens a shared model for reading, as it was after a changeset. */
  static async openCheckpoint(checkpoint: OpenCheckpointProps): Promise<VarnixConnection> {
    VarnixConnection.onBeforeOpen.raiseEvent();
    const connection = new SnapshotConnection(await IpcApp.appFunctionIpc.openCheckpoint(checkpoint));
    VarnixConnection.onOpen.raiseEvent(connection);
    return connection;
  }

  /** The sub-categories of the model, as far as they are loaded. */
  get subcategories(): SubCategoriesCache {
    return this.categories.cache;
  }

  /** What the backend knows the open model by. */
  get key(): string {
    return this.rpcProps.key;
  }

  get varnixId(): string | undefined {
    return this.rpcProps.varnixId;
  }

  get daxelId(): string | undefined {
    return this.rpcProps.daxelId;
  }

  get changeset(): VarnixRpcProps["changeset"] {
    return this.rpcProps.changeset;
  }

  protected set changeset(changeset: VarnixRpcProps["changeset"]) {
    this.rpcProps = { ...this.rpcProps, changeset };
  }

  override getRpcProps(): VarnixRpcProps {
    return this.rpcProps;
  }

  get isOpen(): boolean {
    return !this.isClosing;
  }

  get isClosed(): boolean {
    return !this.isOpen;
  }

  get isReadonly(): boolean {
    return true;
  }

  /** Whether there is no model behind the connection, only a place on the earth for maps and reality data. */
  get isBlank(): boolean {
    return false;
  }

  /** Whether the model can be edited and kept in step with others. */
  isBriefcaseConnection(): this is BriefcaseConnection {
    return false;
  }

  /** The operations of the backend that read from models. All take `getRpcProps()` first. */
  get read(): VarnixReadRpcInterface {
    return VarnixReadRpcInterface.getClientForRouting(this.routingContext.token);
  }

  /** Tells all who use the connection, drops what was loaded, and closes the model in the backend. */
  async close(): Promise<void> {
    if (this.isClosing) return;
    VarnixConnection.onClose.raiseEvent(this);
    this.onClose.raiseEvent(this);
    this.isClosing = true;
    this.tiles.dispose();
    this.schemas.reset();
    await this.closeInBackend();
  }

  protected async closeInBackend(): Promise<void> {}

  // What the model holds

  /** Reads the rows of a query, page by page. The query of a closed connection has the status `NotOpen`. */
  createQueryReader(entoSql: string, params?: QueryBinder, config?: QueryOptions): EntoSqlReader {
    const execute = async (request: DbQueryRequest) =>
      this.isOpen ? this.read.queryRows(this.getRpcProps(), request) : notOpenResponse;
    return new EntoSqlReader({ execute }, entoSql, params, config);
  }

  /** Reads the bytes of a property, or a stretch of them. Rows only say how long those of more than 64 MB are. */
  async queryBlob(request: DbBlobRequest): Promise<Uint8Array> {
    const response = await this.read.queryBlob(this.getRpcProps(), request);
    DbQueryError.throwIfError(response, request);
    return response.data ?? new Uint8Array();
  }

  /** Adds up the lengths, areas or volumes of elements. */
  getMassProperties(request: MassPropertiesRequestProps): Promise<MassPropertiesResponseProps> {
    return this.read.getMassProperties(this.getRpcProps(), request);
  }

  /** Finds the elements that a view shows in a rectangle, also behind others, hidden ones among them. */
  findElementsInArea(request: ElementsInAreaRequest): Promise<ElementGroup[]> {
    return this.read.findElementsInArea(this.getRpcProps(), request);
  }

  /** Returns the facets of an element's surfaces and bodies, in the world's coordinates. */
  async getElementMeshes(request: ElementMeshesRequest): Promise<IndexedPolyface[]> {
    const [bytes, { readElementMeshes }] = await Promise.all([
      this.read.generateElementMeshes(this.getRpcProps(), request),
      import("#common/tile/readElementMeshes.ts"),
    ]);
    return readElementMeshes(bytes);
  }

  /** The fonts that the model's texts refer to; none when the connection is closed. */
  async loadFontMap(): Promise<FontMap> {
    if (this.fontMap || this.isClosed || this.isBlank) return this.fontMap ?? new FontMap();
    this.fontMapLoad ??= this.read.readFontJson(this.getRpcProps()).then((props) => new FontMap(props));
    try {
      this.fontMap = await this.fontMapLoad;
      return this.fontMap;
    } finally {
      // The next call tries again when this one has failed.
      this.fontMapLoad = undefined;
    }
  }

  /** The schemas of the model. Another context takes its place when a change has brought other schemas. */
  get schemaContext(): SchemaContext {
    return this.schemas.context;
  }

  /** Returns the view of the model's schemas; see `SchemaViewManager`. */
  getSchemaView(schemas?: readonly string[]): Promise<SchemaView> {
    return this.schemas.getView(schemas);
  }

  /** Gives the view of the schemas and their context up if the model has others by now. */
  async invalidateSchemaViewIfChanged(): Promise<void> {
    await this.schemas.invalidateIfChanged();
  }

  /**
   * Finds the class whose instances represent entities of an Ento class, "Schema:Class": the one registered for it, or for
   * the nearest of its base classes.
   */
  async findClassFor<T>(className: string, defaultClass: T): Promise<T>;
  async findClassFor<T>(className: string, defaultClass: undefined): Promise<T | undefined>;
  async findClassFor<T>(className: string, defaultClass: T | undefined): Promise<T | undefined> {
    // The cast is safe as long as each class is registered for entities of its own kind.
    const find = (name: string) => lookupEntityClass(name) as T | undefined;
    const known = find(className);
    if (known || this.isClosed || this.isBlank) return known ?? defaultClass;
    const baseClasses = await this.read.getClassHierarchy(this.getRpcProps(), className);
    // Another caller may have registered it meanwhile.
    const registered = find(className);
    if (registered) return registered;
    for (const baseClass of baseClasses) {
      const found = lookupEntityClass(baseClass);
      if (!found) continue;
      registerEntityState(className, found);
      return found as T;
    }
    return defaultClass;
  }

  // The model's place on the earth

  /** How high the middle of the project lies above the ellipsoid, in metres; `undefined` while nobody knows. */
  get projectCenterAltitude(): number | undefined {
    return this.heights.projectCenterAltitude;
  }

  /** How far the ellipsoid lies above the sea level there, in metres; `undefined` while nobody knows. */
  get geodeticToSeaLevel(): number | undefined {
    return this.heights.geodeticToSeaLevel;
  }

  /** Sets whether conversions use only the model's place on the earth, not its coordinate reference system. */
  disableGCS(disable: boolean): void {
    this.isGcsDisabled = disable;
  }

  /** Places the model elsewhere on the earth, in the page alone. */
  setEcefLocation(location: EcefLocationProps): void {
    this.ecefLocation = new EcefLocation(location);
  }

  override get noGcsDefined(): boolean {
    return this.isGcsDisabled || super.noGcsDefined;
  }

  /**
   * Finds places on the earth by the model's coordinate reference system. Points that it doesn't reach, and all without one,
   * go by the model's place on the earth.
   */
  async wgs84CartographicFromSpatial(points: readonly XYAndZ[]): Promise<Cartographic[]> {
    const converter = this.noGcsDefined ? undefined : this.geoServices.getConverter("WGS84");
    const request = points.map(({ x, y, z }): XYZProps => [x, y, z]);
    const found = await converter?.getGeoCoordinatesFromVarnixCoordinates(request);
    return points.map((point, index) => {
      const place = found?.geoCoords[index];
      if (place?.s !== GeoCoordStatus.Success) return this.spatialToCartographicFromEcef(point);
      const { x: longitude, y: latitude, z: height } = Point3d.fromJSON(place.p);
      return Cartographic.fromDegrees({ longitude, latitude, height });
    });
  }

  /** The other way round. */
  async cartographicToSpatialFromGcs(place: Cartographic): Promise<Point3d> {
    const converter = this.noGcsDefined ? undefined : this.geoServices.getConverter("WGS84");
    const request: XYZProps = [place.longitudeDegrees, place.latitudeDegrees, place.height];
    const found = await converter?.getVarnixCoordinatesFromGeoCoordinates([request]);
    const point = found?.varnixCoords.at(0);
    return point?.s === GeoCoordStatus.Success ? Point3d.fromJSON(point.p) : this.cartographicToSpatialFromEcef(place);
  }

  /** Takes coordinates of any system to those of the model. Fails when one of them can't be converted. */
  async toSpatialFromGcs(coordinates: readonly XYZProps[], datum: GeoDatum): Promise<Point3d[]> {
    const converter = this.geoServices.getConverter(datum);
    if (!converter) throw new VarnixError(GeoServiceStatus.NoGeoLocation, `${this.name} has no coordinate system`);
    const { varnixCoords } = await converter.getVarnixCoordinatesFromGeoCoordinates(coordinates);
    return varnixCoords.map(({ p, s }) => {
      if (s === GeoCoordStatus.Success) return Point3d.fromJSON(p);
      throw new VarnixError(mapToGeoServiceStatus(s), `${JSON.stringify(p)} can't be converted to ${this.name}`);
    });
  }

  /** Returns the transform from ECEF to the model's coordinates, with `elevationBias` added to the heights. */
  getMapEcefToDb(elevationBias: number): Transform {
    const inverse = this.ecefLocation?.getTransform().inverse();
    if (!inverse) return Transform.createIdentity();
    inverse.origin.z += elevationBias;
    return inverse;
  }
}

/** A model that is open for reading. */
class SnapshotConnection extends VarnixConnection {
  constructor(props: OpenedModelProps) {
    super(props);
    retainOpenModel(this);
  }

  protected override closeInBackend(): Promise<void> {
    return releaseOpenModel(this);
  }
}

const notOpenResponse: DbQueryResponse = {
  status: DbResponseStatus.NotOpen,
  data: [],
  meta: [],
  rowCount: 0,
  stats: { cpuTime: 0, totalTime: 0, memUsed: 0, prepareTime: 0, timeLimit: 0, memLimit: 0 },
  kind: DbResponseKind.EntoSql,
};
