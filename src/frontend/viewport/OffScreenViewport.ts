import { AppServices } from "#frontend/AppServices.ts";
import type { RenderTarget } from "#frontend/render/RenderTarget.ts";
import type { ViewRect } from "#frontend/services/ViewRect.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import { Viewport } from "./Viewport.ts";

export interface OffScreenViewportOptions {
  readonly view: ViewState;
  /** In pixels. */
  readonly viewRect: ViewRect;
  /** Keeps the form of the view, even where it doesn't fit the rectangle. */
  readonly lockAspectRatio?: boolean;
}

/** Draws a view into an image. Call `renderFrame`, or wait for `waitForSceneCompletion`, then `readImageBuffer`. */
export class OffScreenViewport extends Viewport {
  private rect: ViewRect;

  protected constructor(target: RenderTarget, rect: ViewRect) {
    super(target);
    this.rect = rect.clone();
  }

  /** The caller disposes of the viewport. */
  static create({ view, viewRect, lockAspectRatio = false }: OffScreenViewportOptions): OffScreenViewport {
    const viewport = new OffScreenViewport(AppServices.renderSystem.createOffscreenTarget(viewRect), viewRect);
    viewport.isAspectRatioLocked = lockAspectRatio;
    viewport.changeView(view);
    return viewport;
  }

  override get viewRect(): ViewRect {
    return this.rect;
  }

  /** A `temporary` size keeps the buffers of the one before. */
  setRect(rect: ViewRect, temporary = false): void {
    this.rect = rect.clone();
    this.target.setViewRect(rect, temporary);
    this.invalidateController();
  }

  protected override requestFrame(): void {
    // Call `renderFrame` for an image.
  }
}
