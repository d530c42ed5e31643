/*
 * Defines two tools that put panels back to their first layout, one for a single screen and one
 * for all that the manager holds, and registers both with the namespace of the framework's texts.
 */
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import { Tool } from "#frontend/tools/input/Tool.ts";
import { frameworkTexts } from "#ui/stage/frameworkTexts.ts";
import { InternalFrontstageManager } from "#ui/stage/frontstage/InternalFrontstageManager.ts";

/** Puts the panels of a screen back to where they were at first: of the active one unless a key-in names another. */
class RestoreFrontstageLayoutTool extends Tool {
  static override toolId = "RestoreFrontstageLayout";
  static override iconSpec = "icon-view-layouts";
  static override maxArgs = 1;

  /**
   * An id without a screen doesn't make the tool fail: people get a message, and the result is
   * still true.
   */
  override async run(frontstageId?: string): Promise<boolean> {
    const frontstageDef = await InternalFrontstageManager.getFrontstageDef(frontstageId);
    if (frontstageDef) frontstageDef.restoreLayout();
    else {
      const message = frameworkTexts.translate("tools.RestoreFrontstageLayout.noStageFound");
      VarnixApp.notifications.outputMessage(new NotifyMessageDetails(OutputMessagePriority.Info, message));
    }
    return true;
  }

  /**
   * Typed arguments come as a list, of which the first is the id. Without one, run passes
   * undefined on and the manager chooses the screen.
   */
  override async parseAndRun(...args: string[]): Promise<boolean> {
    return this.run(args[0]);
  }
}

class RestoreAllFrontstagesTool extends Tool {
  static override toolId = "RestoreAllFrontstages";
  static override iconSpec = "icon-view-layouts";

  override async run(): Promise<boolean> {
    for (const frontstageDef of InternalFrontstageManager.frontstageDefs) frontstageDef.restoreLayout();
    return true;
  }
}

export function registerLayoutTools(): void {
  // A new tool has to join this list to be registered.
  for (const tool of [RestoreFrontstageLayoutTool, RestoreAllFrontstagesTool]) tool.register(frameworkTexts.namespace);
}
