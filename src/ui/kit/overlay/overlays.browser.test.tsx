/*
 * Renders dialogs, menus, popups, toasts and tooltips in a real browser and works them with keys
 * and pointer, checking mainly focus, stacking, closing and position. Small components between the
 * tests hold the state that an owner would hold, so that an overlay's callbacks really open and
 * close it. `expect.element` and `vi.waitFor` try again until a change has arrived, while a plain
 * `expect` reads the page at once. The tests share one browser page, so a viewport size set by one
 * stays until another sets it. `autoFlip` and `toastReducer` are called directly, without
 * rendering.
 */
import { useState } from "react";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { MessageSeverity } from "#common/MessageSeverity.ts";
import { Button, IconButton } from "#ui/kit/input/Button.tsx";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { ContextMenuItem, ContextSubMenu, GlobalContextMenu } from "./ContextMenu.tsx";
import { autoFlip, type ContextMenuDirection } from "./ContextMenuDirection.ts";
import { Dialog, Modal, ModalButtonBar } from "./Dialog.tsx";
import { DropdownMenu } from "./DropdownMenu.tsx";
import { MenuItem } from "./MenuItem.tsx";
import { MessageBox } from "./MessageBox.tsx";
import { Popover } from "./Popover.tsx";
import { Popup } from "./Popup.tsx";
import { StandardDialog } from "./StandardDialog.tsx";
import { TextFieldMenu } from "./TextFieldMenu.tsx";
import { useToaster } from "./Toaster.tsx";
import { initialToasterState, toastReducer } from "./toastReducer.ts";

const focused = () => document.activeElement?.textContent;

test("a menu is worked with the keyboard alone, and Escape closes one thing at a time", async () => {
  const onCopy = vi.fn();
  const onTop = vi.fn();
  const screen = await render(
    <ThemeProvider>
      <DropdownMenu
        menuItems={
          <>
            <MenuItem onClick={onCopy}>~Copy</MenuItem>
            <MenuItem disabled>Delete</MenuItem>
            <ContextSubMenu label="Look from">
              <ContextMenuItem onSelect={onTop}>Top</ContextMenuItem>
              <ContextMenuItem>South</ContextMenuItem>
            </ContextSubMenu>
          </>
        }
      >
        <Button>Edit</Button>
      </DropdownMenu>
    </ThemeProvider>,
  );
  const edit = screen.getByRole("button", { name: "Edit" });
  // Tab reaches the button first, and Enter opens the menu from there, so no pointer is involved.
  // The focus enters the menu only after it has opened, hence the wait.
  await userEvent.keyboard("{Tab}{Enter}");
  await vi.waitFor(() => expect(focused()).toBe("Copy"));
  await userEvent.keyboard("{ArrowDown}");
  expect(focused(), "what is disabled is passed over").toContain("Look from");
  await userEvent.keyboard("{ArrowRight}");
  await vi.waitFor(() => expect(focused()).toBe("Top"));
  // A letter moves the focus to the item that begins with it. "South" has no `~` in its label, and
  // here the key only focuses it.
  await userEvent.keyboard("s");
  expect(focused()).toBe("South");
  // Only the submenu may go: the focus returns to the item that opened it, and the outer menu
  // stays for the next steps.
  await userEvent.keyboard("{Escape}");
  await expect.element(screen.getByRole("menuitem", { name: "South" })).not.toBeInTheDocument();
  expect(focused()).toContain("Look from");
  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() => expect(focused()).toBe("Top"));
  // Choosing an item, unlike Escape, closes the submenu and the menu together, and the focus goes
  // back to the button behind both.
  await userEvent.keyboard("{Enter}");
  expect(onTop).toHaveBeenCalledOnce();
  await expect.element(screen.getByRole("menu")).not.toBeInTheDocument();
  expect(document.activeElement).toBe(edit.element());

  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() => expect(focused()).toBe("Copy"));
  // The focus is on "Copy", whose key is C, so a handler that ignored the modifier would choose it
  // here.
  await userEvent.keyboard("{Control>}c{/Control}");
  expect(onCopy, "a shortcut is no key of an item").not.toHaveBeenCalled();
  // End first takes the focus away from "Copy". The call therefore comes from the letter, which
  // finds its item from anywhere in the menu.
  await userEvent.keyboard("{End}c");
  expect(onCopy, "its key chooses an item").toHaveBeenCalledOnce();
});

test("a menu beside an item opens under the pointer, and closes when it goes on", async () => {
  const items = (
    <>
      <MenuItem>Copy</MenuItem>
      <MenuItem subMenuItems={<MenuItem>Top</MenuItem>}>Look from</MenuItem>
    </>
  );
  const screen = await render(
    <DropdownMenu menuItems={items}>
      <Button>Edit</Button>
    </DropdownMenu>,
    { wrapper: ThemeProvider },
  );
  await screen.getByRole("button", { name: "Edit" }).click();
  // Hovering is enough to open the submenu, and moving on to a sibling closes it again. Neither
  // step clicks an item.
  await screen.getByRole("menuitem", { name: "Look from" }).hover();
  await expect.element(screen.getByRole("menuitem", { name: "Top" })).toBeVisible();
  await screen.getByRole("menuitem", { name: "Copy" }).hover();
  await expect.element(screen.getByRole("menuitem", { name: "Top" })).not.toBeInTheDocument();
});

/**
 * A dialog with a popup inside it, each with its own state. `target` does two jobs: it is the
 * element the popup stands at, and any value but null means that the popup is open. Closing one
 * therefore leaves the other as it is.
 */
function Question() {
  const [isOpen, open] = useState(false);
  const [target, setTarget] = useState<HTMLElement | null>(null);
  return (
    <>
      <Button onClick={() => open(true)}>Ask</Button>
      <Dialog isOpen={isOpen} onClose={() => open(false)} trapFocus closeOnExternalClick>
        <Dialog.Backdrop data-testid="backdrop" />
        <Dialog.Main>
          <Dialog.TitleBar titleText="Close the model?" />
          <Dialog.Content>
            <Button onClick={({ currentTarget }) => setTarget(currentTarget)}>Why</Button>
            <Popup isOpen={target !== null} target={target} onClose={() => setTarget(null)}>
              Changes wait to be sent.
            </Popup>
          </Dialog.Content>
        </Dialog.Main>
      </Dialog>
    </>
  );
}

test("a dialog keeps the focus, stands below its own popup, and gives the focus back", async () => {
  const screen = await render(
    <ThemeProvider>
      <Question />
    </ThemeProvider>,
  );
  const ask = screen.getByRole("button", { name: "Ask" });
  await ask.click();
  const dialog = screen.getByRole("dialog", { name: "Close the model?" });
  await expect.element(dialog).toBeVisible();
  // The focus is checked before each Tab, so the first round covers where the dialog puts it on
  // opening, and the other four cover the Tabs in between. With few controls inside, this is
  // enough to go past the last one and round again.
  for (let i = 0; i < 5; i++) {
    expect(dialog.element().contains(document.activeElement)).toBe(true);
    await userEvent.keyboard("{Tab}");
  }
  await screen.getByRole("button", { name: "Why" }).click();
  const reason = screen.getByText("Changes wait to be sent.");
  await expect.element(reason).toBeVisible();
  // Popup and dialog could both react to this key. Only the upper one may, so the dialog must
  // still be there afterwards.
  await userEvent.keyboard("{Escape}");
  await expect.element(reason).not.toBeInTheDocument();
  await expect.element(dialog).toBeVisible();
  // A press on the dialog itself is not an external one, although `closeOnExternalClick` is set.
  await dialog.click();
  await expect.element(dialog).toBeVisible();
  // A click goes to the middle of an element by default, and there the dialog could cover the
  // backdrop. A point near the corner hits the backdrop itself.
  await screen.getByTestId("backdrop").click({ position: { x: 5, y: 5 } });
  await expect.element(dialog).not.toBeInTheDocument();
  expect(document.activeElement).toBe(ask.element());
});

/**
 * The menu item opens a dialog whose field focuses itself. React calls a ref while it commits,
 * before passive effects run, so code that looks up the active element in such an effect finds the
 * field and not what had the focus before. The `?.` is needed because React also calls the ref
 * with null when it detaches.
 */
function Renaming() {
  const [isOpen, setOpen] = useState(false);
  return (
    <ThemeProvider>
      <DropdownMenu menuItems={<MenuItem onClick={() => setOpen(true)}>Rename</MenuItem>}>
        <Button>More</Button>
      </DropdownMenu>
      <Modal isOpen={isOpen} title="Rename" onClose={() => setOpen(false)}>
        <input aria-label="Name" ref={(field) => field?.focus()} />
      </Modal>
    </ThemeProvider>
  );
}

test("a dialog from a menu, whose field takes the focus at once, gives it back to what has opened the menu", async () => {
  const screen = await render(<Renaming />);
  const more = screen.getByRole("button", { name: "More" });
  await more.click();
  await screen.getByRole("menuitem", { name: "Rename" }).click();
  await expect.element(screen.getByLabelText("Name")).toHaveFocus();
  // The menu item that opened the dialog has gone with its menu. The focus must therefore go one
  // step further back, to the button of the menu.
  await userEvent.keyboard("{Escape}");
  await expect.element(more).toHaveFocus();
});

test("a question lies above a box of the page that is open already, and gets the keys", async () => {
  const onClose = vi.fn();
  // The popover is visible in both states, so the second drawing adds the dialog to a page where
  // the box is already open. `isOpen` stays true after `onClose`, as the spy changes no state.
  const draw = (isOpen: boolean) => (
    <ThemeProvider>
      <Popover visible content="Unsent">
        <Button>Changes</Button>
      </Popover>
      <Modal isOpen={isOpen} title="Release?" onClose={onClose} />
    </ThemeProvider>
  );
  const screen = await render(draw(false));
  const box = screen.getByRole("dialog", { name: "Changes" });
  await expect.element(box).toBeVisible();
  await screen.rerender(draw(true));
  const question = screen.getByRole("dialog", { name: "Release?" });
  await expect.element(question).toBeVisible();
  // Finds the nearest ancestor, or the element itself, with a z-index in its inline style. If
  // there is none, the result is NaN, and the comparison below fails instead of passing by chance.
  const getHeight = (element: Element | null) =>
    Number(element?.closest<HTMLElement>("[style*=z-index]")?.style.zIndex);
  expect(getHeight(question.element())).toBeGreaterThan(getHeight(box.element()));
  // The popover was open first and could take this key as well. One call of `onClose` shows that
  // the question got it.
  await userEvent.keyboard("{Escape}");
  expect(onClose).toHaveBeenCalledOnce();
});

test("the Tab key goes through a popover as if it stood behind its button, and never out of the dialog", async () => {
  const range = (
    <>
      <input aria-label="From" />
      <input aria-label="To" />
    </>
  );
  const screen = await render(
    <Modal isOpen title="Find">
      <Popover content={range}>
        <Button>Range</Button>
      </Popover>
      <label>
        <input type="radio" name="unit" defaultChecked /> Metres
      </label>
      <input type="radio" name="unit" aria-label="Feet" />
    </Modal>,
    { wrapper: ThemeProvider },
  );
  // Names the focused element in three steps, each used when the one before gives nothing: the
  // label attribute for "From" and "To", the text for the button "Range", and the text of the
  // surrounding label for the radio button "Metres".
  const getName = () => {
    const { activeElement } = document;
    return activeElement?.ariaLabel || focused() || activeElement?.parentElement?.textContent?.trim();
  };
  await screen.getByRole("button", { name: "Range" }).click();
  await vi.waitFor(() => expect(getName()).toBe("From"));
  // Starting at "From", three Tabs give "To", then "Metres" behind the popover's button, then
  // "Range" at the start of the dialog again. "Feet" is missing because radio buttons of one name
  // are a single tab stop, at the checked one.
  const names: (string | undefined)[] = [];
  for (let i = 0; i < 3; i++) {
    await userEvent.keyboard("{Tab}");
    names.push(getName());
  }
  expect(names).toEqual(["To", "Metres", "Range"]);
  // The way back has to wrap too: from the first control of the dialog to its last tab stop, which
  // is "Metres" and not "Feet".
  await userEvent.keyboard("{Shift>}{Tab}{/Shift}");
  expect(getName()).toBe("Metres");
});

test("the page scrolls again when two dialogs close at once", async () => {
  // Both dialogs follow one flag and so close in the same render. If each kept the overflow it
  // found, the second would have noted "hidden", and putting that back last would leave the page
  // locked.
  const dialogs = (isOpen: boolean) => (
    <ThemeProvider>
      <Modal isOpen={isOpen} title="Settings" />
      <Modal isOpen={isOpen} title="Save them?" />
    </ThemeProvider>
  );
  const screen = await render(dialogs(true));
  expect(document.body.style.overflow).toBe("hidden");
  await screen.rerender(dialogs(false));
  expect(document.body.style.overflow).toBe("");
});

test("Escape does nothing behind a dialog that has to be answered", async () => {
  // Both dialogs share this spy. It therefore catches the upper one closing against
  // `isDismissible={false}` as well as the key falling through to the dismissible one below.
  const onClose = vi.fn();
  const screen = await render(
    <ThemeProvider>
      <Dialog isOpen onClose={onClose}>
        <Dialog.Main>
          <Dialog.TitleBar titleText="Settings" />
        </Dialog.Main>
      </Dialog>
      <Dialog isOpen onClose={onClose} isDismissible={false} trapFocus>
        <Dialog.Main>
          <Dialog.TitleBar titleText="Send the changes?" />
          <Button>Send</Button>
        </Dialog.Main>
      </Dialog>
    </ThemeProvider>,
  );
  await expect.element(screen.getByRole("dialog", { name: "Send the changes?" })).toBeVisible();
  await userEvent.keyboard("{Escape}");
  expect(onClose).not.toHaveBeenCalled();
});

test("a message box is read out with its message", async () => {
  const screen = await render(
    <MessageBox opened severity={MessageSeverity.Warning} title="Two elements overlap">
      They share a corner.
    </MessageBox>,
    { wrapper: ThemeProvider },
  );
  // The title has to be the accessible name for this query to find the box. The children have to
  // be its description, so that a screen reader gets both.
  const box = screen.getByRole("alertdialog", { name: "Two elements overlap" });
  await expect.element(box).toHaveAccessibleDescription("They share a corner.");
});

/**
 * The button toggles on the state it was rendered with. If the press on it closed the popup first,
 * `target` would already be null at the click, and the same press would open the popup again.
 */
function PopupAtButton() {
  const [target, setTarget] = useState<HTMLElement | null>(null);
  return (
    <>
      <Button onClick={({ currentTarget }) => setTarget(target ? null : currentTarget)}>Changes</Button>
      <Popup isOpen={target !== null} target={target} onClose={() => setTarget(null)}>
        12 changes
      </Popup>
    </>
  );
}

test.each([
  ["popup", <PopupAtButton key="popup" />],
  [
    "popover",
    <Popover key="popover" content="12 changes">
      <Button>Changes</Button>
    </Popover>,
  ],
])("a second press on its button closes a %s", async (_, element) => {
  const screen = await render(element, { wrapper: ThemeProvider });
  const button = screen.getByRole("button", { name: "Changes" });
  await button.click();
  await expect.element(screen.getByText("12 changes")).toBeVisible();
  // The button lies outside the box, so this press could count both as one elsewhere and as one on
  // the button. Together they must end in closed, for a popup with its own state as well as for a
  // popover.
  await button.click();
  await expect.element(screen.getByText("12 changes")).not.toBeInTheDocument();
});

test("a popup closes at a press elsewhere, and stays while it is pinned", async () => {
  const onClose = vi.fn();
  // The popup stands at fixed coordinates, without a target. `isOpen` is true in both drawings, so
  // only `isPinned` differs.
  const popup = (isPinned: boolean) => (
    <ThemeProvider>
      <Button>Elsewhere</Button>
      <Popup isOpen isPinned={isPinned} left={200} top={200} onClose={onClose}>
        12 changes
      </Popup>
    </ThemeProvider>
  );
  const screen = await render(popup(true));
  await expect.element(screen.getByText("12 changes")).toBeVisible();
  await screen.getByRole("button", { name: "Elsewhere" }).click();
  // While pinned, the popup ignores the press and Escape alike: the spy is checked after both.
  await userEvent.keyboard("{Escape}");
  expect(onClose).not.toHaveBeenCalled();
  await screen.rerender(popup(false));
  await screen.getByRole("button", { name: "Elsewhere" }).click();
  // The owner never sets `isOpen` to false here, yet the popup leaves the page and reports it
  // once.
  await expect.element(screen.getByText("12 changes")).not.toBeInTheDocument();
  expect(onClose).toHaveBeenCalledOnce();
});

/**
 * Shows a toast from one theme root and renders another root inside, whose button shows the second
 * toast. Both toasts persist, so neither can run out during the test.
 */
function Tellers() {
  const toaster = useToaster();
  return (
    <>
      <Button onClick={() => toaster.positive("Sent", { type: "persisting", hasCloseButton: true })}>Send</Button>
      <ThemeProvider theme="dark">
        <Nested />
      </ThemeProvider>
    </>
  );
}

function Nested() {
  const toaster = useToaster();
  return <Button onClick={() => toaster.negative("Gone", { type: "persisting" })}>Fail</Button>;
}

test("toasts of all theme roots of a window share one stack, the newest first", async () => {
  const screen = await render(
    <ThemeProvider theme="light">
      <Tellers />
    </ThemeProvider>,
  );
  await screen.getByRole("button", { name: "Send" }).click();
  await screen.getByRole("button", { name: "Fail" }).click();
  await expect.element(screen.getByRole("alert")).toMatchTextContent("Gone");
  // Both toasts must be children of this one element, although they come from different theme
  // roots. "Sent" was shown first and so stands second.
  const stack = document.querySelector(".dxu-toast-wrapper");
  expect(Array.from(stack?.children ?? [], ({ textContent }) => textContent)).toEqual(["Gone", "Sent"]);
  // The press on "Fail" was the last before this one. Closing the toast removes the control that
  // was just pressed, so the focus has to be handed back.
  await screen.getByRole("button", { name: "Close" }).click();
  await expect.element(screen.getByText("Sent")).not.toBeInTheDocument();
  expect(focused(), "the focus is where it was before the toast was closed").toBe("Fail");
});

/**
 * The spacer of 900 pixels is taller than the window of 480 set in the test, so the dialog fills
 * it and its button bar comes near the lower edge. That is where a toast with the placement
 * "bottom" would cover the button. The placement is set before the toast is added, since it
 * decides where a new toast goes.
 */
function Warner() {
  const toaster = useToaster();
  const warn = () => {
    toaster.setSettings({ placement: "bottom" });
    toaster.negative("The model can't be saved: the disk is full", { type: "persisting" });
  };
  return (
    <Modal isOpen title="Changes">
      <div style={{ height: 900 }} />
      <ModalButtonBar>
        <Button onClick={warn}>Save</Button>
      </ModalButtonBar>
    </Modal>
  );
}

test("a toast leaves the buttons of a dialog free, even if that fills the window", async () => {
  await page.viewport(720, 480);
  const screen = await render(<Warner />, { wrapper: ThemeProvider });
  const button = screen.getByRole("button", { name: "Save" });
  await button.click();
  await expect.element(screen.getByRole("alert")).toBeVisible();
  const { bottom } = button.element().getBoundingClientRect();
  // Distances are measured from the top of the window, so a larger value means lower: the whole
  // toast has to lie beneath the button.
  expect(screen.getByRole("alert").element().getBoundingClientRect().top).toBeGreaterThan(bottom);
});

/**
 * One toast with the default lifetime and one that persists, shown by the same press. A single
 * stretch of time can then show that the first goes and the second stays.
 */
function Waiter() {
  const toaster = useToaster();
  const show = () => {
    toaster.positive("Sent");
    toaster.informational("Sending", { type: "persisting" });
  };
  return <Button onClick={show}>Send</Button>;
}

/**
 * Neither toast persists. The one with a close button is held by focus or pointer. "Later" has
 * nothing to focus, and its disappearance shows that enough time has passed.
 */
function Reader() {
  const toaster = useToaster();
  const show = () => {
    toaster.positive("Sent", { hasCloseButton: true });
    toaster.negative("Later", { hasCloseButton: false });
  };
  return <Button onClick={show}>Send</Button>;
}

/**
 * Goes through three states: 0 has no dialog, 1 asks, 2 shows the work. The step from 1 to 2
 * closes one dialog and opens the other in the same render, so the second never sees the page
 * without a dialog before it.
 */
function Steps() {
  const [step, setStep] = useState(0);
  // Giving up the focus before the state changes means that the body is active when the second
  // dialog opens. That dialog can't learn from the active element where to return to.
  const begin = (button: HTMLButtonElement) => {
    // As when a button is disabled while its work begins.
    button.blur();
    setStep(2);
  };
  return (
    <>
      <Button onClick={() => setStep(1)}>New project</Button>
      <Modal title="New project" isOpen={step === 1}>
        <Button onClick={({ currentTarget }) => begin(currentTarget)}>Create</Button>
      </Modal>
      <Modal title="Making it" isOpen={step === 2}>
        <Button ref={(button) => button?.focus()} onClick={() => setStep(0)}>
          Close
        </Button>
      </Modal>
    </>
  );
}

test("a dialog that takes another one's place gives the focus back to what has opened that", async () => {
  await render(<Steps />);
  await userEvent.keyboard("{Tab}{Enter}");
  await vi.waitFor(() => expect(focused()).toBe("Create"));
  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() => expect(focused()).toBe("Close"));
  // "Create" has gone with the first dialog, so the focus has to return to the button that opened
  // the first one, two steps back.
  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() => expect(focused()).toBe("New project"));
});

test("a toast stays while somebody has the focus in it", async () => {
  const screen = await render(<Reader />, { wrapper: ThemeProvider });
  const button = screen.getByRole("button", { name: "Send" });
  // Elsewhere, the pointer could hold a toast.
  await button.hover();
  // The fake clock starts before the click, because the toasts must set their timers on it. The
  // short advance below lets them appear, long before they would run out.
  vi.useFakeTimers();
  (button.element() as HTMLElement).click();
  await vi.advanceTimersByTimeAsync(100);
  const close = screen.getByRole("button", { name: "Close" });
  // From here only the focus can hold the toast: the pointer rests on the button, and the event
  // that follows says that it has left.
  (close.element() as HTMLElement).focus();
  // The pointer has been there, and has left.
  close.element().closest(".dxu-toast")?.dispatchEvent(new PointerEvent("pointerleave"));
  await vi.advanceTimersByTimeAsync(60_000);
  vi.useRealTimers();
  // "Later" had the same minute and is gone. This shows that the time was long enough, and that
  // the other toast stayed because of the focus.
  await expect.element(screen.getByText("Later")).not.toBeInTheDocument();
  await expect.element(close).toBeVisible();
});

test("a toast stays while the pointer is on it, also when the focus leaves it", async () => {
  const screen = await render(<Reader />, { wrapper: ThemeProvider });
  await screen.getByRole("button", { name: "Send" }).click();
  const close = screen.getByRole("button", { name: "Close" });
  // The real pointer moves onto the toast first and remains there. The event below only reports
  // that the focus has left, which must not start the countdown while the pointer still holds the
  // toast.
  await close.hover();
  vi.useFakeTimers();
  close.element().dispatchEvent(new FocusEvent("focusout", { bubbles: true }));
  await vi.advanceTimersByTimeAsync(60_000);
  vi.useRealTimers();
  await expect.element(close).toBeVisible();
});

test("a toast goes by itself, unless it has to stay", async () => {
  const screen = await render(<Waiter />, { wrapper: ThemeProvider });
  const button = screen.getByRole("button");
  // Elsewhere, the pointer could hold a toast.
  await button.hover();
  vi.useFakeTimers();
  // A direct DOM click needs no pointer movement, so the pointer stays where it was put, away from
  // the toasts.
  (button.element() as HTMLElement).click();
  await vi.advanceTimersByTimeAsync(60_000);
  vi.useRealTimers();
  await expect.element(screen.getByText("Sent")).not.toBeInTheDocument();
  await expect.element(screen.getByText("Sending")).toBeVisible();
});

test("the newest toast is next to the edge of the window, and those that are there keep their places", () => {
  const add = (id: number) => ({ type: "add", toast: { id, content: id, category: "positive" } }) as const;
  const toBottom = { type: "settings", settings: { placement: "bottom" } } as const;
  // With the first placement a new toast goes to the front: adding 1 and 2 gives [2, 1]. Changing
  // the placement moves nothing. Toast 3 then goes to the end, which gives [2, 1, 3].
  const { toasts } = [add(1), add(2), toBottom, add(3)].reduce(toastReducer, initialToasterState);
  expect(toasts.map(({ id }) => id)).toEqual([2, 1, 3]);
});

test("a button with only an icon has a name, which a tooltip shows", async () => {
  await page.viewport(800, 600);
  const screen = await render(
    <ThemeProvider>
      <IconButton label="Measure">M</IconButton>
    </ThemeProvider>,
  );
  await screen.getByRole("button", { name: "Measure" }).hover();
  await expect.element(screen.getByRole("tooltip")).toMatchTextContent("Measure");
  // Escape takes the tooltip away while the pointer is still on the button. The click that follows
  // must not bring it back.
  await userEvent.keyboard("{Escape}");
  await screen.getByRole("button", { name: "Measure" }).click();
  await expect.element(screen.getByRole("tooltip")).not.toBeInTheDocument();
});

test("a tooltip goes when its element does, though no pointer leaves it", async () => {
  const button = (isHidden: boolean) => (
    <ThemeProvider>
      <div hidden={isHidden}>
        <IconButton label="Measure">M</IconButton>
      </div>
    </ThemeProvider>
  );
  const screen = await render(button(false));
  await screen.getByRole("button", { name: "Measure" }).hover();
  await expect.element(screen.getByRole("tooltip")).toBeVisible();
  // The button stays mounted and is only hidden by its parent, so cleaning up on unmount would not
  // be enough to remove the tooltip.
  await screen.rerender(button(true));
  await expect.element(screen.getByRole("tooltip")).not.toBeInTheDocument();
});

test("what is typed in a popover stays while it is hidden", async () => {
  const screen = await render(
    <ThemeProvider>
      <Popover unmountOnHide={false} content={<input aria-label="Note" />}>
        <Button>Notes</Button>
      </Popover>
    </ThemeProvider>,
  );
  const button = screen.getByRole("button", { name: "Notes" });
  await button.click();
  // The field is uncontrolled, so its text lives in the DOM element alone. Unmounting the content
  // would lose it.
  await screen.getByRole("textbox").fill("Wall 2.2");
  await userEvent.keyboard("{Escape}");
  // The field is still in the document at this point. The query by role passes over hidden
  // elements, so this says that it is hidden, not that it was removed.
  await expect.element(screen.getByRole("textbox")).not.toBeInTheDocument();
  await vi.waitFor(() => expect(document.activeElement).toBe(button.element()));
  await button.click();
  await expect.element(screen.getByRole("textbox")).toHaveValue("Wall 2.2");
});

test("a popup opens in the window of its target", async () => {
  // The frame has a document of its own, as a second window would. The popup is rendered from the
  // outer page and gets only the target, so it has to find the right document from that.
  const frame = document.body.appendChild(document.createElement("iframe"));
  const target = frame.contentDocument?.body.appendChild(frame.contentDocument.createElement("button"));
  const screen = await render(
    <ThemeProvider>
      <Popup isOpen target={target}>
        12 changes
      </Popup>
    </ThemeProvider>,
  );
  await vi.waitFor(() => expect(frame.contentDocument?.body.textContent).toContain("12 changes"));
  // The popup is taken down while the frame's document is still in place, and the frame goes after
  // it.
  await screen.unmount();
  frame.remove();
});

test("a menu that can't turn stays in the window", async () => {
  await page.viewport(800, 600);
  const screen = await render(
    <ThemeProvider>
      <GlobalContextMenu opened autoflip={false} x={790} y={590}>
        <ContextMenuItem>Fit the view</ContextMenuItem>
      </GlobalContextMenu>
    </ThemeProvider>,
  );
  // The menu is asked for 10 pixels from both edges and may not turn to the other side. It has to
  // be pushed back until its right and lower edges meet those of the window, at 800 and 600.
  await vi.waitFor(() => {
    const { right, bottom } = screen.getByRole("menu").element().getBoundingClientRect();
    expect([right, bottom]).toEqual([800, 600]);
  });
});

test("a window can't be dragged out of sight", async () => {
  await page.viewport(800, 600);
  const screen = await render(
    <ThemeProvider>
      <div style={{ position: "fixed", left: 0, top: 0 }}>Corner</div>
      <StandardDialog opened modal={false} title="Notes" width={300} />
    </ThemeProvider>,
  );
  const notes = screen.getByRole("dialog", { name: "Notes" });
  // The window is gripped 200 pixels from its left edge and 20 from its top, and dropped at 1 and
  // 10. Followed exactly, that would put it at 1 - 200 = -199 and 10 - 20 = -10, so both
  // directions have to be held at 0.
  const grip = { sourcePosition: { x: 200, y: 20 }, targetPosition: { x: 1, y: 10 } };
  await userEvent.dragAndDrop(notes, screen.getByText("Corner"), grip);
  const { left, top } = notes.element().getBoundingClientRect();
  expect([left, top]).toEqual([0, 0]);
});

/**
 * `order` runs from back to front: at first "Notes" gets 15000 and "Clashes" 15001. A press moves
 * its window to the end of the list. Rendering goes through a sorted copy, so the elements keep
 * their order in the page and only the z-index decides which one is in front.
 */
function Windows() {
  const [order, setOrder] = useState(["Notes", "Clashes"]);
  return order
    .toSorted()
    .map((name) => (
      <StandardDialog
        key={name}
        opened
        modal={false}
        modelessId={name}
        title={name}
        style={{ zIndex: 15_000 + order.indexOf(name) }}
        onModelessPointerDown={(_, id) => setOrder([...order.filter((other) => other !== id), id])}
      />
    ));
}

test("a press brings one of several windows to the front", async () => {
  await page.viewport(800, 600);
  const screen = await render(<Windows />, { wrapper: ThemeProvider });
  const notes = screen.getByRole("dialog", { name: "Notes" }).element();
  // Asks the browser what is on top at a point inside "Notes". The point works only because the
  // two windows overlap there, which the first check confirms.
  const isInFront = () => {
    const { left, top } = notes.getBoundingClientRect();
    return notes.contains(document.elementFromPoint(left + 30, top + 20));
  };
  expect(isInFront()).toBe(false);
  // "Clashes" covers this window, so a real press at that point would hit the wrong one. The event
  // is therefore sent to the element itself.
  notes.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
  await vi.waitFor(() => expect(isInFront()).toBe(true));
});

test.each([
  ["stays where there is room", "bottom right", [100, 100], "bottom right"],
  ["turns away from the right edge", "bottom right", [900, 100], "bottom left"],
  ["turns up at the bottom", "bottom right", [100, 700], "top right"],
  ["leans away from an edge when it is centred", "bottom", [950, 100], "bottom left"],
  ["stays when the other side has less room", "bottom right", [100, 2], "bottom right"],
] as const)("a menu %s", (_, direction, [left, top], expected) => {
  // The menu is 200 wide and 300 high in a window of 1000 by 800. A start at [900, 100] puts its
  // right edge at 1100 and so turns it left; [100, 700] puts its lower edge at 1000 and turns it
  // up.
  const rect = { left, top, right: left + 200, bottom: top + 300 };
  expect(autoFlip(direction as ContextMenuDirection, rect, 1000, 800)).toBe(expected);
});

test("a text field has a menu that cuts, pastes and selects, and keeps to what it may change", async () => {
  // Inserts fixed text in place of reading the clipboard. The command works on the field that has
  // the focus, so the menu must have given that back before it calls this.
  const paste = () => document.execCommand("insertText", false, "Roof");
  const screen = await render(
    <ThemeProvider>
      <TextFieldMenu onPaste={paste}>
        <input aria-label="Name" defaultValue="Wall 2.2" />
        <input aria-label="Id" defaultValue="0x5" readOnly />
      </TextFieldMenu>
    </ThemeProvider>,
  );
  const name = screen.getByRole("textbox", { name: "Name" });
  // Opens the menu anew for each command. What "Select all" marks must therefore survive the next
  // right click and the focus moving into the menu, or "Cut" would have nothing to take.
  const choose = async (item: string) => {
    await name.click({ button: "right" });
    await screen.getByRole("menuitem", { name: item }).click();
  };
  await choose("Select all");
  await choose("Cut");
  await expect.element(name).toHaveValue("");
  await choose("Paste");
  await expect.element(name).toHaveValue("Roof");
  await screen.getByRole("textbox", { name: "Id" }).click({ button: "right" });
  await expect.element(screen.getByRole("menuitem", { name: "Paste" })).toBeDisabled();
});

test.each([
  ["of text closes at Tab", "12 changes", "{Tab}", false],
  ["of text closes at Shift+Tab", "12 changes", "{Shift>}{Tab}{/Shift}", false],
  ["stays open at Alt+Escape", "12 changes", "{Alt>}{Escape}{/Alt}", true],
  ["with a button stays open at Tab", <Button key="button">Undo</Button>, "{Tab}", true],
])("a popover %s", async (_, content, keys, staysOpen) => {
  const screen = await render(
    <ThemeProvider>
      <Popover content={content}>
        <Button>History</Button>
      </Popover>
    </ThemeProvider>,
  );
  const history = screen.getByRole("button", { name: "History" });
  await userEvent.click(history);
  const box = screen.getByRole("dialog");
  // The keys go to whatever has the focus, so the box must have it before they are pressed.
  // Otherwise the button would get them.
  await vi.waitFor(() => expect(box.element().contains(document.activeElement)).toBe(true));
  await userEvent.keyboard(keys);
  // With plain text there is nothing in the box to go to, so Tab in either direction leaves and
  // closes it. A button inside keeps it open, and Escape together with Alt does not count as
  // Escape.
  await expect.element(history).toHaveAttribute("aria-expanded", String(staysOpen));
});

/**
 * The backdrop covers the page as soon as the dialog opens, and a press on it closes the dialog.
 */
function Opener() {
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <Button onClick={() => setOpen(true)}>Open</Button>
      <Dialog isOpen={isOpen} onClose={() => setOpen(false)} closeOnExternalClick>
        <Dialog.Backdrop />
        <Dialog.Main>Settings</Dialog.Main>
      </Dialog>
    </>
  );
}

test("a double click opens a menu over a veil as a click does", async () => {
  const screen = await render(<Opener />, { wrapper: ThemeProvider });
  // The second press of the double click can land on the backdrop that the first one has brought
  // up under the pointer. It must not count as a press outside.
  await screen.getByRole("button", { name: "Open" }).dblClick();
  await expect.element(screen.getByText("Settings")).toBeVisible();
});

test("a double click opens a box as a click does", async () => {
  const screen = await render(
    <ThemeProvider>
      <Popover content="Values">
        <Button>Filter</Button>
      </Popover>
    </ThemeProvider>,
  );
  const button = screen.getByRole("button");
  // Here the second press hits the same button, which would normally close the box. It has to be
  // ignored as part of the double click, while the separate press further down closes the box as
  // usual.
  await button.dblClick();
  await expect.element(screen.getByRole("dialog")).toBeVisible();
  await button.click();
  await expect.element(screen.getByRole("dialog")).not.toBeInTheDocument();
});
