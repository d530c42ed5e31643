import type { ColorDef } from "#common/symbology/ColorDef.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { AttachedViewport, ViewState } from "#frontend/view/ViewState.ts";
import { placeAttachment } from "./AttachmentPlacement.ts";
import type { AttachmentRenderer } from "./AttachmentRenderer.ts";
import { OrthographicAttachment } from "./OrthographicAttachment.ts";
import { RasterAttachment } from "./RasterAttachment.ts";
import type { ViewAttachmentProps } from "./ViewAttachmentList.ts";

export interface CreateAttachmentRendererArgs {
  readonly props: ViewAttachmentProps;
  readonly view: ViewState;
  /** Whether the view shows what a drawing is a section of. */
  readonly isSection?: boolean;
  /** The background colour of the sheet. */
  readonly backgroundColor: ColorDef;
  readonly sheetModelId: Id64String;
  readonly sheetViewport: AttachedViewport;
  /** How high on the sheet the attachment lies. */
  readonly front: number;
}

/** Returns what draws a view on a sheet; `undefined` for an attachment that has no size. */
export function createViewAttachmentRenderer(args: CreateAttachmentRendererArgs): AttachmentRenderer | undefined {
  const { props, isSection, backgroundColor, sheetModelId, sheetViewport, front } = args;
  const { id } = props;
  const placement = placeAttachment(args.view, props, front);
  if (!placement || id === undefined) return undefined;
  const view = args.view.clone();
  const options = props.jsonProperties?.displayOptions;
  if (!options?.preserveBackground) view.displayStyle.backgroundColor = backgroundColor;
  const rendererArgs = { props: { ...props, id }, view, placement, isSection, sheetModelId, sheetViewport };
  const isRaster = options?.drawAsRaster || (view.is3d() && view.isCameraOn);
  return isRaster ? new RasterAttachment(rendererArgs) : new OrthographicAttachment(rendererArgs);
}
