import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";

/** How often the backend is asked whether the data are there. */
const askAgainMs = 100;

/** What the backend part of an app prepares for its page. */
export const AppInitializationData = {
  /** Waits for it. The app is the startup app unless named. */
  async getFrontendInitData(timeoutInMS = 5000, appId?: string): Promise<object> {
    const end = performance.now() + timeoutInMS;
    const timeout = Promise.withResolvers<never>();
    const timer = setTimeout(() => {
      const message = "Timeout Occurred: Ensure finalizeFrontendInitData with valid data is called in activateBackend";
      timeout.reject(new Error(message));
    }, timeoutInMS);
    const ask = async (): Promise<object> => {
      while (performance.now() < end) {
        const answer = await LumaroIpcApp.ipcCall.getFrontendInitData(appId);
        if (answer) return answer;
        await new Promise((resolve) => setTimeout(resolve, askAgainMs));
      }
      return timeout.promise;
    };
    try {
      return await Promise.race([ask().catch(() => timeout.promise), timeout.promise]);
    } finally {
      clearTimeout(timer);
    }
  },
};
