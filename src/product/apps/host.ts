import { getAppChannel } from "#common/host/appFiles.ts";
import { createCaller } from "#common/host/createCaller.ts";
import { getHostBridge } from "#common/host/HostBridge.ts";
import type { AnalyticsEvent } from "#common/host/telemetryRecords.ts";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import { backendSocket } from "#product/ipc/backendSocket.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import {
  type ApplicationEventHandler,
  type ApplicationEventType,
  addApplicationEventHandler,
} from "#product/state/applicationEvents.ts";
import { type Announcement, announce } from "#product/state/useAnnouncements.ts";
import { getSharedSetting, useSharedSettings } from "#product/state/useSharedSettings.ts";
import { type SidebarItem, useSidebarState } from "#product/state/useSidebarState.ts";
import { type AppScreen, useAppScreens } from "#product/viewer/appScreens.ts";
import { createModelScreen } from "#product/viewer/screens.tsx";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { setTransparentBackground } from "./setTransparentBackground.ts";

/**
 * What the host offers the page parts of apps. Ids begin with the app's own and a colon, as in "inspections:open": what is
 * left under them when the app ends is taken out of the page.
 */
export const host = {
  /** The user's language, such as "en-US". */
  language: getHostBridge()._rootProcess.initOptions.language,

  /** Adds a button to the sidebar of the home screens. */
  addSidebarButton(button: SidebarItem): void {
    useSidebarState.getState().addSidebarButton(button, getAppId(button.id));
  },

  /** Adds a screen to the workspace, with the view of the model that all its screens share. Its panels come from items providers. */
  addScreen(screen: AppScreen): void {
    getAppId(screen.id);
    UiFramework.frontstages.addFrontstage(createModelScreen(screen.id));
    useAppScreens.setState(({ screens }) => ({ screens: [...screens.filter(({ id }) => id !== screen.id), screen] }));
  },

  /** Tells people something above their projects, such as what is new in the app. Once they dismiss it, it never comes back. */
  announce(announcement: Announcement): Promise<void> {
    getAppId(announcement.id);
    return announce(announcement);
  },

  /** Lets the app call the methods that its backend part has handed to `host.handle` for this channel. */
  connectBackend<Methods extends object>(channel: string): Methods {
    const name = getAppChannel(channel);
    return createCaller<Methods>((methodName, ...args) => backendSocket.invoke(name, methodName, ...args));
  },

  /**
   * Adds a handler that is asked before the window closes, people sign out or the open model is closed. It returns
   * whether that may happen, and may ask people first. Returns a function that removes the handler.
   */
  addApplicationEventHandler(appId: string, type: ApplicationEventType, handler: ApplicationEventHandler): () => void {
    return addApplicationEventHandler(type, handler, appId);
  },

  /** Loads the app's texts, those in the user's language and in English, from `locales/<language>/<namespace>.json`. */
  async loadTexts(namespace: string): Promise<(key: string, values?: Readonly<Record<string, unknown>>) => string> {
    const localization = DaxelLumaroLocalization.instance;
    await localization?.registerNamespace(namespace);
    return (key, values) => DaxelLumaroLocalization.translate(`${namespace}:${key}`, values);
  },

  /**
   * What people have set for everybody in the chosen project, else for its organisation; `undefined` when nothing is set. The
   * app's backend part says which settings there are, in `VarnixHost.settingsSchemas`.
   */
  getSharedSetting: (name: string): unknown => getSharedSetting(useSharedSettings.getState(), name),

  /**
   * Records something that people do with the app, if this machine records anything. The app's "app.config.json" needs a
   * `vrkId`, by which the app is registered.
   */
  trackAnalyticsEvent(appId: string, event: AnalyticsEvent): void {
    LumaroIpcApp.callRoot.trackAnalyticsEvent(appId, event).catch(reportFailure);
  },

  /** What the feature-flag service says of a flag for the signed-in user; `defaultValue` when it can't say. */
  getFlagValue: (key: string, defaultValue: unknown = false): Promise<unknown> =>
    LumaroIpcApp.callRoot.getFlagValue(key, defaultValue),

  setTransparentBackground,
};

function getAppId(id: string): string {
  const [appId, name] = id.split(":", 2);
  if (appId && name) return appId;
  throw new Error(`The id "${id}" must begin with that of the app and a colon, as in "inspections:open"`);
}
