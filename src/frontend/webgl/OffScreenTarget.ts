import type { ViewRect } from "#frontend/services/ViewRect.ts";
import type { SceneCompositor } from "./frame/SceneCompositor.ts";
import type { System } from "./System.ts";
import { Target } from "./Target.ts";

/** Draws an image, which `readImage` returns. */
export class OffScreenTarget extends Target {
  constructor(system: System, rect: ViewRect) {
    super(system);
    this.rect.setFrom(rect);
  }

  override setViewRect(rect: ViewRect, temporary: boolean): void {
    if (this.rect.equals(rect)) return;
    this.rect.setFrom(rect);
    if (!temporary) this.releaseBuffers();
  }

  override updateViewRect(): boolean {
    return false;
  }

  override onResized(): void {
    throw new Error("An off-screen target is resized by setViewRect");
  }

  protected override present(_compositor: SceneCompositor): void {}
}
