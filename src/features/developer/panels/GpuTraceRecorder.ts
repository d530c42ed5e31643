/*
 * Collects GPU timings frame by frame and saves them as a JSON trace. One button both starts and
 * saves, and a set removeListener is the sign that a recording runs. A recording ends in save, by
 * a click or at the largest number of frames; dispose ends it without a file.
 */
import type { IDisposable } from "#core/disposal/dispose.ts";
import { translate } from "#features/developer/keyin/developerTexts.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { GpuTimerResult } from "#frontend/render/PerformanceMetrics.ts";
import { saveFile } from "#ui/kit/foundation/saveFile.ts";
import { createButton } from "./controls.ts";
import { createTraceFromTimerResults } from "./createTraceFromTimerResults.ts";

/** More frames don't help anybody, and take memory. */
const maxFrames = 1000;

/** A button that notes how long the graphics card takes for each step of the next frames, and saves that as a file. */
export class GpuTraceRecorder implements IDisposable {
  private readonly button: HTMLInputElement;
  private frames: GpuTimerResult[] = [];
  private removeListener: (() => void) | undefined;

  constructor(parent: HTMLElement) {
    // Without a debugControl this is false as well, and the button stays disabled with a tooltip
    // that says why.
    const isSupported = AppServices.renderSystem.debugControl?.isGLTimerSupported === true;
    const { button } = createButton({
      parent,
      value: translate("panel.recordGpu"),
      tooltip: translate(isSupported ? "panel.recordGpuHint" : "panel.noGpuTimer"),
      handler: () => (this.removeListener ? this.save() : this.start()),
    });
    button.disabled = !isSupported;
    this.button = button;
  }

  dispose(): void {
    this.removeListener?.();
    this.removeListener = undefined;
  }

  private start(): void {
    this.frames = [];
    this.removeListener = AppServices.renderSystem.debugControl?.onFrameTimed.addListener((frame) => {
      // push returns the new length, so the 1000th frame is still kept and then saves by itself.
      if (this.frames.push(frame) === maxFrames) this.save();
      else this.button.value = translate("panel.saveGpu", { frames: this.frames.length });
    });
    this.button.value = translate("panel.saveGpu", { frames: 0 });
  }

  private save(): void {
    // Ends the subscription first, so no more frames come in and the next click starts a new
    // recording.
    this.dispose();
    this.button.value = translate("panel.recordGpu");
    // Saving before any frame was timed just ends the recording, without an empty file.
    if (this.frames.length > 0)
      saveFile("gpu-trace.json", JSON.stringify(createTraceFromTimerResults(this.frames)), "application/json");
  }
}
