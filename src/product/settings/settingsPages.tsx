/*
 * Puts together the tabs of the settings from three sources: the options of the startup app, which
 * can hide preferences, the init options of the host, which name the requested permissions, and
 * the app state, which holds the open project and organisation. Personal tabs pass through
 * `forUser`, which puts them in one group; shared tabs bring a group of their own. The page for
 * units joins both sides, as what is shared there serves as the default for what people choose
 * themselves.
 */
import { getHostBridge } from "#common/host/HostBridge.ts";
import {
  AUTO_COLLAPSE_PANELS_PREFERENCE_NAME,
  AUTO_HIDE_UI_PREFERENCE_NAME,
  FORCE_HIGH_PERFORMANCE_GPU_PREFERENCE_NAME,
  LANGUAGE_PREFERENCE_NAME,
  THEME_PREFERENCE_NAME,
  UNIT_SYSTEM_PREFERENCE_NAME,
  WINDOW_LAYOUT_PREFERENCE_NAME,
} from "#common/host/preferenceNames.ts";
import { QuantityType } from "#frontend/quantity/QuantityType.ts";
import { unitSystems } from "#product/model/unitSystems.ts";
import { getCachedStartupOptions } from "#product/state/startupOptions.ts";
import { appStateSelectors, useAppState } from "#product/state/useAppState.ts";
import { getSharedSetting, type SettingsScope, useSharedSettings } from "#product/state/useSharedSettings.ts";
import { text } from "#product/texts.ts";
import { QuantityFormatSettingsPage } from "#ui/framework/settings/QuantityFormatSettingsPage.tsx";
import {
  getQuantityFormatsSettingsManagerEntry,
  getUiSettingsManagerEntry,
} from "#ui/framework/settings/settingsEntries.tsx";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import type { SettingsTabEntry, SettingsTabsProvider } from "#ui/kit/foundation/SettingsManager.ts";
import { SvgFolder, SvgLock, SvgViewLayouts } from "#ui/kit/icons/icons.tsx";
import { GraphicsSetting } from "./GraphicsSetting.tsx";
import { LanguageSetting } from "./LanguageSetting.tsx";
import { PermissionsPage } from "./PermissionsPage.tsx";
import { savePreference } from "./preferences.ts";
import { SharedSettingsPage } from "./SharedSettingsPage.tsx";
import { localize } from "./settingForms.ts";
import { getDefaultUnits } from "./sharedUnits.ts";
import { WindowSetting } from "./WindowSetting.tsx";

/** Whether the startup app keeps a preference from people. */
const isHidden = (name: string) => getCachedStartupOptions().settingsEditor?.hide?.includes(name) === true;

/** The preferences of the tab for the user interface. */
const interfacePreferences = [
  THEME_PREFERENCE_NAME,
  LANGUAGE_PREFERENCE_NAME,
  WINDOW_LAYOUT_PREFERENCE_NAME,
  FORCE_HIGH_PERFORMANCE_GPU_PREFERENCE_NAME,
  AUTO_HIDE_UI_PREFERENCE_NAME,
  AUTO_COLLAPSE_PANELS_PREFERENCE_NAME,
];

/** What people set for themselves on this computer. */
export const settingsPages: SettingsTabsProvider = {
  id: "lumaro:settings",
  // Runs anew on each call, so hidden preferences, permissions and the open project count as they
  // are at that moment. The tab for units has no condition: hiding the unit system only empties
  // its list of systems.
  getSettingEntries: () => [
    ...(interfacePreferences.every(isHidden) ? [] : [forUser(getInterfaceEntry())]),
    forUser({ ...getQuantityFormatsSettingsManagerEntry(20), page: <UnitsPage /> }),
    ...getPermissionsEntry().map(forUser),
    ...(["project", "organization"] as const).flatMap((scope) => getSharedSettingsEntry(scope) ?? []),
  ],
};

/**
 * The framework's page draws colours, toolbars and panels itself, so these are hidden by name. The
 * other three controls are handed in as children and are simply left out. If "General/theme" alone
 * is hidden, `hiddenSettings` is ["colors"] and all three children stay.
 */
function getInterfaceEntry(): SettingsTabEntry {
  return getUiSettingsManagerEntry(10, {
    children: (
      <>
        {!isHidden(LANGUAGE_PREFERENCE_NAME) && <LanguageSetting />}
        {!isHidden(WINDOW_LAYOUT_PREFERENCE_NAME) && <WindowSetting />}
        {!isHidden(FORCE_HIGH_PERFORMANCE_GPU_PREFERENCE_NAME) && <GraphicsSetting />}
      </>
    ),
    hiddenSettings: [
      ...(isHidden(THEME_PREFERENCE_NAME) ? (["colors"] as const) : []),
      ...(isHidden(AUTO_HIDE_UI_PREFERENCE_NAME) ? (["toolbars"] as const) : []),
      ...(isHidden(AUTO_COLLAPSE_PANELS_PREFERENCE_NAME) ? (["panels"] as const) : []),
    ],
  });
}

/** What a tooltip would say, people read in the tab and beside it. */
const forUser = ({ tooltip: _, ...entry }: SettingsTabEntry): SettingsTabEntry => ({
  ...entry,
  group: text("shared.user"),
});

/** The units that people use themselves. Those of their project are the default. */
function UnitsPage() {
  const shared = useSharedSettings();
  // Decides whose name the note shows: the project's if it sets the units itself, otherwise the
  // organisation's.
  const isOfProject = shared.project[UNIT_SYSTEM_PREFERENCE_NAME] !== undefined;
  const name = useAppState(({ daxel, organization }) => (isOfProject ? daxel : organization)?.name);
  const defaultUnits = getDefaultUnits(shared);
  // Tells a shared value from the fallback. If "Imperial" is shared, both sides are "Imperial" and
  // the note appears. If nothing is shared, undefined is compared with "Metric" and there is no
  // note; an unknown name gives none either.
  const isShared = getSharedSetting(shared, UNIT_SYSTEM_PREFERENCE_NAME) === defaultUnits;
  const value = localize(`%{UiFramework:settings.quantity-formatting.systems.${unitSystems[defaultUnits]}}`);
  return (
    <QuantityFormatSettingsPage
      initialQuantityType={QuantityType.Length}
      settingsManager={UiFramework.settingsManager}
      availableUnitSystems={isHidden(UNIT_SYSTEM_PREFERENCE_NAME) ? [] : Object.values(unitSystems)}
      defaultUnitSystem={unitSystems[defaultUnits]}
      unitSystemNote={isShared ? text("shared.usedBy", { name, value }) : undefined}
      onUnitSystemChosen={(chosen) => {
        // The page reports the framework's name, such as "imperial", but the preference is stored
        // under its key, "Imperial", so the table is searched backwards. A system that isn't in
        // the table saves nothing.
        const preference = Object.keys(unitSystems).find((name) => unitSystems[name] === chosen);
        // People who choose the default follow it when it changes.
        if (preference) savePreference(UNIT_SYSTEM_PREFERENCE_NAME, preference === defaultUnits ? null : preference);
      }}
    />
  );
}

/** The tab for what the startup app may use, if it has announced to ask for anything. */
function getPermissionsEntry(): readonly SettingsTabEntry[] {
  // Without an app configuration the empty object leads to no tab. Permissions that are listed but
  // not true don't count either.
  const { requestedPermissions = {} } = getHostBridge()._rootProcess.initOptions.appConfig ?? {};
  if (!Object.values(requestedPermissions).includes(true)) return [];
  return [
    {
      itemPriority: 25,
      tabId: "lumaro:permissions",
      label: text("permissions.title"),
      icon: <SvgLock />,
      page: <PermissionsPage />,
    },
  ];
}

/** The tab for what a project or an organisation shares, if people may read that. */
function getSharedSettingsEntry(scope: SettingsScope): SettingsTabEntry | undefined {
  // Read once instead of through the hook, because this runs while the tabs are listed and not as
  // part of a component. A new name or a changed right shows when the entries are asked for again.
  const state = useAppState.getState();
  const { canReadProjectSettings, canReadOrganizationSettings } = appStateSelectors;
  const isProject = scope === "project";
  const subject = isProject ? state.daxel : state.organization;
  // The subject is checked first, so the right to read is only looked up for a project or
  // organisation that is there. The undefined becomes no tab through the `?? []` of the caller.
  if (!subject || !(isProject ? canReadProjectSettings : canReadOrganizationSettings)(state)) return undefined;
  return {
    itemPriority: isProject ? 30 : 40,
    tabId: `lumaro:${scope}`,
    label: subject.name,
    group: text(`shared.${scope}`),
    icon: isProject ? <SvgFolder /> : <SvgViewLayouts />,
    page: <SharedSettingsPage scope={scope} />,
  };
}
