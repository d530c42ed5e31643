import { RenderTextureType } from "#common/render/RenderTexture.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { followGeometry } from "#frontend/connection/followGeometry.ts";
import type { RenderClipVolume } from "#frontend/render/RenderClipVolume.ts";
import type { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import type { SceneContext } from "#frontend/tiles/SceneContext.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import { OffScreenViewport } from "#frontend/viewport/OffScreenViewport.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { cutView } from "./AttachmentPlacement.ts";
import { AttachmentRenderer, type AttachmentRendererArgs, clipGraphic } from "./AttachmentRenderer.ts";

/** The longest sides that images of views have, in pixels. */
const [minSize, maxSize] = [256, 4096];

/** Draws a view into the image that a sheet shows, as often as more of it has been loaded. */
class RasterAttachmentViewport extends OffScreenViewport {
  private readonly onChange: () => void;
  private isRendering = false;

  constructor(view: ViewState, rect: ViewRect, onChange: () => void) {
    super(AppServices.renderSystem.createOffscreenTarget(rect), rect);
    this.onChange = onChange;
    this.isAspectRatioLocked = true;
    this.changeView(view);
  }

  /** Returns whether the image has all that the view shows. */
  render(): boolean {
    this.isRendering = true;
    this.invalidateScene();
    this.renderFrame();
    this.isRendering = false;
    return !this.isWaitingForTiles && !this.target.renderSystem?.hasExternalTextureRequests;
  }

  protected override requestFrame(): void {
    if (!this.isRendering) this.onChange?.();
  }
}

/** Creates the viewport that draws the image of a view. */
export function createRasterAttachmentViewport(
  view: ViewState,
  rect: ViewRect,
  attachment: RasterAttachment,
): RasterAttachmentViewport {
  return new RasterAttachmentViewport(view, rect, () => attachment.invalidate());
}

/** Shows an image of a view on the sheet. For views with a camera, whose lines don't stay parallel. */
export class RasterAttachment extends AttachmentRenderer {
  private renderer: RasterAttachmentViewport | undefined;
  private image: RenderGraphic | undefined;
  private imageSize = 0;
  private readonly clipVolume: RenderClipVolume | undefined;
  private readonly stopListening: () => void;

  constructor(args: AttachmentRendererArgs) {
    super(args);
    cutView(this.view, this.placement.seen);
    this.clipVolume = this.clip.isValid ? AppServices.renderSystem.createClipVolume(this.clip) : undefined;
    this.stopListening = followGeometry(this.view.varnix, (changes) => {
      if (!changes.some(({ id }) => this.view.viewsModel(id))) return;
      // The next frame draws the view again.
      this.imageSize = 0;
      this.invalidate();
    });
  }

  /** `undefined` once the image is complete. */
  override get viewport(): OffScreenViewport | undefined {
    return this.renderer;
  }

  invalidate(): void {
    this.sheetViewport.invalidateScene();
  }

  protected override addGraphics(context: SceneContext): void {
    const size = this.computeImageSize(context);
    // The image that there is stays until a sharper one is complete.
    if (size > this.imageSize) this.renderImage(size, context);
    const shown = this.image && clipGraphic(context, this.image, this.clipVolume);
    if (shown) context.outputGraphic(shown);
  }

  /** Returns how long the longer side of the image should be for the sheet as it is shown now. */
  private computeImageSize({ viewport, renderSystem }: SceneContext): number {
    const [lowerLeft, lowerRight, , upperLeft] = this.placement.corners.map((corner) =>
      viewport.worldToViewMap.transform0.multiplyPoint3dQuietNormalize(corner),
    );
    const pixels = Math.max(lowerLeft.distance(lowerRight), lowerLeft.distance(upperLeft));
    // Sizes go in powers of two, so that zooming doesn't draw the view with each frame.
    const size = 2 ** Math.ceil(Math.log2(pixels * devicePixelRatio));
    return Math.min(Math.max(size, minSize), maxSize, renderSystem.maxTextureSize);
  }

  private renderImage(size: number, context: SceneContext): void {
    const { seen } = this.placement;
    const metresPerPixel = Math.max(seen.xLength(), seen.yLength()) / size;
    const width = Math.max(1, Math.round(seen.xLength() / metresPerPixel));
    const height = Math.max(1, Math.round(seen.yLength() / metresPerPixel));
    const rect = new ViewRect(0, 0, width, height);
    this.renderer ??= createRasterAttachmentViewport(this.view, rect, this);
    if (!this.renderer.viewRect.equals(rect)) this.renderer.setRect(rect);
    if (!this.renderer.render()) {
      context.markChildrenLoading();
      return;
    }
    const image = this.createGraphic(this.renderer, context);
    this.renderer.dispose();
    this.renderer = undefined;
    this.image?.dispose();
    this.image = image;
    this.imageSize = size;
  }

  private createGraphic(viewport: OffScreenViewport, { renderSystem }: SceneContext): RenderGraphic | undefined {
    const { corners } = this.placement;
    // One that repeats would show a bit of each side at the opposite one.
    const type = RenderTextureType.TileSection;
    const texture = renderSystem.createTexture({ type, image: { source: viewport.readImageToCanvas() } });
    const [lowerLeft, lowerRight, upperRight, upperLeft] = corners;
    const tile = texture && renderSystem.createTile(texture, [lowerLeft, lowerRight, upperLeft, upperRight], 0);
    return tile && renderSystem.createBatch(tile, this.getDebugFeatureTable(), Range3d.createArray(corners));
  }

  override dispose(): void {
    super.dispose();
    this.stopListening();
    this.renderer?.dispose();
    this.renderer = undefined;
    this.image?.dispose();
    this.image = undefined;
    this.clipVolume?.dispose();
  }
}
