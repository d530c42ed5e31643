import { QoEvent } from "#core/events/QoEvent.ts";

/** Asks a tree to show what is selected. A tree that only opens for that answers once it is loaded. */
export class RevealRequest {
  private readonly onMade = new QoEvent<() => void>();
  private isPending = false;

  make(): void {
    this.isPending = true;
    this.onMade.raiseEvent();
  }

  /** Registers a tree that answers the pending request and later ones. Returns a function that removes it. */
  answerWith(reveal: () => void): () => void {
    const answer = () => {
      if (!this.isPending) return;
      this.isPending = false;
      reveal();
    };
    answer();
    return this.onMade.addListener(answer);
  }
}
