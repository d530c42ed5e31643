/**
 * Calls back with the next frame of a window: of the one that shows what moves, since a minimized one has none. Returns what
 * cancels that.
 */
export function requestFrame(view: Window, onFrame: (time: number) => void): () => void {
  const id = view.requestAnimationFrame(onFrame);
  return () => view.cancelAnimationFrame(id);
}
