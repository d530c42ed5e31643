/*
 * Checks in a real browser where the focus goes when the control that has it vanishes, is hidden
 * or is disabled. One `keepFocus` listens on the document for all tests, while the markup is built
 * anew before each. The tests focus a button, press Shift and then change the page. As the focus
 * moves only after a delay, most of them wait for the result.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { keepFocus } from "./keepFocus.ts";

let page: HTMLElement;
let stop: () => void;

// The second argument exempts whatever is inside the `aside`, which plays the part of a view. The
// other areas get a substitute focus.
beforeAll(() => {
  stop = keepFocus(document, (control) => control.closest("aside") !== null);
});
afterAll(() => {
  stop();
  page.remove();
});
beforeEach(() => {
  page?.remove();
  page = document.body.appendChild(document.createElement("div"));
  page.innerHTML = `
    <nav><button>Projects</button></nav>
    <aside><button>Length</button> <button>Logo</button></aside>
    <main><section><h2>Wall</h2><p><button>Before</button> <button>Show all</button></p> <button>After</button></section></main>`;
});

const find = (text: string) =>
  Array.from(page.querySelectorAll("button")).find((button) => button.textContent === text);
const focused = () => document.activeElement?.textContent;

test.each<[string, (control: HTMLButtonElement) => void, string]>([
  ["removed", (control) => control.remove(), "Before"],
  ["removed with what is around it", (control) => control.parentElement?.remove(), "After"],
  ["disabled", (control) => control.toggleAttribute("disabled"), "Before"],
  ["hidden", (control) => control.toggleAttribute("hidden"), "Before"],
])("a control that is %s hands the focus to the nearest one", async (_, takeAway, nearest) => {
  // The order counts: Shift sets `usesKeyboard` without moving the focus, and without a key press
  // nothing would be refocused. "Before" wins over the following "After" because the innermost
  // surviving parent, the paragraph, is searched first.
  find("Show all")?.focus();
  await userEvent.keyboard("{Shift}");
  takeAway(find("Show all") as HTMLButtonElement);
  await vi.waitFor(() => expect(focused()).toBe(nearest));
});

test("people go on at the start of the screen that replaces theirs", async () => {
  find("Show all")?.focus();
  await userEvent.keyboard("{Shift}");
  const main = page.querySelector("main") as HTMLElement;
  main.innerHTML = "<h2>Slab</h2><button>First</button><button>Second</button>";
  await vi.waitFor(() => expect(document.activeElement).toBe(main));
  await userEvent.keyboard("{Tab}");
  expect(focused()).toBe("First");
});

test("people come back from a dialog to where its opener was", async () => {
  find("Show all")?.focus();
  await userEvent.keyboard("{Shift}");
  const dialog = document.createElement("dialog");
  dialog.innerHTML = "<h2>Discard it?</h2><button>Yes</button>";
  find("Show all")?.remove();
  page.append(dialog);
  dialog.showModal();
  expect(focused()).toBe("Yes");
  // The opener is gone by now, so the place noted when it lost the focus has to serve.
  dialog.remove();
  await vi.waitFor(() => expect(focused()).toBe("Before"));
});

test("a field that goes in a view leaves the keys to the view", async () => {
  find("Length")?.focus();
  await userEvent.keyboard("{Shift}");
  // The fake clock must be in place before the removal, or a timer set by it would escape
  // `runAllTimers`. Such a timer would move the focus to "Logo".
  vi.useFakeTimers();
  find("Length")?.remove();
  vi.runAllTimers();
  vi.useRealTimers();
  expect(document.activeElement).toBe(document.body);
});
