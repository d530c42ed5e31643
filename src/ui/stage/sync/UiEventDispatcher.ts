import { QoUiEvent } from "#core/events/QoUiEvent.ts";

export interface SyncUiEventArgs {
  /** In lower case. */
  readonly eventIds: ReadonlySet<string>;
}

/** Long enough to gather what one action changes, too short to be seen. */
const defaultTimeoutPeriod = 100;

/** Gathers the ids that are dispatched within a short period, and raises one event for all of them. */
export class UiEventDispatcher {
  readonly onSyncUiEvent = new QoUiEvent<SyncUiEventArgs>();
  /** In milliseconds, from the first id on. 0 drops all ids but those that are dispatched at once. */
  timeoutPeriod = defaultTimeoutPeriod;
  private pending = new Set<string>();
  private timer: ReturnType<typeof setTimeout> | undefined;

  /** Reports an id, together with all others that come within the period. */
  dispatch(eventId: string): void {
    this.pending.add(eventId.toLowerCase());
    this.timer ??= setTimeout(() => this.deliver(), this.timeoutPeriod);
  }

  /** Delivers an id before it returns. Pending ones keep waiting. */
  dispatchNow(eventId: string): void {
    this.onSyncUiEvent.emit({ eventIds: new Set([eventId.toLowerCase()]) });
  }

  private deliver(): void {
    const eventIds = this.pending;
    // Ids that listeners dispatch belong to the next event.
    this.pending = new Set();
    this.timer = undefined;
    this.onSyncUiEvent.emit({ eventIds });
  }
}

/** The one dispatcher of the page. */
export const uiEventDispatcher = new UiEventDispatcher();
