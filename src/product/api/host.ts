// What apps in the page import from "@lumaro/host": the host itself, how apps find their own files, and the clients of the
// cloud services.

export { AccessTokenAdapter, type AuthorizationCallback } from "#clients/models/AccessTokenAdapter.ts";
export type { Changeset } from "#clients/models/ChangesetOperations.ts";
export { type EntityListIterator, take } from "#clients/models/EntityListIterator.ts";
export { FrontendVarnixsAccess } from "#clients/models/FrontendVarnixsAccess.ts";
export {
  ChangesetOrderByProperty,
  OrderByOperator,
  VarnixsApiUrlFormatter,
} from "#clients/models/VarnixsApiUrlFormatter.ts";
export { VarnixsClient } from "#clients/models/VarnixsClient.ts";
export { VarnixsErrorCode, VarnixsErrorImpl } from "#clients/models/VarnixsError.ts";
export { AccessControlClient } from "#clients/projects/AccessControlClient.ts";
export { buildHeaders } from "#clients/request/buildHeaders.ts";
export { CorvaneRequestError, extractCorvaneErrorBody } from "#clients/request/CorvaneRequestError.ts";
export { HttpClientRetryPolicy, type RetryPolicy } from "#clients/request/RetryPolicy.ts";
export { getErrorStrings, retryOnNetworkErrors } from "#clients/request/retryOnNetworkErrors.ts";
export * from "#features/provisioning/api.ts";
export { type CloudClients, getCloudClients } from "#product/account/cloudClients.ts";
export { AppInitializationData } from "#product/apps/AppInitializationData.ts";
export { fetchLumaroAppJson, LumaroAppProtocolError, resolveAppPaths } from "#product/apps/appPaths.ts";
export { extendBarrel } from "#product/apps/extendBarrel.ts";
export { host } from "#product/apps/host.ts";
export { injectDeprecatedUiGlobals } from "#product/apps/injectDeprecatedUiGlobals.ts";
export { DaxelRegistrationComponent, Modify, ProvisioningProvider } from "#product/home/ProjectViews.tsx";
export { SiteMapScreen as SiteMap } from "#product/home/SiteMapScreen.tsx";
export { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
export { agentTools } from "#product/models/agentTools.ts";
export { DaxelService } from "#product/models/DaxelService.ts";
export { downloadAndOpenBriefcase } from "#product/models/downloadAndOpenBriefcase.ts";
export type { OpenHandle, OpenRequest } from "#product/models/downloadAndOpenOnce.ts";
export { hasPendingChanges, type PendingChanges } from "#product/models/pendingChanges.ts";
export { sanitizeInput } from "#product/page/trustedTypes.ts";
export type { ApplicationEventHandler, ApplicationEventType } from "#product/state/applicationEvents.ts";
export { type StartupOptions, setStartupOptions } from "#product/state/startupOptions.ts";
export type { Announcement } from "#product/state/useAnnouncements.ts";
export type { SidebarItem } from "#product/state/useSidebarState.ts";
export type { AppScreen } from "#product/viewer/appScreens.ts";
