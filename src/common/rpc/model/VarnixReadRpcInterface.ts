import type { CodeProps } from "#common/element/Code.ts";
import type { ElementLoadProps, ElementProps } from "#common/element/ElementProps.ts";
import type { ModelProps } from "#common/element/ModelProps.ts";
import type { SubCategoryProps } from "#common/element/SubCategoryProps.ts";
import type { VarnixRpcProps } from "#common/element/VarnixRpcProps.ts";
import type { ViewStateProps } from "#common/element/ViewStateProps.ts";
import type {
  GeoCoordinatesRequestProps,
  GeoCoordinatesResponseProps,
  VarnixCoordinatesRequestProps,
  VarnixCoordinatesResponseProps,
} from "#common/geo/coordinateConversion.ts";
import type { DbBlobRequest, DbQueryRequest } from "#common/query/DbRequest.ts";
import type { DbBlobResponse, DbQueryResponse } from "#common/query/DbResponse.ts";
import { RpcInterface } from "#common/rpc/RpcInterface.ts";
import type { FontMapProps } from "#common/text/FontMap.ts";
import type { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { GuidString } from "#core/ids/Guid.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { Range3dProps } from "#geometry/foundation/XYZProps.ts";
import type { ElementMeshesRequest } from "./ElementMeshesRequest.ts";
import type { ElementGroup, ElementsInAreaRequest } from "./ElementsInArea.ts";
import type { MassPropertiesRequestProps, MassPropertiesResponseProps } from "./MassProperties.ts";
import type { SnapRequestProps, SnapResponseProps } from "./SnapRequestProps.ts";

export interface ModelExtentsProps {
  readonly id: Id64String;
  readonly status: VarnixStatus;
  /** When the status is `Success`. */
  readonly extents?: Range3dProps;
}

/** Which models `queryModelProps` returns. */
export interface ModelQueryParams {
  /** Full name of the class that they belong to. */
  readonly from?: string;
  readonly where?: string;
  readonly orderBy?: string;
  readonly limit?: number;
  readonly offset?: number;
}

export interface CodeSpecRecord {
  readonly id: Id64String;
  readonly name: string;
  readonly jsonProperties: Readonly<Record<string, unknown>>;
}

/** What a view needs loaded before it can be shown, in addition to its own record. */
export interface HydrateViewStateRequest {
  /** Its auxiliary coordinate system. */
  acsId?: Id64String;
  modelIds?: readonly Id64String[];
  /** The views that are placed on a sheet. */
  viewAttachmentIds?: readonly Id64String[];
}

/** The answer: only what was asked for, without what is missing in the model. */
export interface HydrateViewStateResponse {
  readonly acsProps?: ElementProps;
  readonly modelProps?: readonly ModelProps[];
  readonly viewAttachments?: readonly HydratedViewAttachment[];
}

export interface HydratedViewAttachment {
  readonly attachmentProps: ElementProps;
  readonly viewStateProps: ViewStateProps;
}

/** Reads from an open model. Every operation fails with `VarnixNotFoundResponse` when the model isn't open. */
export class VarnixReadRpcInterface extends RpcInterface {
  static readonly interfaceName = "VarnixReadRpcInterface";
  static readonly interfaceVersion = "1.0.0";

  queryRows(_model: VarnixRpcProps, _request: DbQueryRequest): Promise<DbQueryResponse> {
    return this.remote();
  }

  queryBlob(_model: VarnixRpcProps, _request: DbBlobRequest): Promise<DbBlobResponse> {
    return this.remote();
  }

  /** The ranges of the models that have one, in the order of the ids. */
  queryModelRanges(_model: VarnixRpcProps, _modelIds: readonly Id64String[]): Promise<Range3dProps[]> {
    return this.remote();
  }

  queryModelExtents(_model: VarnixRpcProps, _modelIds: readonly Id64String[]): Promise<ModelExtentsProps[]> {
    return this.remote();
  }

  getModelProps(_model: VarnixRpcProps, _modelIds: readonly Id64String[]): Promise<ModelProps[]> {
    return this.remote();
  }

  queryModelProps(_model: VarnixRpcProps, _params: ModelQueryParams): Promise<ModelProps[]> {
    return this.remote();
  }

  getElementProps(_model: VarnixRpcProps, _elementIds: readonly Id64String[]): Promise<ElementProps[]> {
    return this.remote();
  }

  loadElementProps(
    _model: VarnixRpcProps,
    _identifier: Id64String | GuidString | CodeProps,
    _options?: Omit<ElementLoadProps, "id" | "federationGuid" | "code">,
  ): Promise<ElementProps | undefined> {
    return this.remote();
  }

  /** The lines of an element's tool tip, as HTML with names in them that the page puts into its language. */
  getToolTipMessage(_model: VarnixRpcProps, _elementId: Id64String): Promise<string[]> {
    return this.remote();
  }

  /** The class, its first base class, the first base class of that, and so on. */
  getClassHierarchy(_model: VarnixRpcProps, _classFullName: string): Promise<string[]> {
    return this.remote();
  }

  getAllCodeSpecs(_model: VarnixRpcProps): Promise<CodeSpecRecord[]> {
    return this.remote();
  }

  /** Length, format, width and height as little-endian 32-bit numbers, then the image. Fails with `NoContent` without one. */
  getViewThumbnail(_model: VarnixRpcProps, _viewId: Id64String): Promise<Uint8Array> {
    return this.remote();
  }

  /** The invalid id when the model has no default view. */
  getDefaultViewId(_model: VarnixRpcProps): Promise<Id64String> {
    return this.remote();
  }

  /** A view with the elements that it is made of. */
  getViewStateProps(_model: VarnixRpcProps, _viewId: Id64String): Promise<ViewStateProps> {
    return this.remote();
  }

  hydrateViewState(_model: VarnixRpcProps, _request: HydrateViewStateRequest): Promise<HydrateViewStateResponse> {
    return this.remote();
  }

  /** The sub-categories of these categories. */
  querySubCategories(_model: VarnixRpcProps, _categoryIds: readonly Id64String[]): Promise<SubCategoryProps[]> {
    return this.remote();
  }

  /** The sub-categories of all categories that elements in space belong to. */
  queryAllUsedSpatialSubCategories(_model: VarnixRpcProps): Promise<SubCategoryProps[]> {
    return this.remote();
  }

  /**
   * Finds the exact point of an element that is meant; `undefined` when it has none of the kinds asked for. A later
   * request of the same session ends this one.
   */
  requestSnap(
    _model: VarnixRpcProps,
    _sessionId: string,
    _request: SnapRequestProps,
  ): Promise<SnapResponseProps | undefined> {
    return this.remote();
  }

  /** Adds up the lengths, areas or volumes of elements. */
  getMassProperties(
    _model: VarnixRpcProps,
    _request: MassPropertiesRequestProps,
  ): Promise<MassPropertiesResponseProps> {
    return this.remote();
  }

  /** Finds the elements that a view shows in a rectangle, also behind others. The page knows which of them are hidden. */
  findElementsInArea(_model: VarnixRpcProps, _request: ElementsInAreaRequest): Promise<ElementGroup[]> {
    return this.remote();
  }

  /** The box around elements in space; a null range if there are none. */
  findElementRange(_model: VarnixRpcProps, _ids: CompressedId64Set): Promise<Range3dProps> {
    return this.remote();
  }

  /** The facets of an element's surfaces and bodies, as `readElementMeshes` reads them. */
  generateElementMeshes(_model: VarnixRpcProps, _request: ElementMeshesRequest): Promise<Uint8Array> {
    return this.remote();
  }

  /** The spatial coordinates of places on the earth. */
  getVarnixCoordinatesFromGeoCoordinates(
    _model: VarnixRpcProps,
    _request: VarnixCoordinatesRequestProps,
  ): Promise<VarnixCoordinatesResponseProps> {
    return this.remote();
  }

  /** The places on the earth of spatial coordinates. */
  getGeoCoordinatesFromVarnixCoordinates(
    _model: VarnixRpcProps,
    _request: GeoCoordinatesRequestProps,
  ): Promise<GeoCoordinatesResponseProps> {
    return this.remote();
  }

  /** The fonts that the model's texts refer to. */
  readFontJson(_model: VarnixRpcProps): Promise<FontMapProps> {
    return this.remote();
  }

  /** Calls a method of the model's view store. `version` is that of the caller's `ViewStoreRpc`. */
  callViewStore(
    _model: VarnixRpcProps,
    _version: string,
    _forWrite: boolean,
    _methodName: string,
    ..._args: unknown[]
  ): Promise<unknown> {
    return this.remote();
  }
}
