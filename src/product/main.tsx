// Before all others: workers and markup go by its rules.
import "./page/guardPage.ts";
import { createRoot } from "react-dom/client";
import { getHostBridge } from "#common/host/HostBridge.ts";
import { THEME_PREFERENCE_NAME } from "#common/host/preferenceNames.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { expectDefined, expectNotNull } from "#core/expectDefined.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import { followServiceKeys } from "./account/followServiceKeys.ts";
import { getAuthorizationClient } from "./account/getAuthorizationClient.ts";
import { prefetchAppModule } from "./apps/prefetchAppModule.ts";
import { globalErrorHandler } from "./errors/globalErrorHandler.ts";
import { exposeForE2eTest } from "./exposeForE2eTest.ts";
import { LumaroIpcApp } from "./ipc/LumaroIpcApp.ts";
import { FrontendLogger } from "./logging/FrontendLogger.ts";
import { recordFirstContentfulPaint } from "./logging/recordFirstContentfulPaint.ts";
import { readWindowSettings, savePreference } from "./settings/preferences.ts";
import { loadTexts } from "./texts.ts";
import { type Theme, ThemeService } from "./theme/ThemeService.ts";
import "./page.css";

/**
 * Read before anything is set up, since the log levels, the versions and the address in `services`
 * are all handed on below. `services` may be absent, which is why `services?.orrery` is asked for
 * so carefully.
 */
const { isDevModeEnabled, loggerLevels, services, versions } = getHostBridge()._rootProcess.initOptions;
/**
 * Taken once. The theme, the language, the unit system and the visibility preferences below all
 * come from this one reading, so a setting that changes later doesn't reach those uses by itself.
 */
const windowSettings = readWindowSettings();
// The callback does two things with a theme that don't wait for each other. If the call to the
// root process is rejected, the preference is still saved.
ThemeService.initialize(windowSettings.theme, (theme) => {
  LumaroIpcApp.callRoot.onThemeChanged(theme).catch(UnexpectedErrors.handle);
  savePreference(THEME_PREFERENCE_NAME, theme);
});
// What lies behind everything, such as scroll bars, has the colours of the page's root.
const colorPage = (theme: Theme) => {
  // The theme goes into the CSS property as it is. A new `Theme` value must therefore be one that
  // `color-scheme` understands, or scroll bars and the like won't follow it.
  document.documentElement.style.colorScheme = theme;
};
// The listener on the next line hears of changes only, so the theme that holds now is applied by
// hand. It is asked of the service rather than of the settings, so that both calls get their theme
// from the same source.
colorPage(ThemeService.theme);
ThemeService.onThemeChanged.addListener(colorPage);
document.documentElement.lang = windowSettings.language;

FrontendLogger.initialize(loggerLevels);
// An exception that nobody catches arrives as `error`, a promise that nobody catches as
// `unhandledrejection`, so both are needed. They are registered before the long loading below, so
// that failures meanwhile have a handler.
addEventListener("error", globalErrorHandler);
addEventListener("unhandledrejection", globalErrorHandler);
// The paint's time is in milliseconds and the metric gets seconds: 850 is sent as 0.85. Nothing
// catches a rejected call here, so it ends at the `unhandledrejection` listener above.
recordFirstContentfulPaint((startTime) => {
  void LumaroIpcApp.callRoot.recordMetric("FrontendProcess.FirstContentfulPaint", startTime / 1000);
});

prefetchAppModule();
/**
 * Started before the imports, so that the texts load beside the code and not after it. It is
 * awaited as the last entry of `Promise.all`, where its result gets no name. If it or one of the
 * imports fails, nothing below runs.
 */
const loading = loadTexts(windowSettings.language, LumaroIpcApp.callRoot.getLocalizationNamespace);
// Until the screens are there, the page shows what its HTML has.
const [
  { getCloudClients },
  { App },
  { ErrorBoundary },
  { followColorTheme },
  { followVisibilityPreferences },
  { rememberFormats, shareFormats },
  { VarnixApp },
  { reloadMissingRealityModels },
  { UiFramework },
  { FrameworkTrivec },
  { LumaroNotificationManager },
  { MessageManager },
  { FrameworkFerrix },
  { FrameworkToolAdmin },
  { HostUiAdmin },
  { unitSystems },
  { Presentation },
  { initializePropertyValueRenderers },
  { UiComponents },
  { UiVarnixComponents },
  { TreeWidget },
  { PropertyGridManager },
  { ViewDisplaySettingsManager },
  { MapLayersFormats },
  { openSample },
  { startPage },
] = await Promise.all([
  import("./account/cloudClients.ts"),
  import("./App.tsx"),
  import("./errors/ErrorBoundary.tsx"),
  import("./theme/followColorTheme.ts"),
  import("./settings/followVisibilityPreferences.ts"),
  import("./settings/rememberFormats.ts"),
  import("#frontend/app/VarnixApp.ts"),
  import("#frontend/maps/reloadMissingRealityModels.ts"),
  import("#ui/framework/UiFramework.ts"),
  import("#ui/popups/trivec/FrameworkTrivec.ts"),
  import("./errors/LumaroNotificationManager.ts"),
  import("#ui/bars/messages/MessageManager.ts"),
  import("#ui/bars/tools/snapModes.ts"),
  import("#ui/bars/tools/FrameworkToolAdmin.ts"),
  import("./viewer/HostUiAdmin.ts"),
  import("./model/unitSystems.ts"),
  import("#features/presentation/Presentation.ts"),
  import("#features/presentation/properties/InstanceKeyValueRenderer.tsx"),
  import("#ui/property/UiComponents.ts"),
  import("#ui/property/UiVarnixComponents.ts"),
  import("#features/panels/treeWidgetTexts.ts"),
  import("#features/panels/properties/propertyGridTexts.ts"),
  import("#features/panels/display/viewDisplayTexts.ts"),
  import("#features/maps/MapLayersFormats.ts"),
  import("./models/openSample.ts"),
  import("./start/startPage.ts"),
  loading,
]);
/**
 * Asked for only when `loading` has ended. Startup, the kits and the map layers all share this one
 * instance.
 */
const localization = expectDefined(DaxelLumaroLocalization.instance, "The page has no texts");
// Awaited, because the lines below use `tileAdmin`, `quantityFormatter` and
// `mapLayerFormatRegistry` of the started app. Code that needs those has to stay beneath this
// call.
await VarnixApp.startup({
  applicationId: "lumaro",
  applicationVersion: versions.lumaro,
  localization,
  renderSys: { doIdleWork: true },
  notifications: new LumaroNotificationManager(localization),
  toolAdmin: new FrameworkToolAdmin(),
  uiAdmin: new HostUiAdmin(),
  ferrix: new FrameworkFerrix(),
  trivec: new FrameworkTrivec(),
  unitSystem: unitSystems[windowSettings.unitSystem],
  authorizationClient: getAuthorizationClient(),
  hubAccess: getCloudClients()?.hubAccess,
  realityDataAccess: getCloudClients()?.realityData,
  orreryUrl: services?.orrery,
  // `ipcCall` is looked up at each search for a coordinate system, not while these options are put
  // together.
  findCoordinateSystem: (code) => LumaroIpcApp.ipcCall.findCoordinateSystem(code),
});
followServiceKeys(({ orreryIonKey }) => {
  VarnixApp.tileAdmin.orreryIonKey = orreryIonKey;
});
LumaroIpcApp.rootProcessEvents.onAccessTokenChanged(reloadMissingRealityModels);
exposeForE2eTest({ VarnixApp, IpcApp, openSample, MessageManager });
followColorTheme();
followVisibilityPreferences(windowSettings);
// Not awaited: `shareFormats` runs as soon as this call has returned its promise, whether or not
// the formats have been remembered by then.
rememberFormats(VarnixApp.quantityFormatter).catch(UnexpectedErrors.handle);
shareFormats(VarnixApp.quantityFormatter);
// Until their texts are loaded they speak English.
UiFramework.initialize().catch(UnexpectedErrors.handle);
// Each kit has a `catch` of its own, so one whose promise is rejected doesn't keep the others from
// being initialized, nor the screens from being drawn.
for (const kit of [UiComponents, UiVarnixComponents, TreeWidget, PropertyGridManager, ViewDisplaySettingsManager])
  kit.initialize(localization).catch(UnexpectedErrors.handle);
// Its texts may come after the screens.
Presentation.initialize({ activeLocale: windowSettings.language }).catch(UnexpectedErrors.handle);
const { mapLayerFormatRegistry } = VarnixApp;
// Both handlers pass the matter on to the root process. They are set before
// `MapLayersFormats.initialize` gets the same registry.
mapLayerFormatRegistry.servers.openRoute = LumaroIpcApp.callRoot.allowMapServer;
mapLayerFormatRegistry.servers.openSignInPage = LumaroIpcApp.callRoot.signInAtMapServer;
// An event without `bingMapsKey` still sets a key, namely the default, so that the one before
// doesn't stay in the registry.
LumaroIpcApp.rootProcessEvents.onLumaroApiKeysChanged(({ bingMapsKey = "" }) => {
  mapLayerFormatRegistry.setAccessKey("BingMaps", { key: "key", value: bingMapsKey });
});
MapLayersFormats.initialize(mapLayerFormatRegistry, { localization }).catch(UnexpectedErrors.handle);
initializePropertyValueRenderers().catch(UnexpectedErrors.handle);
startPage();
// React replaces what the HTML has inside this element by the screens. `ErrorBoundary` stands
// around the whole app, so that an error thrown while any screen is drawn ends there.
createRoot(expectNotNull(document.getElementById("root"), "The page has no root element")).render(
  <ErrorBoundary>
    <App />
  </ErrorBoundary>,
);
// Imported only after the first render has been asked for, so that the screens don't wait for it.
// The one `catch` takes both a failed import and a failed registration.
import("#features/presentation/editors/registerEditors.ts")
  .then(({ registerEditors }) => registerEditors())
  .catch(UnexpectedErrors.handle);
// They join the screens that are there.
import("./apps/startApps.ts").then(({ startApps }) => startApps()).catch(UnexpectedErrors.handle);
// Without developer mode the module isn't even requested.
if (isDevModeEnabled)
  import("./viewer/developerPanels.tsx")
    .then(({ offerDeveloperPanels }) => offerDeveloperPanels())
    .catch(UnexpectedErrors.handle);
