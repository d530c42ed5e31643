/** Rejects a request that was dropped before it ran, or that failed; its message says which. */
export class AbandonedError extends Error {
  override get name(): string {
    return "AbandonedError";
  }
}
