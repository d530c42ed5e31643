/*
 * Runs the settings container in a real browser with both tabs and follows a user through the
 * number settings. It changes formats for lengths, checks what carries over to areas, resets,
 * switches the unit system and looks for accessibility problems. The steps build on each other, as
 * they share one formatter and one rendered screen.
 */
import axe from "axe-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { SettingsContainer } from "#ui/kit/frame/SettingsContainer.tsx";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { getQuantityFormatsSettingsManagerEntry, getUiSettingsManagerEntry } from "./settingsEntries.tsx";

beforeAll(async () => {
  await VarnixApp.startup({ noRender: true, unitSystem: "metric" });
  // The page shows neither sample nor format panel without a spec, so the formatter is awaited
  // first.
  await VarnixApp.quantityFormatter.whenInitialized;
});
afterAll(() => VarnixApp.shutdown());

test("units and precision count at once, and go back to what they were", async () => {
  await page.viewport(1100, 700);
  const tabs = [getQuantityFormatsSettingsManagerEntry(10), getUiSettingsManagerEntry(20)];
  const screen = await render(
    <ThemeProvider theme="light" themeOptions={{ applyBackground: true }}>
      <SettingsContainer tabs={tabs} settingsManager={UiFramework.settingsManager} />
    </ThemeProvider>,
  );
  // The four radios are the unit systems, so the tab for quantities is the one in front.
  await expect.poll(() => screen.getByRole("radio").elements().length).toBe(4);
  // This is the page's `output` element, whose implicit role is status.
  const example = screen.getByRole("status");
  const before = example.element().textContent;
  await screen.getByRole("combobox", { name: "Precision" }).click();
  await screen.getByRole("option", { name: "0", exact: true }).click();
  await expect.element(example).toMatchTextContent("7.0 m");
  await screen.getByRole("combobox", { name: "Sign" }).click();
  await screen.getByRole("option", { name: "Always" }).click();
  await screen.getByRole("combobox", { name: "Decimal separator" }).click();
  await screen.getByRole("option", { name: "Comma" }).click();
  // Sign and separator are added to the precision chosen before: 7.123456 is now +7,0 m.
  await expect.element(example).toMatchTextContent("+7,0 m");
  const chooseType = async (name: string) => {
    await screen.getByRole("combobox", { name: "Quantity" }).click();
    await screen.getByRole("option", { name, exact: true }).click();
  };
  await chooseType("Areas");
  // Only the comma has carried over. Areas keep their own three decimals, so 15.456789 becomes
  // 15,457, and they get no plus sign.
  await expect.element(example).toMatchTextContent("15,457 m²");
  await chooseType("Lengths");
  await screen.getByRole("button", { name: "Back to the default" }).click();
  await expect.poll(() => example.element().textContent).toBe(before);
  await screen.getByRole("radio", { name: "US survey" }).click();
  await expect.element(example).toMatchTextContent("ft");
  const { violations } = await axe.run(document.querySelector(".dxu-root") ?? document);
  // Turned into strings, so that a failure names the rule and the element.
  expect(violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`))).toEqual([]);
  await screen.getByRole("tab", { name: "Appearance" }).click();
  await expect.element(screen.getByRole("switch").first()).toBeVisible();
});
