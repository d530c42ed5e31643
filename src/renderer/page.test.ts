import { createServer } from "node:http";
import type { AddressInfo, Socket } from "node:net";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { HostFolder } from "#testing/HostFolder.ts";
import { HostUnderTest } from "#testing/HostUnderTest.ts";

const folder = new HostFolder();
/** Connections that the host has asked the proxy for, not answered yet. */
const waiting: Socket[] = [];
const proxy = createServer().on("connect", (_request, socket: Socket) => waiting.push(socket));
let host: HostUnderTest;

beforeAll(async () => {
  HostUnderTest.build();
  await new Promise<void>((resolve) => proxy.listen(0, "127.0.0.1", resolve));
  const proxyUrl = `http://127.0.0.1:${(proxy.address() as AddressInfo).port}`;
  const env = { HTTPS_PROXY: proxyUrl, https_proxy: undefined, NO_PROXY: "", no_proxy: undefined };
  host = await HostUnderTest.start({ folder, env }, "bridges");
}, 60_000);

afterAll(() => {
  host?.[Symbol.dispose]();
  proxy.close();
  folder[Symbol.dispose]();
});

test("it shows what root and backend know", async () => {
  await waitForText("connected, on Node");
  const facts = await host.page.evaluate(`Object.fromEntries(
    Array.from(document.querySelectorAll("dl div"), ({ children: [name, value] }) => [name.textContent, value.textContent]))`);
  expect(facts).toEqual({
    Profile: "bridges",
    Environment: "production",
    Version: "99.9.9",
    Apps: "none",
    "Log level": "Info",
  });
  await waitForText("Daxel Lumaro (developer) (test run)");
  await waitForText("Backend process for profile bridges started");
});

test("it follows the connectivity", async () => {
  await waitForText("Looking for the internet");
  const refuse = setInterval(() => {
    for (const socket of waiting.splice(0)) socket.end("HTTP/1.1 502 Bad Gateway\r\n\r\n");
  }, 20);
  await waitForText("Offline").finally(() => clearInterval(refuse));
});

test("an error that nothing catches reaches the log of the root, and the page shows it", async () => {
  await host.page.evaluate(`setTimeout(() => { throw new Error("The lamp broke"); }); 0`);
  await waitForText("The lamp broke");
  expect(await host.callRoot("getHostStatus")).toMatchObject({
    logRecords: expect.arrayContaining([expect.objectContaining({ category: "unhandled" })]),
  });
});

test("what is loaded later shares one React", async () => {
  const render = `(async () => {
    const [{ useState, createElement }, { flushSync }, { createRoot }] =
      await Promise.all(["react", "react-dom", "react-dom/client"].map((name) => import(name)));
    const element = document.createElement("p");
    flushSync(() => createRoot(element).render(createElement(() => useState("lit")[0])));
    return element.textContent;
  })()`;
  expect(await host.page.evaluate(render)).toBe("lit");
});

test("it tells when the backend is gone", async () => {
  const { root, backend } = await host.getProcessIds();
  // The root would close the window at once.
  process.kill(root, "SIGSTOP");
  process.kill(backend, "SIGKILL");
  await waitForText("The backend doesn’t answer").finally(() => process.kill(root, "SIGCONT"));
  await host.exited;
});

async function waitForText(text: string): Promise<void> {
  await vi.waitFor(async () => expect(await host.page.evaluate("document.body.innerText")).toContain(text), 10_000);
}
