/*
 * Renders the host screen in a real browser, because focus, scrolling and widths need real layout.
 * The helpers fill in what a test leaves out, and rerendering with more records stands for a log
 * that grows.
 */
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { LogLevel } from "#core/logging/LogLevel.ts";
import { HostScreen } from "./HostScreen.tsx";
import type { HostView, LogRecord } from "./useHost.ts";
import "#renderer/page.css";

/**
 * Numbers start at 1 and identify the records, so a longer list extends a shorter one.
 */
const createRecords = (count: number, message = "A lamp was lit"): LogRecord[] =>
  Array.from({ length: count }, (_, i) => ({ number: i + 1, level: LogLevel.Info, category: "Lamps", message }));

/**
 * The fixed height makes a long log scroll within the screen instead of stretching the page.
 */
const createScreen = (host: Partial<HostView>, onReload = () => {}) => (
  <div style={{ height: "100vh" }}>
    <HostScreen host={{ logRecords: [], ...host }} onReload={onReload} />
  </div>
);

test.each([
  ["the backend fails", { backendFailure: "Out of memory" }, "The backend doesn’t answer"],
  ["the root fails", { rootFailure: "Out of memory" }, "The root process doesn’t answer"],
  ["both are gone", { rootFailure: "Gone", backendFailure: "Gone" }, "Lumaro doesn’t answer"],
])("%s: it says so, and the keyboard reaches the way out", async (_, failures, message) => {
  const onReload = vi.fn();
  const screen = await render(createScreen(failures, onReload));
  await expect.element(screen.getByRole("alert")).toMatchTextContent(message);
  // A single Tab must reach the reload button, or Enter would not call `onReload`.
  await userEvent.keyboard("{Tab}{Enter}");
  expect(onReload).toHaveBeenCalledOnce();
});

test("the log follows its end, and leaves a reader in peace who has scrolled up", async () => {
  await page.viewport(1000, 700);
  const screen = await render(createScreen({ logRecords: createRecords(50) }));
  const list = screen.getByRole("list").element();
  const scroller = list.parentElement as HTMLElement;
  const getTop = (number: number): number => list.children[number - 1].getBoundingClientRect().top;
  const bottom = scroller.getBoundingClientRect().bottom;
  // The last record starts above the lower edge, so it is in sight.
  expect(getTop(50)).toBeLessThan(bottom);

  await screen.rerender(createScreen({ logRecords: createRecords(60) }));
  expect(getTop(60)).toBeLessThan(bottom);

  scroller.scrollBy(0, -500);
  // Measured after scrolling up, to compare with once ten more records have come.
  const top = getTop(30);
  await screen.rerender(createScreen({ logRecords: createRecords(70) }));
  await vi.waitFor(() => expect(getTop(30)).toBeCloseTo(top, 0));
});

test.each([360, 1000])("nothing is wider than a window of %i pixels, however long its words are", async (width) => {
  await page.viewport(width, 700);
  // 400 letters without a space, so a line can break only inside the word.
  const word = "lamp".repeat(100);
  const root = { title: word, profileName: word, environment: "production", logLevel: "Info" } as const;
  await render(createScreen({ root, rootFailure: word, logRecords: createRecords(3, word) }));
  expect(document.documentElement.scrollWidth).toBe(width);
});
