import type { Id64Arg } from "#core/ids/Id64.ts";
import { CoreTools } from "./input/CoreTools.ts";
import type { HitDetail } from "./input/HitDetail.ts";
import { CoordinateLockOverrides } from "./input/InteractiveTool.ts";
import { LocateFilterStatus, LocateResponse } from "./input/LocateResponse.ts";
import { PrimitiveTool } from "./input/PrimitiveTool.ts";
import { EventHandled, type QoButtonEvent } from "./input/QoButtonEvent.ts";
import { ToolServices } from "./input/ToolServices.ts";

/**
 * Selects the element that people click, in place of those before; with Ctrl beside them, or no longer. Drags are left
 * to the views, which turn.
 */
export class SelectTool extends PrimitiveTool {
  static override toolId = "Select";
  static override iconSpec = "icon-cursor";

  override async onPostInstall(): Promise<void> {
    await super.onPostInstall();
    this.initSelectTool();
  }

  override async onRestartTool(): Promise<void> {
    this.initSelectTool();
  }

  override async onUnsuspend(): Promise<void> {
    this.showPrompt();
  }

  private initSelectTool(): void {
    this.initLocateElements(true, false, "default", CoordinateLockOverrides.All);
    // A click takes what the cursor points at: a circle would only be in the way.
    ToolServices.toolAdmin.setLocateCircleOn(false);
    this.showPrompt();
  }

  private showPrompt(): void {
    CoreTools.outputPromptByKey("tools.Select.Prompts.IdentifyElement", undefined, this.iconSpec);
  }

  override async filterHit(hit: HitDetail): Promise<LocateFilterStatus> {
    return hit.isElementHit ? LocateFilterStatus.Accept : LocateFilterStatus.Reject;
  }

  override async onDataButtonUp(event: QoButtonEvent): Promise<EventHandled> {
    const { viewport, isControlKey } = event;
    if (!viewport) return EventHandled.No;
    const { locateManager } = ToolServices;
    const response = new LocateResponse();
    const hit = await locateManager.doLocate(response, true, event.rawPoint, viewport, event.inputSource);
    const { selectionSet } = viewport.varnix;
    if (hit) this.select(hit.sourceId, isControlKey);
    else if (!isControlKey) selectionSet.emptyAll();
    return EventHandled.Yes;
  }

  /** Lets drags through to the views. */
  override async onMouseEndDrag(_event: QoButtonEvent): Promise<EventHandled> {
    return EventHandled.No;
  }

  private select(ids: Id64Arg, isToggled: boolean): void {
    const { selectionSet } = this.varnix;
    if (isToggled) selectionSet.invert(ids);
    else selectionSet.replace(ids);
  }
}
