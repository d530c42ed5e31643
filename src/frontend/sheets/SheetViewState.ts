import type { ElementProps } from "#common/element/ElementProps.ts";
import type { CategorySelectorProps, ViewDefinition2dProps, ViewStateProps } from "#common/element/ViewStateProps.ts";
import type { HydrateViewStateRequest, HydrateViewStateResponse } from "#common/rpc/model/VarnixReadRpcInterface.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import type { DisclosedTileTreeSet } from "#frontend/tiles/DisclosedTileTreeSet.ts";
import type { SceneContext } from "#frontend/tiles/SceneContext.ts";
import { DisplayStyle2dState } from "#frontend/view/DisplayStyleState.ts";
import { CategorySelectorState } from "#frontend/view/selectors.ts";
import { depth2d } from "#frontend/view/ViewPose.ts";
import type { AttachedViewport, ComputeDisplayTransformArgs } from "#frontend/view/ViewState.ts";
import { ViewState2d } from "#frontend/view/ViewState2d.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { Point3d, type Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { AttachmentRenderer } from "./AttachmentRenderer.ts";
import { createViewAttachmentRenderer } from "./createViewAttachmentRenderer.ts";
import { createAttachmentList, reloadAttachments, type ViewAttachmentList } from "./ViewAttachmentList.ts";

export interface SheetProps extends ElementProps {
  /** In metres. */
  readonly width?: number;
  readonly height?: number;
  readonly scale?: number;
}

/** How far the things on a sheet lie apart, from its own graphics down to the paper. */
const layerGap = 0.01;
const borderColor = ColorDef.from(128, 128, 128);

/** A view of a sheet, which shows other views beside its own graphics. */
export class SheetViewState extends ViewState2d {
  static override readonly className = "SheetViewDefinition";

  /** In metres. */
  readonly sheetSize: Point2d;
  private attachments: ViewAttachmentList;
  /** Made when the view is first drawn. */
  private renderers: AttachmentRenderer[] | undefined;
  private border: RenderGraphic | undefined;
  /** How far the attachments reach below the sheet's own graphics. */
  private attachmentDepth = 0;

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
    this.attachments = "attachmentIds" in attachments ? attachments : createAttachmentList(attachments);
  }

  static createFromProps(props: ViewStateProps, varnix: VarnixConnection): SheetViewState {
    const { sheetProps, sheetAttachments } = props;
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
    return { model: "", classFullName: "", code: { spec: "", scope: "", value: "" }, width, height, scale: 1 };
  }

  override isSheetView(): this is SheetViewState {
    return true;
  }

  // The views on the sheet

  get attachmentIds(): readonly Id64String[] {
    return this.attachments.attachmentIds;
  }

  /** The views that are placed on the sheet, once they are loaded. */
  get viewAttachments(): ViewAttachmentList {
    return this.attachments;
  }

  protected override preload(request: HydrateViewStateRequest): void {
    super.preload(request);
    this.attachments.preload(request);
  }

  protected override async postload(response: HydrateViewStateResponse): Promise<void> {
    await super.postload(response);
    this.attachments = await this.attachments.postload(response, this.varnix);
  }

  override async changeViewedModel(modelId: Id64String): Promise<void> {
    await super.changeViewedModel(modelId);
    await this.reloadAttachments();
  }

  /** Takes over the attachments that the sheet has now. */
  async reloadAttachments(): Promise<void> {
    this.attachments = await reloadAttachments(this.baseModelId, this.varnix);
    this.disposeGraphics();
    this.attachedViewport?.invalidateScene();
  }

  private getRenderers(sheetViewport: AttachedViewport): AttachmentRenderer[] {
    if (this.renderers) return this.renderers;
    const { backgroundColor, baseModelId: sheetModelId } = this;
    let front = -depth2d - layerGap;
    this.renderers = [];
    const priorityOf = ({ props }: { props: { jsonProperties?: { displayPriority?: number } } }) =>
      props.jsonProperties?.displayPriority ?? 0;
    // The uppermost first.
    const infos = (this.attachments.infos ?? []).toSorted((a, b) => priorityOf(b) - priorityOf(a));
    for (const { props, attachedView: view } of infos) {
      const args = { props, view, backgroundColor, sheetModelId, sheetViewport, front };
      const renderer = createViewAttachmentRenderer(args);
      if (!renderer) continue;
      this.renderers.push(renderer);
      front -= renderer.placement.depth + layerGap;
    }
    this.attachmentDepth = -depth2d - front;
    return this.renderers;
  }

  override attachToViewport(viewport: AttachedViewport): void {
    super.attachToViewport(viewport);
    // The depth of the sheet depends on them.
    this.getRenderers(viewport);
  }

  override detachFromViewport(): void {
    super.detachFromViewport();
    this.disposeGraphics();
  }

  private disposeGraphics(): void {
    for (const renderer of this.renderers ?? []) renderer.dispose();
    this.renderers = undefined;
    this.border?.dispose();
    this.border = undefined;
  }

  /** Points of an attached view are moved back from the sheet to where they are in their model. */
  override computeDisplayTransform(args: ComputeDisplayTransformArgs): Transform | undefined {
    const { viewAttachmentId, ...others } = args;
    const renderer = this.renderers?.find(({ viewAttachmentProps: { id } }) => id === viewAttachmentId);
    if (!renderer) return super.computeDisplayTransform(args);
    const { toSheet } = renderer.placement;
    const inView = renderer.view.computeDisplayTransform(others);
    return inView ? toSheet.multiplyTransformTransform(inView) : toSheet;
  }

  // What is drawn

  override get secondaryViewports(): Viewport[] {
    return (this.renderers ?? []).flatMap(({ viewport }) => viewport ?? []);
  }

  override addToScene(context: SceneContext): void {
    super.addToScene(context);
    const viewport = this.attachedViewport;
    if (!viewport) return;
    for (const renderer of this.getRenderers(viewport)) renderer.addToScene(context);
    this.border ??= this.createBorder(context);
    if (this.border) context.outputGraphic(this.border);
  }

  private createBorder(context: SceneContext): RenderGraphic | undefined {
    const { x, y } = this.sheetSize;
    const builder = x > 0 && y > 0 ? context.createSceneGraphicBuilder() : undefined;
    const corners = [Point2d.create(0, 0), Point2d.create(x, 0), Point2d.create(x, y), Point2d.create(0, y)];
    builder?.setSymbology(borderColor, borderColor, 2);
    builder?.addLineString2d([...corners, corners[0]], -depth2d - this.attachmentDepth);
    return builder?.finish();
  }

  override get areAllTileTreesLoaded(): boolean {
    if (!super.areAllTileTreesLoaded) return false;
    const frustum = this.calculateFrustum();
    const shown = frustum ? Range3d.createArray(frustum.points) : this.getViewedExtents();
    return (this.renderers ?? []).every(
      ({ placement, areAllTileTreesLoaded }) =>
        areAllTileTreesLoaded || !Range3d.createArray(placement.corners).intersectsRangeXY(shown),
    );
  }

  override discloseTileTrees(trees: DisclosedTileTreeSet): void {
    super.discloseTileTrees(trees);
    for (const renderer of this.renderers ?? []) renderer.discloseTileTrees(trees);
  }

  // Its volume

  override getViewedExtents(): Range3d {
    const range = super.getViewedExtents();
    const { x, y } = this.sheetSize;
    if (x > 0 && y > 0) range.extendRange(Range3d.create({ x: 0, y: 0, z: 0 }, { x, y, z: 0 }));
    return range;
  }

  /** The whole sheet, however little is on it. */
  override computeFitRange(): Range3d {
    return this.getViewedExtents();
  }

  /** Far enough back to hold the attachments and the paper. */
  override getOrigin(): Point3d {
    const { x, y, z } = super.getOrigin();
    return Point3d.create(x, y, z - this.attachmentDepth - layerGap);
  }

  override getExtents(): Vector3d {
    const extents = super.getExtents();
    extents.z += this.attachmentDepth + layerGap;
    return extents;
  }
}
