import { MessageSeverity } from "#common/MessageSeverity.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { Localization } from "#localization/Localization.ts";
import type { ActivityMessageDetails } from "./ActivityMessageDetails.ts";
import { FrontendLoggerCategory } from "./FrontendLoggerCategory.ts";
import type { MessageBoxIconType, MessageBoxType, MessageBoxValue } from "./messageBoxes.ts";
import { makeHTMLElement } from "./pageElements.ts";
import { getDefaultAnswer, showMessageBox } from "./showMessageBox.ts";
import { ToolAssistance, type ToolAssistanceInstructions } from "./ToolAssistance.ts";

export const OutputMessagePriority = { None: 0, Success: 1, Error: 10, Warning: 11, Info: 12, Fatal: 17 } as const;
export type OutputMessagePriority = (typeof OutputMessagePriority)[keyof typeof OutputMessagePriority];

/** Where a message is shown. */
export const OutputMessageType = { Toast: 0, Pointer: 1, Sticky: 2, InputField: 3, Alert: 4 } as const;
export type OutputMessageType = (typeof OutputMessageType)[keyof typeof OutputMessageType];

/** Where screens and apps ask for a message to be shown. */
export const DisplayMessageType = { Toast: 0, Alert: 1, Sticky: 2, InputField: 3 } as const;
export type DisplayMessageType = (typeof DisplayMessageType)[keyof typeof DisplayMessageType];

export const OutputMessageAlert = { None: 0, Dialog: 1, Balloon: 2 } as const;
export type OutputMessageAlert = (typeof OutputMessageAlert)[keyof typeof OutputMessageAlert];

/** How a user interface shows a tool tip: whatever that understands. */
export type ToolTipOptions = Readonly<Record<string, unknown>>;

export interface MessageLink {
  readonly title: string;
  readonly onClick: () => void;
}

/** A message to people. */
export class NotifyMessageDetails {
  readonly priority: OutputMessagePriority;
  readonly briefMessage: HTMLElement | string;
  readonly detailedMessage?: HTMLElement | string;
  readonly msgType: OutputMessageType;
  readonly openAlert: OutputMessageAlert;
  /** What an `InputField` message belongs to. */
  inputField?: HTMLElement;
  /** Leads to what the message is about. */
  link?: MessageLink;

  constructor(
    priority: OutputMessagePriority,
    briefMessage: HTMLElement | string,
    detailedMessage?: HTMLElement | string,
    msgType: OutputMessageType = OutputMessageType.Toast,
    openAlert: OutputMessageAlert = OutputMessageAlert.None,
  ) {
    this.priority = priority;
    this.briefMessage = briefMessage;
    this.detailedMessage = detailedMessage;
    this.msgType = msgType;
    this.openAlert = openAlert;
  }
}

/**
 * How tools and views speak to people. This one keeps what the active tool expects, for screens to show, and writes
 * messages to the log; an app with a user interface starts with a subclass that shows them.
 */
export class NotificationManager {
  /** Raised when tools expect something else. */
  readonly onToolAssistanceChanged = new QoEvent();
  private readonly localization: Localization;
  private assistance: ToolAssistanceInstructions | undefined;
  private toolTip: HTMLElement | undefined;
  private activity: ActivityMessageDetails | undefined;

  constructor(localization: Localization) {
    this.localization = localization;
  }

  get toolAssistance(): ToolAssistanceInstructions | undefined {
    return this.assistance;
  }

  setToolAssistance(instructions: ToolAssistanceInstructions | undefined): void {
    this.assistance = instructions;
    this.onToolAssistanceChanged.raiseEvent();
  }

  /** Shows one line that says what the active tool expects; an empty text for nothing. */
  outputPrompt(text: string): void {
    const instruction = text && ToolAssistance.createInstruction("", text);
    this.setToolAssistance(instruction ? ToolAssistance.createInstructions(instruction) : undefined);
  }

  outputPromptByKey(key: string): void {
    this.outputPrompt(this.localization.getLocalizedString(key));
  }

  outputMessage({ priority, briefMessage, detailedMessage = "" }: NotifyMessageDetails): void {
    const text = [briefMessage, detailedMessage]
      .map((part) => (typeof part === "string" ? part : part.textContent))
      .filter((part) => part)
      .join(" ");
    if (priority === OutputMessagePriority.Error || priority === OutputMessagePriority.Fatal)
      Logger.logError(FrontendLoggerCategory.Package, text);
    else if (priority === OutputMessagePriority.Warning) Logger.logWarning(FrontendLoggerCategory.Package, text);
    else Logger.logInfo(FrontendLoggerCategory.Package, text);
  }

  /** Shows a message in the words of screens and apps. */
  displayMessage(
    severity: MessageSeverity,
    briefMessage: HTMLElement | string,
    detailedMessage?: HTMLElement | string,
    messageType?: DisplayMessageType,
  ): void {
    const priority = convertSeverityToPriority(severity);
    this.outputMessage(
      new NotifyMessageDetails(priority, briefMessage, detailedMessage, convertMessageType(messageType)),
    );
  }

  /** Asks people something. Resolves to their answer; without a page to the one that leaves things as they are. */
  async openMessageBox(
    type: MessageBoxType,
    message: HTMLElement | string,
    icon: MessageBoxIconType,
  ): Promise<MessageBoxValue> {
    if (typeof document !== "undefined") return showMessageBox(type, message, icon, this.localization);
    this.outputMessage(new NotifyMessageDetails(OutputMessagePriority.Warning, message));
    return getDefaultAnswer(type);
  }

  // Something that takes long

  /** Shows an activity to people, in place of the one before. Returns whether it can be shown. */
  setupActivityMessage(details: ActivityMessageDetails): boolean {
    this.activity = details;
    return true;
  }

  /** Says how far the activity has come. Returns false when none has begun. */
  outputActivityMessage(_message: HTMLElement | string, _percentage: number): boolean {
    return this.activity !== undefined;
  }

  /** Ends it: `isCompleted` is false when people have cancelled it. Returns false when none has begun. */
  endActivityMessage(isCompleted: boolean): boolean {
    const { activity } = this;
    this.activity = undefined;
    if (isCompleted) activity?.onActivityCompleted();
    else activity?.onActivityCancelled();
    return activity !== undefined;
  }

  // Tool tips

  get isToolTipSupported(): boolean {
    return true;
  }

  get isToolTipOpen(): boolean {
    return this.toolTip !== undefined;
  }

  clearToolTip(): void {
    this.toolTip?.remove();
    this.toolTip = undefined;
  }

  /** Shows something beside a point of an element of the page, in its CSS pixels. Texts are plain. */
  openToolTip(
    element: HTMLElement,
    message: HTMLElement | string,
    point: { readonly x: number; readonly y: number } = { x: element.clientWidth / 2, y: element.clientHeight / 2 },
    _options?: ToolTipOptions,
  ): void {
    this.clearToolTip();
    const toolTip = makeHTMLElement("div", { className: "varnixjs-tooltip", parent: element });
    toolTip.role = "tooltip";
    toolTip.append(message);
    Object.assign(toolTip.style, toolTipStyle);
    const place = (at: number, size: number, space: number) =>
      `${Math.max(0, at + cursorSize + size > space ? at - cursorSize - size : at + cursorSize)}px`;
    toolTip.style.left = place(point.x, toolTip.offsetWidth, element.clientWidth);
    toolTip.style.top = place(point.y, toolTip.offsetHeight, element.clientHeight);
    this.toolTip = toolTip;
  }
}

const priorities = new Map<MessageSeverity, OutputMessagePriority>([
  [MessageSeverity.Information, OutputMessagePriority.Info],
  [MessageSeverity.Warning, OutputMessagePriority.Warning],
  [MessageSeverity.Error, OutputMessagePriority.Error],
  [MessageSeverity.Fatal, OutputMessagePriority.Fatal],
  [MessageSeverity.Success, OutputMessagePriority.Success],
]);

/** `None` for questions and whatever else has no priority. */
export function convertSeverityToPriority(severity: MessageSeverity): OutputMessagePriority {
  return priorities.get(severity) ?? OutputMessagePriority.None;
}

const messageTypes = new Map<DisplayMessageType | undefined, OutputMessageType>([
  [DisplayMessageType.Toast, OutputMessageType.Toast],
  [DisplayMessageType.Alert, OutputMessageType.Alert],
  [DisplayMessageType.Sticky, OutputMessageType.Sticky],
  [DisplayMessageType.InputField, OutputMessageType.InputField],
]);

/** `undefined` for no type and for unknown ones. */
export function convertMessageType(type: DisplayMessageType | undefined): OutputMessageType | undefined {
  return messageTypes.get(type);
}

/** How far from the point a tool tip lies, in CSS pixels. */
const cursorSize = 16;
const toolTipStyle: Partial<CSSStyleDeclaration> = {
  position: "absolute",
  zIndex: "40",
  maxWidth: "320px",
  padding: "4px 8px",
  borderRadius: "4px",
  background: "#222e",
  color: "#fff",
  pointerEvents: "none",
};
