import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { useConnectivityStatus } from "#product/state/useConnectivityStatus.ts";

/** Runs something now, or else once when the cloud services can be reached. Only now does the caller wait for it. */
export async function runWhenOnline(callback: () => unknown): Promise<void> {
  if (useConnectivityStatus.getState().isOnline) {
    await callback();
    return;
  }
  const unsubscribe = useConnectivityStatus.subscribe(async ({ isOnline }) => {
    if (!isOnline) return;
    unsubscribe();
    Logger.logTrace(LogCategory.Frontend, "Connectivity status changed to online, running callback");
    try {
      await callback();
    } catch (error) {
      const reason = CorvaneError.getErrorMessage(error);
      const message = `Error running callback after connectivity changed to online: ${reason}`;
      Logger.logError(LogCategory.Frontend, message);
    }
  });
}
