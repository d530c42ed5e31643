/*
 * Turns what `MessageManager` raises into things on the page: toasts for messages, one
 * longer-lived toast for the activity that goes on, and a popup at an input field.
 * `MessageRenderer` runs two effects, which subscribe to events and drive the toaster, and renders
 * the popup from a store snapshot. Since events reach just those who already listen, each effect
 * subscribes first and then catches up with what `MessageManager` holds. Their cleanups end the
 * subscriptions, so mounting again starts anew.
 */
import { useEffect, useSyncExternalStore } from "react";
import { MessageSeverity } from "#common/MessageSeverity.ts";
import { OutputMessageType } from "#frontend/services/NotificationManager.ts";
import { useLatestRef } from "#ui/kit/foundation/lifecycleHooks.ts";
import { Popup } from "#ui/kit/overlay/Popup.tsx";
import { RelativePosition } from "#ui/kit/overlay/RelativePosition.ts";
import { useToaster } from "#ui/kit/overlay/Toaster.tsx";
import type { ToastCategory } from "#ui/kit/overlay/toastReducer.ts";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import { ActivityMessageContent } from "./ActivityMessageContent.tsx";
import { MessageIcon } from "./MessageIcon.tsx";
import { MessageManager } from "./MessageManager.ts";
import { MessageText } from "./MessageText.tsx";
import type { ActivityMessage } from "./OngoingActivity.ts";
import { getSeverity } from "./severities.ts";

/**
 * Several severities share a category, and `useToasts` replaces passing toasts by category. A
 * question therefore takes the place of a passing information, as both are "informational".
 */
const categories: Readonly<Record<MessageSeverity, ToastCategory>> = {
  [MessageSeverity.None]: "informational",
  [MessageSeverity.Information]: "informational",
  [MessageSeverity.Question]: "informational",
  [MessageSeverity.Success]: "positive",
  [MessageSeverity.Warning]: "warning",
  [MessageSeverity.Error]: "negative",
  [MessageSeverity.Fatal]: "negative",
};

/** Shows messages in the toaster around it, and at the fields that they belong to. One for the whole page is enough. */
export function MessageRenderer() {
  useToasts();
  useActivityToast();
  return <InputFieldMessageBox />;
}

function useToasts(): void {
  const toaster = useToaster();
  useEffect(() => {
    toaster.setSettings({ placement: "bottom" });
    /** The last message of each kind that nobody has to read. */
    const passing = new Map<ToastCategory, () => void>();
    // `settings` are applied before the toast is made, so that they already hold for it. `options`
    // are spread last and so win over the type, the close button and the link that are chosen
    // here.
    const stop = MessageManager.onDisplayMessage.addListener((args) => {
      const { message, options, settings, animateOutToElement: animateOutTo } = args;
      const isSticky = message.msgType === OutputMessageType.Sticky;
      const category = categories[getSeverity(message)];
      if (settings) toaster.setSettings(settings);
      const type = isSticky ? "persisting" : "temporary";
      const { close } = toaster[category](
        <MessageText message={message.briefMessage} details={message.detailedMessage} />,
        {
          type,
          hasCloseButton: true,
          animateOutTo,
          link: message.link,
          ...options,
        },
      );
      // Hands the way to close this toast back through the event's arguments, to whoever raised
      // it.
      args.close = close;
      // Sticky messages and errors are left out of `passing`, so a later message never closes them
      // from here.
      if (isSticky || category === "negative") return;
      // A row of results, as of somebody who measures, doesn't pile up.
      passing.get(category)?.();
      // Two successes in a row: the second toast opens, the first is closed, and the second's
      // `close` is kept for a third.
      passing.set(category, close);
    });
    // What was said before there was anybody to show it.
    MessageManager.refreshToastMessages();
    return stop;
  }, [toaster]);
}

/** Shows the activity that goes on until it ends. People may close the toast before: the status bar has it, too. */
function useActivityToast(): void {
  const toaster = useToaster();
  const { translate } = useTranslation();
  // The effect reads the translation through a ref. With `translate` among its dependencies, a new
  // function would run the cleanup and close the toast in the middle of an activity.
  const latestTranslate = useLatestRef(translate);
  useEffect(() => {
    let toast: { close(): void } | undefined;
    const close = () => {
      toast?.close();
      toast = undefined;
    };
    const show = ({ restored, details }: ActivityMessage) => {
      // By default `OngoingActivity.update` sets `restored` for the first message at most, so
      // further progress doesn't bring back a toast that people have closed.
      if (!restored) return;
      // Closing the old toast first keeps it to one when a message is restored while its toast is
      // still open.
      close();
      const title = latestTranslate.current("dialog.cancel");
      const link = { title, onClick: () => void MessageManager.endActivityMessage(false) };
      toast = toaster.informational(<ActivityMessageContent />, {
        type: "persisting",
        hasCloseButton: true,
        link: details.supportsCancellation ? link : undefined,
      });
    };
    const stops = [
      MessageManager.onActivityMessageUpdatedEvent.addListener(show),
      MessageManager.onActivityMessageCancelledEvent.addListener(close),
    ];
    // An activity may have begun before this mounted. Its latest message passes the same
    // `restored` test as one that arrives by event.
    if (MessageManager.activityMessage) show(MessageManager.activityMessage);
    return () => {
      for (const stop of stops) stop();
      close();
    };
  }, [toaster, latestTranslate]);
}

/**
 * Stands outside the component because `useSyncExternalStore` subscribes again whenever it gets
 * another function.
 */
const subscribe = (onChange: () => void) => MessageManager.onInputFieldMessageChangedEvent.addListener(onChange);

/** The message beside a field in which people type. */
function InputFieldMessageBox() {
  const shown = useSyncExternalStore(subscribe, () => MessageManager.inputFieldMessage);
  if (!shown) return null;
  const { target, message } = shown;
  return (
    <Popup
      isOpen
      autoflip
      edgeLimit
      target={target}
      position={RelativePosition.BottomLeft}
      className="uifw-input-field-message"
      onClose={MessageManager.closeInputFieldMessage}
    >
      <div role="alert" className="uifw-pointer-message">
        <MessageIcon priority={message.priority} />
        <MessageText message={message.briefMessage} details={message.detailedMessage} />
      </div>
    </Popup>
  );
}
