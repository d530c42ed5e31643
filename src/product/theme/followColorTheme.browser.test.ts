import { expect, test } from "vitest";
import { ColorTheme } from "#ui/framework/ThemeManager.tsx";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { ConfigurableUiActionId } from "#ui/stage/state/frameworkReducer.ts";
import { updateFrameworkState } from "#ui/stage/state/frameworkStore.ts";
import { getUiStateStorage } from "#ui/stage/state/uiStateStorage.ts";
import { followColorTheme } from "./followColorTheme.ts";
import { ThemeService } from "./ThemeService.ts";

test("screens begin in the window's theme with the contrast that people chose, and new choices are kept", async () => {
  const getTheme = () => UiFramework.frameworkState.configurableUiState.theme;
  const getSaved = async () => (await getUiStateStorage().getSetting("lumaro", "colorTheme")).setting;
  const told: string[] = [];
  await getUiStateStorage().saveSetting("lumaro", "colorTheme", ColorTheme.HighContrastDark);
  ThemeService.initialize("dark", (theme) => told.push(theme));

  followColorTheme();
  expect(getTheme()).toBe(ColorTheme.Dark);
  await UiFramework.initializeStateFromUserSettingsProviders();
  expect(getTheme()).toBe(ColorTheme.HighContrastDark);

  updateFrameworkState(ConfigurableUiActionId.SetTheme, ColorTheme.Light, true);
  await expect.poll(getSaved).toBe(ColorTheme.Light);
  expect(told).toEqual(["light"]);
});
