/*
 * Measures how long the host takes from its start to the first paint, and compares it with a
 * browser that shows the same page as plain HTML. The setup starts the host once to take that HTML
 * from it, then serves it from a local server. Both measurements start a new process each time and
 * end it before the next.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { afterAll, beforeAll, test } from "vitest";
import { findChromium } from "#shell/findChromium.ts";
import { BrowserPage } from "#testing/BrowserPage.ts";
import { HostFolder } from "#testing/HostFolder.ts";
import { HostUnderTest } from "#testing/HostUnderTest.ts";

const folder = new HostFolder();
let html: unknown;
const server = createServer((_request, response) => {
  response.setHeader("Content-Type", "text/html; charset=utf-8").end(html);
});

beforeAll(async () => {
  HostUnderTest.build();
  const host = await HostUnderTest.start({ folder });
  await host.page.getFirstPaint();
  // Without scripts and http-equiv tags the copy only has to be laid out and painted. The last
  // expression is what evaluate returns.
  html = await host.page.evaluate(`
    for (const element of document.querySelectorAll("script, meta[http-equiv]")) element.remove();
    document.documentElement.outerHTML`);
  await host.page.closeWindow();
  await host.exited;
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
}, 60_000);

afterAll(() => {
  server.close();
  folder[Symbol.dispose]();
});

test("from the start to the first paint", async ({ bench }) => {
  // With both times at 0 the counts alone decide: one warm-up run, then eight measured ones.
  const options = { iterations: 8, warmupIterations: 1, time: 0, warmupTime: 0 };
  const startHost = async () => {
    const start = Date.now();
    const host = await HostUnderTest.start({ folder });
    // Taken before the window closes, so that shutting down isn't part of the result.
    const overriddenDuration = (await host.page.getFirstPaint()) - start;
    await host.page.closeWindow();
    await host.exited;
    return { overriddenDuration };
  };
  const startBrowser = async () => {
    const start = Date.now();
    const dataFolder = join(folder.path, "bare");
    const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
    const switches = ["--headless", "--no-first-run", "--remote-debugging-port=0", `--user-data-dir=${dataFolder}`];
    // Chromium refuses to run as root with its sandbox. Windows has no getuid.
    if (process.getuid?.() === 0) switches.push("--no-sandbox");
    const browser = spawn(findChromium() ?? "", [...switches, `--app=${address}`], { stdio: "ignore" });
    const overriddenDuration = (await (await BrowserPage.find(dataFolder)).getFirstPaint()) - start;
    browser.kill();
    // The next run uses the same data folder, so this browser has to be gone first.
    await once(browser, "exit");
    return { overriddenDuration };
  };
  await bench("the host", startHost).run(options);
  await bench("peer: its page as a static one, in the browser alone", startBrowser).run(options);
}, 60_000);
