import { requestJson } from "#clients/request/requestJson.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { Logger } from "#core/logging/Logger.ts";
import { getCloudClients } from "#product/account/cloudClients.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";

/** How far a copy is. */
export interface CopyProgress {
  /** Counts from 1. */
  readonly currentStep: number;
  readonly totalSteps: number;
  /** The key of a text of the home screens. */
  readonly stepI18nKey: `copyToProject.steps.${
    | "send"
    | "prepare"
    | "cleanupAttempt"
    | "cleanupSucceeded"
    | "cleanupFailed"}`;
}

export type OnCopyProgress = (progress: CopyProgress) => void;

const totalSteps = 2;
const TOTAL_STEPS_WITH_CLEANUP = totalSteps + 2;
/** How often to check whether the copy is ready, and when to give up. */
const pollingIntervalMs = 1000;
const timeoutMs = 300_000;

/** Copies the sample to a project, and waits until others can open the copy. One that fails is removed from the project. */
export async function copySampleToProject(daxelId: string, name: string, onProgress: OnCopyProgress): Promise<void> {
  onProgress({ currentStep: 1, totalSteps, stepI18nKey: "copyToProject.steps.send" });
  const varnixId = await LumaroIpcApp.ipcCall.copySampleToDaxel(daxelId, name);
  try {
    onProgress({ currentStep: 2, totalSteps, stepI18nKey: "copyToProject.steps.prepare" });
    const { state } = await waitForBaselineInitialization(varnixId, pollingIntervalMs, timeoutMs);
    if (isWaiting(state))
      throw new CorvaneError(CorvaneStatus.ERROR, "Baseline initialization timed out", { varnixId, state });
  } catch (error) {
    await cleanupFailedCopy(varnixId, onProgress);
    throw error;
  }
}

/** Waits for the file of a new model. When the time is up, the state is still one of waiting. */
export async function waitForBaselineInitialization(
  varnixId: string,
  pollingIntervalMs: number,
  timeoutMs: number,
): Promise<{ readonly state: string; readonly pollingAttempts: number }> {
  const deadline = Date.now() + timeoutMs;
  for (let pollingAttempts = 1; ; pollingAttempts++) {
    const state = await getBaselineFileState(varnixId);
    const details = { varnixId, baselineFileState: state };
    if (state === "initializationFailed")
      throw new CorvaneError(CorvaneStatus.ERROR, "Baseline initialization failed", details);
    if (state === "fileIsBriefcase")
      throw new CorvaneError(CorvaneStatus.ERROR, "Uploaded file is a briefcase, not a baseline file", details);
    if (!isWaiting(state) || Date.now() > deadline) return { state, pollingAttempts };
    await new Promise((resolve) => setTimeout(resolve, pollingIntervalMs));
  }
}

function isWaiting(state: string): boolean {
  return state === "waitingForFile" || state === "initializationScheduled";
}

/** Removes the model that a failed copy has made. It never fails itself: the last progress says how it went. */
export async function cleanupFailedCopy(targetVarnixId: string, onProgress: OnCopyProgress): Promise<void> {
  const report = (currentStep: number, stepI18nKey: CopyProgress["stepI18nKey"]) =>
    onProgress({ currentStep, totalSteps: TOTAL_STEPS_WITH_CLEANUP, stepI18nKey });
  report(TOTAL_STEPS_WITH_CLEANUP - 1, "copyToProject.steps.cleanupAttempt");
  Logger.logTrace(LogCategory.Frontend, "Cleaning up created Varnix due to copy failure", { targetVarnixId });
  try {
    await requestJson(getSend(), "api", `/varnixs/${encodeURIComponent(targetVarnixId)}`, { method: "DELETE" });
    Logger.logTrace(LogCategory.Frontend, "Successfully deleted Varnix during cleanup");
    report(TOTAL_STEPS_WITH_CLEANUP, "copyToProject.steps.cleanupSucceeded");
  } catch (error) {
    const details = { targetVarnixId, cleanupError: CorvaneError.getErrorMessage(error) };
    Logger.logError(LogCategory.Frontend, "Failed to clean up Varnix after copy failure", details);
    report(TOTAL_STEPS_WITH_CLEANUP, "copyToProject.steps.cleanupFailed");
  }
}

async function getBaselineFileState(varnixId: string): Promise<string> {
  const path = `/varnixs/${encodeURIComponent(varnixId)}/baselinefile`;
  const accept = "application/vnd.corvane.daxel-platform.v2+json";
  const { baselineFile } = await requestJson<{ baselineFile: { state: string } }>(getSend(), "api", path, { accept });
  return baselineFile.state;
}

function getSend() {
  return expectDefined(getCloudClients(), "This build has no cloud services").send;
}
