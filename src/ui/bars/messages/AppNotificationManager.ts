/*
 * Passes what tools and views report on to MessageManager and ElementTooltip, and keeps no state
 * itself. Messages go to the base class as well, message boxes to one of the two, and activities
 * and tooltips to the framework alone.
 */
import type { ActivityMessageDetails } from "#frontend/services/ActivityMessageDetails.ts";
import type { MessageBoxIconType, MessageBoxType, MessageBoxValue } from "#frontend/services/messageBoxes.ts";
import {
  NotificationManager,
  type NotifyMessageDetails,
  type ToolTipOptions,
} from "#frontend/services/NotificationManager.ts";
import { modalDialogs } from "#ui/dialogs/DialogManager.ts";
import { ElementTooltip } from "#ui/dialogs/ElementTooltip.tsx";
import { MessageManager } from "./MessageManager.ts";

/** Shows what tools and views say to people in the user interface of the framework. Everything is in the log, too. */
export class AppNotificationManager extends NotificationManager {
  override outputMessage(message: NotifyMessageDetails): void {
    // The base class comes first, so an error while showing the message can't keep it from there.
    super.outputMessage(message);
    MessageManager.outputMessage(message);
  }

  override openMessageBox(
    type: MessageBoxType,
    message: HTMLElement | string,
    icon: MessageBoxIconType,
  ): Promise<MessageBoxValue> {
    // Before the first screen, nobody would see the framework's own.
    const isShown = modalDialogs.onDialogChangedEvent.numberOfListeners > 0;
    // Decided anew for each box: with 0 listeners the base class asks, from 1 on the framework
    // does.
    return isShown ? MessageManager.openMessageBox(type, message, icon) : super.openMessageBox(type, message, icon);
  }

  /**
   * A second call replaces the activity that is going on; the result is true either way.
   */
  override setupActivityMessage(details: ActivityMessageDetails): boolean {
    return MessageManager.setupActivityMessageDetails(details);
  }

  /**
   * Needs setupActivityMessage first; without an activity the result is false.
   */
  override outputActivityMessage(message: HTMLElement | string, percentage: number): boolean {
    return MessageManager.setupActivityMessageValues(message, percentage);
  }

  override endActivityMessage(isCompleted: boolean): boolean {
    return MessageManager.endActivityMessage(isCompleted);
  }

  /**
   * Tooltips are shared, so one that was opened elsewhere counts too.
   */
  override get isToolTipOpen(): boolean {
    return ElementTooltip.isTooltipVisible;
  }

  /**
   * May be called at any time; without a visible tooltip it does nothing.
   */
  override clearToolTip(): void {
    if (ElementTooltip.isTooltipVisible) ElementTooltip.hideTooltip();
  }

  override openToolTip(
    element: HTMLElement,
    message: HTMLElement | string,
    point?: { readonly x: number; readonly y: number },
    options?: ToolTipOptions,
  ): void {
    ElementTooltip.showTooltip(element, message, point, options);
  }
}
