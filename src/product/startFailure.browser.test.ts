/*
 * Checks that a page whose entry script fails shows an alert with the cause, where the browser
 * gives one. Each case gets an iframe of its own, which keeps the failure out of the test's page.
 */
import { expect, test, vi } from "vitest";
import script from "./public/startFailure.js?raw";

test.each([
  ["the entry script is missing", '<script type="module" src="/missing.js"></script>', /could not start.*missing\.js/],
  ["it throws", '<script type="module">throw new Error("No host");</script>', /could not start.*No host/],
  ["a file that it needs is missing", '<script type="module">await import("/missing.js");</script>', /could not start/],
  [
    "it throws, and a picture is missing, too",
    '<img src="/missing.png"><script type="module">throw 1;</script>',
    /start.*1$/,
  ],
])("the page says that it can't start when %s", async (_, entry, expected) => {
  const frame = document.createElement("iframe");
  // The script stands before the entry, so that it is already listening when the entry fails.
  frame.srcdoc = `<div id="root"><h1 class="loading">Lumaro</h1></div><script>${script}</script>${entry}`;
  document.body.append(frame);
  const getMessage = () => frame.contentDocument?.querySelector("[role=alert]")?.textContent ?? "";
  await vi.waitUntil(() => getMessage() !== "", { timeout: 60_000 });
  expect(getMessage()).toMatch(expected);
  frame.remove();
});
