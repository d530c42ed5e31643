import { getHostBridge } from "#common/host/HostBridge.ts";
import { isRecord } from "#core/json/isRecord.ts";
import type { ProjectType } from "#features/provisioning/form/ProjectTypeSelection.tsx";
import type { ProvisioningFeatureFlags } from "#features/provisioning/projects/projectForm.ts";
import { useAppState } from "#product/state/useAppState.ts";

/** What the startup app says of new projects; `undefined` when the host runs without an app. */
function readDaxelManagement(): Readonly<Record<string, unknown>> | undefined {
  const { appConfig } = getHostBridge()._rootProcess.initOptions;
  if (!appConfig) return undefined;
  return isRecord(appConfig.daxelManagement) ? appConfig.daxelManagement : {};
}

/** What people can set of projects, as the startup app wants it. */
export function getDaxelProvisioningFeatureFlags(): ProvisioningFeatureFlags {
  const { qa, ...production } = readDaxelManagement() ?? {};
  const isElsewhere = Boolean(getHostBridge()._rootProcess.initOptions.env.VRNX_URL_PREFIX);
  const { features } = isElsewhere ? Object(qa) : production;
  const has = (name: string) => Array.isArray(features) && features.includes(name);
  return {
    showSupplyChain: has("configureSupplyChain"),
    showPayForExternalUser: has("configureExternalUsers"),
    showEnableMediaIndexing: has("configureMediaIndexing"),
    showBillingCountry: has("configureBillingCountry"),
  };
}

/** The types of projects that the startup app offers. Without an app, the templates say which there are. */
export function getDaxelProvisioningProjectTypes(): readonly ProjectType[] {
  const { projectTypes } = readDaxelManagement() ?? {};
  const isType = (value: unknown): value is ProjectType =>
    isRecord(value) && typeof value.id === "string" && typeof value.name === "string";
  return Array.isArray(projectTypes) ? projectTypes.filter(isType) : [];
}

/** Whether people may make projects here. */
export function useAllowsDaxelCreation(): boolean {
  const canCreateDaxel = useAppState(({ canCreateDaxel, user }) => canCreateDaxel && user !== undefined);
  const management = readDaxelManagement();
  const isOffered = !management || (management.enabled === true && getDaxelProvisioningProjectTypes().length > 0);
  return canCreateDaxel && isOffered;
}
