/** How long people press nothing before it counts as a pause, in milliseconds. */
const pauseTime = 700;

/**
 * Calls back as soon as people have stopped clicking and typing for a moment. Returns what cancels that.
 * What opens above the page between two clicks would take the second one.
 */
export function afterPause(callback: () => void): () => void {
  const listeners = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const cancel = () => {
    clearTimeout(timer);
    listeners.abort();
  };
  const wait = () => {
    clearTimeout(timer);
    timer = setTimeout(() => {
      cancel();
      callback();
    }, pauseTime);
  };
  const options = { capture: true, signal: listeners.signal };
  // Nothing ends a press but its release.
  addEventListener("pointerdown", () => clearTimeout(timer), options);
  for (const type of ["pointerup", "pointercancel", "keydown"]) addEventListener(type, wait, options);
  wait();
  return cancel;
}
