import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { coreToolTexts } from "./coreToolTexts.ts";
import { InteractiveTool } from "./InteractiveTool.ts";
import { EventHandled, type QoButtonEvent } from "./QoButtonEvent.ts";
import { ToolServices } from "./ToolServices.ts";

/** A tool that changes how a view looks at the model. The tool below it waits meanwhile. */
export abstract class ViewTool extends InteractiveTool {
  /** `undefined` until people have chosen one by their first point. */
  viewport: ScreenViewport | undefined;
  /** Whether the tool is moving the view. */
  inDynamicUpdate = false;

  constructor(viewport?: ScreenViewport) {
    super();
    this.viewport = viewport;
  }

  static override translate(key: string): string {
    return coreToolTexts.translate(`View.${key}`);
  }

  static showPrompt(key: string): void {
    coreToolTexts.outputPromptByKey(`View.${key}`);
  }

  beginDynamicUpdate(): void {
    this.inDynamicUpdate = true;
  }

  endDynamicUpdate(): void {
    this.inDynamicUpdate = false;
  }

  override async run(..._args: unknown[]): Promise<boolean> {
    const { toolAdmin, notifications } = ToolServices;
    if (this.viewport && this.viewport === toolAdmin.markupView) {
      notifications.outputPromptByKey("VarnixJs:Viewing.NotDuringMarkup");
      return false;
    }
    if (!(await toolAdmin.onInstallTool(this))) return false;
    await toolAdmin.startViewTool(this);
    await toolAdmin.onPostInstallTool(this);
    return true;
  }

  override async onResetButtonUp(_event: QoButtonEvent): Promise<EventHandled> {
    await this.exitTool();
    return EventHandled.Yes;
  }

  override async exitTool(): Promise<void> {
    await ToolServices.toolAdmin.exitViewTool();
  }
}
