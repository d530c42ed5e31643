import { parseRetryAfter } from "./parseRetryAfter.ts";

/** The pauses between attempts at one request, in milliseconds. After the last of them, the request has failed. */
export const retryPausesMs: readonly number[] = [250, 1000, 2000];

/** Whether a request that was answered with this status may succeed later. */
export function isPassing(status: number): boolean {
  return status === 429 || status >= 500;
}

/**
 * Returns how long to wait before a request is repeated, in milliseconds: at least as long as the answer asks for in
 * "Retry-After". `undefined` if it shouldn't be repeated, since there were enough attempts or the pause exceeds `longestMs`.
 *
 * @param attempt how many attempts came before the failed one
 */
export function getRetryPause(attempt: number, response?: Response, longestMs = 10_000): number | undefined {
  const asked = parseRetryAfter(response?.headers.get("retry-after")) ?? 0;
  return attempt < retryPausesMs.length && asked <= longestMs ? Math.max(asked, retryPausesMs[attempt]) : undefined;
}
