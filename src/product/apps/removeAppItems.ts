/*
 * Clears out what one app has added to the shared page: its event handlers, sidebar buttons,
 * announcements, screens, items providers, tools and frontstages. The app's id plus a colon
 * decides what goes, so an item registered without that prefix stays.
 */
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { removeApplicationEventHandlers } from "#product/state/applicationEvents.ts";
import { useAnnouncements } from "#product/state/useAnnouncements.ts";
import { useSidebarState } from "#product/state/useSidebarState.ts";
import { useAppScreens } from "#product/viewer/appScreens.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { UiItemsManager } from "#ui/stage/items/UiItemsManager.ts";

/** Takes out of the page what an app has put there: all ids that begin with that of the app and a colon. */
export function removeAppItems(appId: string): void {
  // The colon keeps apps with similar ids apart: for "map", the id "map:open" matches and
  // "maps:open" does not.
  const isOwn = (id: string) => id.startsWith(`${appId}:`);
  removeApplicationEventHandlers(appId);
  useSidebarState.setState(({ sidebarItems }) => ({ sidebarItems: sidebarItems.filter(({ id }) => !isOwn(id)) }));
  useAnnouncements.setState(({ announcements }) => ({ announcements: announcements.filter(({ id }) => !isOwn(id)) }));
  useAppScreens.setState(({ screens }) => ({ screens: screens.filter(({ id }) => !isOwn(id)) }));
  // `filter` makes a new array first, so unregistering does not disturb the loop.
  for (const id of UiItemsManager.registeredProviderIds.filter(isOwn)) UiItemsManager.unregister(id);
  for (const toolId of [...VarnixApp.tools.tools.keys()].filter(isOwn)) VarnixApp.tools.unRegister(toolId);
  const { frontstages } = UiFramework;
  // Removal goes on after this function has returned. A frontstage that fails to go is reported
  // and does not hold up the others.
  for (const id of frontstages.frontstageIds.filter(isOwn)) frontstages.removeFrontstage(id).catch(reportFailure);
}
