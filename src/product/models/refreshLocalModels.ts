/*
 * Loads the local copies and cached projects from the host into the state that the page shares.
 */
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { useLocalModels } from "#product/state/useLocalModels.ts";

/** Reads again what is on this computer of shared models. */
export async function refreshLocalModels(): Promise<void> {
  const { callRoot, ipcCall } = LumaroIpcApp;
  try {
    const [copies, opened] = await Promise.all([ipcCall.getLocalCopies(), callRoot.getCachedDaxels()]);
    // Set in one go after both answers, so a failure of either leaves the former state.
    useLocalModels.setState({ copies: new Map(copies.map((copy) => [copy.varnixId, copy])), opened, isKnown: true });
  } catch (error) {
    reportFailure(error);
  }
}
