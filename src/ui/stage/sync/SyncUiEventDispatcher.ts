import type { QoUiEvent } from "#core/events/QoUiEvent.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { getLoggerCategory } from "#ui/stage/getLoggerCategory.ts";
import { SessionStateActionId } from "#ui/stage/state/frameworkReducer.ts";
import { updateFrameworkState } from "#ui/stage/state/frameworkStore.ts";
import { hasEventOfInterest } from "./hasEventOfInterest.ts";
import { SyncUiEventId } from "./SyncUiEventId.ts";
import { type SyncUiEventArgs, uiEventDispatcher } from "./UiEventDispatcher.ts";

const category = getLoggerCategory("SyncUiEventDispatcher");
let stopFollowing: (() => void) | undefined;

/**
 * Tells all that shows derived state, such as buttons that hide themselves, that something they depend on may have changed.
 * Ids are the same in upper and lower case.
 */
export const SyncUiEventDispatcher = {
  /** Raised with the ids of the last moments. React components use `useConditionalValue` or `useSyncUiEvents` instead. */
  get onSyncUiEvent(): QoUiEvent<SyncUiEventArgs> {
    return uiEventDispatcher.onSyncUiEvent;
  },

  /** How long ids are gathered, in milliseconds. 0 drops all but immediate ones. */
  get timeoutPeriod(): number {
    return uiEventDispatcher.timeoutPeriod;
  },
  set timeoutPeriod(period: number) {
    uiEventDispatcher.timeoutPeriod = period;
  },

  dispatchSyncUiEvent(eventId: string): void {
    if (uiEventDispatcher.timeoutPeriod > 0) uiEventDispatcher.dispatch(eventId);
    else Logger.logInfo(category, "[dispatchSyncUiEvent] not processed because timeoutPeriod=0");
  },

  dispatchSyncUiEvents(eventIds: readonly string[]): void {
    if (uiEventDispatcher.timeoutPeriod > 0) for (const eventId of eventIds) uiEventDispatcher.dispatch(eventId);
    else Logger.logInfo(category, "[dispatchSyncUiEvents] not processed because _timeoutPeriod=0");
  },

  /** Raises the event for this id before it returns. */
  dispatchSyncUiEventNow(eventId: string): void {
    uiEventDispatcher.dispatchNow(eventId);
  },

  hasEventOfInterest,

  /** Follows what is selected in a model, and no longer in the one before. */
  initializeConnectionEvents(connection: VarnixConnection): void {
    stopFollowing?.();
    const { onChanged } = connection.selectionSet;
    const stopTelling = onChanged.addListener(() => uiEventDispatcher.dispatch(SyncUiEventId.SelectionSetChanged));
    const stopCounting = onChanged.addListener(({ set }) =>
      updateFrameworkState(SessionStateActionId.SetNumItemsSelected, set.elements.size),
    );
    stopFollowing = () => {
      stopTelling();
      stopCounting();
    };
  },

  /** Stops following the selection. */
  clearConnectionEvents(): void {
    stopFollowing?.();
    stopFollowing = undefined;
  },
};
