import type { DisclosedTileTreeSet } from "#frontend/tiles/DisclosedTileTreeSet.ts";
import type { SceneContext } from "#frontend/tiles/SceneContext.ts";
import { depth2d } from "#frontend/view/ViewPose.ts";
import type { AttachedViewport, ComputeDisplayTransformArgs } from "#frontend/view/ViewState.ts";
import { ViewState2d } from "#frontend/view/ViewState2d.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";
import { Point3d, type Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { AttachmentRenderer } from "./AttachmentRenderer.ts";
import { createViewAttachmentRenderer } from "./createViewAttachmentRenderer.ts";
import type { ViewAttachmentInfo } from "./ViewAttachmentList.ts";

/** How far the things in the view lie apart, from its own graphics down to the paper. */
const layerGap = 0.01;

/** A view in the plane that can show other views behind its own graphics. */
export abstract class AttachingViewState extends ViewState2d {
  /** Made when the view is first drawn. */
  private renderers: AttachmentRenderer[] | undefined;
  /** How far the attachments reach below the view's own graphics. */
  private attachmentDepth = 0;

  /** The views to show, once they are loaded. */
  protected abstract get attachmentInfos(): readonly ViewAttachmentInfo[];

  /** Shows others from the next frame on. */
  protected onAttachmentsChanged(): void {
    this.disposeGraphics();
    this.attachedViewport?.invalidateScene();
  }

  private getRenderers(viewport: AttachedViewport): AttachmentRenderer[] {
    if (this.renderers) return this.renderers;
    const { backgroundColor, baseModelId: sheetModelId } = this;
    let front = -depth2d - layerGap;
    this.renderers = [];
    const priorityOf = ({ props }: ViewAttachmentInfo) => props.jsonProperties?.displayPriority ?? 0;
    // The uppermost first.
    const infos = this.attachmentInfos.toSorted((a, b) => priorityOf(b) - priorityOf(a));
    for (const { props, attachedView: view, isSection } of infos) {
      const args = { props, view, isSection, backgroundColor, sheetModelId, sheetViewport: viewport, front };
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
    // The depth of the view depends on them.
    this.getRenderers(viewport);
  }

  override detachFromViewport(): void {
    super.detachFromViewport();
    this.disposeGraphics();
  }

  protected disposeGraphics(): void {
    for (const renderer of this.renderers ?? []) renderer.dispose();
    this.renderers = undefined;
  }

  /** Points of an attached view are moved back from this view to where they are in their model. */
  override computeDisplayTransform(args: ComputeDisplayTransformArgs): Transform | undefined {
    const { viewAttachmentId, inSectionDrawingAttachment, ...others } = args;
    const renderer = this.renderers?.find(({ viewAttachmentProps: { id }, isSection }) =>
      isSection ? inSectionDrawingAttachment : id === viewAttachmentId,
    );
    if (!renderer) return super.computeDisplayTransform(args);
    const { toSheet } = renderer.placement;
    const inView = renderer.view.computeDisplayTransform(others);
    return inView ? toSheet.multiplyTransformTransform(inView) : toSheet;
  }

  override get secondaryViewports(): Viewport[] {
    return (this.renderers ?? []).flatMap(({ viewport }) => viewport ?? []);
  }

  override addToScene(context: SceneContext): void {
    super.addToScene(context);
    if (this.attachedViewport)
      for (const renderer of this.getRenderers(this.attachedViewport)) renderer.addToScene(context);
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

  /** How high the paper lies, below everything else. */
  protected get paperHeight(): number {
    return -depth2d - this.attachmentDepth;
  }

  /** Far enough back to hold the attachments and the paper. */
  override getOrigin(): Point3d {
    const { x, y } = super.getOrigin();
    return Point3d.create(x, y, this.paperHeight - layerGap);
  }

  override getExtents(): Vector3d {
    const extents = super.getExtents();
    extents.z = depth2d - this.paperHeight + layerGap;
    return extents;
  }
}
