/*
 * Runs the grid in a browser, where layout, focus and keys are real, and checks its rows, edits,
 * heights, scrolling and accessibility. Each test begins with `show`, which renders the grid over
 * a data provider and returns that provider together with a function that changes props. The test
 * then acts through the pointer, keys, new data or new props, and reads the outcome from the DOM.
 * Drawing, loading and saving take time, so most outcomes are awaited; promises that a test
 * resolves itself hold a state in between for as long as it has to be looked at.
 */
import axe from "axe-core";
import { describe, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { createArray, createRecord, createStruct, TestDataProvider } from "#ui/property/testing/createTestData.ts";
import { PropertyCategoryRendererManager } from "./PropertyCategoryRendererManager.ts";
import type { VirtualizedPropertyGridProps } from "./VirtualizedPropertyGrid.tsx";
import { VirtualizedPropertyGridWithDataProvider } from "./VirtualizedPropertyGridWithDataProvider.tsx";

/**
 * Waits for the tree, because tests read rows right afterwards. `update` lays its props over those
 * given here, not over those of the last update: what it leaves out goes back to the first value.
 * The box around the grid keeps its first width too, even when the grid is told another.
 */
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

/**
 * Gives the text of the rows that are drawn, which in a long list are few. Label and value run
 * together, as in `Length6.72`; the colon after a label is in the accessible name of a row, but
 * not in this text.
 */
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
  // `End` goes to Points, the last row, and the right arrow opens it. Two steps down lead over
  // `[1]` to `[2]`, the struct, which `Enter` opens.
  await userEvent.keyboard("{End}{ArrowRight}{ArrowDown}{ArrowDown}{Enter}");
  await vi.waitFor(() => expect(getRows().slice(2)).toEqual(["Points (2)", "[1]1.0", "[2]", "X2.0"]));
  // From X, the first left arrow goes up to `[2]`, which holds it, and the second closes `[2]`.
  await userEvent.keyboard("{ArrowDown}{ArrowLeft}{ArrowLeft}");
  await vi.waitFor(() => expect(getRows().slice(2)).toEqual(["Points (2)", "[1]1.0", "[2]"]));
});

describe("editing", () => {
  const outdated = "The data has changed meanwhile. Press Enter to save this value, or Escape to see the current one";
  // A click this close to the corner hits the label and not the value, so it puts the focus on the
  // row without opening an editor. `Enter` then opens one, or moves the focus into the one that is
  // open already.
  const startEdit = async (name: string) => {
    await page.getByRole("treeitem", { name: new RegExp(`^${name}`) }).click({ position: { x: 9, y: 9 } });
    await userEvent.keyboard("{Enter}");
  };

  test("saves what people type, and shows it until the new data comes", async () => {
    // As long as this is pending, the grid is saving, which gives the test time for the second
    // `Enter` and for the progress bar.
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
    // The provider still has 3.5 here, so 4.25 can come only from the edit. The later data says
    // 4.3 rather than 4.25 so that the two can be told apart.
    await expect.element(page.getByText("4.25")).toBeVisible();
    await vi.waitFor(() => expect(document.activeElement?.textContent, "the focus is back").toContain("Height"));
    dataProvider.change({ Dimensions: [dimensions[0], createRecord("Height", 4.3)] });
    await expect.element(page.getByText("4.3")).toBeVisible();
  });

  test("leaves people where they are, however long the new data takes", async () => {
    const { dataProvider } = await show({ Dimensions: dimensions }, { onPropertyUpdated: async () => true });
    await startEdit("Height");
    // The data is read before `getData` is replaced, and handed over later. Until then the reload
    // that the event sets off stays unfinished, and the focus has to last through it.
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
    // The category and 13 properties take 36 + 13 × 28 = 400 pixels, the height of the box. Once
    // the message makes the last row higher, it is in view only if the list scrolls.
    const { dataProvider } = await show({ Names: [...others, createRecord("Label", "Wall")] }, { onPropertyUpdated });
    await startEdit("Label");
    await userEvent.keyboard("Roof{Enter}");
    await expect.element(page.getByRole("alert")).toHaveTextContent("Ines is changing it");
    await expect.element(page.getByRole("alert")).toBeInViewport({ ratio: 0.9 });
    // Once people have what Ines has made of it, they can save theirs.
    dataProvider.change({ Names: [createRecord("Other 0", "new"), ...others.slice(1), createRecord("Label", "Door")] });
    // This row shows that the new data has been drawn. Without that wait, the checks below could
    // pass on the old data and wouldn't prove that `Roof` outlives the change.
    await expect.element(page.getByText("new")).toBeInTheDocument();
    await expect.element(page.getByRole("textbox")).toHaveValue("Roof");
    await expect.element(page.getByRole("alert")).toHaveTextContent(outdated);
    await userEvent.click(page.getByRole("textbox"));
    await userEvent.keyboard("{Enter}");
    // The second try is rejected as well, so the edit is still there for `Escape` to drop, after
    // which the row shows the current value.
    await vi.waitFor(() => expect(onPropertyUpdated).toHaveBeenCalledTimes(2));
    await userEvent.keyboard("{Escape}");
    await expect.element(page.getByText("Door")).toBeVisible();
    const row = page.getByRole("treeitem", { name: /^Label/ }).element();
    await vi.waitFor(() => expect(row.getBoundingClientRect().height, "the row is as low as before").toBe(28));
  });

  test("lets people save or drop from the row what couldn't be saved, and takes no focus for it", async () => {
    const onPropertyUpdated = vi.fn(() => Promise.reject(new Error("Ines is changing it")));
    const props = { onPropertyUpdated, subject: "wall" };
    const { dataProvider } = await show({ Dimensions: dimensions }, props);
    await startEdit("Height");
    await userEvent.keyboard("4{Enter}");
    await expect.element(page.getByRole("alert")).toHaveTextContent("Ines is changing it");
    // As where a dialog has closed.
    (document.activeElement as HTMLElement).blur();
    dataProvider.change({ Dimensions: [createRecord("Length", 7.5), dimensions[1]] });
    await expect.element(page.getByRole("alert")).toHaveTextContent(outdated);
    // New data may change the message, but it must not pull the focus into the grid when people
    // have left it.
    expect(document.activeElement).toBe(document.body);
    // Forgets the call that failed, so that the count below is of the save from the reopened
    // editor alone.
    onPropertyUpdated.mockClear();
    await startEdit("Height");
    await userEvent.keyboard("{Enter}");
    await vi.waitFor(() => expect(onPropertyUpdated).toHaveBeenCalledOnce());
    // The click leaves the focus on the row and outside the editor, so `Escape` has to work from
    // there too.
    await page.getByRole("treeitem", { name: /^Height/ }).click({ position: { x: 9, y: 9 } });
    await userEvent.keyboard("{Escape}");
    await expect.element(page.getByRole("textbox")).not.toBeInTheDocument();
  });

  // No `subject` is given, so other data may be of something else and ends an edit. The first
  // change follows a save and counts as its result, which leaves the 4 in Height alone. No save
  // precedes the second change, so it closes the editor.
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

  test("goes on while the data changes, as long as the subject is the same, and tells of another value", async () => {
    const props = { onPropertyUpdated: vi.fn(async () => true), subject: "wall" };
    const { dataProvider } = await show({ Dimensions: dimensions }, props);
    await startEdit("Length");
    await userEvent.keyboard("7{Enter}");
    const saved = createRecord("Length", 7);
    dataProvider.change({ Dimensions: [saved, dimensions[1]] });
    await startEdit("Height");
    await userEvent.keyboard("4");
    // A change may be announced more than once.
    dataProvider.change({ Dimensions: [createRecord("Length", 8), createRecord("Height", 3.5)] });
    await expect.element(page.getByText("8.0")).toBeVisible();
    await expect.element(page.getByRole("textbox")).toHaveValue("4");
    expect(page.getByRole("alert").elements()).toEqual([]);
    dataProvider.change({ Dimensions: [saved, createRecord("Height", 5)] });
    await expect.element(page.getByRole("alert")).toMatchTextContent("The data has changed meanwhile");
    await userEvent.keyboard("{Enter}");
    // The first call saved Length. The second shows that `Enter` saves the typed 4 even after the
    // message about the other value.
    await vi.waitFor(() => expect(props.onPropertyUpdated).toHaveBeenCalledTimes(2));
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
    // The save fails only now, when the grid has both the data and the subject of the door. The
    // failure belongs to the wall and must not open an editor here.
    reject(new Error("Ines is changing it"));
    await vi.waitFor(() => expect(getRows()).toEqual(["Dimensions", "Length2.0"]));
    // Waits until the rejection has been delivered, so that handlers attached earlier have had
    // their turn; the check that follows could otherwise come too soon. The empty handler keeps
    // the expected error from failing the test.
    await promise.catch(() => {});
    expect(page.getByRole("textbox").elements()).toEqual([]);
  });

  test("doesn't begin in what is still shown of the element before", async () => {
    const props = { onPropertyUpdated: async () => true };
    const { dataProvider, update } = await show(
      { Names: [createRecord("Label", "Wall")] },
      { ...props, subject: "wall" },
    );
    const loaded = Promise.withResolvers<void>();
    // Taken before the spy replaces the method, since the mock needs the real one once `loaded`
    // resolves. Until then the grid has the subject `door` but still shows `Wall`.
    const getData = dataProvider.getData.bind(dataProvider);
    vi.spyOn(dataProvider, "getData").mockImplementation(() => loaded.promise.then(getData));
    dataProvider.change({ Names: [createRecord("Label", "Door")] });
    await update({ ...props, subject: "door" });
    // At once: on a busy machine, the sign that data is loading would cover it by the time of a real click.
    (page.getByText("Wall").element() as HTMLElement).click();
    loaded.resolve();
    // If the click on `Wall` had begun an edit, the textbox would hold that text. This one has to
    // open an editor with the new value.
    await page.getByText("Door").click();
    await expect.element(page.getByRole("textbox")).toHaveValue("Door");
  });

  test("only what can be changed", async () => {
    const key = { className: "FundoCore:Model", id: "0x1" };
    const records = [
      createRecord("Fixed", "a", { isReadonly: true }),
      createRecord("Model", key, { typename: "navigation" }),
    ];
    // With `onPropertyUpdated` given, the grid as a whole is editable, so it is the records that
    // rule out an editor: one is readonly, the other has the type `navigation`.
    await show({ Element: records }, { onPropertyUpdated: async () => true });
    for (const name of ["Fixed", "Model"]) await startEdit(name);
    expect(page.getByRole("textbox").elements()).toEqual([]);
  });
});

test("narrow grids have values below their labels", async () => {
  // These widths lie on both sides of the default limit of 300, which itself counts as wide
  // enough: 299 gives rows of 48 pixels, 300 gives rows of 28.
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
    // A row whose content is higher than itself would cut the point off. Near fits the usual 28
    // pixels, while Far needs another line and gets 44.
    expect(listPoints().filter((row) => row.scrollHeight > row.clientHeight)).toEqual([]);
    expect(listPoints().map((row) => row.clientHeight)).toEqual([28, 44]);
  });
});

test("rows stay as high as their values when people resize the grid and select something else", async () => {
  const describeWall = (lines: number) => ({
    Wall: [
      createRecord("Notes", Array.from({ length: lines }, (_, i) => `${i} is a line with several words`).join("\n")),
      createRecord("Origin", { x: 1234567.8, y: 2345678.9, z: 3456789.1 }, { typename: "point3d" }),
      createRecord("Height", 3),
    ],
  });
  const { dataProvider, update } = await show(describeWall(4), { width: 500 });
  await page.getByRole("button", { name: "Show more" }).click();
  const moveBorder = async () => {
    page.getByRole("separator").element().focus();
    await userEvent.keyboard("{ArrowRight>12}");
  };
  // The steps run in this order, and each starts from what the ones before have left: the text is
  // still open when the grid gets narrow, and the border is still moved when the other walls come.
  const steps: Readonly<Record<string, () => unknown>> = {
    "the text is open": () => {},
    "the grid is narrow": () => update({ width: 310 }),
    "values have little room": moveBorder,
    "another wall has more lines": () => dataProvider.change(describeWall(8)),
    "the next one has a single line": () => dataProvider.change(describeWall(1)),
  };
  for (const [name, step] of Object.entries(steps)) {
    await step();
    await vi.waitFor(() => {
      const rows = page.getByRole("treeitem").elements().slice(1);
      const values = rows.map((row) => row.querySelector<HTMLElement>(".components-property-record-value > *"));
      // A row is 4 pixels higher than its value, but at least 28: a value of 40 pixels needs a row
      // of 44, and one of 20 gets 28. The name of the step goes along to tell which one failed.
      expect(
        rows.map((row) => row.clientHeight),
        name,
      ).toEqual(values.map((value) => Math.max(28, (value?.offsetHeight ?? 0) + 4)));
    });
  }
});

test("the border of the columns stays with them while there is none", async () => {
  const { update } = await show({ Dimensions: dimensions }, { width: 500 });
  page.getByRole("separator").element().focus();
  await userEvent.keyboard("{ArrowRight>5}");
  const border = page.getByRole("separator").element().getBoundingClientRect().x;
  // Below 300 pixels the border isn't drawn, and state of its own would be lost with it. The place
  // that people chose has to outlast it, for which the grid holds `chosenRatio`.
  await update({ width: 200 });
  await expect.element(page.getByRole("separator")).not.toBeInTheDocument();
  await update({ width: 500 });
  await vi.waitFor(() => expect(page.getByRole("separator").element().getBoundingClientRect().x).toBe(border));
});

test("the menu of a property opens by key too, and leaves that of a text to its editor", async () => {
  const onPropertyContextMenu = vi.fn();
  await show({ Dimensions: dimensions }, { onPropertyContextMenu, onPropertyUpdated: async () => true });
  await page.getByRole("treeitem", { name: /^Height/ }).click({ position: { x: 9, y: 9 } });
  await userEvent.keyboard("{ContextMenu}");
  await vi.waitFor(() =>
    expect(onPropertyContextMenu).toHaveBeenCalledExactlyOnceWith(dimensions[1], expect.anything()),
  );
  await userEvent.keyboard("{Enter}");
  await page.getByRole("textbox").click({ button: "right" });
  // Still the one call from the key: the right click in the textbox must not reach the handler of
  // the grid.
  expect(onPropertyContextMenu).toHaveBeenCalledOnce();
});

test("an app draws a category, which is as high as its content", async () => {
  // A manager of its own keeps the `map` renderer out of the default one, which other grids share.
  // A name can be added once; adding it again throws unless an override is asked for.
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
  // The first row consists of its header of 36 pixels and the content of 120, so the next one
  // starts 156 below it. The click at a height of 20 hits the header and closes the category,
  // which leaves 36.
  await vi.waitFor(() => expect(getTops()[1] - getTops()[0]).toBe(36 + 120));
  await page
    .getByRole("treeitem")
    .first()
    .click({ position: { x: 20, y: 20 } });
  await vi.waitFor(() => expect(getTops()[1] - getTops()[0]).toBe(36));
});
/**
 * The test above can use this constant although it is declared later, because its body runs after
 * the module has been evaluated.
 */
const MapContent = () => <div style={{ height: 120 }} />;

test("thousands of properties draw a few rows, and scroll to what people have found", async () => {
  const records = Object.fromEntries(
    Array.from({ length: 200 }, (_, c) => [
      `C${c}`,
      Array.from({ length: 50 }, (_, p) => createRecord(`P${c}.${p}`, p)),
    ]),
  );
  const { update } = await show(records);
  // The box has room for about 14 rows of 28 pixels; the limit leaves space for those drawn beyond
  // its edges.
  expect(getRows().length).toBeLessThan(50);
  // Category c starts at index 51 × c, so this property is at 7,650 + 1 + 7 = 7,658, far from what
  // is drawn at first. It comes into view only if the grid scrolls by index, without needing the
  // row in the DOM.
  const activeHighlight = { highlightedItemIdentifier: "P150.7", highlightIndex: 0 };
  await update({ highlight: { highlightedText: "p150", activeHighlight } });
  await expect.element(page.getByRole("treeitem", { name: /^P150.7:/ })).toBeVisible();
  // The lower-case `p150` also has to match labels such as `P150.7`, so the rows around the found
  // one are marked as well.
  expect(page.getByRole("mark").elements().length).toBeGreaterThan(10);
  expect(document.querySelector(".components-activehighlight")?.parentElement?.textContent).toBe("P150.7");
  expect(getRows().length).toBeLessThan(60);
});

test("screen readers can use a grid, and it is one tab stop", async () => {
  const link = createRecord("Manual", "https://example.com");
  await show({ Dimensions: [...dimensions, link] }, { onPropertyUpdated: async () => true });
  // The parent of the tree is checked, which takes in the border of the columns and the elements
  // before and after the tree.
  const { violations } = await axe.run(page.getByRole("tree").element().parentElement ?? document);
  expect(violations.map(({ id, nodes }) => [id, nodes[0].html])).toEqual([]);
  const focused: (string | null | undefined)[] = [];
  // Three steps forward and two back. The link in the last row must not be a stop of its own, so
  // the third `Tab` already leaves the grid, and the way back comes to a row first.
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
