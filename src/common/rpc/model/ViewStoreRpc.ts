import type { ElementProps } from "#common/element/ElementProps.ts";
import type { ThumbnailProps } from "#common/element/ThumbnailProps.ts";
import type { CategorySelectorProps, ModelSelectorProps, ViewDefinitionProps } from "#common/element/ViewStateProps.ts";
import type { RenderScheduleScriptProps } from "#common/schedule/RenderScheduleProps.ts";
import type { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { Id64String } from "#core/ids/Id64.ts";

// Shared views lie in a store of their own, outside of the model whose elements they show.

/** Names a row of the store: "@" and digits. */
export type StoreId = string;

export interface StoredViewInfo {
  readonly id: StoreId;
  readonly owner?: string;
  readonly className: string;
  readonly name: string;
  readonly isPrivate: boolean;
  readonly groupId: StoreId;
  readonly modelSelectorId?: StoreId;
  readonly categorySelectorId: StoreId;
  readonly displayStyleId: StoreId;
  readonly tags?: readonly string[];
}

export interface ViewGroupInfo {
  readonly id: StoreId;
  readonly name: string;
  readonly defaultView?: StoreId;
  readonly parent: StoreId;
}

/** The elements that a selector names, or a query that finds them each time. */
export type StoredSelectorProps =
  | { readonly ids: CompressedId64Set | readonly Id64String[]; readonly query?: undefined }
  | {
      readonly query: {
        /** "Schema.Class". */
        readonly from: string;
        readonly only?: boolean;
        readonly where?: string;
        readonly adds?: CompressedId64Set | readonly Id64String[];
        readonly removes?: CompressedId64Set | readonly Id64String[];
      };
    };

interface NamedArg {
  /** Rows with a name can be shared by views, and stay when these go. */
  readonly name?: string;
  readonly owner?: string;
}

/** A row by its id, or by its name where it has one. */
export type RowArg = { readonly id: StoreId } | { readonly name: string };

/** Values for the parameters of a selector's query. */
export interface QueryBindings {
  readonly bindings?: readonly unknown[] | object;
}

/** What can be asked of a view store. */
export interface ViewStoreReads {
  findViewsByOwner(arg: { readonly owner: string }): StoredViewInfo[];
  getViewInfo(arg: { readonly viewId: StoreId }): StoredViewInfo | undefined;
  getViewDefinition(arg: { readonly viewId: StoreId }): ViewDefinitionProps;
  getCategorySelector(arg: RowArg & QueryBindings): CategorySelectorProps;
  getModelSelector(arg: RowArg & QueryBindings): ModelSelectorProps;
  getDisplayStyle(arg: RowArg): ElementProps;
  getTimeline(arg: RowArg): ElementProps & { readonly script: string };
  getThumbnail(arg: { readonly viewId: StoreId }): ThumbnailProps | undefined;
  /** `parent` is a path of names with "/" between them, or an id. */
  getViewGroups(arg: { readonly parent?: string }): { readonly id: StoreId; readonly name: string }[];
  getViewGroupInfo(arg: { readonly groupId?: string }): ViewGroupInfo | undefined;
  getViewByName(arg: { readonly name: string; readonly groupId?: string }): StoredViewInfo | undefined;
  findViewsByTag(arg: { readonly tag: string }): StoredViewInfo[];
}

/** What can be changed in a view store. New rows are known by the id that comes back. */
export interface ViewStoreWrites {
  addViewGroup(arg: { readonly name: string; readonly parentId?: string; readonly owner?: string }): StoreId;
  addCategorySelector(arg: NamedArg & { readonly selector: StoredSelectorProps }): StoreId;
  addModelSelector(arg: NamedArg & { readonly selector: StoredSelectorProps }): StoreId;
  addDisplayStyle(arg: NamedArg & { readonly className: string; readonly settings: object }): StoreId;
  addTimeline(arg: NamedArg & { readonly timeline: RenderScheduleScriptProps }): StoreId;
  /** The definition names its selectors and its style by their ids in the store. */
  addView(arg: {
    readonly viewDefinition: ViewDefinitionProps;
    readonly owner?: string;
    readonly group?: string;
    readonly isPrivate?: boolean;
    readonly tags?: readonly string[];
    readonly thumbnail?: ThumbnailProps;
  }): StoreId;
  updateViewDefinition(arg: { readonly viewId: StoreId; readonly viewDefinition: ViewDefinitionProps }): void;
  /** The view belongs to the signed-in user then, or else to the given owner. A view that only its owner sees needs one. */
  updateViewShared(arg: { readonly viewId: StoreId; readonly isShared: boolean; readonly owner?: string }): void;
  deleteView(arg: { readonly viewId: StoreId }): void;
  addOrReplaceThumbnail(arg: {
    readonly viewId: StoreId;
    readonly thumbnail: ThumbnailProps;
    readonly owner?: string;
  }): void;
  addTagsToView(arg: { readonly viewId: StoreId; readonly tags: readonly string[]; readonly owner?: string }): void;
  changeDefaultViewId(arg: { readonly defaultView: StoreId; readonly group?: string }): void;
}

/** The calls that pages make through `VarnixReadRpcInterface.callViewStore`. */
export const ViewStoreRpc = {
  version: "4.0.0",
  reads: [
    "findViewsByOwner",
    "getViewInfo",
    "getViewDefinition",
    "getCategorySelector",
    "getModelSelector",
    "getDisplayStyle",
    "getTimeline",
    "getThumbnail",
    "getViewGroups",
    "getViewGroupInfo",
    "getViewByName",
    "findViewsByTag",
  ] as const satisfies readonly (keyof ViewStoreReads)[],
  writes: [
    "addViewGroup",
    "addCategorySelector",
    "addModelSelector",
    "addDisplayStyle",
    "addTimeline",
    "addView",
    "updateViewDefinition",
    "updateViewShared",
    "deleteView",
    "addOrReplaceThumbnail",
    "addTagsToView",
    "changeDefaultViewId",
  ] as const satisfies readonly (keyof ViewStoreWrites)[],
} as const;
