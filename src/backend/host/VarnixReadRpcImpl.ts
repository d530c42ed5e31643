/*
 * Answers what pages ask about the models that are open in this process. A model is found by the
 * key in each request, and the class keeps nothing between calls. Requests are typed only on
 * paper, so lists of ids, points and some numbers are checked before they reach the database.
 * Reading several records leaves out those that fail, while a single one passes its error on. One
 * method goes beyond reading: it can also call writing operations of the view store.
 */
import { checkClassName } from "#backend/db/classes/checkClassName.ts";
import { VarnixDb } from "#backend/db/VarnixDb.ts";
import { Element } from "#backend/elements/Element.ts";
import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import { Code, type CodeProps } from "#common/element/Code.ts";
import type { ElementLoadProps, ElementProps } from "#common/element/ElementProps.ts";
import type { ModelProps } from "#common/element/ModelProps.ts";
import type { RelatedElementProps } from "#common/element/RelatedElement.ts";
import type { SubCategoryProps } from "#common/element/SubCategoryProps.ts";
import type { VarnixRpcProps } from "#common/element/VarnixRpcProps.ts";
import type { ModelSelectorProps, ViewStateProps } from "#common/element/ViewStateProps.ts";
import type {
  GeoCoordinatesRequestProps,
  GeoCoordinatesResponseProps,
  VarnixCoordinatesRequestProps,
  VarnixCoordinatesResponseProps,
} from "#common/geo/coordinateConversion.ts";
import type { DbBlobRequest, DbQueryRequest } from "#common/query/DbRequest.ts";
import type { DbBlobResponse, DbQueryResponse } from "#common/query/DbResponse.ts";
import { ImageSourceFormat } from "#common/render/ImageSourceFormat.ts";
import type { ElementMeshesRequest } from "#common/rpc/model/ElementMeshesRequest.ts";
import type { ElementGroup, ElementsInAreaRequest } from "#common/rpc/model/ElementsInArea.ts";
import type { MassPropertiesRequestProps, MassPropertiesResponseProps } from "#common/rpc/model/MassProperties.ts";
import type { SnapRequestProps, SnapResponseProps } from "#common/rpc/model/SnapRequestProps.ts";
import {
  type CodeSpecRecord,
  type HydratedViewAttachment,
  type HydrateViewStateRequest,
  type HydrateViewStateResponse,
  type ModelExtentsProps,
  type ModelQueryParams,
  VarnixReadRpcInterface,
} from "#common/rpc/model/VarnixReadRpcInterface.ts";
import { ViewStoreRpc } from "#common/rpc/model/ViewStoreRpc.ts";
import { NoContentError } from "#common/rpc/RpcControlResponse.ts";
import type { FontMapProps } from "#common/text/FontMap.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { GuidString } from "#core/ids/Guid.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { Range3dProps, XYZProps } from "#geometry/foundation/XYZProps.ts";
import { VarnixNative } from "#native/VarnixNative.ts";

/** More models than this are read in several calls, with `limit` and `offset`. */
const maxModels = 10_000;

/** Reads from the models that this process has open. Operations that it lacks are refused. */
export class VarnixReadRpcImpl extends VarnixReadRpcInterface {
  override async queryRows(model: VarnixRpcProps, request: DbQueryRequest): Promise<DbQueryResponse> {
    const db = VarnixDb.findByKey(model.key);
    return VarnixNative.ConcurrentQuery.executeQueryRequest(db.nativeDb, withPossibleConnection(db, request));
  }

  override async queryBlob(model: VarnixRpcProps, request: DbBlobRequest): Promise<DbBlobResponse> {
    const db = VarnixDb.findByKey(model.key);
    return VarnixNative.ConcurrentQuery.executeBlobRequest(db.nativeDb, withPossibleConnection(db, request));
  }

  override async queryModelRanges(model: VarnixRpcProps, modelIds: readonly Id64String[]): Promise<Range3dProps[]> {
    const results = await this.queryModelExtents(model, modelIds);
    const [first] = results;
    // One failing model is an error, but among several the failing ones are just left out. Two ids
    // of which one fails give a single range, so the result can't be matched to the ids by
    // position. An empty list gives an empty result.
    if (results.length === 1 && first.status !== VarnixStatus.Success)
      throw new VarnixError(first.status, "error querying model range");
    return results.map(({ extents }) => extents).filter((extents) => extents !== undefined);
  }

  override async queryModelExtents(
    model: VarnixRpcProps,
    modelIds: readonly Id64String[],
  ): Promise<ModelExtentsProps[]> {
    const { nativeDb } = VarnixDb.findByKey(model.key);
    // Gives one entry for each id, in the same order and with duplicates, so that callers can
    // match them. A failure becomes the status of its entry and doesn't end the request.
    return expectIds(modelIds).map((id) => {
      try {
        return { id, status: VarnixStatus.Success, extents: nativeDb.queryModelExtents(id).modelExtents };
      } catch (error) {
        // Only errors that carry a status can be reported for one model. Others fail the whole
        // request.
        if (!CorvaneError.isError(error)) throw error;
        return { id, status: error.errorNumber as VarnixStatus };
      }
    });
  }

  override async getModelProps(model: VarnixRpcProps, modelIds: readonly Id64String[]): Promise<ModelProps[]> {
    const { models } = VarnixDb.findByKey(model.key);
    // A single missing model is an error; among several, the missing ones are left out.
    return readEach(modelIds, (id) => models.getModelProps(id));
  }

  override async queryModelProps(model: VarnixRpcProps, params: ModelQueryParams): Promise<ModelProps[]> {
    const db = VarnixDb.findByKey(model.key);
    // The default limit is one above the maximum, 10,001. That is enough to notice that there are
    // too many without reading them all.
    const { from = "FundoCore.Model", where, orderBy, limit = maxModels + 1, offset = 0 } = params;
    // A class name can't be bound as a parameter and becomes part of the query's text, so its form
    // is checked first.
    checkClassName(from);
    // Whatever the texts make of the query, it only reads, as all that pages ask.
    const conditions = `${where ? `WHERE (${where})` : ""} ${orderBy ? `ORDER BY ${orderBy}` : ""}`;
    // The parentheses keep a condition with OR in one piece. A condition x and an order y end the
    // query with WHERE (x) ORDER BY y.
    const reader = db.createQueryReader(`SELECT EntoInstanceId FROM ${from} ${conditions}`, undefined, {
      limit: { count: limit, offset },
    });
    const ids = (await reader.toArray()) as [Id64String][];
    // Exactly 10,000 models pass, and one more is refused. That also holds when the page itself
    // sets a higher limit.
    if (ids.length > maxModels)
      throw new VarnixError(VarnixStatus.BadRequest, `More than ${maxModels} models: set a limit and an offset`);
    // Unlike the reading by ids, an error for one model here fails the whole request.
    return ids.map(([id]) => db.models.getModelProps(id));
  }

  override async getElementProps(model: VarnixRpcProps, elementIds: readonly Id64String[]): Promise<ElementProps[]> {
    const { elements } = VarnixDb.findByKey(model.key);
    return readEach(elementIds, (id) => elements.getElementProps({ id }));
  }

  override async loadElementProps(
    model: VarnixRpcProps,
    identifier: Id64String | GuidString | CodeProps,
    options?: Omit<ElementLoadProps, "id" | "federationGuid" | "code">,
  ): Promise<ElementProps | undefined> {
    // The identifier is spread last, so it wins over a field of the same name that the page has
    // put into the options.
    return VarnixDb.findByKey(model.key).elements.tryGetElementProps({ ...options, ...toLoadProps(identifier) });
  }

  override async getToolTipMessage(model: VarnixRpcProps, elementId: Id64String): Promise<string[]> {
    // Loads the element as an object and not as its properties, since the message comes from a
    // method of its class.
    return VarnixDb.findByKey(model.key).elements.getElement(elementId, Element).getToolTipMessage();
  }

  override async getClassHierarchy(model: VarnixRpcProps, classFullName: string): Promise<string[]> {
    const db = VarnixDb.findByKey(model.key);
    const names: string[] = [];
    // Climbs from the class to its first base class until there is none, so the names run from the
    // given class to the root. Further base classes, where a class has several, are not followed.
    for (let name: string | undefined = classFullName; name !== undefined; ) {
      const { baseClasses } = db.getMetaData(name);
      names.push(name);
      name = baseClasses.at(0);
    }
    return names;
  }

  override async getAllCodeSpecs(model: VarnixRpcProps): Promise<CodeSpecRecord[]> {
    const db = VarnixDb.findByKey(model.key);
    const reader = db.createQueryReader("SELECT EntoInstanceId AS id, name, jsonProperties FROM FundoCore.CodeSpec");
    const rows = (await reader.toArray()) as [Id64String, string, string | null][];
    // The column may be null, which becomes an empty object, so callers can read properties
    // without a check.
    return rows.map(([id, name, properties]) => ({ id, name, jsonProperties: JSON.parse(properties ?? "{}") }));
  }

  override async getViewThumbnail(model: VarnixRpcProps, viewId: Id64String): Promise<Uint8Array> {
    const thumbnail = VarnixDb.findByKey(model.key).views.getThumbnail(viewId);
    // A view without a thumbnail and one whose image has no bytes are answered alike.
    if (!thumbnail || thumbnail.image.length === 0) throw new NoContentError();
    const { format, width, height, image } = thumbnail;
    // Whatever isn't "jpeg" is declared as PNG.
    const imageFormat = format === "jpeg" ? ImageSourceFormat.Jpeg : ImageSourceFormat.Png;
    // The answer is a header of 16 bytes and then the image. The header has four words of 32 bits,
    // low byte first: length of the image, format, width and height. An image of 100 bytes gives
    // 116 bytes, with the width at 4 * 2 = 8 and the height at 12. The page reads by these
    // positions, so both sides must change together.
    const answer = new Uint8Array(16 + image.length);
    const header = new DataView(answer.buffer);
    for (const [index, word] of [image.length, imageFormat, width, height].entries())
      header.setUint32(4 * index, word, true);
    answer.set(image, 16);
    return answer;
  }

  override async getDefaultViewId(model: VarnixRpcProps): Promise<Id64String> {
    return VarnixDb.findByKey(model.key).views.getDefaultViewId();
  }

  override async getViewStateProps(model: VarnixRpcProps, viewId: Id64String): Promise<ViewStateProps> {
    const db = VarnixDb.findByKey(model.key);
    const props = await db.views.getViewStateProps(viewId);
    // The page is about to show them.
    db.tiles.prepareModels((props.modelSelectorProps as ModelSelectorProps | undefined)?.models ?? []);
    return props;
  }

  override async hydrateViewState(
    model: VarnixRpcProps,
    { acsId, modelIds, viewAttachmentIds }: HydrateViewStateRequest,
  ): Promise<HydrateViewStateResponse> {
    const db = VarnixDb.findByKey(model.key);
    // A part is in the answer only if it was asked for. An empty list of models still gives an
    // empty modelProps, while no list leaves the field out. An acsId that isn't found doesn't fail
    // the request.
    return {
      ...(acsId !== undefined && { acsProps: db.elements.tryGetElementProps(acsId) }),
      ...(modelIds && { modelProps: readPresent(modelIds, (id) => db.models.getModelProps(id)) }),
      ...(viewAttachmentIds && { viewAttachments: await readViewAttachments(db, viewAttachmentIds) }),
    };
  }

  override async requestSnap(
    model: VarnixRpcProps,
    sessionId: string,
    request: SnapRequestProps,
  ): Promise<SnapResponseProps | undefined> {
    return VarnixDb.findByKey(model.key).requestSnap(sessionId, request);
  }

  override async getMassProperties(
    model: VarnixRpcProps,
    { operation, candidates }: MassPropertiesRequestProps,
  ): Promise<MassPropertiesResponseProps> {
    // The request is built anew from the two known fields, so that nothing else the page sent goes
    // along.
    return VarnixDb.findByKey(model.key).getMassProperties({ operation, candidates: expectIds(candidates) });
  }

  override async findElementsInArea(model: VarnixRpcProps, request: ElementsInAreaRequest): Promise<ElementGroup[]> {
    const { worldToView, models } = request;
    // Number.isFinite doesn't convert, so it refuses the text "1" as well as NaN and the
    // infinities.
    if (!Array.isArray(worldToView) || worldToView.length !== 16 || !worldToView.every(Number.isFinite))
      throw new VarnixError(VarnixStatus.BadRequest, "Expected the 16 numbers of a matrix");
    return VarnixDb.findByKey(model.key).findElementsInArea({ ...request, models: expectIds(models) });
  }

  override async findElementRange(model: VarnixRpcProps, ids: CompressedId64Set): Promise<Range3dProps> {
    // Only the type is checked here, not whether the text is a well-formed set.
    if (typeof ids !== "string") throw new VarnixError(VarnixStatus.BadRequest, "Expected a compressed set of ids");
    return VarnixDb.findByKey(model.key).findElementRange(ids);
  }

  override async generateElementMeshes(
    model: VarnixRpcProps,
    { element, angleTolerance }: ElementMeshesRequest,
  ): Promise<Uint8Array> {
    // Written as a negated range so that NaN is refused: both comparisons are false for it,
    // whereas a test for below 1 or above 90 would let it pass. The bounds 1 and 90 themselves are
    // allowed, and undefined goes on as it is.
    if (angleTolerance !== undefined && !(angleTolerance >= 1 && angleTolerance <= 90))
      throw new VarnixError(VarnixStatus.BadRequest, `Expected an angle from 1 to 90 degrees, not ${angleTolerance}`);
    // The single id is put into a list to share the check and its message.
    const [id] = expectIds([element]);
    return VarnixDb.findByKey(model.key).generateElementMeshes({ element: id, angleTolerance });
  }

  override async getVarnixCoordinatesFromGeoCoordinates(
    model: VarnixRpcProps,
    { source, geoCoords }: VarnixCoordinatesRequestProps,
  ): Promise<VarnixCoordinatesResponseProps> {
    const db = VarnixDb.findByKey(model.key);
    return db.getVarnixCoordinatesFromGeoCoordinates({ source, geoCoords: expectPoints(geoCoords) });
  }

  override async getGeoCoordinatesFromVarnixCoordinates(
    model: VarnixRpcProps,
    { target, varnixCoords }: GeoCoordinatesRequestProps,
  ): Promise<GeoCoordinatesResponseProps> {
    const db = VarnixDb.findByKey(model.key);
    return db.getGeoCoordinatesFromVarnixCoordinates({ target, varnixCoords: expectPoints(varnixCoords) });
  }

  override async readFontJson(model: VarnixRpcProps): Promise<FontMapProps> {
    return VarnixDb.findByKey(model.key).fonts.fontMap.toJSON();
  }

  override async callViewStore(
    model: VarnixRpcProps,
    version: string,
    forWrite: boolean,
    methodName: string,
    ...args: unknown[]
  ): Promise<unknown> {
    // The operations of the view store have a version of their own, so it is compared here, before
    // the store is accessed.
    if (!VarnixReadRpcInterface.isVersionCompatible(ViewStoreRpc.version, version))
      throw new Error("ViewStoreRpc version mismatch");
    const { views } = VarnixDb.findByKey(model.key);
    const store = await views.accessViewStore({ accessLevel: forWrite ? "write" : "read" });
    // The page's flag decides both the access and the set of operations in which the name is
    // looked up, so the two must stay in step.
    const operations: object = forWrite ? store.writeLocker : store.reader;
    const operation = (operations as Readonly<Record<string, (...values: unknown[]) => unknown>>)[methodName];
    if (!operation) throw new VarnixError(VarnixStatus.FunctionNotFound, `Illegal ViewStore RPC call "${methodName}"`);
    return operation(...args);
  }

  override async querySubCategories(
    model: VarnixRpcProps,
    categoryIds: readonly Id64String[],
  ): Promise<SubCategoryProps[]> {
    return VarnixDb.findByKey(model.key).querySubCategories(expectIds(categoryIds));
  }

  override async queryAllUsedSpatialSubCategories(model: VarnixRpcProps): Promise<SubCategoryProps[]> {
    return VarnixDb.findByKey(model.key).queryAllUsedSpatialSubCategories();
  }
}

/** Reads a record for each id, once. What is missing is left out, unless it is the only one asked for. */
function readEach<T>(ids: readonly Id64String[], read: (id: Id64String) => T): T[] {
  // Duplicates count once: a list with the same missing id twice is still a request for one
  // record, and it fails.
  const distinctIds = new Set(expectIds(ids));
  // An empty list goes this way too and gives an empty result.
  if (distinctIds.size !== 1) return readPresent(ids, read);
  // Nothing is caught here, so the caller learns why its one record can't be read.
  return Array.from(distinctIds, read);
}

/** Reads a record for each id, once, and leaves out what is missing. */
function readPresent<T>(ids: readonly Id64String[], read: (id: Id64String) => T): T[] {
  const records: T[] = [];
  // A set keeps the order in which ids first appear: 0x2, 0x1, 0x2 are read as 0x2 and then 0x1.
  // The result may be shorter than the list, so records must be matched by their own ids.
  for (const id of new Set(expectIds(ids))) {
    try {
      // An error of any kind counts as missing. The log is the only place that tells the reason.
      records.push(read(id));
    } catch (error) {
      Logger.logInfo(BackendLoggerCategory.VarnixDb, Logger.getExceptionMessage(error));
    }
  }
  return records;
}

/** Reads the views that are placed on a sheet. One that can't be read doesn't keep the others from being shown. */
async function readViewAttachments(db: VarnixDb, ids: readonly Id64String[]): Promise<HydratedViewAttachment[]> {
  const attachments: HydratedViewAttachment[] = [];
  // Works in two steps: the attachments are read together, and then the view of each, one after
  // another, so the order of the ids is kept.
  for (const attachmentProps of readPresent(ids, (id) => db.elements.getElementProps<ViewAttachmentProps>(id))) {
    try {
      const viewStateProps = await db.views.getViewStateProps(attachmentProps.view.id);
      // Added only once the view is there, so an attachment never reaches the page without its
      // view.
      attachments.push({ attachmentProps, viewStateProps });
    } catch (error) {
      // Logged as an error, unlike a missing attachment: here the attachment exists, but its view
      // can't be read.
      Logger.logError(BackendLoggerCategory.VarnixDb, error);
    }
  }
  return attachments;
}

/**
 * What is needed of an attachment: the id in view leads to the view that it shows.
 */
interface ViewAttachmentProps extends ElementProps {
  readonly view: RelatedElementProps;
}

/** What pages send can be anything. */
function expectIds(ids: readonly unknown[]): readonly Id64String[] {
  // Checks for a list of strings and not that each is a well-formed id. An empty list passes, and
  // the same list is returned, not a copy.
  if (Array.isArray(ids) && ids.every((id) => typeof id === "string")) return ids;
  throw new VarnixError(VarnixStatus.BadRequest, `Expected a list of ids, not ${JSON.stringify(ids)}`);
}

function expectPoints(points: readonly XYZProps[]): readonly XYZProps[] {
  // The test for null is needed because its type is "object" too. Arrays pass as well as objects
  // with named coordinates; the coordinates themselves aren't checked.
  if (Array.isArray(points) && points.every((point) => typeof point === "object" && point !== null)) return points;
  throw new VarnixError(VarnixStatus.BadRequest, "Expected a list of points");
}

function toLoadProps(identifier: Id64String | GuidString | CodeProps): ElementLoadProps {
  // An object is taken as a code. A text is an id if it has the form of one, and otherwise is
  // looked up as a GUID, whatever it holds.
  if (typeof identifier !== "string") return { code: Code.fromJSON(identifier) };
  return Id64.isId64(identifier) ? { id: identifier } : { federationGuid: identifier };
}

/** Only a model that is open for writing has a connection that sees what isn't saved yet. */
function withPossibleConnection<T extends DbQueryRequest | DbBlobRequest>(db: VarnixDb, request: T): T {
  // Only an explicit true on a read-only model needs a change; other requests go on as they are.
  if (!db.isReadonly || request.usePrimaryConn !== true) return request;
  const message =
    "usePrimaryConn is only supported on varnix that is opened in read/write mode. The option will be ignored.";
  Logger.logWarning(BackendLoggerCategory.VarnixDb, message, request);
  // A changed copy, so the caller's request stays as it was. The query still runs, without the
  // primary connection.
  return { ...request, usePrimaryConn: false };
}
