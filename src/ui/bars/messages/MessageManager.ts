import { createElement } from "react";
import { QoUiEvent } from "#core/events/QoUiEvent.ts";
import type { ActivityMessageDetails } from "#frontend/services/ActivityMessageDetails.ts";
import { type MessageBoxIconType, MessageBoxType, type MessageBoxValue } from "#frontend/services/messageBoxes.ts";
import {
  NotifyMessageDetails,
  OutputMessageAlert,
  type OutputMessagePriority,
  OutputMessageType,
} from "#frontend/services/NotificationManager.ts";
import { modalDialogs } from "#ui/dialogs/DialogManager.ts";
import { StandardMessageBox } from "#ui/dialogs/StandardMessageBox.tsx";
import { type Message, MessageRenderer } from "#ui/kit/overlay/MessageRenderer.tsx";
import type { ToasterSettings, ToastOptions } from "#ui/kit/overlay/toastReducer.ts";
import { frameworkTexts } from "#ui/stage/frameworkTexts.ts";
import { MessageCenter } from "./MessageCenter.ts";
import { MessageText } from "./MessageText.tsx";
import { type ActivityMessage, OngoingActivity } from "./OngoingActivity.ts";
import { PointerMessage } from "./PointerMessage.tsx";
import { StatusMessageManager } from "./StatusMessageManager.ts";
import { getIconType } from "./severities.ts";

/** A toast that is to be shown. Whoever shows it sets `close`. */
export interface DisplayMessageEventArgs {
  readonly message: NotifyMessageDetails;
  readonly options?: ToastOptions;
  readonly settings?: Partial<ToasterSettings>;
  readonly animateOutToElement?: Element;
  close?: () => void;
}

/** A message beside a field in which people type. */
export interface InputFieldMessage {
  readonly target: HTMLElement;
  readonly message: NotifyMessageDetails;
}

interface ShownToast {
  readonly id: string;
  readonly close: () => void;
}

const shownMessages = new StatusMessageManager();
const center = new MessageCenter();
const activity = new OngoingActivity();
let toasts: readonly ShownToast[] = [];
let inputFieldMessage: InputFieldMessage | undefined;

/**
 * Tells people things, each where it belongs: in a toast, at the pointer, at a field or in a box. The message center of
 * the status bar keeps them all.
 */
export const MessageManager = {
  /** Raised for each toast. A `MessageRenderer` shows it. */
  onDisplayMessage: new QoUiEvent<DisplayMessageEventArgs>(),
  /** Raised for each message, however it is shown. */
  onMessageAddedEvent: new QoUiEvent<{ readonly message: NotifyMessageDetails }>(),
  /** Raised when another message, or none, is to be shown at a field. */
  onInputFieldMessageChangedEvent: new QoUiEvent(),
  onActivityMessageUpdatedEvent: activity.onUpdated,
  onActivityMessageCancelledEvent: activity.onCancelled,

  activeMessageManager: shownMessages,
  /** Where messages can be found once their toasts are gone: those move there. The field of the status bar sets it. */
  animateOutToElement: undefined as Element | undefined,
  messageCenter: center,

  /** How many toasts stay that people have to close. */
  get maxDisplayedStickyMessages(): number {
    return shownMessages.maxStickyMessages;
  },
  set maxDisplayedStickyMessages(count: number) {
    shownMessages.maxStickyMessages = count;
  },

  /** Shows a message where its type asks for, and keeps it. */
  outputMessage(message: NotifyMessageDetails): void {
    const { msgType, inputField, openAlert, briefMessage, detailedMessage, priority } = message;
    let shown = message;
    if (msgType === OutputMessageType.Pointer) PointerMessage.showMessage(message);
    else if (msgType === OutputMessageType.InputField && inputField)
      MessageManager.displayInputFieldMessage(inputField, briefMessage, detailedMessage, priority);
    else if (msgType === OutputMessageType.Alert && openAlert !== OutputMessageAlert.Balloon)
      MessageManager.showAlertMessageBox(message);
    else if (msgType !== OutputMessageType.Toast)
      // What has no place of its own stays until it is read.
      shown = new NotifyMessageDetails(priority, briefMessage, detailedMessage, OutputMessageType.Sticky);
    MessageManager.addMessage(shown);
  },

  /** Keeps a message, and shows it if it is a toast. One that is on the screen isn't shown twice. */
  addMessage(message: NotifyMessageDetails): void {
    if (shownMessages.messages.some(({ messageDetails }) => isEqual(messageDetails, message))) return;
    if (message.msgType === OutputMessageType.Toast || message.msgType === OutputMessageType.Sticky) {
      shownMessages.add(message);
      MessageManager.refreshToastMessages();
    }
    MessageManager.onMessageAddedEvent.emit({ message });
    const last = center.messages[0]?.message;
    if (!last || !isEqual(last, message)) MessageManager.addToMessageCenter(message);
  },

  addToMessageCenter(message: NotifyMessageDetails): void {
    center.add(message);
  },

  /** Shows a toast. Returns what closes it; `undefined` for a message that is none. */
  displayMessage(
    message: NotifyMessageDetails,
    options?: ToastOptions,
    settings?: Partial<ToasterSettings>,
  ): { readonly close: () => void } | undefined {
    if (message.msgType !== OutputMessageType.Toast && message.msgType !== OutputMessageType.Sticky) return undefined;
    const { animateOutToElement } = MessageManager;
    const args: DisplayMessageEventArgs = { message, options, settings, animateOutToElement };
    MessageManager.onDisplayMessage.emit(args);
    return { close: () => args.close?.() };
  },

  /** Closes toasts whose messages are gone, and shows those that are missing. Before the first screen they wait. */
  refreshToastMessages(): void {
    const { messages } = shownMessages;
    const [left, gone] = [true, false].map((isThere) =>
      toasts.filter((toast) => messages.some(({ id }) => id === toast.id) === isThere),
    );
    toasts = left;
    for (const { close } of gone) close();
    if (MessageManager.onDisplayMessage.numberOfListeners === 0) return;
    for (const { id, messageDetails } of messages) {
      if (toasts.some((toast) => toast.id === id)) continue;
      const toast = MessageManager.displayMessage(messageDetails, { onRemove: () => shownMessages.remove(id) });
      if (toast) toasts = [...toasts, { id, close: toast.close }];
    }
  },

  // Boxes

  /** Asks people something, and resolves to their answer. */
  openMessageBox(type: MessageBoxType, message: Message, icon: MessageBoxIconType): Promise<MessageBoxValue> {
    const { promise, resolve } = Promise.withResolvers<MessageBoxValue>();
    const onResult = (answer: MessageBoxValue) => {
      modalDialogs.closeById(id);
      resolve(answer);
    };
    const title = frameworkTexts.translate("general.alert");
    const box = { opened: true, messageBoxType: type, iconType: icon, title, onResult };
    const id = modalDialogs.open(
      createElement(StandardMessageBox, box, createElement(MessageRenderer, { message, useSpan: true })),
    );
    return promise;
  },

  showAlertMessageBox(message: NotifyMessageDetails): void {
    const reactNode = createElement(MessageText, { message: message.briefMessage, details: message.detailedMessage });
    void MessageManager.openMessageBox(MessageBoxType.MediumAlert, { reactNode }, getIconType(message));
  },

  // Fields in which people type

  /** The message that is shown at a field. */
  get inputFieldMessage(): InputFieldMessage | undefined {
    return inputFieldMessage;
  },

  displayInputFieldMessage(
    inputField: HTMLElement,
    briefMessage: HTMLElement | string,
    detailedMessage: HTMLElement | string | undefined,
    priority: OutputMessagePriority,
  ): void {
    const message = new NotifyMessageDetails(priority, briefMessage, detailedMessage, OutputMessageType.InputField);
    inputFieldMessage = { target: inputField, message };
    MessageManager.onInputFieldMessageChangedEvent.emit();
  },

  closeInputFieldMessage(): void {
    if (!inputFieldMessage) return;
    inputFieldMessage = undefined;
    MessageManager.onInputFieldMessageChangedEvent.emit();
  },

  // What takes long

  /** What people were last told of the activity that goes on; `undefined` without one. */
  get activityMessage(): ActivityMessage | undefined {
    return activity.current;
  },

  /** Begins an activity, in place of the one before. */
  setupActivityMessageDetails(details: ActivityMessageDetails): boolean {
    activity.begin(details);
    return true;
  },

  /** Says how far the activity has come. Returns false when none has begun. */
  setupActivityMessageValues(message: Message, percentage: number, restored?: boolean): boolean {
    return activity.update(message, percentage, restored);
  },

  /** Ends the activity: `isCompleted` is false when people have cancelled it. Returns false when none has begun. */
  endActivityMessage(isCompleted: boolean): boolean {
    return activity.end(isCompleted);
  },
};

function isEqual(first: NotifyMessageDetails, second: NotifyMessageDetails): boolean {
  const fields = ["priority", "msgType", "openAlert", "inputField"] as const;
  return (
    fields.every((field) => first[field] === second[field]) &&
    isSameText(first.briefMessage, second.briefMessage) &&
    isSameText(first.detailedMessage, second.detailedMessage)
  );
}

function isSameText(first: HTMLElement | string | undefined, second: HTMLElement | string | undefined): boolean {
  if (first === second) return true;
  return typeof first === "object" && typeof second === "object" && first.isEqualNode(second);
}
