import { type Listener, QoEvent } from "./QoEvent.ts";

/** Events by name, each made when it is first asked for. */
export class QoEventList<T extends Listener = () => void> {
  private readonly events = new Map<string, QoEvent<T>>();

  get(name: string): QoEvent<T> {
    let event = this.events.get(name);
    if (!event) {
      event = new QoEvent<T>();
      this.events.set(name, event);
    }
    return event;
  }

  /** Removes the event from the list; existing references to it stay usable. */
  remove(name: string): void {
    this.events.delete(name);
  }
}
