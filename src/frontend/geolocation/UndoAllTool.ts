import { Logger } from "#core/logging/Logger.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import { Tool } from "#frontend/tools/input/Tool.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";

/** Takes back all that was changed in a model since it was last in step with the shared one. */
export class UndoAllTool extends Tool {
  static override toolId = "UndoAll";
  static override iconSpec = "icon-undo";

  override async run(): Promise<boolean> {
    const varnix = AppServices.viewManager.selectedView?.varnix;
    if (!varnix || varnix.isReadonly || !varnix.isBriefcaseConnection()) return true;
    if (!(await ToolServices.toolAdmin.finishEditCommandForTxnOperation())) return false;
    try {
      await (varnix as BriefcaseConnection).txns.reverseAllAsync();
      return true;
    } catch (error) {
      Logger.logError(FrontendLoggerCategory.Package, error);
      return false;
    }
  }
}
