import { InteractiveTool } from "./InteractiveTool.ts";
import { EventHandled, type QoButtonEvent } from "./QoButtonEvent.ts";
import { ToolServices } from "./ToolServices.ts";

/** A tool that takes a little input for the primitive tool, which waits meanwhile. */
export abstract class InputCollector extends InteractiveTool {
  /** Resolves to `false` while a view tool is active. */
  override async run(..._args: unknown[]): Promise<boolean> {
    const { toolAdmin } = ToolServices;
    if (toolAdmin.viewTool || !(await toolAdmin.onInstallTool(this))) return false;
    await toolAdmin.startInputCollector(this);
    await toolAdmin.onPostInstallTool(this);
    return true;
  }

  override async exitTool(): Promise<void> {
    await ToolServices.toolAdmin.exitInputCollector();
  }

  override async onResetButtonUp(_event: QoButtonEvent): Promise<EventHandled> {
    await this.exitTool();
    return EventHandled.Yes;
  }
}
