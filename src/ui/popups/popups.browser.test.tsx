/*
 * Drives the popups in a real browser, with keys and clicks, and checks what is shown and what the
 * callbacks get. The app is started once for all tests, with three small tools that share one
 * mocked `run`. The list of popups and the browser's storage outlive a test as well, so both are
 * emptied, and the calls of `run` forgotten, before each one. Tests that look at the page must
 * render `PopupRenderer` first, by `show`; some then open popups through `VarnixApp.uiAdmin`,
 * others through `PopupManager`.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { StandardTypeNames } from "#frontend/property/PropertyDescription.ts";
import { Tool } from "#frontend/tools/input/Tool.ts";
import { modalDialogs } from "#ui/dialogs/DialogManager.ts";
import { RelativePosition } from "#ui/kit/overlay/RelativePosition.ts";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { FrameworkUiAdmin } from "./FrameworkUiAdmin.ts";
import { keyinHistory } from "./keyinHistory.ts";
import { getKeyinsFromToolList, KeyinFieldLocalization } from "./keyins.ts";
import { PopupManager, PopupRenderer } from "./PopupManager.tsx";

/**
 * Shared by all three tools, so a test tells them apart by the arguments or by the history, not by
 * the mock.
 */
const run = vi.fn(async (..._args: unknown[]) => true);

class LightTool extends Tool {
  static override toolId = "lamps light";
  /**
   * Reads the id through `this`, so a subclass gets its own key-in by overriding `toolId` alone.
   */
  static override get englishKeyin() {
    // biome-ignore lint/complexity/noThisInStatic: each class has its own id
    return this.toolId;
  }
  static override maxArgs = 1;
  override run = run;
}

class UnlockTool extends LightTool {
  static override toolId = "lamps unlock";
  /**
   * Makes the history keep this key-in without the words after it.
   */
  static override takesSecrets = true;
}

class CountTool extends LightTool {
  static override toolId = "lamps count";
  /**
   * With the inherited `maxArgs` of 1, this tool takes exactly one word.
   */
  static override minArgs = 1;
}

beforeAll(async () => {
  await VarnixApp.startup({ noRender: true, uiAdmin: new FrameworkUiAdmin() });
  for (const toolClass of [LightTool, CountTool, UnlockTool]) VarnixApp.tools.register(toolClass, "Lamps");
});
beforeEach(() => {
  run.mockClear();
  // The setter raises the change event, so a renderer that is still mounted empties too.
  PopupManager.popups = [];
  localStorage.clear();
});
afterAll(() => VarnixApp.shutdown());

const show = () => render(<PopupRenderer />, { wrapper: ThemeProvider });

test("a command is found by the beginnings of its words, and run by the keyboard alone", async () => {
  const screen = await show();
  VarnixApp.uiAdmin.showKeyinPalette();
  await expect.element(screen.getByRole("combobox")).toHaveFocus();
  await userEvent.keyboard("lx");
  await expect.element(screen.getByRole("status")).toMatchTextContent("There is no command “lx”");
  // The text is now "ll", one letter for each word of "lamps light". Of the three tools only this
  // one has a second word that begins with "l".
  await userEvent.keyboard("{Backspace}l{Enter}");
  await vi.waitFor(() => expect(run).toHaveBeenCalledWith());
  await expect.element(screen.getByRole("dialog")).not.toBeInTheDocument();
  VarnixApp.uiAdmin.showKeyinPalette();
  // What was run last comes first.
  await expect.element(screen.getByRole("option", { selected: true })).toMatchTextContent("lamps light");
  await userEvent.keyboard("{Escape}");
  await expect.element(screen.getByRole("dialog")).not.toBeInTheDocument();
});

test("a command that must be told more waits for it; one that can't be run says why", async () => {
  const screen = await show();
  VarnixApp.uiAdmin.showKeyinPalette();
  await userEvent.keyboard("count{Enter}");
  // Enter completed the name and added a space instead of running the tool, so the argument can be
  // typed straight on.
  await expect.element(screen.getByRole("combobox")).toHaveValue("lamps count ");
  await userEvent.keyboard("1 2{Enter}");
  await expect.element(screen.getByRole("alert")).toMatchTextContent("too few or too many words");
  // Two characters go, which turns "lamps count 1 2" into "lamps count 1".
  await userEvent.keyboard("{Backspace}{Backspace}{Enter}");
  await vi.waitFor(() => expect(run).toHaveBeenCalledWith("1"));
});

test("a command that opens a dialog leaves the page to it", async () => {
  const screen = await show();
  VarnixApp.uiAdmin.showKeyinPalette();
  run.mockImplementationOnce(() => {
    modalDialogs.open(<p />, "question");
    // A promise that never settles shows that the palette closes while the command is still
    // running, not after it.
    return new Promise(() => {});
  });
  await userEvent.keyboard("lamps light{Enter}");
  await expect.element(screen.getByRole("combobox")).not.toBeInTheDocument();
  // `beforeEach` empties only the popups, so the dialog has to be closed here.
  modalDialogs.closeById("question");
});

test("the history keeps no password", async () => {
  await show();
  for (const keyin of ["light on", "unlock sesame"]) {
    VarnixApp.uiAdmin.showKeyinPalette();
    await userEvent.keyboard(`lamps ${keyin}{Enter}`);
    // Saving is asynchronous and `add` loads the old list first, so each entry must have arrived
    // before the next command runs. Only the first word is looked for, because "sesame" is not
    // kept.
    await vi.waitFor(async () => expect((await keyinHistory.load())[0]).toContain(keyin.split(" ")[0]));
  }
  expect(await keyinHistory.load()).toEqual(["lamps unlock", "lamps light on"]);
});

// "same" is listed once even for both languages, since equal names of a tool are merged.
// `undefined` brings in the default, the English names.
test.each([
  [KeyinFieldLocalization.Both, ["licht", "light", "same"]],
  [KeyinFieldLocalization.Localized, ["licht", "same"]],
  [undefined, ["light", "same"]],
])("key-ins in the languages that people want: %s", (preference, expected) => {
  const tools = [
    { keyin: "licht", englishKeyin: "light" },
    { keyin: "same", englishKeyin: "same" },
  ];
  expect(getKeyinsFromToolList(tools, preference).map(({ value }) => value)).toEqual(expected);
});

// Nothing is rendered, as the list exists without a renderer. The first two calls share the
// default id, so "second" replaces "first"; "third" has its own, which makes two.
test("of a kind one popup is open, unless they have ids of their own", () => {
  const place = { x: 0, y: 0 };
  const options = { location: place, offset: place, placement: "top-end", onCancel: () => {} } as const;
  PopupManager.showComponent("first", options);
  PopupManager.showComponent("second", options);
  PopupManager.showComponent("third", { ...options, id: "third" });
  expect(PopupManager.popups).toHaveLength(2);
  expect([PopupManager.removePopup("third"), PopupManager.removePopup("third")]).toEqual([true, false]);
});

test("an entry that is emptied or no number hands on nothing, and stays within its element", async () => {
  const screen = await show();
  const onCommit = vi.fn();
  // The popup leaves closing to its caller, so the mock does it.
  const onCancel = vi.fn(() => {
    PopupManager.popups = [];
  });
  const description = { name: "height", displayLabel: "Height", typename: StandardTypeNames.Number };
  // The right edge of the body: a field that began exactly here would stick out, and the check
  // below wants all of it in view.
  const corner = { x: document.body.clientWidth, y: 10 };
  PopupManager.showInputEditor(document.body, corner, 5, description, onCommit, onCancel);
  const field = screen.getByRole("textbox");
  await expect.element(field).toBeInViewport({ ratio: 1 });
  await field.fill("");
  await userEvent.keyboard("{Enter}");
  expect(onCommit).not.toHaveBeenCalled();
  // The emptied entry left the popup open, so the same field can be filled again.
  await field.fill("7");
  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() => expect(onCommit).toHaveBeenCalledExactlyOnceWith(7));
  await userEvent.keyboard("{Escape}");
  expect(onCancel).toHaveBeenCalled();
});

test("an element of the page is shown beside its place until people press elsewhere", async () => {
  await show();
  const element = document.createElement("p");
  element.textContent = "Wall 2.2";
  const onCancel = vi.fn();
  // The place counts from the corner of the body, which need not be that of the window. A place of
  // 100 and an offset of 5 give 105.
  const { x, y } = document.body.getBoundingClientRect();
  VarnixApp.uiAdmin.showHTMLElement(
    element,
    { x: 100, y: 100 },
    { x: 5, y: 5 },
    onCancel,
    RelativePosition.BottomRight,
  );
  await vi.waitFor(() =>
    expect(element.closest(".uifw-popup")?.getBoundingClientRect()).toMatchObject({ left: x + 105, top: y + 105 }),
  );
  await userEvent.click(document.documentElement, { position: { x: 5, y: 5 } });
  expect(onCancel).toHaveBeenCalledOnce();
  // The mock closes nothing, so the element leaves the page without the caller's help.
  await vi.waitFor(() => expect(element.isConnected).toBe(false));
});

test("the calculator takes keys and typing, and says when a text is no number", async () => {
  const screen = await show();
  const onOk = vi.fn();
  PopupManager.showCalculator(document.body, { x: 20, y: 20 }, 5, "icon-measure", onOk, () => {});
  const field = screen.getByRole("textbox", { name: "Calculator" });
  // `exact` keeps a short name such as "3" from matching longer ones that contain it.
  const press = (name: string) => screen.getByRole("button", { name, exact: true }).click();
  await press("×");
  await press("3");
  await press("=");
  await expect.element(field).toHaveValue("15");
  // The 15 is a result, so this digit replaces it instead of making "152".
  await press("2");
  await expect.element(field).toHaveValue("2");
  await field.fill("0.1 + 0.2 x");
  await userEvent.keyboard("{Enter}");
  await expect.element(field).toBeInvalid();
  // Removing " x" leaves "0.1 + 0.2", which rounding to 14 digits brings to exactly 0.3. The
  // single call also proves that the earlier Enter handed on nothing.
  await userEvent.keyboard("{Backspace}{Backspace}{Enter}");
  expect(onOk).toHaveBeenCalledExactlyOnceWith(0.3);
});
