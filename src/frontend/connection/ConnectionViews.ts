import type { ThumbnailProps } from "#common/element/ThumbnailProps.ts";
import type { ViewDefinitionProps, ViewStateProps } from "#common/element/ViewStateProps.ts";
import type { FirstViewProps, LoadedTextureProps } from "#common/ipc/IpcAppFunctions.ts";
import { ImageSourceFormat } from "#common/render/ImageSourceFormat.ts";
import { NoContentError } from "#common/rpc/RpcControlResponse.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import type { ViewState } from "#frontend/AppServices.ts";
import { ConnectionViewStore } from "./ConnectionViewStore.ts";
import type { VarnixConnection } from "./VarnixConnection.ts";

/** A class of views, as views register it. */
export interface ViewStateClass {
  createFromProps(props: ViewStateProps, varnix: VarnixConnection): ViewState;
}

export interface ViewQueryParams {
  /** "Schema:Class"; all views when left out. */
  readonly from?: string;
  /** Also views that aren't to be listed for people. */
  readonly wantPrivate?: boolean;
  readonly limit?: number;
  readonly offset?: number;
}

/** A view as a list shows it. */
export interface ViewSpec {
  readonly id: Id64String;
  readonly name: string;
  /** "Schema:Class" of the view definition. */
  readonly className: string;
}

/** The views that are saved in a connection's model. */
export class ConnectionViews {
  /** Raised when saved views were added, changed or deleted, and when views were placed on sheets, moved or taken away. */
  readonly onChanged = new QoEvent();
  readonly store: ConnectionViewStore;
  private readonly varnix: VarnixConnection;
  /** The default view as it came with the model, until it is used or something has changed. */
  private first: FirstViewProps | undefined;
  /** Textures that the first view is likely to show, until it is loaded. */
  private textures: readonly LoadedTextureProps[];

  constructor(varnix: VarnixConnection, first?: FirstViewProps) {
    this.varnix = varnix;
    this.store = new ConnectionViewStore(varnix);
    this.first = first;
    this.textures = first?.textures ?? [];
  }

  /** Returns the saved views by name, without reading what they show. */
  async getViewList({
    from = "FundoCore:ViewDefinition",
    wantPrivate,
    limit,
    offset,
  }: ViewQueryParams = {}): Promise<ViewSpec[]> {
    if (!this.varnix.isOpen) return [];
    if (!/^\w+[.:]\w+$/.test(from)) throw new VarnixError(VarnixStatus.BadRequest, `"${from}" is no name of a class`);
    const reader = this.varnix.createQueryReader(
      `SELECT EntoInstanceId, CodeValue, UserLabel, EntoClassId FROM ${from.replace(":", ".")}
        ${wantPrivate ? "" : "WHERE IsPrivate IS NOT TRUE"} ORDER BY EntoInstanceId`,
      undefined,
      { convertClassIdsToClassNames: true, limit: { offset, count: limit } },
    );
    const rows = (await reader.toArray()) as [Id64String, string | null, string | null, string][];
    return rows.map(([id, code, label, className]) => ({
      id,
      name: label || code || id,
      className: className.replace(".", ":"),
    }));
  }

  /** Returns the records of saved views. */
  async queryProps(params: ViewQueryParams = {}): Promise<ViewDefinitionProps[]> {
    const views = await this.getViewList(params);
    return this.varnix.elements.getProps(views.map(({ id }) => id));
  }

  /** Returns the invalid id when the model has no default view. */
  async queryDefaultViewId(): Promise<Id64String> {
    if (!this.varnix.isOpen) return Id64.invalid;
    return this.first?.id ?? this.varnix.read.getDefaultViewId(this.varnix.getRpcProps());
  }

  /** Returns the small picture that is saved with a view; `undefined` when there is none. */
  async getThumbnail(viewDefinitionId: Id64String): Promise<ThumbnailProps | undefined> {
    const { varnix } = this;
    if (!varnix.isOpen) return undefined;
    try {
      return readThumbnail(await varnix.read.getViewThumbnail(varnix.getRpcProps(), viewDefinitionId));
    } catch (error) {
      if (error instanceof NoContentError) return undefined;
      throw error;
    }
  }

  /** Reads the record of a saved view, for `convertViewStatePropsToViewState`. */
  async getViewStateProps(viewDefinitionId: Id64String): Promise<ViewStateProps> {
    const { first, varnix } = this;
    if (first?.id !== viewDefinitionId || !varnix.isOpen)
      return varnix.read.getViewStateProps(varnix.getRpcProps(), viewDefinitionId);
    this.first = undefined;
    varnix.subcategories.addLoaded(first.categoryIds, first.subCategories);
    await varnix.models.updateLoadedWithModelProps(first.models);
    return first.viewState;
  }

  /** Returns the textures that the first view is likely to show, and afterwards none. */
  takeFirstTextures(): readonly LoadedTextureProps[] {
    const { textures } = this;
    this.textures = [];
    return textures;
  }

  /** Called when the model changes. */
  forgetFirst(): void {
    this.first = undefined;
    this.textures = [];
  }

  /** Reads a saved view with all that it takes to show it. */
  async load(viewDefinitionId: Id64String): Promise<ViewState> {
    const view = await this.convertViewStatePropsToViewState(await this.getViewStateProps(viewDefinitionId));
    await view.load();
    return view;
  }

  /** Makes a view of its record, which `ViewState.toProps` writes. It isn't loaded yet. */
  async convertViewStatePropsToViewState(props: ViewStateProps): Promise<ViewState> {
    const className = props.viewDefinitionProps.classFullName;
    const viewClass = await this.varnix.findClassFor<ViewStateClass>(className, undefined);
    if (!viewClass) throw new VarnixError(VarnixStatus.WrongClass, `Nothing can show a view of class ${className}`);
    return viewClass.createFromProps(props, this.varnix);
  }
}

/** Four little-endian numbers stand before the image: its length, format, width and height. */
function readThumbnail(bytes: Uint8Array): ThumbnailProps {
  const header = new DataView(bytes.buffer, bytes.byteOffset, 16);
  const [length, format, width, height] = [0, 4, 8, 12].map((offset) => header.getUint32(offset, true));
  const image = bytes.subarray(16, 16 + length);
  return { format: format === ImageSourceFormat.Jpeg ? "jpeg" : "png", width, height, image };
}
