import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { ToolAdmin } from "#frontend/tools/ToolAdmin.ts";

/** An error stops all views. This has them draw again once people have read of it. */
export function drawAgainAfterFailures(): void {
  const report = ToolAdmin.exceptionHandler;
  ToolAdmin.exceptionHandler = async (exception) => {
    const answer = await report(exception);
    if (VarnixApp.initialized) VarnixApp.startEventLoop();
    return answer;
  };
}
