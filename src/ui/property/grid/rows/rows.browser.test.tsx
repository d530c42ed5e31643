/*
 * Renders property values in a browser and checks what the page then shows: texts, links, dialogs,
 * favourites and contents to choose from. The value tests hand a record and sometimes a container
 * type to the shared `renderers`, then read the DOM. `points` serves several tests, so none of
 * them may change it. The last test needs no page, as it checks plain arithmetic.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { Orientation } from "#ui/kit/frame/ElementSeparator.tsx";
import { FavoritePropertiesRenderer } from "#ui/property/grid/FavoritePropertyList.tsx";
import { SelectableContent, type SelectableContentDefinition } from "#ui/property/grid/SelectableContent.tsx";
import { PropertyContainerType } from "#ui/property/render/PropertyValueRenderer.ts";
import { PropertyValueRendererManager } from "#ui/property/render/PropertyValueRendererManager.ts";
import { createArray, createData, createRecord, createStruct } from "#ui/property/testing/createTestData.ts";
import { getLabelOffset } from "./getLabelOffset.ts";

const renderers = PropertyValueRendererManager.defaultManager;
const { Table, Tree, PropertyPane } = PropertyContainerType;
const points = createArray("Points", [createRecord("", "a"), createRecord("", "b")]);
const qd = "qd://files.example.com:plans/north/";

// The same array reads differently by container: the tree gives its length, the property pane
// nothing at all. An empty array has no number between its brackets. A merged record shows the
// marker for differing values instead of its 3, while the unmerged one gets a decimal.
test.each<[text: string, record: PropertyRecord, containerType: PropertyContainerType | undefined]>([
  ["string[2]", points, Tree],
  ["string[]", createArray("None", []), undefined],
  ["[]", createArray("None", []), Table],
  ["", points, PropertyPane],
  ["{Struct}", createStruct("Address", []), Tree],
  ["≠ Differs", createRecord("Length", 3, { isMerged: true }), PropertyPane],
  ["3.0", createRecord("Length", 3), PropertyPane],
])("a value is shown as %s", async (text, record, containerType) => {
  const { container } = await render(renderers.render(record, { containerType }));
  expect(container.textContent).toBe(text);
});

test("links lead where they say, and a row around hears nothing of it", async () => {
  const onClick = vi.fn();
  const text = "See https://example.com/a, or www.example.com";
  await render(
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: it only listens
    <div onClick={onClick}>
      {renderers.render(PropertyRecord.fromString(text))}
      {renderers.render(PropertyRecord.fromString(qd))}
    </div>,
  );
  const links = page.getByRole("link").elements() as HTMLAnchorElement[];
  expect(links.map((link) => link.getAttribute("href"))).toEqual([
    "https://example.com/a",
    "http://www.example.com",
    "qd:files.example.com:plans/north/",
  ]);
  // Without this the browser would follow the link and leave the page that the test runs in.
  links[0].addEventListener("click", (event) => event.preventDefault());
  await userEvent.click(links[0]);
  expect(onClick).not.toHaveBeenCalled();
});

test("a matcher may find links in any order, but not twice", async () => {
  const record = PropertyRecord.fromString("ab cd ef");
  // Ends are exclusive: 6 to 8 is "ef" and 0 to 2 is "ab". The later one comes first here, yet the
  // text has to come out in its own order, with no part lost or doubled.
  record.links = {
    onClick: () => {},
    matcher: () => [
      { start: 6, end: 8 },
      { start: 0, end: 2 },
    ],
  };
  expect((await render(renderers.render(record))).container.textContent).toBe("ab cd ef");
  // Both ranges hold the characters 3 and 4, so drawing them would repeat a part of the text.
  record.links = {
    onClick: () => {},
    matcher: () => [
      { start: 0, end: 5 },
      { start: 3, end: 8 },
    ],
  };
  // React also logs what is thrown while rendering, which would clutter the output of an expected
  // failure.
  vi.spyOn(console, "error").mockReturnValue();
  await expect(render(renderers.render(record))).rejects.toThrow("overlapping");
  vi.restoreAllMocks();
});

test("what is in a value opens in a dialog from a table", async () => {
  await render(renderers.render(points, { containerType: Table }));
  await page.getByRole("button", { name: "string[2]" }).click();
  await expect.element(page.getByRole("dialog")).toMatchTextContent('Array of type "string"');
  // Items are labelled from one, so the second one, "b", has the label [2].
  await expect.element(page.getByRole("dialog")).toMatchTextContent("[2]b");
});

test("favourites are drawn into an element of their own", async () => {
  const renderer = new FavoritePropertiesRenderer();
  expect(renderer.hasFavorites(createData({ Other: [] }))).toBe(false);
  const data = createData({ Favorite: [createStruct("Address", [createRecord("Town", "Ulm")])] });
  const favorites = renderer.renderFavorites(data);
  // Registered before the element is attached, so that it leaves the page even when a later step
  // fails. `render` didn't put it there and so won't clean it up.
  onTestFinished(() => favorites.remove());
  document.body.append(favorites);
  // The struct starts closed; its member can be seen once its label is pressed.
  await page.getByRole("button", { name: "Address" }).click();
  await expect.element(page.getByText("Ulm")).toBeVisible();
});

test("one of several contents is shown", async () => {
  const contents: SelectableContentDefinition[] = ["List", "Map"].map((label) => ({
    id: label,
    label,
    // An `output` element has the implicit role "status", by which the test finds the content
    // shown.
    render: () => <output>{`The ${label}`}</output>,
  }));
  // No content has this id, so the first one is expected in its place.
  await render(<SelectableContent defaultSelectedContentId="gone">{contents}</SelectableContent>);
  await expect.element(page.getByRole("status")).toHaveTextContent("The List");
  // Tab reaches the control, Enter opens it, the arrow goes from List to Map, and the second Enter
  // picks that.
  await userEvent.keyboard("{Tab}{Enter}{ArrowDown}{Enter}");
  await expect.element(page.getByRole("status")).toHaveTextContent("The Map");
});

test("nested labels keep their least width beside a value", () => {
  expect(getLabelOffset(2)).toBe(32);
  // Four levels ask for 64 pixels, but the label column has 200 * 0.5 = 100, and keeping 60 of
  // them leaves 40.
  expect(getLabelOffset(4, Orientation.Horizontal, 200, 0.5, 60)).toBe(40);
  // A label above its value doesn't share the width, so it gets the full 4 * 16.
  expect(getLabelOffset(4, Orientation.Vertical, 200, 0.5, 60)).toBe(64);
});
