import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { createRecord, TestDataProvider } from "#ui/property/testing/createTestData.ts";
import { PropertyGridContent } from "./PropertyGridContent.tsx";
import { PreferencesContext } from "./useEmptyValuesSetting.ts";

const withText = (name: string, value: string) =>
  Object.assign(createRecord(name, value), { value: { valueFormat: 0, value, displayValue: value } });

test("people find properties, and hide those without a value for good", async () => {
  const wall = new TestDataProvider({
    Dimensions: [
      withText("Height", "3 m"),
      createRecord("Net area", ""),
      createRecord("Length", "", { isMerged: true }),
    ],
    Upkeep: [withText("Installed on", "Mar 15"), createRecord("Next inspection")],
  });
  const stored = new Map([["showNullValues", "false"]]);
  const preferences = {
    get: async (key: string) => stored.get(key),
    set: async (key: string, value: string) => void stored.set(key, value),
  };
  const show = () =>
    render(
      <ThemeProvider style={{ display: "flex", height: 500, width: 300 }}>
        <PreferencesContext value={preferences}>
          <PropertyGridContent dataProvider={wall} />
        </PreferencesContext>
      </ThemeProvider>,
    );
  const screen = await show();
  const getNames = () =>
    Array.from(screen.container.querySelectorAll(".components-property-record-label"), (label) => label.textContent);
  const expectNames = (...names: string[]) => vi.waitFor(() => expect(getNames()).toEqual(names), { timeout: 5000 });
  await expectNames("Height", "Length", "Installed on");

  await screen.getByRole("button", { name: "Settings" }).click();
  await screen.getByRole("menuitemcheckbox", { name: "Show empty values" }).click();
  await expectNames("Height", "Net area", "Length", "Installed on", "Next inspection");

  await screen.getByRole("button", { name: "Find a property" }).click();
  await userEvent.keyboard("upkeep");
  await expectNames("Installed on", "Next inspection");
  await userEvent.keyboard("s");
  await expect.element(screen.getByText("Nothing matches “upkeeps”.")).toBeVisible();
  await userEvent.keyboard("{Escape}");
  await expectNames("Height", "Net area", "Length", "Installed on", "Next inspection");

  await screen.unmount();
  const next = await show();
  await expect.element(next.getByText("Next inspection")).toBeVisible();
});
