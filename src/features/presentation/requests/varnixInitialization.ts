/*
 * Holds one shared set of handlers and calls all of them for a model: one function just starts
 * their work, the other waits until it is done.
 */
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";

/** Loads something that belongs to a model while its first requests are under way. */
export interface VarnixInitializationHandler {
  startInitialization(varnix: VarnixConnection): void;
  ensureInitialized(varnix: VarnixConnection): Promise<void>;
}

export const varnixInitializationHandlers = new Set<VarnixInitializationHandler>();

export function startVarnixInitialization(varnix: VarnixConnection): void {
  for (const handler of varnixInitializationHandlers) handler.startInitialization(varnix);
}

/**
 * Rejects as soon as one handler fails, without waiting for the rest. With no handlers it resolves
 * right away.
 */
export async function ensureVarnixInitialized(varnix: VarnixConnection): Promise<void> {
  await Promise.all(Array.from(varnixInitializationHandlers, (handler) => handler.ensureInitialized(varnix)));
}
