/*
 * Opens dialogs, tooltips and pointer popups through their managers and checks in a browser what
 * the renderers make of them. A test mounts the renderers it needs, calls a manager and then
 * waits, since the DOM follows the manager's state with a delay. The managers live outside React
 * and outlast a test, so whatever a test opens or switches has to be put back: the dialogs after
 * each test, the tooltip and the popups by the tests that use them.
 */
import { afterEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { type DialogItem, DialogProperty } from "#frontend/property/DialogItem.ts";
import { DialogLayoutDataProvider } from "#frontend/property/UiLayoutDataProvider.ts";
import { layers } from "#ui/kit/overlay/overlays.ts";
import { RelativePosition } from "#ui/kit/overlay/RelativePosition.ts";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { CursorPopupRenderer } from "./cursor/CursorPopup.tsx";
import { CursorPopupManager } from "./cursor/CursorPopupManager.ts";
import { modalDialogs, modelessDialogs } from "./DialogManager.ts";
import { ModalDialogRenderer, ModelessDialogRenderer } from "./DialogRenderer.tsx";
import { ElementTooltip, ElementTooltipComponent } from "./ElementTooltip.tsx";
import { UiDataProvidedDialog } from "./form/UiDataProvidedDialog.tsx";
import { ModelessDialog } from "./ModelessDialog.tsx";

afterEach(() => {
  // A dialog left open here would be drawn by the renderer that the next test mounts.
  modalDialogs.closeAll();
  modelessDialogs.closeAll();
});

test("a modeless dialog that opens or is pressed comes above the others, however often", async () => {
  const screen = await render(<ModelessDialogRenderer />, { wrapper: ThemeProvider });
  const open = (id: string) =>
    modelessDialogs.open(<ModelessDialog dialogId={id} opened title={id} onClose={() => {}} />, id);
  for (const id of ["Wall", "Door"]) open(id);
  // The stacking height is read from the parent of the element with the dialog role. Without a
  // parent this gives NaN, which fails the comparisons below.
  const getHeight = (name: string) =>
    Number(screen.getByRole("dialog", { name }).element().parentElement?.style.zIndex);
  // The event bubbles, so a handler on an ancestor of the dialog element gets it as well.
  const press = (name: string) =>
    screen
      .getByRole("dialog", { name })
      .element()
      .dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
  await expect.element(screen.getByRole("dialog", { name: "Door" })).toBeVisible();
  expect(getHeight("Door")).toBeGreaterThan(getHeight("Wall"));
  press("Wall");
  await vi.waitFor(() => expect(getHeight("Wall")).toBeGreaterThan(getHeight("Door")));
  // Even passes press Door and odd ones Wall, so the last one, 999, leaves Wall on top. The press
  // of Door after the loop therefore has to change the order once more.
  for (let i = 0; i < 1000; i++) press(i % 2 === 0 ? "Door" : "Wall");
  press("Door");
  await vi.waitFor(() => expect(getHeight("Door")).toBeGreaterThan(getHeight("Wall")));
  // However many presses came before, the height has to stay under the layer for popups, or a
  // dialog would cover its own menus.
  expect(getHeight("Door"), "below menus").toBeLessThan(layers["dialog-popup"]);
  modelessDialogs.close("Wall");
  await expect.element(screen.getByRole("dialog", { name: "Wall" })).not.toBeInTheDocument();
  // Door is still open here. Wall comes back under an id that was used before and has to land
  // above Window, not at its former height.
  for (const id of ["Window", "Wall"]) open(id);
  await expect.element(screen.getByRole("dialog", { name: "Wall" })).toBeVisible();
  expect(getHeight("Wall")).toBeGreaterThan(getHeight("Window"));
});

test("modal dialogs close from the top, or by their ids; those of other windows aren't shown", async () => {
  const screen = await render(<ModalDialogRenderer />, { wrapper: ThemeProvider });
  // The methods are called without their object, so they have to work without `this`.
  const { open, close, closeById } = modalDialogs;
  open(<p>First</p>, "first");
  // A document made this way is not the one that the renderer draws in. Its dialog is in the
  // manager's list all the same, as the ids below show.
  open(<p>Elsewhere</p>, "elsewhere", document.implementation.createHTMLDocument());
  open(<p>Last</p>);
  await expect.element(screen.getByText("Last")).toBeVisible();
  expect(screen.getByText("Elsewhere").elements()).toHaveLength(0);
  // Without an id, the dialog opened last goes, here the one that was given no id.
  close();
  expect(modalDialogs.dialogs.map(({ id }) => id)).toEqual(["first", "elsewhere"]);
  // The calls run from left to right: the first finds the dialog, the second finds nothing and
  // says so with false.
  expect([closeById("first"), closeById("first")]).toEqual([true, false]);
  await expect.element(screen.getByText("First")).not.toBeInTheDocument();
});

test("Escape in a field takes back what was typed, and then closes the dialog", async () => {
  class NameData extends DialogLayoutDataProvider {
    override supplyDialogItems(): readonly DialogItem[] {
      // The property starts as "Wall", which is the value that the first Escape has to bring back.
      const name = new DialogProperty({ name: "name", displayLabel: "Name", typename: "string" }, "Wall");
      return [name.toDialogItem({ rowPriority: 0, columnIndex: 0 })];
    }
  }
  const screen = await render(<ModalDialogRenderer />, { wrapper: ThemeProvider });
  modalDialogs.open(<UiDataProvidedDialog uiDataProvider={new NameData()} title="New" isModal id="new" />, "new");
  const field = screen.getByRole("textbox");
  await field.fill("Door");
  await userEvent.keyboard("{Escape}");
  await expect.element(field).toHaveValue("Wall");
  // Nothing typed is left to take back, so this press closes the dialog.
  await userEvent.keyboard("{Escape}");
  await expect.element(field).not.toBeInTheDocument();
});

test("the tooltip stays over its element, and none comes while it is halted", async () => {
  const screen = await render(
    <>
      <div data-testid="view" style={{ position: "fixed", left: 100, top: 100, width: 300, height: 200 }} />
      <ElementTooltipComponent />
    </>,
    { wrapper: ThemeProvider },
  );
  const view = screen.getByTestId("view").element() as HTMLElement;
  // The point counts from the corner of the view, so the pointer is at 395, 105 in the window.
  ElementTooltip.showTooltip(view, "Wall 2.2", { x: 295, y: 5 });
  await vi.waitFor(() => {
    const { right, top } = screen.getByRole("tooltip").element().getBoundingClientRect();
    // The view ends at 100 + 300 = 400, and the tooltip's right edge is held there. Its top is 20
    // below the pointer: 105 + 20 = 125. The right edge is rounded because the width of a text can
    // be a fraction.
    expect([Math.round(right), top]).toEqual([400, 125]);
  });
  ElementTooltip.isTooltipHalted = true;
  ElementTooltip.showTooltip(view, "Wall 2.3");
  // The flag is read right after the call, before the DOM has had time to change.
  expect(ElementTooltip.isTooltipVisible).toBe(false);
  await expect.element(screen.getByRole("tooltip")).not.toBeInTheDocument();
  // The switch is shared too: left on, it would keep the tooltip of the next test away.
  ElementTooltip.isTooltipHalted = false;
});

test("the tooltip of an element makes way for what a tool says at the pointer", async () => {
  const screen = await render(
    <>
      <div data-testid="view" style={{ position: "fixed", inset: 0 }} />
      <ElementTooltipComponent />
      <CursorPopupRenderer />
    </>,
    { wrapper: ThemeProvider },
  );
  // The view fills the window from its corner, so the same numbers serve as window coordinates for
  // the popup and as view coordinates for the tooltip.
  const pointer = { x: 100, y: 100 };
  CursorPopupManager.open("prompt", "Choose the next point", pointer, { x: 18, y: 18 }, RelativePosition.BottomRight);
  await expect.element(screen.getByText("Choose the next point")).toBeVisible();
  ElementTooltip.showTooltip(screen.getByTestId("view").element() as HTMLElement, "Desk 1.5", pointer);
  // Until both texts are drawn, `element()` throws, and `waitFor` tries again.
  await vi.waitFor(() => {
    const [prompt, tooltip] = ["Choose the next point", "Desk 1.5"].map((text) =>
      screen.getByText(text).element().getBoundingClientRect(),
    );
    expect(tooltip.top).toBeGreaterThanOrEqual(prompt.bottom);
  });
  ElementTooltip.hideTooltip();
  CursorPopupManager.clearPopups();
});
