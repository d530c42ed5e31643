/*
 * Keeps one sprite with a world point and a pixel offset, and draws it in the viewport it was
 * activated for. `activate` stores these and asks for new decorations; `decorate` projects the
 * point again at each call, so the picture follows it when the view changes. The stored viewport
 * doubles as the active flag.
 */
import { IconSprites, type Sprite } from "#frontend/decorations/Sprite.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";

/** A small picture at a point of a view. */
export class SpriteLocation {
  private readonly point = Point3d.createZero();
  private readonly offset = { x: 0, y: 0 };
  private sprite: Sprite | undefined;
  private viewport: ScreenViewport | undefined;

  get isActive(): boolean {
    return this.viewport !== undefined;
  }

  /** Shows a picture with its middle at a point of the world, moved by some pixels. */
  activate(url: string, viewport: ScreenViewport, point: XYAndZ, offset: XAndY = { x: 0, y: 0 }): void {
    const sprite = IconSprites.getSpriteFromUrl(url);
    this.sprite = sprite;
    // The image may arrive after the first draw, which `decorate` then skips; this asks for
    // another one.
    if (!sprite.isLoaded) void sprite.loadPromise.then(() => viewport.invalidateDecorations());
    this.point.setFromPoint3d(point);
    Object.assign(this.offset, { x: offset.x, y: offset.y });
    this.viewport = viewport;
    viewport.invalidateDecorations();
  }

  deactivate(): void {
    // Comes before the field is cleared, as it needs the viewport that still shows the picture.
    if (this.viewport && !this.viewport.isDisposed) this.viewport.invalidateDecorations();
    this.viewport = undefined;
  }

  decorate(context: DecorateContext): void {
    const { sprite, viewport, offset } = this;
    const image = sprite?.image;
    // Draws nothing in other viewports, while inactive, or before the image is there.
    if (context.viewport !== viewport || !image) return;
    const { x, y } = viewport.worldToView(this.point);
    context.addCanvasDecoration(
      {
        position: { x: Math.round(x + offset.x), y: Math.round(y + offset.y) },
        drawDecoration: (canvas) => {
          canvas.shadowBlur = 10;
          canvas.shadowColor = "black";
          canvas.drawImage(image, -sprite.offset.x, -sprite.offset.y);
        },
      },
      true,
    );
  }
}
