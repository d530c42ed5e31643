import { QoEvent } from "./QoEvent.ts";

/** An event of the user interface, raised with one argument record. */
export class QoUiEvent<T = void> extends QoEvent<(args: T) => void> {
  emit(args: T): void {
    this.raiseEvent(args);
  }
}
