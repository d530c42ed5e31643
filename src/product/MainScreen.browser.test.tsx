/*
 * Renders the main screen in a real browser with made-up hosts and models, and checks it as a user
 * meets it: by roles, texts, keys and measured positions. One helper fills in the props a test
 * doesn't name, another makes a model whose selection can be changed from outside. Changing it
 * raises events, to which the screen answers by reading the selection and its properties anew. The
 * tests cover failures, a panel's width, late answers, the log, narrow windows and accessibility.
 */
import axe from "axe-core";
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { QoEvent } from "#core/events/QoEvent.ts";
import { LogLevel } from "#core/logging/LogLevel.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { PropertyDataChangeEvent } from "#ui/property/grid/PropertyData.ts";
import { createData, createRecord } from "#ui/property/testing/createTestData.ts";
import type { HostView, LogRecord } from "./host/useHost.ts";
import { MainScreen } from "./MainScreen.tsx";
import type { ModelContents } from "./model/ModelContents.ts";
import type { ModelView } from "./model/useModel.ts";
import { loadTexts } from "./texts.ts";
import "./page.css";

/**
 * Numbers start at 1, so record n is child n - 1 of the list in the log.
 */
const createRecords = (count: number, message = "A lamp was lit"): LogRecord[] =>
  Array.from({ length: count }, (_, i) => ({ number: i + 1, level: LogLevel.Info, category: "Lamps", message }));

beforeAll(async () => {
  // The tests look for English words, so the texts have to be loaded before anything is rendered.
  await loadTexts("en", async (language, namespace) => (await fetch(`/locales/${language}/${namespace}.json`)).json());
  await VarnixApp.startup({ noRender: true });
  vi.stubGlobal("_rootProcess", { initOptions: { appIsPackaged: true } });
});
afterAll(() => VarnixApp.shutdown());

interface Actions {
  readonly onReload?: () => void;
  readonly onRetry?: () => void;
}

/**
 * The given values are spread after the defaults and so win over them.
 */
const createScreen = (host: Partial<HostView>, model: Partial<ModelView> = {}, actions: Actions = {}) => (
  <ThemeProvider style={{ height: "100vh" }}>
    <MainScreen
      host={{ logRecords: [], ...host }}
      model={{ name: "Street.qvf", isOpening: false, onRetry: actions.onRetry ?? (() => {}), ...model }}
      onReload={actions.onReload ?? (() => {})}
    />
  </ThemeProvider>
);

/** A street of lamps of which one can select some. */
function createStreet(name = "Street") {
  let current = { count: 0, latest: 0 };
  const onChanged = new QoEvent();
  const onDataChanged = new PropertyDataChangeEvent();
  const contents: ModelContents = {
    name,
    isEmpty: false,
    selected: {
      // A getter, because `select` replaces the object. A plain property would keep showing the
      // first, empty selection.
      get current() {
        return current;
      },
      onChanged,
      properties: {
        onDataChanged,
        // Reads the selection at the time of the call, so data asked for earlier keep the older
        // number.
        getData: async () => createData({ Lamp: [createRecord("Number", `No. ${current.latest}`)] }),
      },
    },
  };
  const select = (...numbers: readonly number[]) => {
    // For `select(7, 8)` the count is 2 and the latest 8. The value is set before the events are
    // raised, since listeners read it in answer to them.
    current = { count: numbers.length, latest: numbers.at(-1) ?? 0 };
    onChanged.raiseEvent();
    onDataChanged.raiseEvent();
  };
  return { contents, select };
}

test.each([
  ["the backend fails", { backendFailure: "Out of memory" }, "The backend doesn’t answer"],
  ["the backend is busy without end", { isBackendSilent: true, apps: ["notes"] }, "lumaro apps remove notes"],
  ["the root fails", { rootFailure: "Out of memory" }, "The root process doesn’t answer"],
  ["both are gone", { rootFailure: "Gone", backendFailure: "Gone" }, "Lumaro doesn’t answer"],
])("%s: it says so, and the keyboard reaches the way out", async (_, failures, message) => {
  const onReload = vi.fn();
  const screen = await render(createScreen(failures, { contents: createStreet().contents }, { onReload }));
  await expect.element(screen.getByRole("alert")).toMatchTextContent(message);
  // The application's menu comes first.
  await userEvent.keyboard("{Tab}{Tab}{Enter}");
  // The second tab has to land on the button that reloads, otherwise Enter would press something
  // else.
  expect(onReload).toHaveBeenCalledOnce();
});

test("a panel is made wider by keys, and has that width the next time", async () => {
  await page.viewport(1200, 700);
  const screen = createScreen({}, { contents: createStreet().contents });
  // A missing panel counts as 0 both before and after, and then the comparison below fails.
  const getWidth = () => document.querySelector(".nz-standardLayout_leftPanel")?.clientWidth;
  const first = await render(screen, { wrapper: ThemeProvider });
  const border = first.getByRole("separator", { name: /Left panel/ });
  await expect.element(border).toBeVisible();
  const before = getWidth() ?? 0;
  (border.element() as HTMLElement).focus();
  await userEvent.keyboard("{ArrowRight}{ArrowRight}");
  const after = getWidth() ?? 0;
  expect(after).toBeGreaterThan(before + 20);
  // Taking the screen down loses its state in memory, so the width can return only from what was
  // stored.
  await first.unmount();
  await render(screen, { wrapper: ThemeProvider });
  await vi.waitFor(() => expect(getWidth()).toBe(after));
  // Keeps the stored width from reaching the tests that follow.
  localStorage.clear();
});

describe("a model", () => {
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
    ["is being opened", { isOpening: true }, "Opening the model"],
    ["is empty", { contents: { ...createStreet().contents, isEmpty: true } }, "The model is empty"],
  ])("that %s: it says so", async (_, model: Partial<ModelView>, message) => {
    const screen = await render(createScreen({}, model));
    await expect.element(screen.getByText(message, { exact: false })).toBeVisible();
  });
});

test("the properties follow the selection, whatever comes late or fails", async () => {
  await page.viewport(1000, 700);
  const { contents, select } = createStreet();
  const slow = Promise.withResolvers<void>();
  const { properties } = contents.selected;
  // Stands in for a slow or failing source, chosen by the number of selected elements: two answer
  // late, three fail. The count is read before the first wait, since the selection may have moved
  // on afterwards. The data are fetched before the delay, so the late answer really is the
  // outdated one.
  const getData = async () => {
    const { count } = contents.selected.current;
    const data = await properties.getData();
    if (count === 2) await slow.promise;
    if (count === 3) throw new Error("Gone");
    return data;
  };
  // Inherits from the original, so `current` stays a live getter. Spreading it would read the
  // getter once and freeze the selection. The copied properties still hold the same event, so
  // `select` reaches the screen.
  const selected = Object.create(contents.selected, { properties: { value: { ...properties, getData } } });
  const screen = await render(createScreen({}, { contents: { ...contents, selected } }));
  await expect.element(screen.getByText("Click an element,", { exact: false })).toBeVisible();
  const lampNumber = screen.getByRole("treeitem", { name: /^Number/ });
  select(7);
  await expect.element(lampNumber).toMatchTextContent("No. 7");
  // The answer for 7 and 8 hangs while 900 is selected and answered. Once it is let go, it arrives
  // last and must not replace No. 900.
  select(7, 8);
  select(900);
  slow.resolve();
  await slow.promise;
  await expect.element(lampNumber).toMatchTextContent("No. 900");
  select(1, 2, 3);
  await expect.element(screen.getByText("properties can’t be read: Gone", { exact: false })).toBeVisible();
  // After the failure a further selection has to work again.
  select(1, 2, 3, 4);
  await expect.element(screen.getByRole("heading", { name: "4 elements" })).toBeVisible();
});

test("the log follows its end, and leaves a reader in peace who has scrolled up", async () => {
  await page.viewport(1000, 700);
  const screen = await render(createScreen({ logRecords: createRecords(50) }));
  await screen.getByRole("button", { name: "Log" }).click();
  const list = screen.getByRole("region", { name: "Log" }).getByRole("list").element();
  const scroller = list.parentElement as HTMLElement;
  // Measured in the window, so it changes as the list scrolls.
  const getTop = (number: number): number => list.children[number - 1].getBoundingClientRect().top;
  const bottom = scroller.getBoundingClientRect().bottom;
  // The last record starts above the lower edge, so the list has been scrolled to its end.
  expect(getTop(50)).toBeLessThan(bottom);

  await screen.rerender(createScreen({ logRecords: createRecords(60) }));
  expect(getTop(60)).toBeLessThan(bottom);

  // Leaves the end, which should stop the list from following. Record 30 then has to stay within
  // half a pixel of its place while ten more arrive.
  scroller.scrollBy(0, -500);
  const top = getTop(30);
  await screen.rerender(createScreen({ logRecords: createRecords(70) }));
  await vi.waitFor(() => expect(getTop(30)).toBeCloseTo(top, 0));
});

test.each([360, 1000])("nothing is wider than a window of %i pixels, however long its words are", async (width) => {
  await page.viewport(width, 700);
  // 400 letters without a gap where a line could break.
  const word = "lamp".repeat(100);
  const root = { title: word, profileName: word, environment: "production", logLevel: "Info" } as const;
  const host = { root, rootFailure: word, logRecords: createRecords(3, word) };
  const screen = await render(createScreen(host, { contents: createStreet(word).contents, failure: word }));
  const status = screen.getByRole("toolbar", { name: "Status" });
  await expect.element(status).toBeVisible();
  // In a narrow window the field is behind this one.
  const more = status.getByRole("button", { name: "More" });
  if (more.elements().length > 0) await more.click();
  await screen.getByRole("button", { name: "Log" }).click();
  // The page would be wider than the window if anything stuck out of it.
  expect(document.documentElement.scrollWidth).toBe(width);
});

test.each([
  ["light", false],
  ["dark", false],
  ["light", true],
  ["dark", true],
] as const)("screen readers and weak eyes find their way: %s, high contrast %s", async (theme, highContrast) => {
  await page.viewport(1000, 700);
  const { contents, select } = createStreet();
  const host = { isOnline: true, logRecords: createRecords(3) };
  const screen = await render(
    <ThemeProvider theme={theme} themeOptions={{ highContrast, applyBackground: true }}>
      {createScreen(host, { contents })}
    </ThemeProvider>,
  );
  // Fills the properties, and the next line opens the log, so that the check covers both.
  select(2);
  await screen.getByRole("button", { name: "Log" }).click();
  await expect.element(screen.getByRole("treeitem", { name: /^Number/ }).first()).toBeVisible();
  const { violations } = await axe.run(document.querySelector(".screen") ?? document);
  // Turned into lines of rule and element, so that a failure shows at once what is wrong and
  // where.
  expect(violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`))).toEqual([]);
});
