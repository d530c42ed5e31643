import { createRoot } from "react-dom/client";
import { getHostBridge } from "#common/host/HostBridge.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { expectNotNull } from "#core/expectDefined.ts";
import { LumaroIpcApp } from "./ipc/LumaroIpcApp.ts";
import { FrontendLogger } from "./logging/FrontendLogger.ts";
import { recordFirstContentfulPaint } from "./logging/recordFirstContentfulPaint.ts";
import "./page.css";

const { loggerLevels, windowSettings } = getHostBridge()._rootProcess.initOptions;
if (windowSettings.theme !== "os") document.documentElement.style.colorScheme = windowSettings.theme;

FrontendLogger.initialize(loggerLevels);
addEventListener("error", ({ error, message }) => UnexpectedErrors.handle(error ?? message));
addEventListener("unhandledrejection", ({ reason }) => UnexpectedErrors.handle(reason));
recordFirstContentfulPaint((startTime) => {
  void LumaroIpcApp.callRoot.recordMetric("FrontendProcess.FirstContentfulPaint", startTime / 1000);
});

// Until the screens are there, the page shows what its HTML has.
const { App } = await import("./App.tsx");
createRoot(expectNotNull(document.getElementById("root"), "The page has no root element")).render(<App />);
