/*
 * Picks one text for a run: how it ended comes first, and its counted steps describe it while it
 * is under way.
 */
import { text } from "#features/provisioning/provisioningTexts.ts";
import { countSteps, type ProjectRun } from "./projectRuns.ts";

/** Says how far a project is, or how it ended. */
export function describeRun(run: ProjectRun): string {
  const { name, state, isCutOff } = run;
  const { total, ready, failed } = countSteps(run);
  if (state === "succeeded") return text("run.done", { name });
  if (state === "stopped") return text("run.stopped", { name });
  if (state === "failed") return text("run.failed", { name, count: failed });
  if (isCutOff) return text("run.notAnswering");
  // With 3 of 5 steps ready and 1 failed, both numbers appear.
  return text(failed > 0 ? "run.readyAndFailed" : "run.ready", { count: ready, total, failed });
}
