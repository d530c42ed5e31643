import { useSyncExternalStore } from "react";
import { AutoclearingHiddenLiveRegion } from "#ui/kit/frame/AutoclearingHiddenLiveRegion.tsx";
import { MessageRenderer } from "#ui/kit/overlay/MessageRenderer.tsx";
import { ProgressLinear } from "#ui/kit/progress/ProgressBar.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import { MessageManager } from "./MessageManager.ts";
import type { ActivityMessage } from "./OngoingActivity.ts";

const subscribe = (onChange: () => void) => {
  const stops = [
    MessageManager.onActivityMessageUpdatedEvent.addListener(onChange),
    MessageManager.onActivityMessageCancelledEvent.addListener(onChange),
  ];
  return () => {
    for (const stop of stops) stop();
  };
};

/** Returns what people were last told of the activity that goes on; `undefined` without one. */
export function useActivityMessage(): ActivityMessage | undefined {
  return useSyncExternalStore(subscribe, () => MessageManager.activityMessage);
}

/** Shows how far the activity has come, and follows it. */
export function ActivityMessageContent() {
  const { translate } = useTranslation();
  const activity = useActivityMessage();
  if (!activity) return null;
  const { message, percentage, details } = activity;
  const sayPercentage = (value: number) => `${value} ${translate("activityCenter.percentComplete")}`;
  const quarter = Math.floor(percentage / 25) * 25;
  return (
    <div className="uifw-activity">
      <MessageRenderer message={message} />
      {details.showPercentInMessage && <small>{sayPercentage(Math.round(percentage))}</small>}
      {details.showProgressBar && <ProgressLinear value={percentage} />}
      {/* Each quarter is read out, not each step. */}
      <AutoclearingHiddenLiveRegion text={quarter > 0 ? sayPercentage(quarter) : ""} />
    </div>
  );
}
