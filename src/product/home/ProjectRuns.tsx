/*
 * Shows a row for each project that is being made or whose making has ended, with its progress and
 * a way to stop or dismiss it. The runs live in a shared store, so they don't depend on this list
 * being on the screen.
 */
import { countSteps, type ProjectRun, removeRun, useProjectRuns } from "#features/provisioning/projects/projectRuns.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { SvgCloseSmall } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { ProgressBar } from "#ui/kit/progress/ProgressBar.tsx";
import { SvgAlert, SvgNewFolder } from "./icons.tsx";
import { text } from "./texts.ts";

/** Few people need them: they come with the first click. */
export const loadDialogs = () => import("./projectDialogs.tsx");

/** The projects that are being made, above those that are there. */
export function ProjectRuns() {
  const runs = useProjectRuns((state) => state.runs);
  // Leaves out the list altogether, so no empty list is announced.
  if (runs.length === 0) return null;
  return (
    <ul className="project-runs" aria-label={text("runs.title")}>
      {runs.map((run) => (
        <Run key={run.projectId} run={run} />
      ))}
    </ul>
  );
}

function Run({ run }: { readonly run: ProjectRun }) {
  const { projectId, name, state, stop } = run;
  const { total, ready, failed } = countSteps(run);
  const isRunning = state === "running";
  // A run that has failed or was stopped gets the alert icon.
  const isGood = isRunning || state === "succeeded";
  // A stopped run says just that; otherwise a single failed step is enough to change the wording.
  const facts =
    state === "stopped"
      ? text("runs.stopped")
      : text(failed > 0 ? "runs.failed" : "runs.ready", { ready, total, failed });
  // Failed steps count as done in the bar: 3 ready and 1 failed of 8 give 50. The small button
  // stops a running project, and afterwards only removes its row.
  return (
    <li>
      <button
        type="button"
        onClick={() => loadDialogs().then(({ openMaking }) => openMaking(projectId), reportFailure)}
      >
        <span className="thumbnail">{isGood ? <SvgNewFolder /> : <SvgAlert fill="var(--dxu-negative)" />}</span>
        <span className="text">
          <span className="name">{name}</span>
          {/* The facts below say the same in words. */}
          {isRunning && <ProgressBar size="small" tone="accent" value={(100 * (ready + failed)) / total} aria-hidden />}
          <span className="facts">{facts}</span>
        </span>
      </button>
      <IconButton
        styleType="borderless"
        size="small"
        label={text(isRunning ? "runs.stop" : "runs.dismiss", { name })}
        onClick={isRunning ? stop : () => removeRun(projectId)}
      >
        <SvgCloseSmall />
      </IconButton>
    </li>
  );
}
