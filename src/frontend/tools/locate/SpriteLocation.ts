import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";

const images = new Map<string, HTMLImageElement>();

/** Returns the picture at an address, which may still have to arrive. */
function getImage(url: string): HTMLImageElement {
  let image = images.get(url);
  if (!image) {
    image = new Image();
    image.src = url;
    images.set(url, image);
  }
  return image;
}

/** A small picture at a point of a view. */
export class SpriteLocation {
  private readonly point = Point3d.createZero();
  private readonly offset = { x: 0, y: 0 };
  private image: HTMLImageElement | undefined;
  private viewport: ScreenViewport | undefined;

  get isActive(): boolean {
    return this.viewport !== undefined;
  }

  /** Shows a picture with its middle at a point of the world, moved by some pixels. */
  activate(url: string, viewport: ScreenViewport, point: XYAndZ, offset: XAndY = { x: 0, y: 0 }): void {
    this.image = getImage(url);
    if (!this.image.complete)
      this.image.addEventListener("load", () => viewport.invalidateDecorations(), { once: true });
    this.point.setFromPoint3d(point);
    Object.assign(this.offset, { x: offset.x, y: offset.y });
    this.viewport = viewport;
    viewport.invalidateDecorations();
  }

  deactivate(): void {
    if (this.viewport && !this.viewport.isDisposed) this.viewport.invalidateDecorations();
    this.viewport = undefined;
  }

  decorate(context: DecorateContext): void {
    const { image, viewport, offset } = this;
    if (context.viewport !== viewport || !image?.complete || image.naturalWidth === 0) return;
    const { x, y } = viewport.worldToView(this.point);
    context.addCanvasDecoration(
      {
        position: { x: Math.round(x + offset.x), y: Math.round(y + offset.y) },
        drawDecoration: (canvas) => {
          canvas.shadowBlur = 10;
          canvas.shadowColor = "black";
          canvas.drawImage(image, -Math.round(image.naturalWidth / 2), -Math.round(image.naturalHeight / 2));
        },
      },
      true,
    );
  }
}
