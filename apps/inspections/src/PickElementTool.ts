import { EventHandled, LocateResponse, PrimitiveTool, type QoButtonEvent, VarnixApp } from "@lumaro/frontend";
import { UiFramework, WidgetState } from "@lumaro/ui";
import { store } from "./NotesStore.ts";
import { text } from "./texts.ts";

/** Lets people click the element that their note is about. */
export class PickElementTool extends PrimitiveTool {
  static override readonly toolId = "inspections:pick";

  override async onPostInstall(): Promise<void> {
    await super.onPostInstall();
    this.initLocateElements();
    VarnixApp.notifications.outputPrompt(text("pick"));
  }

  override async onDataButtonDown(event: QoButtonEvent): Promise<EventHandled> {
    const hit = await VarnixApp.locateManager.doLocate(
      new LocateResponse(),
      true,
      event.point,
      event.viewport,
      event.inputSource,
    );
    if (!hit) return EventHandled.No;
    store.select(hit.sourceId);
    UiFramework.frontstages.setWidgetState("inspections:notes", WidgetState.Open);
    await this.exitTool();
    return EventHandled.Yes;
  }

  override async onRestartTool(): Promise<void> {
    await this.exitTool();
  }
}
