import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import { OffScreenViewport } from "#frontend/viewport/OffScreenViewport.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import type { Matrix3d } from "#geometry/matrices/Matrix3d.ts";

/** A part of a drawing on the map. */
export interface PictureFrame {
  /** What is in the middle, in the world. */
  readonly middle: Point3d;
  /** From the world to the map. */
  readonly rotation: Matrix3d;
  /** Pixels in a metre. */
  readonly zoom: number;
  /** In pixels. */
  readonly size: XAndY;
}

/** How much larger the picture is than what is seen of it: there is something beyond the edges when it moves. */
const margin = 2;
/** Milliseconds of rest after which the picture is drawn again. */
const restTime = 200;

/**
 * The drawing on the map. It is drawn once, off the screen, and then only moved; when it rests elsewhere, it is drawn again.
 * A second live viewport would slow down the first one.
 */
export class MapPicture {
  /** Put it where the map is. Its middle is that of the frame. */
  readonly element = document.createElement("div");
  private readonly getView: () => ViewState | undefined;
  private viewport: OffScreenViewport | undefined;
  private canvas: HTMLCanvasElement | undefined;
  private drawn: PictureFrame | undefined;
  private wanted: PictureFrame | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private isDrawing = false;
  private isDisposed = false;

  /** @param getView returns the view whose content is shown */
  constructor(getView: () => ViewState | undefined) {
    this.getView = getView;
  }

  dispose(): void {
    this.isDisposed = true;
    clearTimeout(this.timer);
    this.viewport?.dispose();
    this.element.remove();
  }

  /** Moves the picture to a place, and draws it there once it rests. */
  show(frame: PictureFrame): void {
    this.wanted = frame;
    this.place();
    this.invalidate(this.drawn ? restTime : 0);
  }

  /** Draws the picture again, since its content has changed. */
  invalidate(delay = restTime): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.draw().catch(UnexpectedErrors.handle), delay);
  }

  private place(): void {
    const { canvas, drawn, wanted } = this;
    if (!canvas || !drawn || !wanted) return;
    const scale = wanted.zoom / drawn.zoom;
    const offset = wanted.rotation.multiplyVector(wanted.middle.vectorTo(drawn.middle));
    const turn = wanted.rotation.multiplyMatrixMatrixTranspose(drawn.rotation);
    // The y axis of the page points down.
    const angle = -Math.atan2(turn.coffs[3], turn.coffs[0]);
    const [x, y] = [offset.x * wanted.zoom, -offset.y * wanted.zoom];
    canvas.style.transform = `translate(-50%, -50%) translate(${x}px, ${y}px) rotate(${angle}rad) scale(${scale})`;
  }

  private async draw(): Promise<void> {
    const { wanted } = this;
    const view = this.getView()?.clone();
    if (!wanted || !view || this.isDisposed) return;
    // The next one begins when this one is finished.
    if (this.isDrawing) return this.invalidate();
    this.isDrawing = true;
    try {
      const viewport = this.frameView(view, wanted);
      await viewport.waitForSceneCompletion();
      if (this.isDisposed) return;
      const canvas = viewport.readImageToCanvas();
      const { width, height } = viewport.viewRect;
      Object.assign(canvas.style, { width: `${width}px`, height: `${height}px` });
      this.canvas?.remove();
      this.canvas = canvas;
      this.element.append(canvas);
      this.drawn = wanted;
      this.place();
    } finally {
      this.isDrawing = false;
    }
  }

  /** Sets up the viewport off the screen for a frame of the view. */
  private frameView(view: ViewState, { middle, rotation, zoom, size }: PictureFrame): OffScreenViewport {
    const [width, height] = [size.x * margin, size.y * margin];
    const [x, y] = [width / zoom, height / zoom];
    view.setRotation(rotation);
    view.setExtents(Point3d.create(x, y, view.getExtents().z));
    view.setOrigin(middle.minus(rotation.multiplyTransposeXYZ(x / 2, y / 2, 0)));
    const viewRect = new ViewRect(0, 0, width, height);
    if (this.viewport) {
      this.viewport.setRect(viewRect);
      this.viewport.changeView(view);
    } else this.viewport = OffScreenViewport.create({ view, viewRect });
    return this.viewport;
  }
}
