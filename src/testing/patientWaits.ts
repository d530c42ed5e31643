import { afterEach, beforeEach, type TestContext, vi } from "vitest";

/** Tests share a busy machine: a wait only ends what hangs, and doesn't judge how fast something is. None is shorter. */
const longPatienceMs = 60_000;
/** After a test has failed, others of its file may wait for the same: a red run ends soon. */
const shortPatienceMs = 15_000;
let patienceMs = longPatienceMs;
let failedTest: TestContext["task"] | undefined;

afterEach(({ task }) => {
  if (task.result?.state === "fail") failedTest = task;
});
beforeEach(({ task }) => {
  // A test that is repeated has all its time again.
  const isShort = failedTest !== undefined && failedTest !== task && failedTest.file === task.file;
  patienceMs = isShort ? shortPatienceMs : longPatienceMs;
  vi.setConfig({ expect: { poll: { timeout: patienceMs } } });
});

// Vitest gives up after one second, and no setting changes that for all tests.
// Files on one worker share `vi`, and each runs this: a wait within another one would have the time of an earlier file.
const shared: typeof vi & { vitestWaits?: Pick<typeof vi, "waitFor" | "waitUntil"> } = vi;
shared.vitestWaits ??= { waitFor: vi.waitFor, waitUntil: vi.waitUntil };
const { waitFor, waitUntil } = shared.vitestWaits;
type Options = Parameters<typeof waitFor>[1];
const extend = (options: Options) => {
  const given = typeof options === "number" ? { timeout: options } : options;
  return { ...given, timeout: patienceMs === longPatienceMs ? Math.max(given?.timeout ?? 0, patienceMs) : patienceMs };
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
