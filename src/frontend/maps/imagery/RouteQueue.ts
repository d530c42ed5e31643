/** Browsers open six connections to a server. The page needs one of them itself. */
const maxRequests = 5;
const maxRequestsPerServer = 3;

/**
 * Requests that go through the page's own server wait here for their turn. Otherwise one map server that is slow would
 * take all connections, and hold up the others and the page itself.
 */
export class RouteQueue {
  private readonly active = new Map<string, number>();
  private readonly waiting: { readonly origin: string; readonly start: () => void }[] = [];

  /** Resolves when a request to a server may be sent. Dispose of the result when it has ended. */
  async wait(origin: string): Promise<Disposable> {
    await new Promise<void>((start) => {
      this.waiting.push({ origin, start });
      this.startNext();
    });
    return {
      [Symbol.dispose]: () => {
        this.active.set(origin, this.countActive(origin) - 1);
        this.startNext();
      },
    };
  }

  private countActive(origin: string): number {
    return this.active.get(origin) ?? 0;
  }

  private startNext(): void {
    const total = this.active.values().reduce((sum, count) => sum + count, 0);
    if (total >= maxRequests) return;
    const index = this.waiting.findIndex(({ origin }) => this.countActive(origin) < maxRequestsPerServer);
    if (index < 0) return;
    const [{ origin, start }] = this.waiting.splice(index, 1);
    this.active.set(origin, this.countActive(origin) + 1);
    start();
  }
}
