import { QoEvent } from "#core/events/QoEvent.ts";
import { NotificationManager, type NotifyMessageDetails } from "#frontend/services/NotificationManager.ts";

/** Tells the page's screens what tools and views say to people. */
export class PageNotifications extends NotificationManager {
  readonly onMessage = new QoEvent<(message: NotifyMessageDetails) => void>();

  override outputMessage(message: NotifyMessageDetails): void {
    super.outputMessage(message);
    this.onMessage.raiseEvent(message);
  }
}
