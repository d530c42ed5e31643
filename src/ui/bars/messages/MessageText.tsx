import { useMemo } from "react";
import type { NotifyMessageDetails } from "#frontend/services/NotificationManager.ts";
import { MessageRenderer } from "#ui/kit/overlay/MessageRenderer.tsx";
import "./MessageText.css";

/** A message with its details below it. */
export function MessageText({ message }: { readonly message: NotifyMessageDetails }) {
  const [briefMessage, detailedMessage] = useMemo(
    () => [copy(message.briefMessage), message.detailedMessage && copy(message.detailedMessage)],
    [message],
  );
  return (
    <div className="uifw-message-text" data-has-details={detailedMessage ? true : undefined}>
      <MessageRenderer message={briefMessage} />
      {detailedMessage && <MessageRenderer message={detailedMessage} className="uifw-details" />}
    </div>
  );
}

/** The same message may be shown in several places, and an element of the page is only in one. */
function copy(text: HTMLElement | string): HTMLElement | string {
  return typeof text === "string" ? text : (text.cloneNode(true) as HTMLElement);
}
