/*
 * Shows a sheet: its own graphics, a border line around the paper and the views attached to it.
 * The attachments are held as a list that starts out with ids only and is replaced as a whole, by
 * postload when the view is hydrated or by reloadAttachments after a change of model or of the
 * connection's views. The base class gets the loaded views through attachmentInfos. The listener
 * for changed views exists only between attachToViewport and detachFromViewport. The sheet's size
 * decides the border and widens the extents that fitting uses.
 */
import type { ElementProps } from "#common/element/ElementProps.ts";
import type { CategorySelectorProps, ViewDefinition2dProps, ViewStateProps } from "#common/element/ViewStateProps.ts";
import type { HydrateViewStateRequest, HydrateViewStateResponse } from "#common/rpc/model/VarnixReadRpcInterface.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import type { SceneContext } from "#frontend/tiles/SceneContext.ts";
import { DisplayStyle2dState } from "#frontend/view/DisplayStyleState.ts";
import { CategorySelectorState } from "#frontend/view/selectors.ts";
import type { AttachedViewport } from "#frontend/view/ViewState.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { AttachingViewState } from "./AttachingViewState.ts";
import {
  createAttachmentList,
  reloadAttachments,
  type ViewAttachmentInfo,
  type ViewAttachmentList,
} from "./ViewAttachmentList.ts";

/**
 * Width and height may be missing. They then count as 0, and a sheet without a positive width and
 * height gets no border and adds nothing to the extents.
 */
export interface SheetProps extends ElementProps {
  /** In metres. */
  readonly width?: number;
  readonly height?: number;
  readonly scale?: number;
}

const borderColor = ColorDef.from(128, 128, 128);

/** A view of a sheet, which shows other views in addition to its own graphics. */
export class SheetViewState extends AttachingViewState {
  static override readonly className = "SheetViewDefinition";

  /** In metres. */
  readonly sheetSize: Point2d;
  private attachments: ViewAttachmentList;
  /**
   * Created with the first scene that needs it and kept until disposeGraphics.
   */
  private border: RenderGraphic | undefined;
  private removeListener: (() => void) | undefined;
  /**
   * The reload that was started last. It serves to recognise answers that have been overtaken.
   */
  private lastReload: Promise<ViewAttachmentList> | undefined;

  constructor(
    props: ViewDefinition2dProps,
    varnix: VarnixConnection,
    categories: CategorySelectorState | SheetViewState,
    displayStyle: DisplayStyle2dState,
    sheetProps: SheetProps,
    attachments: readonly Id64String[] | ViewAttachmentList,
    modelExtents: Range3d,
  ) {
    super(props, varnix, categories, displayStyle, modelExtents);
    this.sheetSize = Point2d.create(sheetProps.width ?? 0, sheetProps.height ?? 0);
    // Ids come as a plain array, which has no attachmentIds property, while a list does. A clone
    // passes a list, so views that are loaded already aren't loaded again.
    this.attachments = "attachmentIds" in attachments ? attachments : createAttachmentList(attachments);
  }

  static createFromProps(props: ViewStateProps, varnix: VarnixConnection): SheetViewState {
    const { sheetProps, sheetAttachments } = props;
    // An empty array of attachments passes this test; it is a sheet with nothing placed on it.
    if (!sheetProps || !sheetAttachments)
      throw new Error("The record of a sheet view has no sheetProps or no sheetAttachments");
    return new SheetViewState(
      props.viewDefinitionProps,
      varnix,
      new CategorySelectorState(props.categorySelectorProps as CategorySelectorProps, varnix),
      new DisplayStyle2dState(props.displayStyleProps, varnix),
      sheetProps,
      sheetAttachments,
      Range3d.fromJSON(props.modelExtents),
    );
  }

  override clone(varnix: VarnixConnection = this.varnix): SheetViewState {
    const style = this.displayStyle as DisplayStyle2dState;
    // A loaded list clones each attached view for the given connection. One that is still to be
    // loaded returns itself, as it holds only ids.
    const attachments = this.attachments.clone(varnix);
    return new SheetViewState(
      this.toJSON(),
      varnix,
      this,
      style,
      this.sheetProps,
      attachments,
      this.modelExtents.clone(),
    );
  }

  override toProps(): ViewStateProps {
    return { ...super.toProps(), sheetAttachments: [...this.attachmentIds], sheetProps: this.sheetProps };
  }

  private get sheetProps(): SheetProps {
    const { x: width, y: height } = this.sheetSize;
    // Only width and height come from this view; the rest are fixed values that fill up the
    // record. The constructor reads just the two sizes back from it.
    return { model: "", classFullName: "", code: { spec: "", scope: "", value: "" }, width, height, scale: 1 };
  }

  override isSheetView(): this is SheetViewState {
    return true;
  }

  // The views on the sheet

  get attachmentIds(): readonly Id64String[] {
    // Before loading, these are the ids the view was created with. Afterwards they are those of
    // the views that could be loaded, so the list, and with it the result of toProps, may be
    // shorter.
    return this.attachments.attachmentIds;
  }

  /** The views that are placed on the sheet, once they are loaded. */
  get viewAttachments(): ViewAttachmentList {
    return this.attachments;
  }

  protected override preload(request: HydrateViewStateRequest): void {
    super.preload(request);
    // Puts the attachment ids into the request that the base class has begun to fill. A list that
    // is loaded or empty adds nothing.
    this.attachments.preload(request);
  }

  protected override async postload(response: HydrateViewStateResponse): Promise<void> {
    await super.postload(response);
    // The list isn't changed in place: postload returns the one that has the views, and it must be
    // stored here for attachmentInfos to find them.
    this.attachments = await this.attachments.postload(response, this.varnix);
  }

  override async changeViewedModel(modelId: Id64String): Promise<void> {
    await super.changeViewedModel(modelId);
    await this.reloadAttachments();
  }

  /** Takes over the attachments that the sheet has now. */
  async reloadAttachments(): Promise<void> {
    const reload = reloadAttachments(this.baseModelId, this.varnix);
    // Noted before waiting, so that a later call can replace it. If reload A starts, then B, and B
    // answers first, B's list is stored; when A answers, lastReload is B and A's list is dropped.
    // If a reload fails, the present attachments stay.
    this.lastReload = reload;
    const attachments = await reload;
    // There are newer ones, or another sheet.
    if (this.lastReload !== reload) return;
    this.attachments = attachments;
    this.onAttachmentsChanged();
  }

  override attachToViewport(viewport: AttachedViewport): void {
    super.attachToViewport(viewport);
    // The event doesn't wait for the reload, so errors are passed on here; otherwise they would be
    // unhandled rejections.
    this.removeListener = this.varnix.views.onChanged.addListener(
      () => void this.reloadAttachments().catch(UnexpectedErrors.handle),
    );
  }

  override detachFromViewport(): void {
    super.detachFromViewport();
    this.removeListener?.();
    this.removeListener = undefined;
  }

  protected override get attachmentInfos(): readonly ViewAttachmentInfo[] {
    return this.attachments.infos ?? [];
  }

  protected override disposeGraphics(): void {
    super.disposeGraphics();
    this.border?.dispose();
    // Has to be forgotten as well as disposed of, since addToScene creates a border only when
    // there is none.
    this.border = undefined;
  }

  // What is drawn

  override addToScene(context: SceneContext): void {
    super.addToScene(context);
    this.border ??= this.createBorder(context);
    if (this.border) context.outputGraphic(this.border);
  }

  private createBorder(context: SceneContext): RenderGraphic | undefined {
    const { x, y } = this.sheetSize;
    const builder = x > 0 && y > 0 ? context.createSceneGraphicBuilder() : undefined;
    const corners = [Point2d.create(0, 0), Point2d.create(x, 0), Point2d.create(x, y), Point2d.create(0, y)];
    builder?.setSymbology(borderColor, borderColor, 2);
    // The first corner is repeated to close the line: a sheet of 0.8 by 0.6 metres gives (0, 0),
    // (0.8, 0), (0.8, 0.6), (0, 0.6), (0, 0).
    builder?.addLineString2d([...corners, corners[0]], this.paperHeight);
    return builder?.finish();
  }

  // Its volume

  override getViewedExtents(): Range3d {
    const range = super.getViewedExtents();
    const { x, y } = this.sheetSize;
    // Joins the paper to what the base class reports. Graphics from x = -0.1 to 0.5 on a sheet 0.8
    // metres wide give a range from -0.1 to 0.8, so neither overhanging graphics nor empty paper
    // is lost.
    if (x > 0 && y > 0) range.extendRange(Range3d.create({ x: 0, y: 0, z: 0 }, { x, y, z: 0 }));
    return range;
  }

  /** The whole sheet, however little is on it. */
  override computeFitRange(): Range3d {
    return this.getViewedExtents();
  }
}
