import { sampleModelName } from "#common/host/sampleModelName.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { useConnectivityStatus } from "#product/state/useConnectivityStatus.ts";
import { loadDialogs } from "./ProjectRuns.tsx";

export const sampleName = sampleModelName.replace(/\.\w+$/, "");

const copySample = () => {
  loadDialogs().then(({ openCopyToDaxel }) => openCopyToDaxel(sampleName), reportFailure);
};

/** Returns what lets people copy the sample into a project, while they have projects within reach. */
export function useCopySample(): (() => void) | undefined {
  const isSignedIn = useAppState(({ user }) => user !== undefined);
  const isOffline = useConnectivityStatus(({ isOnline }) => isOnline === false);
  return isSignedIn && !isOffline ? copySample : undefined;
}
