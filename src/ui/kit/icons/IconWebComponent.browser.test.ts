/*
 * Puts real `svg-loader` elements into the page and checks what they show: drawings from data
 * URIs, stripped of scripts and handlers, and drawings by address, with `fetch` replaced by a spy.
 */
import { afterEach, beforeAll, expect, test, vi } from "vitest";
import { IconWebComponent } from "./IconWebComponent.ts";

beforeAll(() => IconWebComponent.register());
afterEach(() => vi.restoreAllMocks());

const drawing = '<svg viewBox="0 0 1 1" onload="alert(1)"><script>alert(1)</script><path d="M0,0 1,1"/></svg>';

async function show(source: string): Promise<HTMLElement> {
  const icon = document.createElement("svg-loader");
  icon.setAttribute("src", source);
  // Listens before the element is appended, since appending starts the loading.
  const loaded = new Promise((resolve) => icon.addEventListener("load", resolve));
  document.body.append(icon);
  await loaded;
  icon.remove();
  return icon;
}

// The first row keeps its commas unencoded, so the parser has to join the parts again after
// splitting at commas.
test.each([
  ["as text", `data:image/svg+xml,${encodeURIComponent(drawing).replaceAll("%2C", ",")}`],
  ["in base64", `data:image/svg+xml;base64,${btoa(drawing)}`],
])("a drawing %s is shown whole, without what runs", async (_, source) => {
  const icon = await show(source);
  expect(icon.querySelector("path")?.getAttribute("d")).toBe("M0,0 1,1");
  expect(icon.innerHTML).not.toContain("alert");
});

test("one address is asked for once, and again after a failure", async () => {
  const ask = vi.spyOn(window, "fetch").mockImplementation(async () => new Response(drawing));
  const icons = await Promise.all([show("/lamp.svg"), show("/lamp.svg")]);
  expect(icons.map(({ childElementCount }) => childElementCount)).toEqual([1, 1]);
  expect(ask).toHaveBeenCalledOnce();

  ask.mockImplementationOnce(async () => new Response("", { status: 404 }));
  // Not done by `show`: a failed element never fires "load", so waiting for it would hang.
  const failed = document.createElement("svg-loader");
  failed.setAttribute("src", "/gone.svg");
  document.body.append(failed);
  await vi.waitFor(() => expect(ask).toHaveBeenCalledTimes(2));
  failed.remove();
  // Lets the failure run its course, so that its promise has left the cache before the next
  // request.
  await new Promise((resolve) => setTimeout(resolve));
  expect((await show("/gone.svg")).childElementCount).toBe(1);
});
