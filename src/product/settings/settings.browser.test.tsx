/*
 * Drives the settings dialog in a real browser, with the app started but not rendering and a small
 * object answering as the root process. The set-up makes that object global, loads the texts,
 * starts the app and then offers the pages; the clean-up withdraws the pages before it shuts the
 * app down. The tests share the app and the record `preferences`, while the startup options that
 * two of them set are cleared when each finishes.
 */
import axe from "axe-core";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { clearStartupOptionsCache, setStartupOptions } from "#product/state/startupOptions.ts";
import { loadTexts } from "#product/texts.ts";
import { ModalFrontstageComposer } from "#ui/framework/frontstage/ModalFrontstageComposer.tsx";
import { offerSettings } from "#ui/framework/settings/offerSettings.ts";
import { SettingsModalFrontstage } from "#ui/framework/settings/SettingsModalFrontstage.tsx";
import { ThemeManager } from "#ui/framework/ThemeManager.tsx";
import { settingsPages } from "./settingsPages.tsx";

/**
 * Nothing empties this between tests. The first test compares the whole record with a single
 * entry, so a test that saves something must not run before it.
 */
const preferences: Record<string, unknown> = {};
/** Stands for the root process. */
const root = {
  initOptions: {},
  // Answers every method with the same record, so what was saved comes back with the next call. A
  // null is kept as a value and doesn't delete its key.
  async invoke(methodName: string, changes: object) {
    if (methodName === "saveUserPreferences") Object.assign(preferences, changes);
    return { result: preferences };
  },
};
const getTitles = () => Array.from(document.querySelectorAll("[role=dialog] h3"), (title) => title.textContent);
let withdrawSettings = () => {};

beforeAll(async () => {
  Object.assign(globalThis, { _rootProcess: root });
  await loadTexts("en", async (language, namespace) => (await fetch(`/locales/${language}/${namespace}.json`)).json());
  await VarnixApp.startup({ noRender: true, unitSystem: "metric" });
  await VarnixApp.quantityFormatter.whenInitialized;
  withdrawSettings = offerSettings(settingsPages);
});
afterAll(async () => {
  withdrawSettings();
  await VarnixApp.shutdown();
  Reflect.deleteProperty(globalThis, "_rootProcess");
});

test("the keyboard finds a setting, changes it, brings it back and leaves", async () => {
  await page.viewport(1280, 800);
  const screen = await render(
    <ThemeManager>
      <ModalFrontstageComposer />
    </ThemeManager>,
  );
  SettingsModalFrontstage.showSettingsStage();
  const search = screen.getByRole("searchbox", { name: "Find a setting" });
  await expect.poll(getTitles).toEqual(["Colours", "Language", "Window", "Graphics", "Toolbars", "Panels"]);
  await userEvent.tab();
  await expect.element(search).toHaveFocus();

  await userEvent.keyboard("imperial uNits");
  await expect.poll(getTitles).toEqual(["Units"]);
  // Tab leads in two steps from the search to the choice of units, where the arrow key moves on
  // from Metric and chooses the next option at once.
  await userEvent.tab();
  await userEvent.tab();
  await userEvent.keyboard("{ArrowRight}");
  await expect.poll(() => VarnixApp.quantityFormatter.activeUnitSystem).toBe("imperial");
  expect(preferences).toEqual({ "General/unitSystem": "Imperial" });
  await expect.element(screen.getByRole("img", { name: "Changed" })).toBeVisible();
  const { violations } = await axe.run(document.querySelector("[role=dialog]") ?? document);
  expect(violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`))).toEqual([]);
  // One step back is the control that restores the default. No units are shared here, so the
  // default is Metric, and the preference becomes null rather than "Metric".
  await userEvent.tab({ shift: true });
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => preferences["General/unitSystem"]).toBeNull();
  await expect.element(screen.getByRole("radio", { name: "Metric" })).toHaveFocus();
  await expect.element(screen.getByRole("img", { name: "Changed" })).not.toBeInTheDocument();

  // In the search field Escape clears the search and leaves the dialog open; at the end of the
  // test the same key closes it.
  await userEvent.click(search);
  await userEvent.keyboard("{Escape}");
  await expect.poll(getTitles).toEqual(["Colours", "Language", "Window", "Graphics", "Toolbars", "Panels"]);
  await screen.getByRole("combobox", { name: "Language" }).click();
  await screen.getByRole("option", { name: "日本語 · Japanese" }).click();
  await expect.element(screen.getByRole("button", { name: "Restart now" })).toBeVisible();
  expect(preferences["General/language"]).toBe("ja");
  await userEvent.keyboard("{Escape}");
  await expect.element(screen.getByRole("dialog")).not.toBeInTheDocument();
});

test("the startup app keeps preferences from people", async () => {
  setStartupOptions({ settingsEditor: { hide: ["General/theme", "General/language", "General/unitSystem"] } });
  onTestFinished(clearStartupOptionsCache);
  const screen = await render(
    <ThemeManager>
      <ModalFrontstageComposer />
    </ThemeManager>,
  );
  SettingsModalFrontstage.showSettingsStage();
  await expect.poll(getTitles).toEqual(["Window", "Graphics", "Toolbars", "Panels"]);
  // The tab stays although its choice of units is hidden, because the formats of numbers are still
  // there to set.
  await screen.getByRole("tab", { name: /Units/ }).click();
  await expect.poll(getTitles).toEqual(["Numbers"]);
  await userEvent.keyboard("{Escape}");
});

test("a tab of which the startup app keeps all preferences from people isn't there", () => {
  const getTabIds = () => settingsPages.getSettingEntries("", "")?.map(({ tabId }) => tabId);
  // With the one added below, five of the tab's six preferences are hidden at first, so it stays
  // for the sixth. Once that is pushed, `every` in `getSettingEntries` holds and the tab goes.
  const hide = ["General/theme", "General/language", "General/windowLayout", "Performance/forceHighPerformanceGPU"];
  onTestFinished(clearStartupOptionsCache);
  setStartupOptions({ settingsEditor: { hide: [...hide, "UserInterface/autoHideUI"] } });
  expect(getTabIds()).toContain("uifw:UiStateStorage");
  hide.push("UserInterface/autoHideUI", "UserInterface/autoCollapseUnpinnedPanels");
  setStartupOptions({ settingsEditor: { hide } });
  expect(getTabIds()).not.toContain("uifw:UiStateStorage");
});
