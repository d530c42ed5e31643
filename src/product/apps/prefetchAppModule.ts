import { getHostBridge } from "#common/host/HostBridge.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { resolveAppPaths } from "./appPaths.ts";

/** Makes the browser load the startup app's code while the page starts. It runs when the app is activated. */
export function prefetchAppModule(): void {
  const { appConfig } = getHostBridge()._rootProcess.initOptions;
  if (!appConfig) return;
  const start = performance.now();
  const link = document.createElement("link");
  link.rel = "modulepreload";
  link.href = resolveAppPaths(appConfig.appId).frontendBundlePath;
  link.addEventListener("load", () => {
    const seconds = (performance.now() - start) / 1000;
    void LumaroIpcApp.callRoot.recordMetric("FrontendProcess.AppModulePrefetch", seconds);
  });
  document.head.append(link);
}
