/*
 * Measures the frame rate of a viewport while a check box is on. Switching on creates the metrics,
 * gives them to the render target and has the viewport draw continuously, while a timer writes the
 * rate into the label. Switching off undoes all of that, and dispose does the same if it is still
 * on.
 */
import type { IDisposable } from "#core/disposal/dispose.ts";
import { translate } from "#features/developer/keyin/developerTexts.ts";
import { PerformanceMetrics } from "#frontend/render/PerformanceMetrics.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";
import { createCheckBox } from "./controls.ts";

/** In milliseconds. */
const updateInterval = 500;

/** A box that, while it is checked, has a view draw without end and says how many frames a second that makes. */
export class FpsTracker implements IDisposable {
  private readonly label: HTMLLabelElement;
  private readonly viewport: Viewport;
  private metrics: PerformanceMetrics | undefined;
  private interval: ReturnType<typeof setInterval> | undefined;

  constructor(parent: HTMLElement, viewport: Viewport) {
    this.viewport = viewport;
    const { label } = createCheckBox({
      parent,
      name: translate("panel.trackFps"),
      id: "fpsTracker_toggle",
      handler: ({ checked }) => this.toggle(checked),
    });
    this.label = label;
  }

  dispose(): void {
    if (this.metrics) this.toggle(false);
  }

  toggle(enabled: boolean): void {
    const { viewport } = this;
    // Comes first so that enabling twice doesn't leave the former timer running.
    this.clearInterval();
    this.metrics = enabled ? new PerformanceMetrics(false, true) : undefined;
    if (enabled) this.interval = setInterval(() => this.updateFPS(), updateInterval);
    this.label.textContent = translate(enabled ? "panel.trackingFps" : "panel.trackFps");
    // The viewport may be gone before the tracker is. Timer and label are dealt with by then, as
    // they don't need it.
    if (viewport.isDisposed) return;
    viewport.continuousRendering = enabled;
    viewport.target.performanceMetrics = this.metrics;
  }

  updateFPS(): void {
    if (!this.metrics) throw new Error("FPS tracker metrics are not initialized.");
    const { spfTimes, spfSum } = this.metrics;
    // Frames divided by the seconds they took: 30 frames in 0.6 s show as "50.00". Before the
    // first frame the sum is 0 and the label stays.
    if (spfSum > 0) this.label.textContent = translate("panel.fps", { fps: (spfTimes.length / spfSum).toFixed(2) });
  }

  clearInterval(): void {
    clearInterval(this.interval);
    this.interval = undefined;
  }
}
