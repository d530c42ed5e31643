/*
 * Tests messages in a real browser, from `MessageManager` or `AppNotificationManager` to what
 * people see and press. Most tests render the message and dialog renderers with `show`, send
 * something with `say` or a details object, and then wait for toasts, dialogs or popups. Toasts
 * are read from the page, while the rows of the message center are read from the manager, so that
 * the two can be compared. The managers are shared by all tests and are emptied before each one.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ActivityMessageDetails } from "#frontend/services/ActivityMessageDetails.ts";
import { MessageBoxIconType, MessageBoxType, MessageBoxValue } from "#frontend/services/messageBoxes.ts";
import {
  NotifyMessageDetails,
  OutputMessageAlert,
  OutputMessagePriority,
  OutputMessageType,
} from "#frontend/services/NotificationManager.ts";
import { EmptyLocalization } from "#localization/EmptyLocalization.ts";
import { MessageCenterField } from "#ui/bars/statusBar/fields/MessageCenterField.tsx";
import { ModalDialogRenderer } from "#ui/dialogs/DialogRenderer.tsx";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { AppNotificationManager } from "./AppNotificationManager.ts";
import { MessageManager } from "./MessageManager.ts";
import { MessageRenderer } from "./MessageRenderer.tsx";

const { Toast, Sticky, Alert, InputField } = OutputMessageType;
const say = (
  text: string,
  type: OutputMessageType = Toast,
  priority: OutputMessagePriority = OutputMessagePriority.Info,
) => MessageManager.outputMessage(new NotifyMessageDetails(priority, text, undefined, type));
/**
 * Reads the whole text of each toast, so a brief message and its details come out joined without a
 * space.
 */
const getToasts = () => Array.from(document.querySelectorAll(".dxu-toast-content"), ({ textContent }) => textContent);
const getRows = () => MessageManager.messageCenter.messages.map(({ message }) => message.briefMessage);
const show = () =>
  render(
    <>
      <MessageRenderer />
      <ModalDialogRenderer />
    </>,
    { wrapper: ThemeProvider },
  );

// The managers outlive a rendered screen. Without this, a sticky message of one test would be
// shown again by the next, since `MessageRenderer` asks for earlier messages when it mounts.
beforeEach(() => {
  MessageManager.activeMessageManager.initialize();
  MessageManager.messageCenter.clear();
});

test("what was said before the first screen is shown with it", async () => {
  // Nobody listens yet at this point. The toast can come only from the refresh that
  // `MessageRenderer` asks for once it has subscribed.
  say("The disk is full", Sticky, OutputMessagePriority.Error);
  await show();
  await vi.waitFor(() => expect(getToasts()).toEqual(["The disk is full"]));
});

test("a message is shown once while it is there, and listed once in a row", async () => {
  const screen = await show();
  for (const text of ["Sent", "Sent", "Saved"]) say(text, Sticky);
  // Sorted, because the order of the toasts on the page isn't what is tested here.
  await vi.waitFor(() => expect(getToasts().sort()).toEqual(["Saved", "Sent"]));
  expect(getRows()).toEqual(["Saved", "Sent"]);
  // The first button may belong to either toast, so the text that is left tells which one was
  // closed.
  await screen.getByRole("button", { name: "Close" }).first().click();
  await vi.waitFor(() => expect(getToasts()).toHaveLength(1));
  const [left] = getToasts();
  const closed = left === "Sent" ? "Saved" : "Sent";
  say(closed, Sticky);
  await vi.waitFor(() => expect(getToasts()).toHaveLength(2));
  // The rows were "Saved", "Sent", newest first. Saying "Saved" again repeats the newest row and
  // leaves 2; saying "Sent" doesn't follow its like and makes 3.
  expect(getRows()).toHaveLength(closed === "Saved" ? 2 : 3);
});

test("a toast that is closed leads to the field that keeps its message", async () => {
  const screen = await render(
    <>
      <MessageRenderer />
      <MessageCenterField />
    </>,
    { wrapper: ThemeProvider },
  );
  // Collects the second keyframe of the animations on elements that are added to the page, which
  // is where such an element is heading.
  const ways: Keyframe[] = [];
  const observer = new MutationObserver((records) => {
    for (const node of records.flatMap(({ addedNodes }) => [...addedNodes]))
      if (node instanceof HTMLElement)
        for (const { effect } of node.getAnimations()) ways.push((effect as KeyframeEffect).getKeyframes()[1]);
  });
  // Watching starts before the toast is closed, as the animated element may be gone again by the
  // time the click returns.
  observer.observe(document.body, { childList: true, subtree: true });
  onTestFinished(() => observer.disconnect());
  say("Sent", Sticky);
  const field = screen.getByRole("button", { name: "1 message" });
  await expect.element(field).toBeVisible();
  // Measured before the click, so that the target is known when the animation is compared with it.
  const { left, top } = field.element().getBoundingClientRect();
  await screen.getByRole("button", { name: "Close" }).click();
  await vi.waitFor(() => expect(ways).toContainEqual(expect.objectContaining({ left: `${left}px`, top: `${top}px` })));
});

test("the newest messages that have to be closed stay", async () => {
  await show();
  // `StatusMessageManager` keeps 3 sticky messages, so "D" pushes out "A". The message center has
  // no such limit here and lists all 4.
  for (const text of ["A", "B", "C", "D"]) say(text, Sticky, OutputMessagePriority.Error);
  await vi.waitFor(() => expect(getToasts().sort()).toEqual(["B", "C", "D"]));
  expect(getRows()).toHaveLength(4);
});

test("an alert is asked each time; in a balloon it is a toast", async () => {
  const screen = await show();
  // The same text twice: unlike a sticky message that is still there, an alert has to ask again.
  for (let time = 0; time < 2; time++) {
    say("No room left", Alert, OutputMessagePriority.Warning);
    await screen.getByRole("button", { name: "OK" }).click();
    // The dialog must be gone before the next round, or the next click could find the old button.
    await expect.element(screen.getByRole("alertdialog")).not.toBeInTheDocument();
  }
  const details = new NotifyMessageDetails(
    OutputMessagePriority.Info,
    "Up",
    "To date",
    Alert,
    OutputMessageAlert.Balloon,
  );
  MessageManager.outputMessage(details);
  // With `Balloon` the alert becomes a toast. "Up" and "To date" stand in elements of their own,
  // hence no space between them.
  await vi.waitFor(() => expect(getToasts()).toEqual(["UpTo date"]));
});

test.each([
  ["its main button, the last one", "{Enter}", MessageBoxValue.Yes],
  ["Escape, which leaves things as they are", "{Escape}", MessageBoxValue.Cancel],
])("a question is answered by %s", async (_, key, answer) => {
  const screen = await show();
  const notifications = new AppNotificationManager(new EmptyLocalization());
  const answered = notifications.openMessageBox(MessageBoxType.YesNoCancel, "Send?", MessageBoxIconType.Question);
  // Checks the order of the buttons, with the main one at the end. The `s` flag lets the dots run
  // across line breaks.
  await expect.element(screen.getByRole("alertdialog")).toMatchTextContent(/Send\?.*Cancel.*No.*Yes$/s);
  // Keys go to the element with focus, so the test waits for the focus before it presses one.
  await expect.element(screen.getByRole("button", { name: "Yes" })).toHaveFocus();
  await userEvent.keyboard(key);
  expect(await answered).toBe(answer);
});

test("Enter loses nothing where a question warns", async () => {
  const screen = await show();
  const notifications = new AppNotificationManager(new EmptyLocalization());
  const answered = notifications.openMessageBox(MessageBoxType.YesNo, "Lose it?", MessageBoxIconType.Warning);
  // With a warning icon the focus starts on "No", so that Enter by habit picks the answer that
  // changes nothing.
  await expect.element(screen.getByRole("button", { name: "No" })).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  expect(await answered).toBe(MessageBoxValue.No);
});

test("an activity is followed in one toast, until people cancel it", async () => {
  const screen = await show();
  const details = new ActivityMessageDetails(true, true, true);
  // Progress is refused while no activity has begun, so this value never gets a toast.
  expect(MessageManager.setupActivityMessageValues("Getting versions", 1)).toBe(false);
  MessageManager.setupActivityMessageDetails(details);
  MessageManager.setupActivityMessageValues("Getting versions", 40);
  await vi.waitFor(() => expect(getToasts()).toEqual([expect.stringContaining("40 percent done")]));
  MessageManager.setupActivityMessageValues("Getting versions", 60);
  // The list has exactly one entry, so the text in the toast has changed and no second toast has
  // joined it.
  await vi.waitFor(() => expect(getToasts()).toEqual([expect.stringContaining("60 percent done")]));
  await screen.getByRole("button", { name: "Cancel" }).click();
  await vi.waitFor(() => expect(getToasts()).toEqual([]));
  expect(details.wasCancelled).toBe(true);

  // The owner of the activity fails when told that it is complete. `OngoingActivity.end` raises
  // its event in a `finally`, so the toast has to go, and the error still reaches the caller.
  vi.spyOn(details, "onActivityCompleted").mockImplementation(() => {
    throw new Error("No versions");
  });
  MessageManager.setupActivityMessageDetails(details);
  MessageManager.setupActivityMessageValues("Getting versions", 80);
  await vi.waitFor(() => expect(getToasts()).toHaveLength(1));
  expect(() => MessageManager.endActivityMessage(true)).toThrow("No versions");
  await vi.waitFor(() => expect(getToasts(), "it is over all the same").toEqual([]));
});

test("a message at a field goes with the next press elsewhere", async () => {
  const screen = await show();
  await render(<input aria-label="Height" />);
  const message = new NotifyMessageDetails(OutputMessagePriority.Error, "Not a number", undefined, InputField);
  // `querySelector` gives null when it finds nothing, while the property takes `undefined` for no
  // field.
  message.inputField = document.querySelector("input") ?? undefined;
  MessageManager.outputMessage(message);
  await expect.element(screen.getByRole("alert")).toMatchTextContent("Not a number");
  await userEvent.click(document.body);
  await expect.element(screen.getByRole("alert")).not.toBeInTheDocument();
  // A message for a field stays at the field and isn't repeated as a toast.
  expect(getToasts()).toEqual([]);
});
