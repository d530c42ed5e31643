/*
 * Fulfils the interface of a render target without keeping any state. Setters and drawing methods
 * discard what they are given and getters return fixed values, so nothing that was set can be read
 * back: after `analysisFraction = 0.5` it still reads 0.
 */
import { ViewRect } from "#frontend/services/ViewRect.ts";
import type { RenderSystem } from "./RenderSystem.ts";
import { RenderTarget } from "./RenderTarget.ts";

/** Draws nothing. For programs that need models and views, but no pictures. */
export class NullTarget extends RenderTarget {
  override get renderSystem(): RenderSystem | undefined {
    return undefined;
  }

  override get viewRect(): ViewRect {
    return new ViewRect();
  }

  override get screenSpaceEffects(): readonly string[] {
    return [];
  }

  /**
   * The setter must stand beside the getter: with the getter alone, an assignment would throw in a
   * module.
   */
  override set screenSpaceEffects(_names: readonly string[]) {}

  override get analysisFraction(): number {
    return 0;
  }

  override set analysisFraction(_fraction: number) {}

  override get animationBranches(): undefined {
    return undefined;
  }

  override set animationBranches(_branches: undefined) {}

  override reset(): void {}
  override changeScene(): void {}
  override changeDynamics(): void {}
  override changeDecorations(): void {}
  override changeRenderPlan(): void {}
  override overrideFeatureSymbology(): void {}
  override setHiliteSet(): void {}
  override setFlashed(): void {}
  override drawFrame(): void {}
  override setViewRect(): void {}

  override updateViewRect(): boolean {
    return false;
  }

  override onResized(): void {}
  override readPixels(): void {}
  onDestroy(): void {}
  override dispose(): void {}
}
