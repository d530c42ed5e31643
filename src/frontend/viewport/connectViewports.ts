import type { Viewport } from "./Viewport.ts";

/** Brings a viewport in step with the one that has changed. */
export type SynchronizeViewport = (source: Viewport, target: Viewport) => void;

/**
 * Keeps viewports in step: whenever the view of one has moved, the others follow. Begins with the first one.
 * Returns a function that ends it.
 */
export function connectViewports(
  viewports: Iterable<Viewport>,
  sync: (source: Viewport) => SynchronizeViewport,
): () => void {
  const connected = [...viewports];
  let isFollowing = false;
  const follow = (source: Viewport) => {
    // The others tell of their changes too.
    if (isFollowing) return;
    isFollowing = true;
    try {
      const synchronize = sync(source);
      for (const target of connected) if (target !== source && !target.isDisposed) synchronize(source, target);
    } finally {
      isFollowing = false;
    }
  };
  const removers = connected.map((viewport) => viewport.onViewChanged.addListener(follow));
  if (connected.length > 0) follow(connected[0]);
  return () => {
    for (const remove of removers) remove();
  };
}

/** Makes one viewport look from where the other does. */
export function synchronizeFrusta(source: Viewport, target: Viewport): void {
  target.applyViewState(target.view.applyPose(source.view.savePose()));
}

/** Keeps two viewports in step, whichever of them changes. */
export abstract class TwoWayViewportSync {
  private disconnectViewports: (() => void) | undefined;

  /** Brings `target` in step with `source`, which has changed. */
  protected abstract syncViewports(source: Viewport, target: Viewport): void;

  /** Begins with `source`, and ends an earlier connection. */
  connectViewports(source: Viewport, target: Viewport): void {
    this.disconnect();
    this.disconnectViewports = connectViewports([source, target], () => (from, to) => this.syncViewports(from, to));
  }

  disconnect(): void {
    this.disconnectViewports?.();
    this.disconnectViewports = undefined;
  }
}

/** Keeps two viewports looking from the same place. */
export class TwoWayViewportFrustumSync extends TwoWayViewportSync {
  protected override syncViewports(source: Viewport, target: Viewport): void {
    synchronizeFrusta(source, target);
  }
}
