import { vi } from "vitest";

/** Tests share a busy machine: a wait only ends what hangs, and doesn't judge how fast something is. */
const patience = { timeout: 60_000 };

// Vitest gives up after one second, and no setting changes that for all tests.
const { waitFor, waitUntil } = vi;
type Options = Parameters<typeof waitFor>[1];
const extend = (options: Options) => (typeof options === "number" ? options : { ...patience, ...options });
vi.waitFor = (callback, options) => waitFor(callback, extend(options));
vi.waitUntil = (callback, options) => waitUntil(callback, extend(options));
