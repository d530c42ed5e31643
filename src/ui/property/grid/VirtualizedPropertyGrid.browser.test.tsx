import axe from "axe-core";
import { describe, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { createArray, createRecord, createStruct, TestDataProvider } from "#ui/property/testing/createTestData.ts";
import { PropertyCategoryRendererManager } from "./PropertyCategoryRendererManager.ts";
import type { VirtualizedPropertyGridProps } from "./VirtualizedPropertyGrid.tsx";
import { VirtualizedPropertyGridWithDataProvider } from "./VirtualizedPropertyGridWithDataProvider.tsx";

async function show(
  records: ConstructorParameters<typeof TestDataProvider>[0],
  props: Partial<VirtualizedPropertyGridProps> = {},
) {
  const dataProvider = new TestDataProvider(records);
  const draw = (more: Partial<VirtualizedPropertyGridProps>) => (
    <ThemeProvider theme="light">
      <div style={{ width: props.width ?? 320, height: 400 }}>
        <VirtualizedPropertyGridWithDataProvider
          width={320}
          editorSystem="new"
          dataProvider={dataProvider}
          {...props}
          {...more}
        />
      </div>
    </ThemeProvider>
  );
  const { rerender } = await render(draw({}));
  await expect.element(page.getByRole("tree")).toBeVisible();
  return { dataProvider, update: (more: Partial<VirtualizedPropertyGridProps>) => rerender(draw(more)) };
}

const getRows = () =>
  page
    .getByRole("treeitem")
    .elements()
    .map(({ textContent }) => textContent);

const dimensions = [createRecord("Length", 6.72), createRecord("Height", 3.5)];

test("opens and closes what holds others, by pointer and keys", async () => {
  const points = createArray("Points", [createRecord("", 1), createStruct("", [createRecord("X", 2)])]);
  await show({ Dimensions: dimensions, Element: [points] });
  expect(getRows()).toEqual(["Dimensions", "Length6.72", "Height3.5", "Element", "Points (2)"]);
  await page.getByText("Dimensions").click();
  expect(getRows()).toEqual(["Dimensions", "Element", "Points (2)"]);
  await userEvent.keyboard("{End}{ArrowRight}{ArrowDown}{ArrowDown}{Enter}");
  await vi.waitFor(() => expect(getRows().slice(2)).toEqual(["Points (2)", "[1]1.0", "[2]", "X2.0"]));
  await userEvent.keyboard("{ArrowDown}{ArrowLeft}{ArrowLeft}");
  await vi.waitFor(() => expect(getRows().slice(2)).toEqual(["Points (2)", "[1]1.0", "[2]"]));
});

describe("editing", () => {
  const startEdit = async (name: string) => {
    await page.getByRole("treeitem", { name: new RegExp(`^${name}`) }).click({ position: { x: 9, y: 9 } });
    await userEvent.keyboard("{Enter}");
  };

  test("saves what people type, and shows it until the new data comes", async () => {
    const saved = Promise.withResolvers<boolean>();
    const onPropertyUpdated = vi.fn(() => saved.promise);
    const { dataProvider } = await show({ Dimensions: dimensions }, { onPropertyUpdated });
    await page.getByText("3.5").click();
    // The second press comes while the value is being saved.
    await userEvent.keyboard("4.25{Enter}{Enter}");
    expect(onPropertyUpdated).toHaveBeenCalledExactlyOnceWith(
      { propertyRecord: dimensions[1], newValue: expect.objectContaining({ value: 4.25 }) },
      "Dimensions",
    );
    await expect.element(page.getByRole("progressbar")).toBeVisible();
    saved.resolve(true);
    await expect.element(page.getByText("4.25")).toBeVisible();
    await vi.waitFor(() => expect(document.activeElement?.textContent, "the focus is back").toContain("Height"));
    dataProvider.change({ Dimensions: [dimensions[0], createRecord("Height", 4.3)] });
    await expect.element(page.getByText("4.3")).toBeVisible();
  });

  test("leaves people where they are, however long the new data takes", async () => {
    const { dataProvider } = await show({ Dimensions: dimensions }, { onPropertyUpdated: async () => true });
    await startEdit("Height");
    const data = await dataProvider.getData();
    const loaded = Promise.withResolvers<typeof data>();
    vi.spyOn(dataProvider, "getData").mockReturnValue(loaded.promise);
    await userEvent.keyboard("4{Enter}");
    dataProvider.onDataChanged.raiseEvent();
    const isLoading = () => document.querySelector("[aria-busy=true]") !== null;
    await vi.waitUntil(isLoading);
    loaded.resolve(data);
    await vi.waitUntil(() => !isLoading());
    expect(document.activeElement?.textContent).toContain("Height");
  });

  test("says why a value wasn't saved, and lets people go on with it", async () => {
    const onPropertyUpdated = vi.fn(() => Promise.reject(new Error("Ines is changing it")));
    // The last one that there is room for.
    const others = Array.from({ length: 12 }, (_, index) => createRecord(`Other ${index}`, index));
    const { dataProvider } = await show({ Names: [...others, createRecord("Label", "Wall")] }, { onPropertyUpdated });
    await startEdit("Label");
    await userEvent.keyboard("Roof{Enter}");
    await expect.element(page.getByRole("alert")).toHaveTextContent("Ines is changing it");
    await expect.element(page.getByRole("alert")).toBeInViewport({ ratio: 0.9 });
    // Once people have what Ines has made of it, they can save theirs.
    dataProvider.change({ Names: [createRecord("Other 0", "new"), ...others.slice(1), createRecord("Label", "Door")] });
    await expect.element(page.getByText("new")).toBeInTheDocument();
    await expect.element(page.getByRole("textbox")).toHaveValue("Roof");
    const outdated = "The data has changed meanwhile. Press Enter to save this value, or Escape to see the current one";
    await expect.element(page.getByRole("alert")).toHaveTextContent(outdated);
    await userEvent.click(page.getByRole("textbox"));
    await userEvent.keyboard("{Enter}");
    await vi.waitFor(() => expect(onPropertyUpdated).toHaveBeenCalledTimes(2));
    await userEvent.keyboard("{Escape}");
    await expect.element(page.getByText("Door")).toBeVisible();
    const row = page.getByRole("treeitem", { name: /^Label/ }).element();
    await vi.waitFor(() => expect(row.getBoundingClientRect().height, "the row is as low as before").toBe(28));
  });

  test("ends when others change the data, but not with one's own change of another row", async () => {
    const { dataProvider } = await show({ Dimensions: dimensions }, { onPropertyUpdated: async () => true });
    await startEdit("Length");
    await userEvent.keyboard("7{Enter}");
    await startEdit("Height");
    await userEvent.keyboard("4");
    // The value that was saved differs from the typed one, so it shows when the data is there.
    dataProvider.change({ Dimensions: [createRecord("Length", 7.5), dimensions[1]] });
    await expect.element(page.getByText("7.5")).toBeVisible();
    await expect.element(page.getByRole("textbox")).toHaveValue("4");
    dataProvider.change({ Dimensions: dimensions });
    await expect.element(page.getByRole("textbox")).not.toBeInTheDocument();
  });

  test("stays with what it is of: a value that wasn't saved doesn't come up in another element", async () => {
    const { promise, reject } = Promise.withResolvers<boolean>();
    const { dataProvider, update } = await show(
      { Dimensions: dimensions },
      { onPropertyUpdated: () => promise, subject: "wall" },
    );
    await startEdit("Length");
    await userEvent.keyboard("7{Enter}");
    dataProvider.change({ Dimensions: [createRecord("Length", 2)] });
    await update({ onPropertyUpdated: () => promise, subject: "door" });
    reject(new Error("Ines is changing it"));
    await vi.waitFor(() => expect(getRows()).toEqual(["Dimensions", "Length2.0"]));
    await promise.catch(() => {});
    expect(page.getByRole("textbox").elements()).toEqual([]);
  });

  test("only what can be changed", async () => {
    const key = { className: "FundoCore:Model", id: "0x1" };
    const records = [
      createRecord("Fixed", "a", { isReadonly: true }),
      createRecord("Model", key, { typename: "navigation" }),
    ];
    await show({ Element: records }, { onPropertyUpdated: async () => true });
    for (const name of ["Fixed", "Model"]) await startEdit(name);
    expect(page.getByRole("textbox").elements()).toEqual([]);
  });
});

test("narrow grids have values below their labels", async () => {
  const { update } = await show({ Dimensions: dimensions }, { width: 299 });
  const getHeight = () => page.getByRole("treeitem").elements()[1].getBoundingClientRect().height;
  expect(getHeight()).toBe(48);
  await update({ width: 300 });
  await vi.waitFor(() => expect(getHeight()).toBe(28));
});

test("points are shown whole, on more lines where they need them", async () => {
  const points = { Near: { x: 1, y: 2, z: 3 }, Far: { x: 1234567.8, y: 2345678.9, z: 3456789.1 } };
  await show({
    Places: Object.entries(points).map(([name, point]) => createRecord(name, point, { typename: "point3d" })),
  });
  await expect.element(page.getByRole("treeitem", { name: /^Far/ })).toBeVisible();
  const listPoints = () => page.getByRole("treeitem").elements().slice(1);
  await vi.waitFor(() => {
    expect(listPoints().filter((row) => row.scrollHeight > row.clientHeight)).toEqual([]);
    expect(listPoints().map((row) => row.clientHeight)).toEqual([28, 44]);
  });
});

test("an app draws a category, which is as high as its content", async () => {
  const manager = new PropertyCategoryRendererManager();
  manager.addRenderer("map", () => MapContent);
  expect(() => manager.addRenderer("map", () => undefined)).toThrow(
    "PropertyCategoryRendererManager.addRenderer error: renderer 'map' has already been added. Did you mean to override it?",
  );
  const { dataProvider } = await show({}, { propertyCategoryRendererManager: manager });
  const place = { name: "place", label: "Place", expand: true, renderer: { name: "map" } };
  dataProvider.change(
    { Dimensions: dimensions },
    { categories: [place, { ...place, name: "Dimensions", renderer: undefined }] },
  );
  const getTops = () =>
    page
      .getByRole("treeitem")
      .elements()
      .map((row) => row.getBoundingClientRect().top);
  await vi.waitFor(() => expect(getTops()[1] - getTops()[0]).toBe(36 + 120));
  await page
    .getByRole("treeitem")
    .first()
    .click({ position: { x: 20, y: 20 } });
  await vi.waitFor(() => expect(getTops()[1] - getTops()[0]).toBe(36));
});
const MapContent = () => <div style={{ height: 120 }} />;

test("thousands of properties draw a few rows, and scroll to what people have found", async () => {
  const records = Object.fromEntries(
    Array.from({ length: 200 }, (_, c) => [
      `C${c}`,
      Array.from({ length: 50 }, (_, p) => createRecord(`P${c}.${p}`, p)),
    ]),
  );
  const { update } = await show(records);
  expect(getRows().length).toBeLessThan(50);
  const activeHighlight = { highlightedItemIdentifier: "P150.7", highlightIndex: 0 };
  await update({ highlight: { highlightedText: "p150", activeHighlight } });
  await expect.element(page.getByRole("treeitem", { name: /^P150.7:/ })).toBeVisible();
  expect(page.getByRole("mark").elements().length).toBeGreaterThan(10);
  expect(document.querySelector(".components-activehighlight")?.parentElement?.textContent).toBe("P150.7");
  expect(getRows().length).toBeLessThan(60);
});

test("screen readers can use a grid, and it is one tab stop", async () => {
  const link = createRecord("Manual", "https://example.com");
  await show({ Dimensions: [...dimensions, link] }, { onPropertyUpdated: async () => true });
  const { violations } = await axe.run(page.getByRole("tree").element().parentElement ?? document);
  expect(violations.map(({ id, nodes }) => [id, nodes[0].html])).toEqual([]);
  const focused: (string | null | undefined)[] = [];
  for (const key of ["{Tab}", "{Tab}", "{Tab}", "{Shift>}{Tab}{/Shift}", "{Shift>}{Tab}{/Shift}"]) {
    await userEvent.keyboard(key);
    focused.push(document.activeElement?.getAttribute("role"));
  }
  expect(focused, "the border of the columns, a row, and out again").toEqual([
    "separator",
    "treeitem",
    null,
    "treeitem",
    "separator",
  ]);
});
