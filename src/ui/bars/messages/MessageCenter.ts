import { QoUiEvent } from "#core/events/QoUiEvent.ts";
import type { NotifyMessageDetails } from "#frontend/services/NotificationManager.ts";

export interface ReceivedMessage {
  readonly id: number;
  /** In milliseconds since 1970. */
  readonly time: number;
  readonly message: NotifyMessageDetails;
}

/** This many messages are kept. */
const capacity = 200;

/** What people were told, the newest message first. */
export class MessageCenter {
  /** Raised when messages have come or gone. */
  readonly onChanged = new QoUiEvent();
  private list: readonly ReceivedMessage[] = [];
  private lastId = 0;

  /** Each change makes another list. */
  get messages(): readonly ReceivedMessage[] {
    return this.list;
  }

  add(message: NotifyMessageDetails): void {
    this.list = [{ id: ++this.lastId, time: Date.now(), message }, ...this.list.slice(0, capacity - 1)];
    this.onChanged.emit();
  }

  remove(message: NotifyMessageDetails): void {
    this.list = this.list.filter((received) => received.message !== message);
    this.onChanged.emit();
  }

  clear(): void {
    this.list = [];
    this.onChanged.emit();
  }
}
