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
vi.waitUntil = (callback, options) => waitUntil(callback, extend(options));
