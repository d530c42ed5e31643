import type { IDisposable } from "#core/disposal/dispose.ts";
import type { DecorateContext } from "./DecorateContext.ts";

/** What a decorator has added, and how to add it to another frame. */
export interface CachedDecoration {
  readonly restore: (context: DecorateContext) => void;
  readonly dispose?: () => void;
}

/** Keeps what decorators have added to a viewport, for its next frames. */
export class DecorationsCache implements IDisposable {
  private readonly byDecorator = new Map<object, readonly CachedDecoration[]>();
  /** While the decorations of a frame are collected: those that are to go after that. */
  private dropped: CachedDecoration[] | undefined;

  get(decorator: object): readonly CachedDecoration[] | undefined {
    return this.byDecorator.get(decorator);
  }

  set(decorator: object, decorations: readonly CachedDecoration[]): void {
    this.byDecorator.set(decorator, decorations);
  }

  /** Forgets a decorator's decorations, so that it is asked for new ones. */
  delete(decorator: object): void {
    const decorations = this.byDecorator.get(decorator) ?? [];
    this.byDecorator.delete(decorator);
    if (this.dropped) this.dropped.push(...decorations);
    else disposeAll(decorations);
  }

  /** Collects the decorations of a frame, which may use all that is in the cache now. */
  collect(addDecorations: () => void): void {
    this.dropped = [];
    try {
      addDecorations();
    } finally {
      disposeAll(this.dropped);
      this.dropped = undefined;
    }
  }

  dispose(): void {
    for (const decorator of [...this.byDecorator.keys()]) this.delete(decorator);
  }
}

export function disposeAll(decorations: Iterable<CachedDecoration>): void {
  for (const decoration of decorations) decoration.dispose?.();
}
