/*
 * Runs the property grid in a browser with data held in memory. The tests drive it through
 * buttons, the keyboard and new props, and read the outcome from headings, list items and property
 * labels. Loading is asynchronous, so most checks wait for the expected state, and the steps
 * within a test build on one another.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { TelemetryContextProvider } from "#features/panels/tree/widget/TelemetryContext.tsx";
import { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { createRecord, TestDataProvider } from "#ui/property/testing/createTestData.ts";
import type { ElementAccess } from "./ElementAccess.ts";
import { MultiElementPropertyGrid } from "./MultiElementPropertyGrid.tsx";
import { PropertyGridContent } from "./PropertyGridContent.tsx";
import { PreferencesContext } from "./useEmptyValuesSetting.ts";

/**
 * Gives a record the same text as value and displayValue, so that it counts as having a value.
 */
const withText = (name: string, value: string) =>
  Object.assign(createRecord(name, value), { value: { valueFormat: 0, value, displayValue: value } });

test("people find properties, and hide those without a value for good", async () => {
  // Net area and Next inspection have nothing to show. Length is empty too, but merged, and stays
  // visible while empty values are hidden.
  const wall = new TestDataProvider({
    Dimensions: [
      withText("Height", "3 m"),
      createRecord("Net area", ""),
      createRecord("Length", "", { isMerged: true }),
    ],
    Upkeep: [withText("Installed on", "Mar 15"), createRecord("Next inspection")],
  });
  // Lives outside the rendered tree, so a setting written during the first mount is there for the
  // second.
  const stored = new Map([["showNullValues", "false"]]);
  const preferences = {
    get: async (key: string) => stored.get(key),
    set: async (key: string, value: string) => void stored.set(key, value),
  };
  const onFeatureUsed = vi.fn();
  const show = () =>
    render(
      <ThemeProvider style={{ display: "flex", height: 500, width: 300 }}>
        <PreferencesContext value={preferences}>
          <TelemetryContextProvider onFeatureUsed={onFeatureUsed}>
            <PropertyGridContent dataProvider={wall} />
          </TelemetryContextProvider>
        </PreferencesContext>
      </ThemeProvider>,
    );
  const screen = await show();
  const getNames = () =>
    Array.from(screen.container.querySelectorAll(".components-property-record-label"), (label) => label.textContent);
  // Compares the whole list, so a property too many or out of order fails as well as a missing
  // one.
  const expectNames = (...names: string[]) => vi.waitFor(() => expect(getNames()).toEqual(names), { timeout: 5000 });
  await expectNames("Height", "Length", "Installed on");

  await screen.getByRole("button", { name: "Settings" }).click();
  await screen.getByRole("menuitemcheckbox", { name: "Show empty values" }).click();
  await expectNames("Height", "Net area", "Length", "Installed on", "Next inspection");

  await screen.getByRole("button", { name: "Find a property" }).click();
  // Neither property has this in its name. It matches their category, Upkeep, whatever the case,
  // and that brings in both.
  await userEvent.keyboard("upkeep");
  await expectNames("Installed on", "Next inspection");
  await userEvent.keyboard("s");
  await expect.element(screen.getByText("Nothing matches “upkeeps”.")).toBeVisible();
  await userEvent.keyboard("{Escape}");
  await expectNames("Height", "Net area", "Length", "Installed on", "Next inspection");

  // The mock keeps one argument list for each call, hence flat. The stored "false" accounts for
  // the first event, the click on the menu entry for the second.
  expect(onFeatureUsed.mock.calls.flat()).toEqual(["hide-empty-values-enabled", "hide-empty-values-disabled"]);

  await screen.unmount();
  const next = await show();
  // Next inspection has no value, so it appears only if the choice was read back from the stored
  // settings.
  await expect.element(next.getByText("Next inspection")).toBeVisible();
});

test("people open one of several elements, then what it is a part of, and go back", async () => {
  const names = new Map([
    ["0x1", "Wall 10"],
    ["0x2", "Wall 9"],
    ["0x3", "Storey"],
  ]);
  const createProvider = (name = "") =>
    Object.assign(
      new TestDataProvider({ Element: [withText("Name", name)] }, { label: PropertyRecord.fromString(name) }),
      {
        [Symbol.dispose]() {},
      },
    );
  const access: ElementAccess = {
    getLabels: async (keys) => keys.map(({ id }) => names.get(id) ?? ""),
    // 0x3 is the parent of the others and has none itself, so going up ends there.
    getParentInstanceKey: async ({ id, className }) => (id === "0x3" ? undefined : { className, id: "0x3" }),
    createDataProvider: ({ id }) => createProvider(names.get(id)),
  };
  const toKeys = (...ids: string[]) => ids.map((id) => ({ className: "Building.Part", id }));
  const all = createProvider("Differs");
  // toKeys makes a new array at each call, which the grid takes as another selection even for
  // equal ids.
  const create = (instanceKeys: ReturnType<typeof toKeys> | undefined) => (
    <ThemeProvider style={{ display: "flex", height: 500, width: 300 }}>
      <MultiElementPropertyGrid dataProvider={all} title="Selection" access={access} instanceKeys={instanceKeys} />
    </ThemeProvider>
  );
  const screen = await render(create(toKeys("0x1", "0x2")));
  const press = (name: string) => screen.getByRole("button", { name, exact: true }).click();
  const expectHeading = (name: string) =>
    expect.element(screen.getByRole("heading", { name, exact: true })).toBeVisible();
  await press("Selected elements");
  // Wall 10 comes first in the keys, so this shows that the list is sorted, and by number: 9
  // precedes 10.
  await expect.element(screen.getByRole("listitem").first()).toMatchTextContent("Wall 9");
  await press("Wall 10");
  await expectHeading("Wall 10");
  await press("Parent");
  await expectHeading("Storey");
  await expect.element(screen.getByRole("button", { name: "Parent" })).not.toBeInTheDocument();
  // Three views were opened: the list, Wall 10 and Storey. Each press takes off the last one, and
  // the third leaves the selection itself.
  for (const name of ["Wall 10", "Selected elements", "Selection"]) {
    await press("Back");
    await expectHeading(name);
  }
  // The list is open when the selection changes, so the heading shows that views of the former
  // selection are dropped.
  await press("Selected elements");
  await screen.rerender(create(toKeys("0x2")));
  await expectHeading("Selection");
  // There are too many to look through.
  await screen.rerender(create(undefined));
  await expectHeading("Selection");
  await expect.element(screen.getByRole("button", { name: "Selected elements" })).not.toBeInTheDocument();

  const getParentInstanceKey = vi.spyOn(access, "getParentInstanceKey").mockRejectedValue(new Error("No answer"));
  await screen.rerender(create(toKeys("0x1")));
  // The checks below tell something only once the failing lookup has been called.
  await vi.waitFor(() => expect(getParentInstanceKey).toHaveBeenCalled());
  // The properties are there all the same.
  await press("Find a property");
  await expect.element(screen.getByText("Name")).toBeVisible();
});

test("a title waits for the properties that it is of", async () => {
  const wall = new TestDataProvider({ Element: [withText("Name", "Wall")] });
  const create = (title: string) => (
    <ThemeProvider style={{ display: "flex", height: 500, width: 300 }}>
      <PropertyGridContent dataProvider={wall} title={title} />
    </ThemeProvider>
  );
  const screen = await render(create("One wall"));
  await expect.element(screen.getByText("Wall", { exact: true })).toBeVisible();
  // Holds back the newer data until resolve is called, which leaves time to look at the state in
  // between.
  const loaded = Promise.withResolvers<void>();
  // Taken before the spy replaces the method; otherwise the mock would call itself.
  const getData = wall.getData.bind(wall);
  vi.spyOn(wall, "getData").mockImplementation(() => loaded.promise.then(getData));
  wall.change({ Element: [withText("Name", "Slab")] });
  await screen.rerender(create("One slab"));
  await expect.element(screen.getByRole("heading", { name: "One wall" })).toBeVisible();
  loaded.resolve();
  await expect.element(screen.getByRole("heading", { name: "One slab" })).toBeVisible();
  await expect.element(screen.getByText("Slab", { exact: true })).toBeVisible();
});

test("a word of any length is laid out in pieces, above the properties and in them", async () => {
  const name = "W".repeat(5000);
  const wall = new TestDataProvider({ Element: [withText("Name", name)] }, { label: PropertyRecord.fromString(name) });
  const screen = await render(
    <ThemeProvider style={{ display: "flex", height: 500, width: 300 }}>
      <PropertyGridContent dataProvider={wall} />
    </ThemeProvider>,
  );
  const { container } = screen;
  const find = () =>
    ["h2", ".components-property-record-value .content"].map((selector) => container.querySelector(selector));
  await vi.waitFor(() => expect(find().map((shown) => shown?.textContent)).toEqual([`${name.slice(0, 500)} …`, name]), {
    timeout: 60_000,
  });
  // Takes in both elements and all their descendants, each with its own text only. The heading has
  // 502 characters, so even the shortened text must be spread over several elements to stay under
  // 500.
  const lengths = find().flatMap((shown) => (shown ? [shown, ...shown.querySelectorAll("*")].map(getOwnLength) : []));
  expect(Math.max(...lengths)).toBeLessThan(500);
});

/**
 * Counts the text directly inside an element, not that of its children. An element with "ab"
 * beside a child holding "cde" gives 2, and one without text gives 0.
 */
function getOwnLength({ childNodes }: Element): number {
  const texts = Array.from(childNodes).filter((node) => node instanceof Text);
  return texts.reduce((sum, { data }) => sum + data.length, 0);
}
