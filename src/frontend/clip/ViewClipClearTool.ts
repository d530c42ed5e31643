/*
 * Removes the clip from a view, at once if the tool starts with a target view and otherwise on a
 * click. Both ways go through `clear`, which tells the handler and reinitializes the tool after a
 * success. Views without a clip don't count as compatible.
 */
import { coreToolTexts } from "#frontend/tools/input/coreToolTexts.ts";
import { EventHandled, type QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { ViewClipTool } from "./ViewClipTool.ts";

/** Shows again what clips have cut away: in the view where it starts, and then in those that people click. */
export class ViewClipClearTool extends ViewClipTool {
  static override toolId = "ViewClip.Clear";
  static override iconSpec = "icon-section-clear";

  override isCompatibleViewport(viewport: ScreenViewport | undefined, isSelectedViewChange: boolean): boolean {
    if (!viewport || !super.isCompatibleViewport(viewport, isSelectedViewChange)) return false;
    return ViewClipTool.hasClip(viewport);
  }

  override async onPostInstall(): Promise<void> {
    // The base class goes first, and the prompt is shown before clearing, because a successful
    // `clear` reinitializes the tool.
    await super.onPostInstall();
    this.showPrompt();
    if (this.targetView) await this.clear(this.targetView);
  }

  override async onUnsuspend(): Promise<void> {
    this.showPrompt();
  }

  override async onRestartTool(): Promise<void> {
    // If the new instance can't run, this one has to exit itself.
    if (!(await new ViewClipClearTool(this.clipEventHandler).run())) await this.exitTool();
  }

  private showPrompt(): void {
    coreToolTexts.outputPromptByKey("ViewClip.Clear.Prompts.FirstPoint", undefined, this.iconSpec);
  }

  override async onDataButtonDown(_event: QoButtonEvent): Promise<EventHandled> {
    return this.targetView && (await this.clear(this.targetView)) ? EventHandled.Yes : EventHandled.No;
  }

  private async clear(viewport: ScreenViewport): Promise<boolean> {
    // Nothing was removed in this case, so the handler isn't told and the tool stays as it is.
    if (!ViewClipTool.doClipClear(viewport)) return false;
    this.clipEventHandler?.onClearClip(viewport);
    await this.onReinitialize();
    return true;
  }
}
