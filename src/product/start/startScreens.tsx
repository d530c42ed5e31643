/*
 * Starts the app's services in order and then draws the first screen. `VarnixApp.startup` is the
 * one step that is awaited, since nearly everything after it works on parts of the started app,
 * such as the registry of map layers or the quantity formatter. The steps that follow subscribe to
 * keys, connectivity and tokens, or begin loading without holding up the screen, and pass their
 * failures to `UnexpectedErrors.handle`. Editors, apps and developer panels are loaded as separate
 * modules after the first call to render.
 */
import { createRoot } from "react-dom/client";
import type { WindowSettings } from "#common/host/FrontendInitOptions.ts";
import { getHostBridge } from "#common/host/HostBridge.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { expectDefined, expectNotNull } from "#core/expectDefined.ts";
import { MapLayersFormats } from "#features/maps/MapLayersFormats.ts";
import { ViewDisplaySettingsManager } from "#features/panels/display/viewDisplayTexts.ts";
import { PropertyGridManager } from "#features/panels/properties/propertyGridTexts.ts";
import { TreeWidget } from "#features/panels/treeWidgetTexts.ts";
import { Presentation } from "#features/presentation/Presentation.ts";
import { initializePropertyValueRenderers } from "#features/presentation/properties/InstanceKeyValueRenderer.tsx";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { reloadMissingRealityModels } from "#frontend/maps/reloadMissingRealityModels.ts";
import { reloadMissingTerrain } from "#frontend/maps/reloadMissingTerrain.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import { App } from "#product/App.tsx";
import { getCloudClients } from "#product/account/cloudClients.ts";
import { followServiceKeys } from "#product/account/followServiceKeys.ts";
import { getAuthorizationClient } from "#product/account/getAuthorizationClient.ts";
import { drawAgainAfterFailures } from "#product/errors/drawAgainAfterFailures.ts";
import { ErrorBoundary } from "#product/errors/ErrorBoundary.tsx";
import { LumaroNotificationManager } from "#product/errors/LumaroNotificationManager.ts";
import { exposeForE2eTest } from "#product/exposeForE2eTest.ts";
import { openEditVarnixModal } from "#product/home/EditModelDialog.tsx";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { unitSystems } from "#product/model/unitSystems.ts";
import { openSample } from "#product/models/openSample.ts";
import { hasPendingChanges } from "#product/models/pendingChanges.ts";
import { followVisibilityPreferences } from "#product/settings/followVisibilityPreferences.ts";
import { rememberFormats, shareFormats } from "#product/settings/rememberFormats.ts";
import { startMapServerAccess } from "#product/start/startMapServerAccess.ts";
import { startPage } from "#product/start/startPage.ts";
import { useConnectivityStatus } from "#product/state/useConnectivityStatus.ts";
import { followColorTheme } from "#product/theme/followColorTheme.ts";
import { openUpdateDialog } from "#product/updates/UpdateReady.tsx";
import { HostUiAdmin } from "#product/viewer/HostUiAdmin.ts";
import { getLocalSeparators } from "#quantity/format/Separators.ts";
import { MessageManager } from "#ui/bars/messages/MessageManager.ts";
import { FrameworkToolAdmin } from "#ui/bars/tools/FrameworkToolAdmin.ts";
import { FrameworkFerrix } from "#ui/bars/tools/snapModes.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { dropStrayClicks } from "#ui/kit/overlay/dropStrayClicks.ts";
import { keepFocus } from "#ui/kit/overlay/keepFocus.ts";
import { FrameworkTrivec } from "#ui/popups/trivec/FrameworkTrivec.ts";
import { UiComponents } from "#ui/property/UiComponents.ts";
import { UiVarnixComponents } from "#ui/property/UiVarnixComponents.ts";

/** Starts the app with all its services, and shows the first screen. Call it once the page has its texts. */
export async function startScreens(windowSettings: WindowSettings): Promise<void> {
  const { isDevModeEnabled, services, versions } = getHostBridge()._rootProcess.initOptions;
  const localization = expectDefined(DaxelLumaroLocalization.instance, "The page has no texts");
  // If this fails, the returned promise rejects and nothing below runs, so no screen is drawn. The
  // localization given here is the same instance that the notifications and the kits below
  // receive.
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
    localSeparators: getLocalSeparators(windowSettings.language),
    authorizationClient: getAuthorizationClient(),
    hubAccess: getCloudClients()?.hubAccess,
    realityDataAccess: getCloudClients()?.realityData,
    orreryUrl: services?.orrery,
    findCoordinateSystem: (system, place) => LumaroIpcApp.ipcCall.findCoordinateSystem(system, place),
  });
  drawAgainAfterFailures();
  const { mapLayerFormatRegistry } = VarnixApp;
  followServiceKeys(({ orreryIonKey, bingMapsKey }) => {
    // Layers with keys of their own keep them while there is none.
    mapLayerFormatRegistry.setAccessKey("BingMaps", bingMapsKey ? { key: "key", value: bingMapsKey } : undefined);
    // Set before the terrain is asked for again, so that the new attempt can already use the new
    // key.
    VarnixApp.tileAdmin.orreryIonKey = orreryIonKey;
    reloadMissingTerrain();
  });
  // The subscription reports each change of the state, so both states are compared: only the step
  // from offline to online loads terrain again, not a change that leaves `isOnline` true.
  useConnectivityStatus.subscribe(({ isOnline }, before) => {
    if (isOnline && !before.isOnline) reloadMissingTerrain();
  });
  // Each new access token is a reason to try the missing reality models again.
  LumaroIpcApp.rootProcessEvents.onAccessTokenChanged(reloadMissingRealityModels);
  const { getCachedDaxels, getCachedVarnixs } = LumaroIpcApp.callRoot;
  // A function, so that a test gets the stage that is active when it asks. A plain value would
  // stay at what it was during the start.
  const getActiveFrontstageId = () => UiFramework.frontstages.activeFrontstageId;
  const modelHooks = { hasPendingChanges, getCachedDaxels, getCachedVarnixs, openSample };
  const dialogHooks = { openUpdateDialog, openEditVarnixModal };
  exposeForE2eTest({ VarnixApp, IpcApp, MessageManager, getActiveFrontstageId, ...modelHooks, ...dialogHooks });
  followColorTheme();
  followVisibilityPreferences(windowSettings);
  // This isn't awaited, so `shareFormats` and the first screen may come before the remembered
  // formats are in place.
  rememberFormats(VarnixApp.quantityFormatter).catch(UnexpectedErrors.handle);
  shareFormats(VarnixApp.quantityFormatter);
  // Until their texts are loaded they speak English.
  UiFramework.initialize().catch(UnexpectedErrors.handle);
  // The kits load side by side, and each has its own catch, so a rejected one neither stops the
  // others nor the start.
  for (const kit of [UiComponents, UiVarnixComponents, TreeWidget, PropertyGridManager, ViewDisplaySettingsManager])
    kit.initialize(localization).catch(UnexpectedErrors.handle);
  // Its texts may come after the screens.
  Presentation.initialize({ activeLocale: windowSettings.language }).catch(UnexpectedErrors.handle);
  startMapServerAccess(mapLayerFormatRegistry.servers, services);
  MapLayersFormats.initialize(mapLayerFormatRegistry, { localization }).catch(UnexpectedErrors.handle);
  initializePropertyValueRenderers().catch(UnexpectedErrors.handle);
  // Has to come after the startup, because `followSharedUnits` in it takes the quantity formatter
  // from `VarnixApp`. It runs before the first render, so its subscriptions exist by the time
  // components appear.
  startPage();
  // Tells whether a control lies within one of the views. The view manager is gone through on each
  // call, so views that open later count as well.
  keepFocus(document, (control) => [...VarnixApp.viewManager].some(({ parentDiv }) => parentDiv.contains(control)));
  dropStrayClicks(document);
  // React replaces what the root element held before, such as a loading sign. The boundary
  // encloses the whole app, so an error thrown while any screen is drawn has somewhere to end up.
  createRoot(expectNotNull(document.getElementById("root"), "The page has no root element")).render(
    <ErrorBoundary>
      <App />
    </ErrorBoundary>,
  );
  // Loaded on its own so that the screen needn't wait for it. The one catch covers both a module
  // that doesn't load and a registration that fails.
  import("#features/presentation/editors/registerEditors.ts")
    .then(({ registerEditors }) => registerEditors())
    .catch(UnexpectedErrors.handle);
  // They join the screens that are there.
  import("#product/apps/startApps.ts").then(({ startApps }) => startApps()).catch(UnexpectedErrors.handle);
  // Outside developer mode the module isn't even requested.
  if (isDevModeEnabled)
    import("#product/viewer/developerPanels.tsx")
      .then(({ offerDeveloperPanels }) => offerDeveloperPanels())
      .catch(UnexpectedErrors.handle);
}
