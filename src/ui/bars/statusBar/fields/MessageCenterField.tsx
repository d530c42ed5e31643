/*
 * The status bar field for messages, and the list that opens from it. Both parts read the message
 * center through the same subscription, so the count and an open list change together. A running
 * activity is followed separately: it replaces the icon with its progress and stands above the
 * list. Clearing and cancelling go straight to the manager, and the result comes back through the
 * subscriptions.
 */
import { useSyncExternalStore } from "react";
import { ActivityMessageContent, useActivityMessage } from "#ui/bars/messages/ActivityMessageContent.tsx";
import { MessageIcon } from "#ui/bars/messages/MessageIcon.tsx";
import { MessageManager } from "#ui/bars/messages/MessageManager.ts";
import { MessageText } from "#ui/bars/messages/MessageText.tsx";
import { StatusBarDialog, StatusBarIndicator } from "#ui/bars/statusBar/StatusBarField.tsx";
import { Anchor } from "#ui/kit/frame/Text.tsx";
import { SvgDelete } from "#ui/kit/icons/icons.tsx";
import { Button, IconButton } from "#ui/kit/input/Button.tsx";
import { ProgressRadial } from "#ui/kit/progress/ProgressRadial.tsx";
import { toTimeString } from "#ui/property/text/dateTexts.ts";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import { SvgMessages } from "./fieldIcons.tsx";
import "./MessageCenterField.css";

const { messageCenter } = MessageManager;
/**
 * Stands outside the components to stay the same function between renders, since React subscribes
 * anew whenever it gets another one. What addListener returns serves as the function that
 * unsubscribes.
 */
const subscribe = (onChange: () => void) => messageCenter.onChanged.addListener(onChange);

/** Says how many messages there are, and lists them. While something goes on that takes long, it shows how far it is. */
export function MessageCenterField() {
  const { translate } = useTranslation();
  // React compares snapshots by identity, so a change shows up only if the message center puts a
  // new array in place of the old one.
  const messages = useSyncExternalStore(subscribe, () => messageCenter.messages);
  const activity = useActivityMessage();
  return (
    <StatusBarIndicator ref={leadMessagesHere} popup={<MessageList />}>
      {activity ? <ProgressRadial size="x-small" value={activity.percentage} /> : <SvgMessages />}
      {translate("messageCenter.count", { count: messages.length })}
    </StatusBarIndicator>
  );
}

/**
 * As a ref callback that stays the same function, it runs when the field comes and, with null,
 * when it goes, not at each render. Null becomes undefined, so no removed element stays behind as
 * the target.
 */
function leadMessagesHere(field: Element | null): void {
  MessageManager.animateOutToElement = field ?? undefined;
}

/** What people were told, the newest message first. */
function MessageList() {
  const { translate } = useTranslation();
  const messages = useSyncExternalStore(subscribe, () => messageCenter.messages);
  const activity = useActivityMessage();
  const clear = (
    <IconButton
      styleType="borderless"
      size="small"
      label={translate("messageCenter.clear")}
      disabled={messages.length === 0}
      onClick={() => messageCenter.clear()}
    >
      <SvgDelete />
    </IconButton>
  );
  // The list keeps the order of the message center and doesn't sort. Each time has to be a valid
  // date, because toISOString throws a RangeError for others.
  return (
    <StatusBarDialog title={translate("messageCenter.messages")} buttons={clear} className="uifw-message-center">
      {activity && (
        <div className="uifw-ongoing">
          <ActivityMessageContent />
          {activity.details.supportsCancellation && (
            <Button size="small" onClick={() => MessageManager.endActivityMessage(false)}>
              {translate("dialog.cancel")}
            </Button>
          )}
        </div>
      )}
      {messages.length === 0 && <p>{translate("messageCenter.noMessages")}</p>}
      <ol>
        {messages.map(({ id, time, message: { priority, briefMessage, detailedMessage, link } }) => (
          <li key={id}>
            <MessageIcon priority={priority} />
            <MessageText message={briefMessage} details={detailedMessage} />
            <time dateTime={new Date(time).toISOString()}>
              {toTimeString(new Date(time), undefined, { options: { timeStyle: "short" } })}
            </time>
            {link && <Anchor onClick={link.onClick}>{link.title}</Anchor>}
          </li>
        ))}
      </ol>
    </StatusBarDialog>
  );
}
