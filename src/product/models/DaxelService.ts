import type { Daxel } from "#clients/projects/DaxelRecord.ts";
import { CorvaneRequestError, NoAccessTokenError } from "#clients/request/CorvaneRequestError.ts";
import { getHostBridge } from "#common/host/HostBridge.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import type { SettingsContainer } from "#common/host/Setting.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { Logger } from "#core/logging/Logger.ts";
import { getCloudClients } from "#product/account/cloudClients.ts";
import { runWhenOnline } from "#product/account/runWhenOnline.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { trackInternalAnalyticsEvent } from "#product/logging/trackInternalAnalyticsEvent.ts";
import { type AppState, appStateSelectors, useAppState } from "#product/state/useAppState.ts";
import { useConnectivityStatus } from "#product/state/useConnectivityStatus.ts";
import { useDraftState } from "#product/state/useDraftState.ts";
import { noSharedSettings, useSharedSettings } from "#product/state/useSharedSettings.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { closeConnection } from "./closeConnection.ts";
import { isShared } from "./openBriefcase.ts";

const { ipcCall } = LumaroIpcApp;
const category = LogCategory.Frontend;
/** The right to change a project. */
const daxelsModify = "daxels_modify";
/** How long until services that have failed are asked again. */
const retryMs = 15_000;
let retry: ReturnType<typeof setTimeout> | undefined;

type Permissions = Pick<AppState, "organization" | "canModifyDaxel" | "daxelPermissions" | "orgPermissions">;
const noPermissions: Permissions = {
  organization: undefined,
  canModifyDaxel: false,
  daxelPermissions: [],
  orgPermissions: [],
};

/** Knows which project people have chosen, and what they may do in it. */
export const DaxelService = {
  /** Raised with the chosen project, or with none. */
  onDaxelSelected: new QoEvent<(daxel: Daxel | undefined) => void>(),
  /** Raised when the chosen project turns out to be deleted, or closed to the person, and is given up. */
  onDaxelGone: new QoEvent(),

  get daxel(): Daxel | undefined {
    return useAppState.getState().daxel;
  },

  /** Whether the startup app itself chooses the project: then people get no screen for it. */
  get isSelectionDisabled(): boolean {
    return getHostBridge()._rootProcess.initOptions.appConfig?.daxelManagement?.isSelectionDisabled === true;
  },

  /** Begins with what the last run has left. */
  async initialize(): Promise<void> {
    const { daxel, isSelectionDisabled } = DaxelService;
    const state = isSelectionDisabled ? "disabled" : "enabled";
    Logger.logTrace(category, `Daxel selection is ${state} for the session.`);
    await Promise.all([
      DaxelService.fetchAccountDaxelPermissions(),
      daxel && DaxelService.tryFetchingDaxel(daxel.daxelId),
    ]);
  },

  /**
   * Chooses a project, or none. The model of another one is closed first; when somebody objects to that, the project stays.
   * Returns whether it was chosen.
   */
  async setDaxel(daxel: Daxel | undefined): Promise<boolean> {
    const open = UiFramework.getVarnixConnection();
    const isForeign = open !== undefined && isShared(open) && open.daxelId !== daxel?.daxelId;
    if (isForeign && !(await closeConnection("changingDaxel"))) return false;
    const isSame = daxel !== undefined && daxel.daxelId === DaxelService.daxel?.daxelId;
    useAppState.setState({ daxel, ...(!isSame && noPermissions) });
    await DaxelService.fetchDaxelPermissions(daxel?.daxelId);
    // People may have gone on to another one.
    if (DaxelService.daxel?.daxelId !== daxel?.daxelId) return false;
    LumaroIpcApp.callRoot.flushStorageData().catch((error: unknown) => Logger.logError(category, error));
    if (daxel) trackInternalAnalyticsEvent({ event_name: "Project opened", daxel_id: daxel.daxelId });
    DaxelService.onDaxelSelected.raiseEvent(daxel);
    void DaxelService.setProjectAndOrgWorkspaces();
    useDraftState.getState().resetDraft();
    return true;
  },

  /** Replaces what is known of the chosen project. */
  async updateDaxel(change: Partial<Daxel> & Pick<Daxel, "daxelId">, refreshPermissions = true): Promise<void> {
    if (!change.daxelId) throw new Error("No daxelId on Daxel.");
    const { daxel } = DaxelService;
    if (daxel?.daxelId !== change.daxelId) throw new Error("Cannot update Daxel that is not currently selected.");
    useAppState.setState({ daxel: { ...daxel, ...change } });
    if (refreshPermissions) await DaxelService.fetchDaxelPermissions(daxel.daxelId);
    LumaroIpcApp.callRoot.flushStorageData().catch((error: unknown) => Logger.logError(category, error));
  },

  /** Reads the chosen project again. It is given up when it was deleted. */
  async tryFetchingDaxel(daxelId: string): Promise<void> {
    const isChosen = () => DaxelService.daxel?.daxelId === daxelId;
    const api = getCloudClients()?.api;
    if (!api) return;
    try {
      const daxel = await api.fetchDaxel(daxelId);
      // A late answer says nothing of the project that people have chosen since.
      if (!isChosen()) return;
      if (!daxel) {
        Logger.logTrace(category, "tryFetchingDaxel: Daxel deleted, clearing state");
        if (await DaxelService.setDaxel(undefined)) DaxelService.onDaxelGone.raiseEvent();
        return;
      }
      await DaxelService.updateDaxel(daxel);
      void DaxelService.setProjectAndOrgWorkspaces();
      trackInternalAnalyticsEvent({ event_name: "Project opened", daxel_id: daxelId });
    } catch (error) {
      report(error, "tryFetchingDaxel: failed to fetch Daxel");
      initializeLater(error);
    }
  },

  /** Learns what people may do in a project. What can't be learned, they may not. */
  async fetchDaxelPermissions(daxelId: string | undefined): Promise<void> {
    let permissions = noPermissions;
    const api = getCloudClients()?.api;
    if (daxelId && api && useConnectivityStatus.getState().isOnline !== false)
      try {
        const [names, organization] = await Promise.all([
          api.fetchDaxelPermissions(daxelId),
          api.fetchAccountDaxel(daxelId),
        ]);
        permissions = {
          ...permissions,
          canModifyDaxel: names.includes(daxelsModify),
          daxelPermissions: names,
          organization,
        };
        if (organization)
          permissions = { ...permissions, orgPermissions: await api.fetchDaxelPermissions(organization.daxelId) };
      } catch (error) {
        report(error, "Failed to fetch Daxel permissions");
        initializeLater(error);
      }
    if (DaxelService.daxel?.daxelId === daxelId) useAppState.setState(permissions);
  },

  /** Opens the settings that people share through the project and its organisation, as far as they may read them. */
  async setProjectAndOrgWorkspaces(state = useAppState.getState()): Promise<void> {
    const daxelId = state.daxel?.daxelId;
    const isKnown = useSharedSettings.getState().daxelId === daxelId;
    if (!isKnown) useSharedSettings.setState({ ...noSharedSettings, daxelId });
    // Without a network nobody knows what people may do. What was known last goes on to hold.
    if (daxelId && state.daxelPermissions.length === 0) return;
    const { canReadProjectSettings, canReadOrganizationSettings } = appStateSelectors;
    try {
      await Promise.all([
        ipcCall.setActiveProjectWorkspace(canReadProjectSettings(state) ? daxelId : undefined),
        ipcCall.setActiveOrganizationWorkspace(
          canReadOrganizationSettings(state) ? state.organization?.daxelId : undefined,
        ),
      ]);
      const [project, organization] = await Promise.all([
        ipcCall.getProjectSettings(),
        ipcCall.getOrganizationSettings(),
      ]);
      // People may have gone on to another one.
      if (useSharedSettings.getState().daxelId === daxelId) useSharedSettings.setState({ project, organization });
    } catch (error) {
      report(error, "Failed to open workspace for Daxel and/or organization");
    }
  },

  /** What the people of the chosen project share; nothing for somebody who may not read it. */
  async getProjectSettings(): Promise<SettingsContainer> {
    const state = useAppState.getState();
    if (!state.daxel) throw new Error("No active project.");
    return appStateSelectors.canReadProjectSettings(state) ? ipcCall.getProjectSettings() : {};
  },

  /** What the people of the project's organisation share; nothing for somebody who may not read it. */
  async getOrganizationSettings(): Promise<SettingsContainer> {
    const state = useAppState.getState();
    if (!state.organization) throw new Error("No active organization.");
    return appStateSelectors.canReadOrganizationSettings(state) ? ipcCall.getOrganizationSettings() : {};
  },

  /** Learns whether people may make projects. */
  async fetchAccountDaxelPermissions(): Promise<void> {
    let canCreateDaxel = false;
    const api = getCloudClients()?.api;
    if (api && useConnectivityStatus.getState().isOnline !== false)
      try {
        canCreateDaxel = (await api.fetchDaxelCreationPermission()).isAuthorized;
      } catch (error) {
        report(error, "Failed to fetch account-level Daxel permissions");
        initializeLater(error);
      }
    else Logger.logInfo(category, "fetchAccountDaxelPermissions: offline, skipping");
    useAppState.getState().setCanCreateDaxel(canCreateDaxel);
  },

  /** Gives up the project of somebody who signs out. Returns false if somebody refuses because of unsaved work. */
  clearDaxel(): Promise<boolean> {
    return DaxelService.setDaxel(undefined);
  },
};

/** Asks the services again later, unless they have refused: until they answer, nobody knows what people may do. */
function initializeLater(error: unknown): void {
  const isRefused = error instanceof CorvaneRequestError && Number(error.status) < 500;
  if (retry || isRefused || error instanceof NoAccessTokenError) return;
  retry = setTimeout(() => {
    retry = undefined;
    void runWhenOnline(DaxelService.initialize);
  }, retryMs);
}

function report(error: unknown, context: string): void {
  if (getCloudClients()?.api.maybeLogAndSuppressCorvaneApiError(error, context)) return;
  Logger.logError(category, `${context}: ${CorvaneError.getErrorMessage(error)}`);
}
