import { setTimeout as delay } from "node:timers/promises";

export interface HangWatchOptions {
  /** Resolves with whether the page has given a sign of life. */
  isAlive(): Promise<boolean>;
  /** Called when the page has been silent for a while. The signal aborts when it responds again. */
  onHung(responds: AbortSignal): Promise<void>;
  readonly intervalMs?: number;
  /** This many questions in a row without an answer mean a hang: one may just come while the page works. */
  readonly missesUntilHung?: number;
}

/** Watches a page for a hang until the signal aborts. The page itself can't tell: its code no longer runs. */
export async function watchForHang(
  { isAlive, onHung, intervalMs = 2000, missesUntilHung = 3 }: HangWatchOptions,
  signal: AbortSignal,
): Promise<void> {
  let misses = 0;
  while (!signal.aborted) {
    // People who click in vain want to know soon.
    if (misses === 0) await delay(intervalMs, undefined, { signal, ref: false }).catch(() => {});
    if (signal.aborted) return;
    misses = (await isAlive()) ? 0 : misses + 1;
    if (misses < missesUntilHung || signal.aborted) continue;
    misses = 0;
    await waitWhileHung();
  }

  async function waitWhileHung(): Promise<void> {
    const responds = new AbortController();
    let isSettled = false;
    const settled = onHung(responds.signal).finally(() => {
      isSettled = true;
    });
    while (!isSettled && !signal.aborted) {
      if (await Promise.race([isAlive(), settled.then(() => false)])) responds.abort();
      if (!isSettled) await Promise.race([delay(intervalMs, undefined, { ref: false }), settled]);
    }
    await settled;
  }
}
