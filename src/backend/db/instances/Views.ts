import type { EntityObject } from "#backend/db/classes/BehaviorClass.ts";
import { EditTxn } from "#backend/db/txn/EditTxn.ts";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { ViewStore, type ViewStoreAccess } from "#backend/db/views/ViewStore.ts";
import { derivesFrom } from "#backend/state/derivesFrom.ts";
import { CloudSqlite, type ContainerProps } from "#backend/workspace/cloud/CloudSqlite.ts";
import { resolveNavPropId } from "#common/element/resolveNavProp.ts";
import type { ThumbnailProps } from "#common/element/ThumbnailProps.ts";
import type { ViewDefinitionProps, ViewStateProps } from "#common/element/ViewStateProps.ts";
import { ViewStoreError } from "#common/errors/ViewStoreError.ts";
import { QueryBinder } from "#common/query/QueryBinder.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import type { FilePropertyKey } from "#native/VarnixNative.ts";
import type { EntityQueryParams } from "./queryEntityIds.ts";

const viewDefinitionClass = "FundoCore:ViewDefinition";
/** How many views a query returns at most, unless it says so itself. */
const defaultQueryLimit = 1000;
/** The id of the default view in 8 bytes: its lower half, then the upper one, each with the lowest byte first. */
const defaultViewProperty: FilePropertyKey = { namespace: "qvf_View", name: "DefaultView" };

export interface AccessViewStoreArgs {
  /** The container of the store; that which the model names unless given. */
  readonly props?: ContainerProps;
  readonly accessLevel?: "read" | "write";
}

/** The views of an open model file. */
export class Views {
  private readonly varnix: VarnixDb;
  /** Each container has its own access, and those who only read have another one than those who write. */
  private readonly stores = new Map<string, ViewStoreAccess>();

  constructor(varnix: VarnixDb) {
    this.varnix = varnix;
  }

  /** View definitions of a class, by default those that are to be listed for people. */
  queryViewDefinitionProps(
    className = viewDefinitionClass,
    limit = defaultQueryLimit,
    offset = 0,
    wantPrivate = false,
  ): ViewDefinitionProps[] {
    const where = wantPrivate ? undefined : "IsPrivate=FALSE";
    const props: ViewDefinitionProps[] = [];
    for (const id of this.varnix.queryEntityIds({ from: className, where, limit, offset }))
      try {
        props.push(this.varnix.elements.getElementProps<ViewDefinitionProps>(id));
      } catch {
        // The others can still be shown.
      }
    return props;
  }

  /** Calls back for each view that can be read, until the callback returns `false`. Returns whether all were visited. */
  iterateViews(params: EntityQueryParams, callback: (view: EntityObject) => boolean): boolean {
    const ViewDefinition = this.varnix.getJsClass(viewDefinitionClass);
    for (const id of this.varnix.queryEntityIds(params))
      try {
        const view = this.varnix.elements.getElement(id);
        if (view instanceof ViewDefinition && !callback(view)) return false;
      } catch {
        // The others can still be shown.
      }
    return true;
  }

  /** A view with all that it takes to show it. */
  async getViewStateProps(viewDefinitionId: Id64String): Promise<ViewStateProps> {
    const viewState = this.loadViewData(viewDefinitionId);
    const { baseModel, baseModelId } = viewState.viewDefinitionProps;
    const modelId = resolveNavPropId(baseModel, baseModelId);
    if (modelId === undefined) return viewState;
    const range = await this.varnix.models.queryRange(modelId);
    return range.isNull ? viewState : { ...viewState, modelExtents: range.toJSON() };
  }

  /**
   * Like `getViewStateProps`, but at once: for a view of models in space; `undefined` for others, as what they show has to
   * be measured first.
   */
  getSpatialViewStateProps(viewDefinitionId: Id64String): ViewStateProps | undefined {
    const viewState = this.loadViewData(viewDefinitionId);
    return viewState.modelSelectorProps && viewState;
  }

  private loadViewData(viewDefinitionId: Id64String): ViewStateProps {
    const { elements } = this.varnix;
    const view = elements.getElementProps<ViewDefinitionProps>(viewDefinitionId);
    const modelSelectorId = resolveNavPropId(view.modelSelector, view.modelSelectorId);
    const baseModelId = resolveNavPropId(view.baseModel, view.baseModelId);
    const isSheet = derivesFrom(
      this.varnix.getJsClass(view.classFullName),
      this.varnix.getJsClass("FundoCore:SheetViewDefinition"),
    );
    return {
      viewDefinitionProps: view,
      categorySelectorProps: elements.getElementProps({
        id: resolveNavPropId(view.categorySelector, view.categorySelectorId),
      }),
      displayStyleProps: elements.getElementProps({ id: resolveNavPropId(view.displayStyle, view.displayStyleId) }),
      ...(modelSelectorId !== undefined && { modelSelectorProps: elements.getElementProps(modelSelectorId) }),
      ...(isSheet &&
        baseModelId !== undefined && {
          // A sheet has the id of the model with its content.
          sheetProps: elements.getElementProps(baseModelId),
          sheetAttachments: this.querySheetAttachments(baseModelId),
        }),
    };
  }

  private querySheetAttachments(sheetModelId: Id64String): Id64String[] {
    return this.varnix.withQueryReader(
      "SELECT EntoInstanceId FROM FundoCore.ViewAttachment WHERE Model.Id=?",
      (reader) => Array.from(reader, ([id]) => String(id)),
      new QueryBinder().bindId(1, sheetModelId),
    );
  }

  // Views outside of the file

  /** Views that people share in a container. */
  async accessViewStore({ props, accessLevel = "read" }: AccessViewStoreArgs): Promise<ViewStoreAccess> {
    const { baseUri, containerId, storageType } = props ?? this.readDefaultViewStore();
    const accessToken = await CloudSqlite.requestToken({ baseUri, containerId, accessLevel });
    const key = JSON.stringify([baseUri, containerId, accessLevel]);
    let store = this.stores.get(key);
    if (!store) {
      const writeable = accessLevel === "write";
      const { varnix } = this;
      store = new ViewStore.CloudAccess({ baseUri, containerId, storageType, accessToken, writeable, varnix });
      this.stores.set(key, store);
    }
    store.container.accessToken = accessToken;
    return store;
  }

  private readDefaultViewStore(): ContainerProps {
    const text = this.varnix.queryFilePropertyString(EditTxn.viewStoreProperty);
    if (!text) ViewStoreError.throwError("no-viewstore", { message: "Varnix does not have a default ViewStore" });
    return JSON.parse(text);
  }

  close(): void {
    for (const store of this.stores.values()) store.close().catch(UnexpectedErrors.handle);
    this.stores.clear();
  }

  // Properties of the file

  /** `undefined` when the view has none. */
  getThumbnail(viewDefinitionId: Id64String): ThumbnailProps | undefined {
    const property = getViewThumbnailArg(viewDefinitionId);
    const text = this.varnix.queryFilePropertyString(property);
    const image = this.varnix.queryFilePropertyBlob(property);
    return text === undefined || !image ? undefined : { ...JSON.parse(text), image };
  }

  /** The thumbnail is saved at once, unless other changes wait to be saved. Returns 0. */
  saveThumbnail(viewDefinitionId: Id64String, { format, height, width, image }: ThumbnailProps): number {
    const { varnix } = this;
    const txn = varnix.activeTxn ?? varnix.implicitTxn;
    const hadChanges = varnix.nativeDb.hasUnsavedChanges();
    txn.saveFileProperty(getViewThumbnailArg(viewDefinitionId), JSON.stringify({ format, height, width }), image);
    if (!hadChanges) txn.saveChanges("save thumbnail");
    return 0;
  }

  /** The invalid id when the model has no default view. */
  getDefaultViewId(): Id64String {
    const bytes = this.varnix.queryFilePropertyBlob(defaultViewProperty);
    if (bytes?.length !== 8) return Id64.invalid;
    const words = new DataView(bytes.buffer, bytes.byteOffset);
    return Id64.fromUint32Pair(words.getUint32(0, true), words.getUint32(4, true));
  }

  /** Several applications may want another one each: they better keep it themselves. */
  setDefaultViewId(viewId: Id64String): void {
    const words = new DataView(new ArrayBuffer(8));
    words.setUint32(0, Id64.getLowerUint32(viewId), true);
    words.setUint32(4, Id64.getUpperUint32(viewId), true);
    this.varnix.implicitTxn.saveFileProperty(defaultViewProperty, undefined, new Uint8Array(words.buffer));
  }
}

function getViewThumbnailArg(viewDefinitionId: Id64String): FilePropertyKey {
  const { lower, upper } = Id64.getUint32Pair(viewDefinitionId);
  return { namespace: "qvf_View", name: "Thumbnail", id: lower, subId: upper };
}
