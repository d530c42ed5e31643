import type { ViewState } from "#frontend/view/ViewState.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { BaseTimelineDataProvider } from "./BaseTimelineDataProvider.ts";

/** How long the results play at first, in milliseconds. */
const defaultDuration = 10_000;

/** Plays the results of an analysis that a view's style shows on its meshes. */
export class AnalysisAnimationTimelineDataProvider extends BaseTimelineDataProvider {
  private readonly view: ViewState;

  constructor(view: ViewState, viewport?: ScreenViewport) {
    super(viewport);
    this.view = view;
    this.supportsTimelineAnimation = view.analysisStyle !== undefined;
  }

  override async loadTimelineData(): Promise<boolean> {
    if (this.viewport) this.animationFraction = this.viewport.analysisFraction;
    if (!this.supportsTimelineAnimation || !this.view.analysisStyle) return false;
    this.updateSettings({ duration: defaultDuration, loop: true });
    return true;
  }

  override onAnimationFractionChanged(fraction: number): void {
    super.onAnimationFractionChanged(fraction);
    if (this.viewport) this.viewport.analysisFraction = fraction;
  }
}
