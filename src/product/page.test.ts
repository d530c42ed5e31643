/*
 * Starts one built host and drives its page from outside: expressions go to the page as text
 * through `evaluate`, and `vi.waitFor` repeats a check until the page has caught up. The tests
 * share this host and run in order, each on the state that the ones before have left: the sample
 * opened early on serves the later ones, and the last test kills the backend. The helpers at the
 * end wait for a text or a button before they act on it, so that steps can follow each other
 * without pauses.
 */
import { readdirSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo, Socket } from "node:net";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { sampleModelName } from "#common/host/sampleModelName.ts";
import { LogLevel } from "#core/logging/LogLevel.ts";
import { HostFolder } from "#testing/HostFolder.ts";
import { HostUnderTest } from "#testing/HostUnderTest.ts";

const folder = new HostFolder();
/** Connections that the host has asked the proxy for, not answered yet. */
const waiting: Socket[] = [];
/**
 * HTTPS through a proxy begins with a CONNECT request. Keeping its socket unanswered leaves the
 * host in doubt about the internet until a test replies.
 */
const proxy = createServer().on("connect", (_request, socket: Socket) => waiting.push(socket));
/**
 * Stays undefined when the start fails, which is why the clean-up asks with `?.`.
 */
let host: HostUnderTest;

beforeAll(async () => {
  HostUnderTest.build();
  // Port 0 lets the system pick a free one. `address()` knows it only once the server listens, so
  // this has to be awaited first.
  await new Promise<void>((resolve) => proxy.listen(0, "127.0.0.1", resolve));
  const proxyUrl = `http://127.0.0.1:${(proxy.address() as AddressInfo).port}`;
  const env = { HTTPS_PROXY: proxyUrl, https_proxy: undefined, NO_PROXY: "", no_proxy: undefined };
  host = await HostUnderTest.start({ folder, env }, "bridges");
});

afterAll(() => {
  host?.[Symbol.dispose]();
  proxy.close();
  folder[Symbol.dispose]();
});

// First, since the host gives up a question that isn't answered.
test("it follows the connectivity", async () => {
  await waitForText("Looking for the internet");
  // Connections may come at any time, so it keeps looking. `splice(0)` empties the list as it
  // reads it, which gives each socket one answer.
  const refuse = setInterval(() => {
    for (const socket of waiting.splice(0)) socket.end("HTTP/1.1 502 Bad Gateway\r\n\r\n");
  }, 20);
  // The timer ends even if the text never comes; otherwise it would run on through the tests that
  // follow.
  await waitForText("Offline").finally(() => clearInterval(refuse));
});

test("home offers the sample, which shows its models, their elements, and the properties of the one that is clicked", async () => {
  await waitForText("Daxel Lumaro (developer) (test run)");
  await click("Samples");
  await click("Sample building");
  // From the top down: a child has its row only after its parent is open, and `open` waits for
  // that row.
  for (const name of ["Services", "Pipes", "Cold main 0"]) await open(name);
  await click("Cold branch 0.1");
  await waitForText("Copper");
  // Pairs each label with the text of the element next to it. Non-breaking spaces become plain
  // ones, so that "5.0 m" can be compared as typed here.
  const properties = await host.page.evaluate(`Object.fromEntries(
    Array.from(document.querySelectorAll(".components-property-record-label"), (label) =>
      [label.textContent, label.nextElementSibling?.textContent.replaceAll("\u00a0", " ")]))`);
  expect(properties).toMatchObject({
    Medium: "Cold water",
    Length: "5.0 m",
    Diameter: "50 mm",
    "Installed on": expect.stringContaining("2024"),
    Model: "Services",
    Parent: "Cold main 0",
    Category: "Pipes",
    "Physical material": "Copper",
    Yaw: "-90°",
    Origin: "(5.1 m, 11.6 m, 3.25 m)",
  });
  // `toMatchObject` ignores further properties, so one that must be absent needs a check of its
  // own.
  expect(properties, "what the schema hides").not.toHaveProperty("Low corner");
  const modelFolder = join(folder.path, "v99", "backend", "profiles", "bridges", "Models");
  expect(readdirSync(modelFolder), "it is kept for the next start").toContain(sampleModelName);
});

test("it saves a new name that people give an element, and they can take that back", async () => {
  // Gives the source of an expression, not its result; `waitUntil` has the page evaluate it anew
  // at each try.
  const isListed = (name: string) =>
    `Array.from(document.querySelectorAll("[role=treeitem]")).some(({ textContent }) => textContent.startsWith("${name}"))`;
  const waitUntil = (expression: string) =>
    vi.waitFor(async () => expect(await host.page.evaluate(expression)).toBe(true));
  // Relies on the element that the test before has left selected, whose name the panel still
  // shows.
  await host.page.evaluate(`Array.from(document.querySelectorAll(".components-editable-value"))
    .find(({ textContent }) => textContent === "Cold branch 0.1").click()`);
  // The next step types into whatever has the focus, so the field must have it by then.
  await waitUntil(`document.activeElement.getAttribute("aria-label") === "User label"`);
  // `insertText` raises input events as typing does, which a plain assignment to `value` would
  // not. The key event has to bubble to reach listeners further up.
  await host.page.evaluate(`document.execCommand("selectAll");
    document.execCommand("insertText", false, "Pantry branch");
    document.activeElement.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true }))`);
  await waitUntil(isListed("Pantry branch"));
  const undo = `document.querySelector("[aria-label=Undo]")`;
  // A click on a disabled button does nothing, so this waits until there is something to take
  // back.
  await waitUntil(`!${undo}.disabled`);
  await host.page.evaluate(`${undo}.click()`);
  await waitUntil(isListed("Cold branch 0.1"));
});

test("a filtered table selects what it has found, and shows also what lacks the property", async () => {
  // Compares only as many rows as there are names: with one name, the first row counts and later
  // ones are ignored. The second cell holds the name.
  const waitForFirstRows = (names: readonly string[]) =>
    vi.waitFor(async () =>
      expect(
        await host.page.evaluate(`Array.from(document.querySelectorAll(".selection-table .dxu-table-body [role=row]"),
          ({ children }) => children[1].textContent).slice(0, ${names.length})`),
      ).toEqual(names),
    );
  const filterByMedium = async () => {
    await press("Filter: Medium");
    const value = `Array.from(document.querySelectorAll(".presentation-values-filter label"))
      .find(({ textContent }) => textContent === "Hot water")`;
    // `click()` returns undefined, and so does `?.` when the entry is missing. `Boolean` tells the
    // two apart: a missing entry gives false and another try, a present one is clicked and ends
    // the wait.
    await vi.waitFor(async () =>
      expect(await host.page.evaluate(`${value}?.click() === undefined && Boolean(${value})`)).toBe(true),
    );
    await host.page.evaluate(`document.querySelector(".presentation-values-filter [type=submit]").click()`);
  };
  const typeMedium = async (text: string) => {
    await press("Filter: Medium");
    const hasField = `document.activeElement.matches(".presentation-values-filter input")`;
    await vi.waitFor(async () => expect(await host.page.evaluate(hasField)).toBe(true));
    await host.page.type(text);
    await host.page.pressEnter();
  };
  await click("Cold main 0");
  await click("Hot main 0", { ctrlKey: true });
  await press("Show in a table");
  await waitForFirstRows(["Cold main 0", "Hot main 0"]);
  await filterByMedium();
  await waitForFirstRows(["Hot main 0"]);
  // Switching to cold and back to hot changes the first row each time, so no wait can be met by
  // the rows of the filter before.
  await typeMedium("cold");
  await waitForFirstRows(["Cold main 0"]);
  await typeMedium("hot");
  await waitForFirstRows(["Hot main 0"]);
  await waitForText("1 of 2");
  // Goes elsewhere and comes back, to see that the filter has outlived it.
  await click("Coordinate");
  await click("Review");
  await waitForText("1 of 2");
  await waitForFirstRows(["Hot main 0"]);
  await click("Select only these");
  await waitForText("1 selected");
  await press("Zoom to selection");
  await press("Previous view");
  await filterByMedium();
  // The filter for hot water has just been set again; the desk must be listed even so.
  await click("Interior");
  await waitForFirstRows(["Desk 1.1"]);
  // A handle, which exists in views alone.
  await host.page.evaluate(`_exposedForE2eTest.VarnixApp.viewManager.selectedView.varnix.selectionSet
    .replace("0xffffff0000000001")`);
  await waitForText("to compare them here");
});

test("it marks the view that is shown, and none after a step back from it", async () => {
  const waitFor = (expression: string, value: unknown) =>
    vi.waitFor(async () => expect(await host.page.evaluate(expression)).toBe(value));
  // The fallback turns "no view is marked" into a value that can be waited for.
  const marked = `document.querySelector("[role=group][aria-label=Views] [aria-current=true]")?.textContent ?? "none"`;
  await click("Open storeys");
  await press("Previous view");
  await waitFor(marked, "none");
  await press("Next view");
  await waitFor(marked, "Open storeys");
});

test("on demand, it shows what root and backend know", async () => {
  await click("Log");
  await waitForText("connected, on Node");
  const facts = await host.page.evaluate(`Object.fromEntries(
    Array.from(document.querySelectorAll("#host-log dl div"), ({ children: [name, value] }) => [name.textContent, value.textContent]))`);
  // `toEqual` allows no further entries, so a fact that is added to the page has to be added here.
  expect(facts).toEqual({
    Root: "connected",
    Backend: expect.stringMatching(/^connected, on Node 2/),
    Profile: "bridges",
    Environment: "production",
    Version: "99.9.9",
    Apps: "none",
    "Log level": "Info",
  });
  await waitForText("Backend process for profile bridges started");
});

test("an error that nothing catches reaches the log of the root, and the page shows it", async () => {
  // Thrown from a timer, the error is outside this evaluation, which has already returned 0, and
  // so nothing catches it.
  await host.page.evaluate(`setTimeout(() => { throw new Error("The lamp broke"); }); 0`);
  await waitForText("The lamp broke");
  expect(await host.callRoot("getHostStatus")).toMatchObject({
    logRecords: expect.arrayContaining([expect.objectContaining({ category: "DaxelLumaro.Sentry" })]),
  });
  const errorPage = `document.querySelector("dialog.globalError")`;
  expect(await host.page.evaluate(`${errorPage}.innerText`)).toContain("Something went wrong.");
  await host.page.evaluate(`${errorPage}.querySelector("button").click()`);
  await vi.waitFor(async () => expect(await host.page.evaluate(`${errorPage} === null`)).toBe(true));
});

test("the browser's console has the log of the root", async () => {
  const record = { level: LogLevel.Warning, category: "Tests", message: "hello" };
  // Has to be in place before the record is sent. It keeps only words about this category, so
  // other warnings can't overwrite them.
  await host.page.evaluate(`console.warn = (...words) => { if (/Tests/.test(words[0])) globalThis.echo = words; }`);
  await host.callRoot("logMessage", record);
  await vi.waitFor(async () => expect(await host.page.evaluate("globalThis.echo")).toEqual(["|Tests| hello"]));
});

test("what is loaded later shares the page's React and controls", async () => {
  // Hooks fail when a component and its renderer use different copies of React, so "lit" shows
  // that they share one. `flushSync` renders at once, which lets the next line read the text.
  const render = `(async () => {
    const [{ useState, createElement }, { flushSync }, { createRoot }, { default: Button }, controls] = await Promise.all(
      ["react", "react-dom", "react-dom/client", "@mui/material/Button", "@mui/material"].map((name) => import(name)));
    const element = document.createElement("p");
    const Lamp = () => createElement(Button, null, useState("lit")[0]);
    flushSync(() => createRoot(element).render(createElement(Lamp)));
    return [element.textContent, controls.Button === Button];
  })()`;
  expect(await host.page.evaluate(render)).toEqual(["lit", true]);
});

test("a second window opens on the popup page, for the page to fill", async () => {
  const fill = `(async () => {
    const popup = open("/DaxelPopup.html");
    await new Promise((resolve) => popup.addEventListener("load", resolve));
    const root = popup.document.getElementById("root");
    const fillsWindow = root.clientHeight === popup.innerHeight;
    popup.close();
    return fillsWindow;
  })()`;
  expect(await host.page.evaluate(fill)).toBe(true);
});

test("a panel keeps its window when the page is loaded anew, and comes back when that is closed", async () => {
  // Log and table begin hidden at each start, whether they were open or not.
  const countTabs = `Array.from(document.querySelectorAll("[role=tab]")).filter(({ textContent }) => !["Log", "Table"].includes(textContent)).length`;
  const waitForTabs = (count: unknown) =>
    vi.waitFor(async () => expect(await host.page.evaluate(countTabs)).toBe(count), { timeout: 10_000 });
  // Earlier tests decide how many tabs there are, so the count is taken here and only differences
  // are checked.
  const before = Number(await host.page.evaluate(countTabs));
  await host.page.evaluate(`document.querySelector('[aria-label="More actions"]').click()`);
  await click("Open in a window of its own");
  await waitForTabs(before - 1);
  await host.page.reload();
  await waitForText("Sample building");
  await waitForTabs(before - 1);
  await host.page.closeOtherWindows();
  await waitForTabs(before);
});

test("a model opens with the view that people have left it with", async () => {
  // Asks the page each time, since the mark is gone during a reload and returns only when the
  // model is open again.
  const readView = () => host.page.evaluate(`document.querySelector("button[aria-current=true]")?.textContent`);
  await click("Section A–A");
  await vi.waitFor(async () => expect(await readView()).toBe("Section A–A"));
  await host.page.reload();
  await vi.waitFor(async () => expect(await readView()).toBe("Section A–A"));
  await click("Roof plant");
  await waitForText("Display");
});

test("it tells when the backend is gone", async () => {
  // The ids are fetched first, because a stopped root can't answer.
  const { root, backend } = await host.getProcessIds();
  // The root would close the window at once.
  process.kill(root, "SIGSTOP");
  process.kill(backend, "SIGKILL");
  // The root goes on whether or not the message has come; while stopped it could never exit, and
  // the next line would wait in vain.
  await waitForText("The backend doesn’t answer").finally(() => process.kill(root, "SIGCONT"));
  await host.exited;
});

/** Opens a node of the tree, as soon as there is one with this name. */
async function open(name: string): Promise<void> {
  await waitForText(name);
  // `JSON.stringify` makes the name a quoted literal of the expression, with any quotes in it
  // escaped.
  await host.page.evaluate(`Array.from(document.querySelectorAll("[role=treeitem]"))
    .find(({ textContent }) => textContent.startsWith(${JSON.stringify(name)})).querySelector("button").click()`);
}

/** Clicks the row or the button that begins with this text, as soon as there is one. */
async function click(text: string, keys: { readonly ctrlKey?: boolean } = {}): Promise<void> {
  await waitForText(text);
  // Takes the first match in page order, so the text must be long enough to tell it from earlier
  // rows and buttons. An event is dispatched because `click()` can't carry a held Ctrl key.
  await host.page.evaluate(`Array.from(document.querySelectorAll("[role=treeitem], [role=menuitem], button"))
    .find(({ textContent }) => textContent.startsWith(${JSON.stringify(text)}))
    .dispatchEvent(new MouseEvent("click", { bubbles: true, cancelable: true, ...${JSON.stringify(keys)} }))`);
}

/** Presses the button with this label, as soon as it can be. */
async function press(label: string): Promise<void> {
  const button = `document.querySelector('[aria-label="${label}"]')`;
  // Only false will do: a missing button gives undefined and a disabled one true, and both mean
  // another try.
  await vi.waitFor(async () =>
    expect(await host.page.evaluate(`${button}?.matches(":disabled, [aria-disabled=true]")`)).toBe(false),
  );
  await host.page.evaluate(`${button}.click()`);
}

/**
 * Waits until the page shows a text. `innerText` leaves out what is hidden by styles, so being in
 * the document isn't enough.
 */
async function waitForText(text: string): Promise<void> {
  await vi.waitFor(async () => expect(await host.page.evaluate("document.body.innerText")).toContain(text));
}
