import type { GeometricElement2dProps } from "#common/element/ElementProps.ts";
import type { RelatedElementProps } from "#common/element/RelatedElement.ts";
import type { ViewStateProps } from "#common/element/ViewStateProps.ts";
import { QueryBinder } from "#common/query/QueryBinder.ts";
import type { HydrateViewStateRequest, HydrateViewStateResponse } from "#common/rpc/model/VarnixReadRpcInterface.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";

/** An element that places a view on a sheet. */
export interface ViewAttachmentProps extends GeometricElement2dProps {
  readonly view?: RelatedElementProps;
  readonly jsonProperties?: {
    /** How many metres of the view are a metre on the sheet. Without it the view fills the attachment. */
    readonly scale?: number;
    /** Attachments lie over those with smaller numbers. */
    readonly displayPriority?: number;
    /** The JSON form of a clip, in the sheet's coordinates. */
    readonly clip?: unknown;
    readonly displayOptions?: {
      /** Shows an image of the view in place of its graphics. */
      readonly drawAsRaster?: boolean;
      /** Keeps the view's own background, also where that differs from the sheet's. */
      readonly preserveBackground?: boolean;
    };
  };
}

export interface ViewAttachmentInfo {
  readonly props: ViewAttachmentProps;
  readonly attachedView: ViewState;
  /** Whether the view shows what a drawing is a section of, rather than one that people have placed. */
  readonly isSection?: boolean;
}

/** The views that are placed on a sheet. */
export interface ViewAttachmentList {
  readonly attachmentIds: readonly Id64String[];
  /** Absent until the views are loaded. */
  readonly infos?: readonly ViewAttachmentInfo[];
  clone(varnix: VarnixConnection): ViewAttachmentList;
  /** Adds to a request what the list needs. */
  preload(request: HydrateViewStateRequest): void;
  /** Returns the list with its views, from the answer to that request. */
  postload(response: HydrateViewStateResponse, varnix: VarnixConnection): Promise<ViewAttachmentList>;
}

const emptyList: ViewAttachmentList = {
  attachmentIds: [],
  infos: [],
  clone: () => emptyList,
  preload() {},
  postload: async () => emptyList,
};

/** Returns the list of a sheet whose views are still to be loaded. */
export function createAttachmentList(attachmentIds: readonly Id64String[]): ViewAttachmentList {
  if (attachmentIds.length === 0) return emptyList;
  const list: ViewAttachmentList = {
    attachmentIds,
    clone: () => list,
    preload(request) {
      request.viewAttachmentIds = attachmentIds;
    },
    postload: ({ viewAttachments = [] }, varnix) => AttachmentInfos.load(viewAttachments, varnix),
  };
  return list;
}

/** Attachments with their views. */
export class AttachmentInfos implements ViewAttachmentList {
  readonly infos: readonly ViewAttachmentInfo[];
  readonly attachmentIds: readonly Id64String[];

  constructor(infos: readonly ViewAttachmentInfo[]) {
    this.infos = infos;
    this.attachmentIds = infos.map(({ props: { id } }) => {
      if (id === undefined) throw new Error("A view attachment has no id");
      return id;
    });
  }

  /** Leaves out views that can't be shown on a sheet: those that fail to load, and other sheets. */
  static async load(
    attachments: NonNullable<HydrateViewStateResponse["viewAttachments"]>,
    varnix: VarnixConnection,
  ): Promise<ViewAttachmentList> {
    const infos = await Promise.all(
      attachments.map(async ({ attachmentProps, viewStateProps }) => {
        const attachedView = await loadView(viewStateProps, varnix);
        return attachedView && { props: attachmentProps as ViewAttachmentProps, attachedView };
      }),
    );
    const loaded = infos.filter((info) => info !== undefined);
    return loaded.length === 0 ? emptyList : new AttachmentInfos(loaded);
  }

  clone(varnix: VarnixConnection): AttachmentInfos {
    return new AttachmentInfos(
      this.infos.map(({ props, attachedView }) => ({ props, attachedView: attachedView.clone(varnix) })),
    );
  }

  preload(): void {}

  async postload(): Promise<AttachmentInfos> {
    return this;
  }
}

/** Returns the attachments of a sheet. */
export async function queryAttachmentIds(sheetModelId: Id64String, varnix: VarnixConnection): Promise<Id64String[]> {
  const query = "SELECT EntoInstanceId FROM FundoCore.ViewAttachment WHERE Model.Id = ? ORDER BY EntoInstanceId";
  const rows = await varnix.createQueryReader(query, new QueryBinder().bindId(1, sheetModelId)).toArray();
  return (rows as [Id64String][]).map(([id]) => id);
}

/** Reads the views that are placed on a sheet now, as after somebody has edited it. */
export async function reloadAttachments(
  sheetModelId: Id64String,
  varnix: VarnixConnection,
): Promise<ViewAttachmentList> {
  const viewAttachmentIds = await queryAttachmentIds(sheetModelId, varnix);
  if (viewAttachmentIds.length === 0) return emptyList;
  const { viewAttachments = [] } = await varnix.read.hydrateViewState(varnix.getRpcProps(), { viewAttachmentIds });
  return AttachmentInfos.load(viewAttachments, varnix);
}

async function loadView(props: ViewStateProps, varnix: VarnixConnection): Promise<ViewState | undefined> {
  try {
    const view = await varnix.views.convertViewStatePropsToViewState(props);
    // A sheet on a sheet could hold itself.
    if (view.isSheetView()) return undefined;
    await view.load();
    return view;
  } catch (error) {
    Logger.logError(FrontendLoggerCategory.Package, error);
    return undefined;
  }
}
