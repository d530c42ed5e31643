import type { MessageSeverity } from "#common/MessageSeverity.ts";
import { type NotifyMessageDetails, OutputMessageType } from "#frontend/services/NotificationManager.ts";
import { getSeverity } from "./severities.ts";

export interface StatusMessage {
  readonly id: string;
  readonly messageDetails: NotifyMessageDetails;
  readonly severity: MessageSeverity;
}

/** The messages that are on the screen, the newest one first. Each change makes another list. */
export class StatusMessageManager {
  /** How many messages stay that people have to close. Older ones go. */
  maxStickyMessages = 3;
  private list: readonly StatusMessage[] = [];
  private nextId = 0;

  get messages(): readonly StatusMessage[] {
    return this.list;
  }

  /** Forgets all messages. */
  initialize(): void {
    this.list = [];
    this.nextId = 0;
  }

  add(messageDetails: NotifyMessageDetails): void {
    const message = { id: String(this.nextId++), messageDetails, severity: getSeverity(messageDetails) };
    let stickyCount = 0;
    this.list = [message, ...this.list].filter(
      (shown) => shown.messageDetails.msgType !== OutputMessageType.Sticky || ++stickyCount <= this.maxStickyMessages,
    );
  }

  /** Returns whether there was such a message. */
  remove(id: string): boolean {
    const others = this.list.filter((message) => message.id !== id);
    const wasThere = others.length < this.list.length;
    if (wasThere) this.list = others;
    return wasThere;
  }
}
