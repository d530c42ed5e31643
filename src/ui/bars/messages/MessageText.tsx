import { useMemo } from "react";
import { type Message, MessageRenderer } from "#ui/kit/overlay/MessageRenderer.tsx";
import "./MessageText.css";

export interface MessageTextProps {
  readonly message: Message;
  readonly details?: Message;
}

/** A message with its details below it. */
export function MessageText({ message, details }: MessageTextProps) {
  const [shown, shownDetails] = useMemo(() => [copy(message), details && copy(details)], [message, details]);
  return (
    <div className="uifw-message-text" data-has-details={details ? true : undefined}>
      <MessageRenderer message={shown} />
      {shownDetails && <MessageRenderer message={shownDetails} className="uifw-details" />}
    </div>
  );
}

/** The same message may be shown in several places, and an element of the page is only in one. */
function copy(text: Message): Message {
  return text instanceof HTMLElement ? (text.cloneNode(true) as HTMLElement) : text;
}
