import { QoUiEvent } from "#core/events/QoUiEvent.ts";
import type { ActivityMessageDetails } from "#frontend/services/ActivityMessageDetails.ts";
import type { Message } from "#ui/kit/overlay/MessageRenderer.tsx";

/** How far something has come that takes long. */
export interface ActivityMessage {
  readonly message: Message;
  /** From 0 to 100. */
  readonly percentage: number;
  readonly details: ActivityMessageDetails;
  /** Whether the message is to be shown if it isn't there. */
  readonly restored: boolean;
}

/** The one activity whose progress people see. */
export class OngoingActivity {
  readonly onUpdated = new QoUiEvent<ActivityMessage>();
  /** Raised when the activity is over, whether it was completed or not. */
  readonly onCancelled = new QoUiEvent();
  private details: ActivityMessageDetails | undefined;
  private isToBeShown = false;
  private latest: ActivityMessage | undefined;

  /** What was last told; `undefined` while nothing goes on. */
  get current(): ActivityMessage | undefined {
    return this.latest;
  }

  /** Begins an activity, in place of the one before. */
  begin(details: ActivityMessageDetails): void {
    this.details = details;
    this.isToBeShown = details.showDialogInitially;
  }

  /** Returns false when none has begun. */
  update(message: Message, percentage: number, restored = this.isToBeShown): boolean {
    if (!this.details) return false;
    this.isToBeShown = false;
    this.latest = { message, percentage, details: this.details, restored };
    this.onUpdated.emit(this.latest);
    return true;
  }

  /** Ends the activity: `isCompleted` is false when people have cancelled it. Returns false when none has begun. */
  end(isCompleted: boolean): boolean {
    const { details } = this;
    if (!details) return false;
    this.details = this.latest = undefined;
    try {
      if (isCompleted) details.onActivityCompleted();
      else details.onActivityCancelled();
    } finally {
      // People see that it is over, whatever its owner makes of that.
      this.onCancelled.emit();
    }
    return true;
  }
}
