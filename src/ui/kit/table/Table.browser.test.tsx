/*
 * Drives the table in a browser by keys, clicks and drags, and checks what people and screen
 * readers meet: the order of rows, roles, focus and widths. Each test renders its own table, while
 * the columns and the makers of lamps are shared and never changed. The steps of a test build on
 * the state and the focus left by those before them, so they can't be reordered. Results that may
 * take a moment, like filtering or scrolling, are waited for.
 */
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import type { Column } from "./Column.ts";
import { TextFilter } from "./filterForms.tsx";
import { Table } from "./Table.tsx";

interface Lamp {
  readonly name: string;
  readonly power: number;
  readonly bulbs?: readonly Lamp[];
}
const columns: readonly Column<Lamp>[] = [
  { id: "name", header: "Name", filterForm: (form) => <TextFilter {...form} /> },
  { id: "power", header: "Power", width: 120 },
];
const getBulbs = ({ bulbs }: Lamp) => bulbs;
/**
 * Powers go up by 7 and start again below 100: 0, 7, 14, and 5 for Lamp 16. In the short lists
 * used here only Lamp 1 has a power of 0.
 */
const createLamps = (count: number): readonly Lamp[] =>
  Array.from({ length: count }, (_, i) => ({ name: `Lamp ${i + 1}`, power: (i * 7) % 100 }));

/**
 * Reads the first cut text of each row in the body, in drawn order. For a group that is its whole
 * title with the count, like "Power: 0 2".
 */
const getNames = () =>
  Array.from(
    document.querySelectorAll(".dxu-table-body [role=row]"),
    (row) => row.querySelector(".dxu-cut")?.textContent,
  );

test("rows are sorted, expanded, selected and filtered without a pointer", async () => {
  const onSelect = vi.fn();
  const lamps = [
    {
      name: "Old",
      power: 3,
      bulbs: [
        { name: "Left", power: 1 },
        { name: "Right", power: 2 },
      ],
    },
    { name: "New", power: 1 },
  ];
  const screen = await render(
    <Table
      aria-label="Lamps"
      columns={columns}
      data={lamps}
      getSubRows={getBulbs}
      isSortable
      isSelectable
      onSelect={onSelect}
    />,
    { wrapper: ThemeProvider },
  );
  // Focuses the first match directly and sends the key to it. The key decides the role: Space is
  // for checkboxes, any other key for buttons.
  const press = async (name: string, key: string) => {
    (
      screen
        .getByRole(key === " " ? "checkbox" : "button", { name })
        .first()
        .element() as HTMLElement
    ).focus();
    // Named keys stand in braces, while a space is typed as it is.
    await userEvent.keyboard(key === " " ? " " : `{${key}}`);
  };
  await press("Power", "Enter");
  // Ascending by power: New has 1, Old has 3.
  expect(getNames()).toEqual(["New", "Old"]);
  const header = screen.getByRole("columnheader", { name: "Power" });
  await expect.element(header).toHaveAttribute("aria-sort", "ascending");
  // The button still has the focus, so these are its second and third press: descending, then
  // unsorted.
  await userEvent.keyboard("{Enter}{Enter}");
  // A third press ends it.
  await expect.element(header).not.toHaveAttribute("aria-sort");
  // Ascending once more, which the order of names below relies on.
  await userEvent.keyboard("{Enter}");
  await press("Toggle sub row", "Enter");
  // Only Old has bulbs, so the first expander is its own. They follow their parent and aren't
  // sorted in among the lamps.
  expect(getNames()).toEqual(["New", "Old", "Left", "Right"]);
  (screen.getByRole("row", { name: /Old/ }).getByRole("checkbox").element() as HTMLElement).focus();
  await userEvent.keyboard(" ");
  // Sub-rows are selected with their parent by default, and onSelect gets the whole selection, not
  // just the change.
  expect(onSelect.mock.lastCall?.[0].map(({ name }: Lamp) => name)).toEqual(["Old", "Left", "Right"]);
  // The label is made of the button's text and the column's header. The typed word then reaches
  // the field without a click, so opening the form has to move the focus there.
  await press("Filter: Name", "Enter");
  await userEvent.keyboard("left{Enter}");
  // Old doesn't match but stays as the parent of Left. New and Right are gone, and the case of
  // letters makes no difference.
  await vi.waitFor(() => expect(getNames()).toEqual(["Old", "Left"]));
});

test("rows are grouped by the values of a column, page by page", async () => {
  // The powers become 0, 1, 2, 0, 1: Lamps 1 and 4 share a group, as do 2 and 5, and Lamp 3 is
  // alone.
  const lamps = createLamps(5).map((lamp, index) => ({ ...lamp, power: index % 3 }));
  const screen = await render(
    <Table aria-label="Lamps" columns={columns} data={lamps} isGroupable isSelectable pageSize={2} />,
    { wrapper: ThemeProvider },
  );
  expect(getNames()).toEqual(["Lamp 1", "Lamp 2"]);
  (screen.getByRole("button", { name: "Group by: Power" }).element() as HTMLElement).focus();
  await userEvent.keyboard("{Enter}");
  // A page now holds two groups instead of two lamps.
  expect(getNames()).toEqual(["Power: 0 2", "Power: 1 2"]);
  const [first] = screen.getByRole("button", { name: "Toggle sub row" }).all();
  (first.element() as HTMLElement).focus();
  await userEvent.keyboard("{Enter}");
  // The rows of an opened group don't count towards the page size: four rows are shown although it
  // is 2, and the second group isn't pushed to the next page.
  expect(getNames()).toEqual(["Power: 0 2", "Lamp 1", "Lamp 4", "Power: 1 2"]);
  await screen
    .getByRole("row", { name: /Power: 0/ })
    .getByRole("checkbox")
    .click();
  // The checkbox of a group selects the rows in it.
  await expect.element(screen.getByRole("row", { name: /Lamp 4/ })).toHaveAttribute("aria-selected", "true");
  await screen.getByRole("button", { name: "Next page" }).click();
  expect(getNames()).toEqual(["Power: 2 1"]);
  await screen.getByRole("button", { name: "Filter: Name" }).click();
  await userEvent.keyboard("lamp{Enter}");
  // All lamps match the word, so the groups remain and only the page changes, from the second back
  // to the first.
  await vi.waitFor(() => expect(getNames()[0], "what was found begins on the first page").toBe("Power: 0 2"));
});

test("one row is chosen by keys, and the rows are one tab stop", async () => {
  const onSelect = vi.fn();
  await render(
    <Table columns={columns} data={createLamps(3)} isSelectable selectionMode="single" onSelect={onSelect} />,
    { wrapper: ThemeProvider },
  );
  // Past the filter of a column.
  await userEvent.keyboard("{Tab}{Tab}{ArrowDown}{Enter}");
  // The second Tab lands on the first row, the arrow goes to Lamp 2, and Enter presses it.
  expect(onSelect.mock.lastCall?.[0].map(({ name }: Lamp) => name)).toEqual(["Lamp 2"]);
  await userEvent.keyboard("{Tab}");
  expect(document.activeElement?.role).not.toBe("row");
});

test("all rows but the disabled ones are selected at once, and none at the next press", async () => {
  const onSelect = vi.fn();
  // True for Lamp 1 alone among the three.
  const isOff = ({ power }: Lamp) => power === 0;
  const screen = await render(
    <Table columns={columns} data={createLamps(3)} isSelectable isRowDisabled={isOff} onSelect={onSelect} />,
    { wrapper: ThemeProvider },
  );
  // The first checkbox is the one in the header.
  const all = screen.getByRole("checkbox").first();
  await all.click();
  expect(onSelect.mock.lastCall?.[0]).toHaveLength(2);
  // Counts as checked although Lamp 1 isn't selected, since disabled rows are left out.
  await expect.element(all).toBeChecked();
  // The row is marked as disabled; force skips the wait for an element that is ready to be
  // clicked.
  await screen.getByText("Lamp 1", { exact: true }).click({ force: true });
  // The one call is that of the header's checkbox above.
  expect(onSelect, "a press on a disabled row does nothing").toHaveBeenCalledOnce();
  await all.click();
  expect(onSelect.mock.lastCall?.[0]).toEqual([]);
});

test("of 100,000 rows only those in view are drawn, and any can be scrolled to", async () => {
  await page.viewport(900, 700);
  const lamps = createLamps(100_000);
  // Each call with a function passes a new one, which makes the table scroll.
  const table = (scrollToRow?: () => number) => (
    <Table
      aria-label="Lamps"
      columns={columns}
      data={lamps}
      enableVirtualization
      isSelectable
      selectionMode="single"
      scrollToRow={scrollToRow}
      style={{ height: 500 }}
    />
  );
  const screen = await render(table(), { wrapper: ThemeProvider });
  await expect.element(screen.getByText("Lamp 1", { exact: true })).toBeVisible();
  // The index counts from 0, so this is Lamp 99999.
  await screen.rerender(table(() => 99_998));
  await expect.element(screen.getByText("Lamp 99999", { exact: true })).toBeInViewport();
  // At 40 pixels a row, 500 pixels hold about 13; the limit leaves room for rows drawn beyond the
  // view.
  expect(getNames().length).toBeLessThan(60);

  const getFocused = () => document.activeElement?.querySelector(".dxu-cut")?.textContent;
  await screen.getByText("Lamp 99999", { exact: true }).click();
  // The first row isn't drawn at this point. It has to be scrolled to before it can take the
  // focus, hence the waiting.
  await userEvent.keyboard("{Home}");
  await vi.waitFor(() => expect(getFocused()).toBe("Lamp 1"));
  await userEvent.keyboard("{End}");
  await vi.waitFor(() => expect(getFocused()).toBe("Lamp 100000"));
  // Scrolls without moving the focus, which stays on Lamp 100000 far below. If that row were
  // removed, the focus would be lost and ArrowUp would have nowhere to start from.
  document.querySelector(".dxu-table-scroller")?.scrollTo(0, 0);
  await expect.element(screen.getByText("Lamp 1", { exact: true })).toBeInViewport();
  await userEvent.keyboard("{ArrowUp}");
  await vi.waitFor(() => expect(getFocused(), "the row in use stays, though out of sight").toBe("Lamp 99999"));
});

test("a column gives its neighbour what it loses, and columns change places by keys", async () => {
  await page.viewport(900, 700);
  const screen = await render(
    <div style={{ width: 600 }}>
      <Table aria-label="Lamps" columns={columns} data={createLamps(2)} isResizable isSortable enableColumnReordering />
    </div>,
    { wrapper: ThemeProvider },
  );
  const getWidths = () =>
    screen
      .getByRole("columnheader")
      .elements()
      .map((header) => Math.round(header.getBoundingClientRect().width));
  const before = getWidths();
  (screen.getByRole("separator").element() as HTMLElement).focus();
  await userEvent.keyboard("{ArrowLeft}{ArrowLeft}");
  // Plain arrows are enough while the border has the focus. Two presses of 10 pixels move 20 from
  // Name to Power, and the sum stays the same.
  expect(getWidths()).toEqual([before[0] - 20, before[1] + 20]);
  await userEvent.dragAndDrop(screen.getByRole("separator"), screen.getByText("Lamp 1"), {
    targetPosition: { x: 0, y: 0 },
  });
  // The pointer goes far beyond the narrowest width, and the column stops at 80 instead of keeping
  // its last width above it.
  expect(getWidths()[0], "a quick pointer takes it to its limit").toBe(80);
  (screen.getByRole("button", { name: "Power" }).element() as HTMLElement).focus();
  // The key bubbles from the sort button to the header, which moves Power one place to the left.
  await userEvent.keyboard("{Alt>}{ArrowLeft}{/Alt}");
  expect(
    screen
      .getByRole("columnheader")
      .elements()
      .map(({ textContent }) => textContent),
  ).toEqual(["Power", "Name"]);
});

test("the Tab key stops once at the header, whose columns the arrow keys go through", async () => {
  const onSort = vi.fn();
  const lamps = (
    <Table aria-label="Lamps" columns={columns} data={createLamps(2)} isSortable isResizable onSort={onSort} />
  );
  const screen = await render(
    <>
      {lamps}
      <button type="button">Next</button>
    </>,
    { wrapper: ThemeProvider },
  );
  // For a button inside a header this gives the button's own text, as closest begins with the
  // element itself.
  const getFocused = () => document.activeElement?.closest("[role=columnheader], button")?.textContent;
  await userEvent.keyboard("{Tab}{ArrowRight}{ArrowRight}");
  // The first arrow goes to the filter button of Name, the second to Power: the border between
  // them is no stop.
  expect(getFocused()).toBe("Power");
  await userEvent.keyboard("{Home}");
  const width = () => screen.getByRole("columnheader").first().element().getBoundingClientRect().width;
  const before = width();
  await userEvent.keyboard("{Shift>}{ArrowLeft}{/Shift}");
  // Allows for less than half a pixel of difference, as widths may be fractions.
  expect(width()).toBeCloseTo(before - 10, 0);
  await userEvent.keyboard("{Tab}");
  // Rows that can't be pressed are no tab stop, so the button comes right after the header.
  expect(getFocused()).toBe("Next");
});

// With several rows selectable, it is onRowClick that makes the rows focusable here.
test("the Tab key goes from one row on behind the table, past the boxes of the others", async () => {
  await render(
    <>
      <Table
        aria-label="Lamps"
        columns={columns}
        data={createLamps(4)}
        isSortable
        isSelectable
        selectionMode="multi"
        onRowClick={() => {}}
      />
      <button type="button">Next</button>
    </>,
    { wrapper: ThemeProvider },
  );
  // A checkbox has no text, so its label is preferred where there is one.
  const getFocused = () => document.activeElement?.ariaLabel ?? document.activeElement?.textContent;
  await userEvent.keyboard("{Tab}{Tab}{ArrowDown}");
  expect(getFocused()).toContain("Lamp 2");
  await userEvent.keyboard("{Tab}");
  expect(document.activeElement?.closest("[role=row]")?.textContent, "its own box").toContain("Lamp 2");
  await userEvent.keyboard("{Tab}");
  // The boxes of Lamps 3 and 4 come later in the document, yet the Tab key doesn't stop at them.
  expect(getFocused()).toBe("Next");
});
