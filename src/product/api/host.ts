// What apps in the page import from "@lumaro/host": the host itself, and how apps find their own files.

export type { SiteMapCommands } from "#features/provisioning/sitemap/GeoIndexingServiceMap.tsx";
export type { CustomMapEvents, PinLayerEventArgs } from "#features/provisioning/sitemap/model/CustomMapEvents.ts";
export type { LayerProvider, PhotoPopupOptions } from "#features/provisioning/sitemap/model/LayerProvider.ts";
export { AppInitializationData } from "#product/apps/AppInitializationData.ts";
export { fetchLumaroAppJson, LumaroAppProtocolError, resolveAppPaths } from "#product/apps/appPaths.ts";
export { extendBarrel } from "#product/apps/extendBarrel.ts";
export { host } from "#product/apps/host.ts";
export { SiteMapScreen as SiteMap } from "#product/home/SiteMapScreen.tsx";
export { agentTools } from "#product/models/agentTools.ts";
export { sanitizeInput } from "#product/page/trustedTypes.ts";
export type { ApplicationEventHandler, ApplicationEventType } from "#product/state/applicationEvents.ts";
export { type StartupOptions, setStartupOptions } from "#product/state/startupOptions.ts";
export type { Announcement } from "#product/state/useAnnouncements.ts";
export type { SidebarItem } from "#product/state/useSidebarState.ts";
export type { AppScreen } from "#product/viewer/appScreens.ts";
