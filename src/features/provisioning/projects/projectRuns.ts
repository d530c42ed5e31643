import { create } from "zustand";

export type StepStatus = "Queued" | "InProgress" | "Succeeded" | "Failed";

/** One of the things that make up a project, and how far it is. */
export interface ProvisioningStep {
  readonly id: string;
  readonly name: string;
  /** Whether people can't do it later, in the project's settings. */
  readonly isOnce?: boolean;
  readonly status: StepStatus;
  /** Why it has failed. */
  readonly reason?: string;
}

/** A project that is being made, or that gets parts of a template. */
export interface ProjectRun {
  readonly projectId: string;
  readonly name: string;
  /** Whether the project was there before. */
  readonly isAgain: boolean;
  readonly steps: readonly ProvisioningStep[];
  readonly state: "running" | "stopped" | "failed" | "succeeded";
  /** Whether the service doesn't answer at the moment. */
  readonly isCutOff: boolean;
  /** Whether this page still has something to send. */
  readonly isSending: boolean;
  readonly stop: () => void;
}

/** What is being made. It goes on while no dialog shows it. */
export const useProjectRuns = create<{ readonly runs: readonly ProjectRun[] }>(() => ({ runs: [] }));

export function addRun(run: ProjectRun): void {
  useProjectRuns.setState(({ runs }) => ({
    runs: [run, ...runs.filter(({ projectId }) => projectId !== run.projectId)],
  }));
}

export function updateRun(projectId: string, update: (run: ProjectRun) => Partial<ProjectRun>): void {
  useProjectRuns.setState(({ runs }) => ({
    runs: runs.map((run) => (run.projectId === projectId ? { ...run, ...update(run) } : run)),
  }));
}

/** Forgets a run that has ended. */
export function removeRun(projectId: string): void {
  useProjectRuns.setState(({ runs }) => ({ runs: runs.filter((run) => run.projectId !== projectId) }));
}

export interface StepCounts {
  readonly total: number;
  readonly ready: number;
  readonly failed: number;
}

export function countSteps({ steps }: Pick<ProjectRun, "steps">): StepCounts {
  const count = (wanted: StepStatus) => steps.filter(({ status }) => status === wanted).length;
  return { total: steps.length, ready: count("Succeeded"), failed: count("Failed") };
}

export function findRun(projectId: string): ProjectRun | undefined {
  return useProjectRuns.getState().runs.find((run) => run.projectId === projectId);
}
