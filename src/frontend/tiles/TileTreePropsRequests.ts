import { ServerTimeoutError } from "#common/rpc/ServerError.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";

interface TreePropsRequest {
  readonly varnix: VarnixConnection;
  readonly dispatch: () => void;
  readonly abandon: () => void;
  isDispatched: boolean;
}

/** Requests for what the backend knows of tile trees, of which only some run at a time, in their order. */
export class TileTreePropsRequests {
  private readonly maxActive: number;
  /** Requests that run come before those that wait. */
  private requests: TreePropsRequest[] = [];

  constructor(maxActive: number) {
    this.maxActive = maxActive;
  }

  get numActive(): number {
    const firstWaiting = this.requests.findIndex((request) => !request.isDispatched);
    return firstWaiting < 0 ? this.requests.length : firstWaiting;
  }

  get numPending(): number {
    return this.requests.length - this.numActive;
  }

  /** Calls `send` when the request's turn has come, and returns its result. */
  add<T>(varnix: VarnixConnection, send: () => Promise<T>): Promise<T> {
    return new Promise<T>((resolve, reject) => {
      const terminate = () => {
        this.requests = this.requests.filter((other) => other !== request);
        this.dispatch();
      };
      const request: TreePropsRequest = {
        varnix,
        isDispatched: false,
        dispatch: () => {
          request.isDispatched = true;
          send().then(
            (answer) => {
              terminate();
              resolve(answer);
            },
            (error) => {
              terminate();
              reject(error);
            },
          );
        },
        abandon: () => reject(new ServerTimeoutError("requestTileTreeProps cancelled")),
      };
      this.requests.push(request);
      this.dispatch();
    });
  }

  /** Gives up the requests that still wait: those of one connection, or all. */
  abandon(varnix?: VarnixConnection): void {
    const isAbandoned = (request: TreePropsRequest) =>
      !request.isDispatched && (varnix === undefined || request.varnix === varnix);
    const abandoned = this.requests.filter(isAbandoned);
    this.requests = this.requests.filter((request) => !isAbandoned(request));
    for (const request of abandoned) request.abandon();
    this.dispatch();
  }

  private dispatch(): void {
    for (const request of this.requests.slice(0, this.maxActive)) if (!request.isDispatched) request.dispatch();
  }
}
