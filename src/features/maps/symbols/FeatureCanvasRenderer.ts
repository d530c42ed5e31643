/*
 * Puts the geometry that the base class walks onto a canvas, in the look of the current symbol.
 * The base class builds a path first; fill and stroke then let the symbol renderer set the style,
 * and draw if it says that there is something to draw. The symbol for a feature must therefore be
 * chosen on symbolRenderer before its geometry is rendered.
 */
import type { ArcGisSimpleSymbologyRenderer, Canvas2d } from "./ArcGisSymbologyRenderer.ts";
import { FeatureGeometryBaseRenderer, type PixelTransform } from "./FeatureGeometryBaseRenderer.ts";

/** Draws features on a canvas. */
export class FeatureCanvasRenderer extends FeatureGeometryBaseRenderer {
  readonly symbolRenderer: ArcGisSimpleSymbologyRenderer;
  private readonly context: Canvas2d;

  constructor(context: Canvas2d, symbolRenderer: ArcGisSimpleSymbologyRenderer, transform: PixelTransform) {
    super(transform);
    this.context = context;
    this.symbolRenderer = symbolRenderer;
  }

  hasSymbologyRenderer(): boolean {
    return true;
  }

  override beginPath(): void {
    this.context.beginPath();
  }

  override moveTo(x: number, y: number): void {
    this.context.moveTo(x, y);
  }

  override lineTo(x: number, y: number): void {
    this.context.lineTo(x, y);
  }

  override closePath(): void {
    this.context.closePath();
  }

  override async fill(): Promise<void> {
    // With the even-odd rule a ring inside another one is a hole, whichever way the two run.
    if (this.symbolRenderer.applyFillStyle(this.context)) this.context.fill("evenodd");
  }

  override async stroke(): Promise<void> {
    if (this.symbolRenderer.applyStrokeStyle(this.context)) this.context.stroke();
  }

  override async drawPoint(x: number, y: number): Promise<void> {
    this.symbolRenderer.drawPoint(this.context, x, y);
  }

  /**
   * Each point is already on the canvas after drawPoint, so nothing is left to do.
   */
  override async finishPoints(): Promise<void> {}
}
