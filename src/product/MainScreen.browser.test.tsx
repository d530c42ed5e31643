import axe from "axe-core";
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { LogLevel } from "#core/logging/LogLevel.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { SelectionSet } from "#frontend/connection/SelectionSet.ts";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { PropertyDataChangeEvent } from "#ui/property/grid/PropertyData.ts";
import { createData, createRecord } from "#ui/property/testing/createTestData.ts";
import type { HostView, LogRecord } from "./host/useHost.ts";
import { MainScreen } from "./MainScreen.tsx";
import type { ModelContents } from "./model/ModelContents.ts";
import type { ModelView } from "./model/useModel.ts";
import { loadTexts } from "./texts.ts";
import "./page.css";

const createRecords = (count: number, message = "A lamp was lit"): LogRecord[] =>
  Array.from({ length: count }, (_, i) => ({ number: i + 1, level: LogLevel.Info, category: "Lamps", message }));

beforeAll(async () => {
  await loadTexts("en", async (language, namespace) => (await fetch(`/locales/${language}/${namespace}.json`)).json());
  await VarnixApp.startup({ noRender: true });
});
afterAll(() => VarnixApp.shutdown());

interface Actions {
  readonly onReload?: () => void;
  readonly onRetry?: () => void;
}

const createScreen = (host: Partial<HostView>, model: Partial<ModelView> = {}, actions: Actions = {}) => (
  <ThemeProvider style={{ height: "100vh" }}>
    <MainScreen
      host={{ logRecords: [], ...host }}
      model={{ fileName: "Street.qvf", onRetry: actions.onRetry ?? (() => {}), ...model }}
      onReload={actions.onReload ?? (() => {})}
    />
  </ThemeProvider>
);

/** A street of so many lamps. */
function createStreet(elementCount: number, name = "Lamp"): ModelContents {
  const describeLamp = (number: number) => ({
    id: `0x${number.toString(16)}`,
    name: `${name} ${number}`,
    className: "Lamp",
  });
  // Nothing in the lists asks the selection for its connection.
  const selection = new SelectionSet(undefined as never);
  const onDataChanged = new PropertyDataChangeEvent();
  selection.onChanged.addListener(() => onDataChanged.raiseEvent());
  return {
    name: "Street",
    selection,
    properties: {
      onDataChanged,
      getData: async () =>
        createData({ Lamp: [createRecord("Number", `No. ${Number([...selection.elements].at(-1))}`)] }),
    },
    locate: async (id) => ({ element: describeLamp(Number(id)), model: "0x1", index: Number(id) - 1 }),
    models: [{ id: "0x1", name: "Lamps", elementCount }],
    readElements: vi.fn(async (_model, offset: number, count: number) =>
      Array.from({ length: Math.min(count, elementCount - offset) }, (_, i) => describeLamp(offset + i + 1)),
    ),
  };
}

test.each([
  ["the backend fails", { backendFailure: "Out of memory" }, "The backend doesn’t answer"],
  ["the root fails", { rootFailure: "Out of memory" }, "The root process doesn’t answer"],
  ["both are gone", { rootFailure: "Gone", backendFailure: "Gone" }, "Lumaro doesn’t answer"],
])("%s: it says so, and the keyboard reaches the way out", async (_, failures, message) => {
  const onReload = vi.fn();
  const screen = await render(createScreen(failures, { contents: createStreet(3) }, { onReload }));
  await expect.element(screen.getByRole("alert")).toMatchTextContent(message);
  await userEvent.keyboard("{Tab}{Enter}");
  expect(onReload).toHaveBeenCalledOnce();
});

test("a panel is made wider by keys, and has that width the next time", async () => {
  await page.viewport(1200, 700);
  const screen = createScreen({}, { contents: createStreet(3) });
  const getWidth = () => document.querySelector(".nz-standardLayout_leftPanel")?.clientWidth;
  const first = await render(screen, { wrapper: ThemeProvider });
  const border = first.getByRole("separator", { name: /Left panel/ });
  await expect.element(border).toBeVisible();
  const before = getWidth() ?? 0;
  (border.element() as HTMLElement).focus();
  await userEvent.keyboard("{ArrowRight}{ArrowRight}");
  const after = getWidth() ?? 0;
  expect(after).toBeGreaterThan(before + 20);
  await first.unmount();
  await render(screen, { wrapper: ThemeProvider });
  await vi.waitFor(() => expect(getWidth()).toBe(after));
  localStorage.clear();
});

describe("a model", () => {
  test("of 100,000 elements: only what is in view is drawn and read, and the keyboard reaches the last one", async () => {
    await page.viewport(1000, 700);
    const contents = createStreet(100_000);
    const screen = await render(createScreen({}, { contents }));
    await screen.getByRole("option", { name: "Lamp 2 Lamp" }).click();
    await expect.element(screen.getByRole("treeitem", { name: /^Number/ })).toMatchTextContent("No. 2");
    await userEvent.keyboard("{ArrowDown}");
    await expect.element(screen.getByRole("treeitem", { name: /^Number/ })).toMatchTextContent("No. 3");
    await userEvent.keyboard("{End}");
    await expect.element(screen.getByRole("treeitem", { name: /^Number/ })).toMatchTextContent("No. 100000");
    await expect.element(screen.getByRole("option", { name: "Lamp 100000 Lamp" })).toBeInViewport();
    expect(document.activeElement).toBe(screen.getByRole("option", { name: "Lamp 100000 Lamp" }).element());
    expect(screen.getByRole("option").elements().length).toBeLessThan(100);
    expect(contents.readElements).toHaveBeenCalledTimes(2);
  });

  test("lets people select several elements, by Ctrl and Shift, also those that aren't drawn", async () => {
    await page.viewport(1000, 700);
    const contents = createStreet(1000);
    const screen = await render(createScreen({}, { contents }));
    const getSelected = () => [...contents.selection.elements].map(Number).sort((a, b) => a - b);
    const lamp = (number: number) => screen.getByRole("option", { name: `Lamp ${number} Lamp`, exact: true });
    await lamp(2).click();
    await lamp(5).click({ modifiers: ["Control"] });
    expect(getSelected()).toEqual([2, 5]);
    await lamp(5).click({ modifiers: ["Control"] });
    expect(getSelected()).toEqual([2]);
    // The list stays where people are, though the properties show the lamp that is left.
    await expect.element(screen.getByRole("treeitem", { name: /^Number/ })).toMatchTextContent("No. 2");
    expect(document.activeElement).toBe(lamp(5).element());
    await lamp(3).click({ modifiers: ["Shift"] });
    await vi.waitFor(() => expect(getSelected()).toEqual([3, 4, 5]));
    await expect.element(screen.getByRole("heading", { name: "3 elements" })).toBeVisible();
    await userEvent.keyboard("{Shift>}{End}{/Shift}");
    await vi.waitFor(() => expect(getSelected()).toEqual(Array.from({ length: 996 }, (_, i) => i + 5)));
    contents.selection.replace("0x3e7");
    await expect.element(lamp(999)).toBeInViewport();
    await lamp(997).click({ modifiers: ["Shift"] });
    await vi.waitFor(() => expect(getSelected()).toEqual([997, 998, 999]));
  });

  test("that can't be opened says why, and is tried again", async () => {
    const onRetry = vi.fn();
    const screen = await render(createScreen({}, { failure: "The disk is full" }, { onRetry }));
    await expect
      .element(screen.getByRole("alert"))
      .toMatchTextContent("“Street.qvf” can’t be opened: The disk is full");
    await userEvent.keyboard("{Tab}{Enter}");
    expect(onRetry).toHaveBeenCalledOnce();
  });

  test.each([
    ["is being opened", {} as Partial<ModelView>, "Opening the model"],
    ["is empty", { contents: { ...createStreet(0), models: [] } }, "The model is empty"],
    ["has no elements", { contents: createStreet(0) }, "No elements"],
    ["can't be listed", { contents: { ...createStreet(9), readElements: fail } }, "elements can’t be read: Gone"],
    [
      "can't be read",
      { contents: { ...createStreet(9), properties: { onDataChanged: new PropertyDataChangeEvent(), getData: fail } } },
      "properties can’t be read: Gone",
    ],
  ])("that %s: it says so", async (_, model, message) => {
    const screen = await render(createScreen({}, model));
    model.contents?.selection.replace("0x1");
    await expect.element(screen.getByText(message, { exact: false })).toBeVisible();
  });
});

async function fail(): Promise<never> {
  throw new Error("Gone");
}

test("the lists and the properties follow a selection made elsewhere, and no late answer", async () => {
  await page.viewport(1000, 700);
  const contents = createStreet(1000);
  const slow = Promise.withResolvers<void>();
  const { getData, onDataChanged } = contents.properties;
  const getSlowData = async () => {
    const data = getData();
    if (contents.selection.has("0x2")) await slow.promise;
    return data;
  };
  const held = { ...contents, properties: { onDataChanged, getData: getSlowData } };
  const screen = await render(createScreen({}, { contents: held }));
  held.selection.replace("0x2");
  await expect.element(screen.getByRole("option", { selected: true })).toMatchTextContent("Lamp 2");
  held.selection.replace("0x384");
  await expect.element(screen.getByRole("treeitem", { name: /^Number/ })).toMatchTextContent("No. 900");
  await expect.element(screen.getByRole("option", { name: "Lamp 900 Lamp" })).toBeInViewport();
  slow.resolve();
  await slow.promise;
  await expect.element(screen.getByRole("treeitem", { name: /^Number/ })).toMatchTextContent("No. 900");
  held.selection.emptyAll();
  await expect.element(screen.getByText("Click an element,", { exact: false })).toBeVisible();
});

test("the log follows its end, and leaves a reader in peace who has scrolled up", async () => {
  await page.viewport(1000, 700);
  const screen = await render(createScreen({ logRecords: createRecords(50) }));
  await screen.getByRole("button", { name: "Log" }).click();
  const list = screen.getByRole("region", { name: "Log" }).getByRole("list").element();
  const scroller = list.parentElement as HTMLElement;
  const getTop = (number: number): number => list.children[number - 1].getBoundingClientRect().top;
  const bottom = scroller.getBoundingClientRect().bottom;
  expect(getTop(50)).toBeLessThan(bottom);

  await screen.rerender(createScreen({ logRecords: createRecords(60) }));
  expect(getTop(60)).toBeLessThan(bottom);

  scroller.scrollBy(0, -500);
  const top = getTop(30);
  await screen.rerender(createScreen({ logRecords: createRecords(70) }));
  await vi.waitFor(() => expect(getTop(30)).toBeCloseTo(top, 0));
});

test.each([360, 1000])("nothing is wider than a window of %i pixels, however long its words are", async (width) => {
  await page.viewport(width, 700);
  const word = "lamp".repeat(100);
  const root = { title: word, profileName: word, environment: "production", logLevel: "Info" } as const;
  const host = { root, rootFailure: word, logRecords: createRecords(3, word) };
  const screen = await render(createScreen(host, { contents: createStreet(3, word), failure: word }));
  const status = screen.getByRole("toolbar", { name: "Status" });
  await expect.element(status).toBeVisible();
  // In a narrow window the field is behind this one.
  const more = status.getByRole("button", { name: "More" });
  if (more.elements().length > 0) await more.click();
  await screen.getByRole("button", { name: "Log" }).click();
  expect(document.documentElement.scrollWidth).toBe(width);
});

test.each([
  ["light", false],
  ["dark", false],
  ["light", true],
  ["dark", true],
] as const)("screen readers and weak eyes find their way: %s, high contrast %s", async (theme, highContrast) => {
  await page.viewport(1000, 700);
  const contents = createStreet(30);
  const host = { isOnline: true, logRecords: createRecords(3) };
  const screen = await render(
    <ThemeProvider theme={theme} themeOptions={{ highContrast, applyBackground: true }}>
      {createScreen(host, { contents })}
    </ThemeProvider>,
  );
  contents.selection.replace("0x2");
  await screen.getByRole("button", { name: "Log" }).click();
  await expect.element(screen.getByRole("treeitem", { name: /^Number/ }).first()).toBeVisible();
  const { violations } = await axe.run(document.querySelector(".screen") ?? document);
  expect(violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`))).toEqual([]);
});
