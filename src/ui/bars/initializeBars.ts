import { endTurningTools } from "./tools/endTurningTools.ts";
import { followTxns } from "./tools/followTxns.ts";
import { defineToolIcons } from "./tools/toolIcons.tsx";

/** Gets ready what the bars need of the running app. Returns what ends it. */
export function initializeBars(): () => void {
  defineToolIcons();
  const removals = [followTxns(), endTurningTools()];
  return () => {
    for (const remove of removals) remove();
  };
}
