import {
  type CopyConfiguration,
  isProvisionComplete,
  type ProvisionStarted,
  type ProvisionStatus,
} from "#clients/provisioning/provisioningRecords.ts";
import { CorvaneRequestError } from "#clients/request/CorvaneRequestError.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import { Logger } from "#core/logging/Logger.ts";
import { getConfigurationName } from "#features/provisioning/form/getConfigurationName.ts";
import { text, textAbout } from "#features/provisioning/provisioningTexts.ts";
import { refreshLists, terminateProvision } from "#features/provisioning/queries/changeProject.ts";
import type { ProvisioningServices } from "#features/provisioning/queries/ProvisioningServices.ts";
import { followProvision } from "#features/provisioning/queries/useQueries.ts";
import { getReason } from "./describeRefusal.ts";
import {
  addRun,
  findRun,
  type ProjectRun,
  type ProvisioningStep,
  removeRun,
  type StepStatus,
  updateRun,
} from "./projectRuns.ts";

/** Something that this page adds to the project itself, such as its picture. */
export interface OwnStep extends Pick<ProvisioningStep, "id" | "name" | "isOnce"> {
  /** The signal is aborted when people stop what comes after the provision. */
  readonly run: (signal: AbortSignal) => Promise<void>;
}

export interface RunOptions extends ProvisionStarted {
  readonly name: string;
  readonly isAgain?: boolean;
  /** What is made; a project unless given. */
  readonly subClass?: string;
  readonly configurations: readonly CopyConfiguration[];
  /** Run at once, side by side. */
  readonly ownSteps?: readonly OwnStep[];
  /** Run when the service is done, unless it has failed or was stopped. */
  readonly stepsAfterSuccess?: readonly OwnStep[];
  /** Run in place of those when the service has failed or was stopped. */
  readonly stepsAfterFailure?: readonly OwnStep[];
  /** Called once, when nothing more happens, with whether the service has done all of its part. A run without failures is forgotten afterwards. */
  readonly onEnd?: (run: ProjectRun, isProvisioned: boolean) => Promise<void>;
}

/** Follows a provision to its end, and adds what the service doesn't. It needs no dialog to go on. */
export function startRun(services: ProvisioningServices, options: RunOptions): void {
  const { projectId, configurations, ownSteps = [], stepsAfterSuccess = [], stepsAfterFailure = [], onEnd } = options;
  const ending = new AbortController();
  let isServiceDone = false;
  const setStep = (id: string, status: StepStatus, reason?: string) =>
    updateRun(projectId, ({ steps }) => ({
      steps: steps.map((step) => (step.id === id ? { ...step, status, reason } : step)),
    }));
  const runStep = async ({ id, run }: OwnStep) => {
    setStep(id, "InProgress");
    try {
      await run(ending.signal);
      setStep(id, "Succeeded");
    } catch (error) {
      Logger.logError(LogCategory.Frontend, error);
      setStep(id, "Failed", getReason(error));
    }
  };
  const toStep = ({ id, name, isOnce }: Omit<ProvisioningStep, "status">): ProvisioningStep => ({
    id,
    name,
    isOnce,
    status: "Queued",
  });
  addRun({
    projectId,
    name: options.name,
    isAgain: options.isAgain ?? false,
    state: "running",
    isCutOff: false,
    isSending: ownSteps.length + stepsAfterSuccess.length > 0,
    stop: () => {
      if (isServiceDone) ending.abort();
      else
        terminateProvision(services, options).catch((error: unknown) => Logger.logError(LogCategory.Frontend, error));
    },
    steps: [
      ...(options.isAgain
        ? []
        : [
            {
              id: "create-daxel",
              name: textAbout(options.subClass, "register.createDaxel"),
              status: "Succeeded",
            } as const,
          ]),
      ...ownSteps.map(toStep),
      ...configurations.map((configuration) =>
        toStep({ id: configuration.id, name: getConfigurationName(configuration) }),
      ),
      ...stepsAfterSuccess.map(toStep),
    ],
  });

  const sent = Promise.all(ownSteps.map(runStep)).then(() => {
    if (stepsAfterSuccess.length === 0) updateRun(projectId, () => ({ isSending: false }));
  });
  const provisioned = waitForEnd(services, options, ({ copyStatuses }) => {
    for (const { copyConfigurationId, status, reasonPhrase = text("register.unknownError") } of copyStatuses)
      setStep(copyConfigurationId, toStepStatus(status), status === "Failed" ? reasonPhrase : undefined);
  });
  void Promise.all([provisioned, sent]).then(async ([{ state }]) => {
    isServiceDone = true;
    if (state === "Succeeded") await Promise.all(stepsAfterSuccess.map(runStep));
    else {
      updateRun(projectId, ({ steps }) => ({
        steps: [
          ...steps.filter(({ id }) => !stepsAfterSuccess.some((skipped) => skipped.id === id)),
          ...stepsAfterFailure.map(toStep),
        ],
      }));
      await Promise.all(stepsAfterFailure.map(runStep));
    }
    await refreshLists(services);
    updateRun(projectId, ({ steps }) => {
      const hasFailed = state === "Failed" || steps.some(({ status }) => status === "Failed");
      return { isSending: false, state: state === "Terminated" ? "stopped" : hasFailed ? "failed" : "succeeded" };
    });
    const run = findRun(projectId);
    if (!run) return;
    await onEnd?.(run, state === "Succeeded").catch((error: unknown) => Logger.logError(LogCategory.Frontend, error));
    // What has failed stays to be read.
    if (run.state === "succeeded") removeRun(projectId);
  });
}

function waitForEnd(
  services: ProvisioningServices,
  started: ProvisionStarted,
  onStatus: (status: ProvisionStatus) => void,
): Promise<ProvisionStatus> {
  return new Promise((resolve) => {
    const stop = followProvision(services, started, (status, error) => {
      updateRun(started.projectId, () => ({ isCutOff: error !== null }));
      // Somebody has deleted the project.
      const isGone = error instanceof CorvaneRequestError && error.status === 404;
      const last = isGone ? { provisionId: started.provisionId, state: "Terminated", copyStatuses: [] } : status;
      if (!last) return;
      onStatus(last);
      if (!isProvisionComplete(last)) return;
      queueMicrotask(() => stop());
      resolve(last);
    });
  });
}

function toStepStatus(status: string): StepStatus {
  return status === "Succeeded" || status === "Failed" || status === "InProgress" ? status : "Queued";
}
