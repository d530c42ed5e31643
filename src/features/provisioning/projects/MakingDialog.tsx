/*
 * Follows one run in the shared list of project runs and draws its state, its progress and its
 * steps. The dialog keeps no state of its own: it looks the run up by project and shows what the
 * run says. While the work goes on people can stop it or leave it in the background; after that
 * there is just a button to close. When the run is no longer in the list, the dialog asks its
 * owner to close it.
 */
import { useEffect } from "react";
import { text } from "#features/provisioning/provisioningTexts.ts";
import { SvgStatusError, SvgStatusSuccess } from "#ui/kit/icons/icons.tsx";
import { Button } from "#ui/kit/input/Button.tsx";
import { StandardDialog } from "#ui/kit/overlay/StandardDialog.tsx";
import { ProgressBar, Spinner } from "#ui/kit/progress/ProgressBar.tsx";
import { describeRun } from "./describeRun.ts";
import { countSteps, type StepStatus, useProjectRuns } from "./projectRuns.ts";
import "./MakingDialog.css";

export interface MakingDialogProps {
  readonly projectId: string;
  /**
   * Also called without a click, once the run is gone from the list.
   */
  readonly onClose: () => void;
}

/** Shows how far a project is. Closing it doesn't stop the work. */
export function MakingDialog({ projectId, onClose }: MakingDialogProps) {
  // `undefined` if no run belongs to the project; the effect and the early return below both deal
  // with that.
  const run = useProjectRuns(({ runs }) => runs.find((known) => known.projectId === projectId));
  // A finished project is in the list.
  useEffect(() => {
    // Closing changes the owner's state, which React doesn't allow during rendering, hence the
    // effect. It runs again if the owner passes a new function while the run is missing, so
    // `onClose` must bear repeated calls.
    if (!run) onClose();
  }, [run, onClose]);
  // Hooks have to stay above this line, because React needs the same ones in each render.
  if (!run) return null;
  const { name, steps, state, isAgain, stop } = run;
  // Failed steps move the bar on as well: with 3 ready and 1 failed out of 5 it stands at 80.
  const { total, ready, failed } = countSteps(run);
  const isRunning = state === "running";
  return (
    <StandardDialog
      opened
      width="34rem"
      title={text(isAgain ? "run.copying" : "run.making", { name })}
      onClose={onClose}
      buttonCluster={
        isRunning ? (
          <>
            <Button styleType="borderless" onClick={stop}>
              {text("run.stop")}
            </Button>
            <span className="zpv-hint zpv-run-hint">{text("run.backgroundHint")}</span>
            <Button styleType="high-visibility" onClick={onClose} ref={focus}>
              {text("run.background")}
            </Button>
          </>
        ) : (
          <Button styleType="high-visibility" onClick={onClose} ref={focus}>
            {text("common.close")}
          </Button>
        )
      }
    >
      <p role="status" className="zpv-run-state">
        {describeRun(run)}
      </p>
      <ProgressBar
        size="small"
        tone={state === "failed" ? "critical" : "accent"}
        value={(100 * (ready + failed)) / total}
      />
      <ul className="zpv-steps">
        {steps.map(({ id, name: stepName, status, reason, isOnce }) => (
          <li key={id} data-status={status}>
            <StepIcon status={status} />
            <span>{stepName}</span>
            {/* What nobody copies any more waits for nothing. */}
            {(isRunning || status !== "Queued") && <small>{text(`run.${status}`)}</small>}
            {reason !== undefined && (
              <p>
                {reason} {!isOnce && text("run.laterHint")}
              </p>
            )}
          </li>
        ))}
      </ul>
    </StandardDialog>
  );
}

/** Enter must not stop anything. When the work ends, the button that had the focus is gone. */
function focus(button: HTMLButtonElement | null): void {
  // React calls this with the button when it appears and with `null` when it goes. It has to stay
  // outside the component: a function made anew in each render would be called each time and pull
  // the focus back to the button.
  button?.focus();
}

/**
 * A status without an icon of its own gets the empty mark. While the run goes on, the status is
 * also written beside the step, so the spinner and the mark say nothing to screen readers.
 */
function StepIcon({ status }: { readonly status: StepStatus }) {
  if (status === "Succeeded") return <SvgStatusSuccess fill="var(--dxu-positive)" />;
  if (status === "Failed") return <SvgStatusError fill="var(--dxu-negative)" />;
  if (status === "InProgress") return <Spinner size="small" tone="accent" alt="" />;
  return <span className="zpv-waits" aria-hidden="true" />;
}
