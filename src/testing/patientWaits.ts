import { vi } from "vitest";

/** Tests share a busy machine: a wait only ends what hangs, and doesn't judge how fast something is. None is shorter. */
const patienceMs = 60_000;

// Vitest gives up after one second, and no setting changes that for all tests.
const { waitFor, waitUntil } = vi;
type Options = Parameters<typeof waitFor>[1];
const extend = (options: Options) => {
  const given = typeof options === "number" ? { timeout: options } : options;
  return { ...given, timeout: Math.max(given?.timeout ?? 0, patienceMs) };
};
vi.waitFor = (callback, options) => waitFor(callback, extend(options));
// Its own error doesn't say what was waited for, and shows this file instead of the test.
vi.waitUntil = async (callback, options) => {
  let last: unknown;
  let failure: unknown;
  const ask = async () => {
    try {
      last = await callback();
    } catch (error) {
      failure = error;
      throw error;
    }
    return last;
  };
  try {
    return (await waitUntil(ask, extend(options))) as never;
  } catch (error) {
    if (failure) throw failure;
    const late = new Error(`This stayed ${last}: ${callback}`, { cause: error });
    Error.captureStackTrace(late, vi.waitUntil);
    throw late;
  }
};
