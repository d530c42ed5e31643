import { Tool } from "#frontend/tools/input/Tool.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import { changeTxns } from "#frontend/tools/undoSteps.ts";

/** Takes back all that was changed in a model since it was last in step with the shared one. */
export class UndoAllTool extends Tool {
  static override toolId = "UndoAll";
  static override iconSpec = "icon-undo";

  override run(): Promise<boolean> {
    return changeTxns(ToolServices.toolAdmin, ({ txns }) => txns.reverseAllAsync(), true);
  }
}
