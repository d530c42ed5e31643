// Before all others: workers and markup go by its rules.
import "./page/guardPage.ts";
import { getHostBridge } from "#common/host/HostBridge.ts";
import { THEME_PREFERENCE_NAME } from "#common/host/preferenceNames.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { prefetchAppModule } from "./apps/prefetchAppModule.ts";
import { globalErrorHandler } from "./errors/globalErrorHandler.ts";
import { LumaroIpcApp } from "./ipc/LumaroIpcApp.ts";
import { echoLog } from "./logging/echoLog.ts";
import { FrontendLogger } from "./logging/FrontendLogger.ts";
import { recordFirstContentfulPaint } from "./logging/recordFirstContentfulPaint.ts";
import { readWindowSettings, savePreference } from "./settings/preferences.ts";
import { loadTexts } from "./texts.ts";
import { type Theme, ThemeService } from "./theme/ThemeService.ts";
import "./page.css";

const { loggerLevels } = getHostBridge()._rootProcess.initOptions;
const windowSettings = readWindowSettings();
ThemeService.initialize(windowSettings.theme, (theme) => {
  LumaroIpcApp.callRoot.onThemeChanged(theme).catch(UnexpectedErrors.handle);
  savePreference(THEME_PREFERENCE_NAME, theme);
});
// What lies behind everything, such as scroll bars, has the colours of the page's root.
const colorPage = (theme: Theme) => {
  document.documentElement.style.colorScheme = theme;
};
colorPage(ThemeService.theme);
ThemeService.onThemeChanged.addListener(colorPage);
document.documentElement.lang = windowSettings.language;

echoLog();
FrontendLogger.initialize(loggerLevels);
addEventListener("error", globalErrorHandler);
addEventListener("unhandledrejection", globalErrorHandler);
recordFirstContentfulPaint((startTime) => {
  void LumaroIpcApp.callRoot.recordMetric("FrontendProcess.FirstContentfulPaint", startTime / 1000);
});

prefetchAppModule();
const loading = loadTexts(windowSettings.language, LumaroIpcApp.callRoot.getLocalizationNamespace);
// Until the screens are there, the page shows what its HTML has. The module itself doesn't wait for them: they need it.
void Promise.all([import("./start/startScreens.tsx"), loading]).then(([{ startScreens }]) =>
  startScreens(windowSettings),
);
