/*
 * Shows switches and tiles for colours, toolbars and panels, each writing its change straight to
 * where the value lives. The theme goes through the framework's state, the rest through static
 * properties of `UiShowHideManager`, whose one event tells React to read them again. No value is
 * kept in the page itself, so changes made elsewhere that raise this event show here, too. Each
 * row offers its reset only while its value differs from the default written into this code.
 */
import { type ReactNode, useSyncExternalStore } from "react";
import { ColorTheme } from "#ui/framework/ThemeManager.tsx";
import { RadioTile, RadioTileGroup, ToggleSwitch } from "#ui/kit/input/Checkbox.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import { ConfigurableUiActionId } from "#ui/stage/state/frameworkReducer.ts";
import { updateFrameworkState, useFrameworkState } from "#ui/stage/state/frameworkStore.ts";
import { UiShowHideManager } from "#ui/stage/visibility/UiShowHideManager.ts";
import { SettingsItem } from "./SettingsItem.tsx";
import { ThemePicture } from "./ThemePicture.tsx";

/**
 * The order is that of the tiles. The second part completes a translation key, for the label and
 * for the search alike.
 */
const themes = [
  [ColorTheme.System, "system"],
  [ColorTheme.Light, "light"],
  [ColorTheme.Dark, "dark"],
  [ColorTheme.HighContrastLight, "highContrastLight"],
  [ColorTheme.HighContrastDark, "highContrastDark"],
] as const;

const setTheme = (theme: ColorTheme) => updateFrameworkState(ConfigurableUiActionId.SetTheme, theme);
/**
 * One row holds both switches, so its reset turns both off. With hiding on and fading off, for
 * instance, the way back shows, and afterwards both are false and it goes away.
 */
const showToolbars = () => {
  UiShowHideManager.autoHideUi = false;
  UiShowHideManager.useProximityOpacity = false;
};
/**
 * Used by the switch and by the reset, which passes true: panels that fold are the default here,
 * unlike the toolbar switches, whose default is off.
 */
const setFoldsPanels = (foldsPanels: boolean) => {
  UiShowHideManager.autoCollapseUnpinnedPanels = foldsPanels;
};
/**
 * One function serves three snapshots below. Each of them is a single boolean, so React renders
 * again only if one of them has really changed. Being outside the component, it stays the same and
 * isn't subscribed anew with each rendering.
 */
const subscribe = (onChange: () => void) => UiShowHideManager.onUiVisibilityChanged.addListener(onChange);

export interface UiSettingsPageProps {
  /** Further rows of the application, below the colours. */
  readonly children?: ReactNode;
  /**
   * Leaves out whole rows of this page; `children` show regardless.
   */
  readonly hiddenSettings?: readonly ("colors" | "toolbars" | "panels")[];
}

/** How the user interface looks and behaves. Each change counts at once. */
export function UiSettingsPage({ children, hiddenSettings = [] }: UiSettingsPageProps) {
  const { translate } = useTranslation();
  // Without a stored theme, the tile of the system is checked. That is also what the reset sets,
  // so no way back shows in that case.
  const theme = useFrameworkState(({ configurableUiState }) => configurableUiState.theme) ?? ColorTheme.System;
  // Here `checked` comes from the manager and not from the click, so a switch moves only when the
  // manager reports its new value.
  const autoHideUi = useSyncExternalStore(subscribe, () => UiShowHideManager.autoHideUi);
  const foldsPanels = useSyncExternalStore(subscribe, () => UiShowHideManager.autoCollapseUnpinnedPanels);
  const useProximityOpacity = useSyncExternalStore(subscribe, () => UiShowHideManager.useProximityOpacity);
  return (
    <div className="uifw-settings-page">
      {!hiddenSettings.includes("colors") && (
        <SettingsItem
          title={translate("settings.uiSettingsPage.colors")}
          settingUi={
            <RadioTileGroup aria-label={translate("settings.uiSettingsPage.colors")}>
              {themes.map(([value, name]) => (
                <RadioTile
                  key={value}
                  name="uifw-theme"
                  icon={<ThemePicture theme={value} />}
                  label={translate(`settings.uiSettingsPage.themes.${name}`)}
                  checked={value === theme}
                  onChange={() => setTheme(value)}
                />
              ))}
            </RadioTileGroup>
          }
          keywords={themes.map(([, name]) => translate(`settings.uiSettingsPage.themes.${name}`))}
          onReset={theme === ColorTheme.System ? undefined : () => setTheme(ColorTheme.System)}
        />
      )}
      {children}
      {!hiddenSettings.includes("toolbars") && (
        <SettingsItem
          title={translate("settings.uiSettingsPage.toolbars")}
          description={translate("settings.uiSettingsPage.toolbarsDescription")}
          keywords={[translate("settings.uiSettingsPage.autoHide"), translate("settings.uiSettingsPage.fade")]}
          onReset={autoHideUi || useProximityOpacity ? showToolbars : undefined}
          settingUi={
            <div className="uifw-settings-switches">
              <ToggleSwitch
                label={translate("settings.uiSettingsPage.autoHide")}
                checked={autoHideUi}
                onChange={({ target }) => {
                  // Writes only this property. The switch for fading keeps its value, so both can
                  // be on together.
                  UiShowHideManager.autoHideUi = target.checked;
                }}
              />
              <ToggleSwitch
                label={translate("settings.uiSettingsPage.fade")}
                checked={useProximityOpacity}
                onChange={({ target }) => {
                  // The row's reset looks at this value, too, so turning on fading alone is enough
                  // to offer it.
                  UiShowHideManager.useProximityOpacity = target.checked;
                }}
              />
            </div>
          }
        />
      )}
      {!hiddenSettings.includes("panels") && (
        <SettingsItem
          title={translate("settings.uiSettingsPage.panels")}
          description={translate("settings.uiSettingsPage.panelsDescription")}
          keywords={[translate("settings.uiSettingsPage.fold")]}
          onReset={foldsPanels ? undefined : () => setFoldsPanels(true)}
          settingUi={
            <ToggleSwitch
              label={translate("settings.uiSettingsPage.fold")}
              checked={foldsPanels}
              onChange={({ target }) => setFoldsPanels(target.checked)}
            />
          }
        />
      )}
    </div>
  );
}
