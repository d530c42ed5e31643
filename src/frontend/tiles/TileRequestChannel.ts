import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { Tile, TileContent, TileResponse } from "./Tile.ts";
import { type TileRequest, TileRequestState } from "./TileRequest.ts";

/** Counts what has happened on a channel, or on all of them. */
export class TileRequestChannelStatistics {
  numPending = 0;
  numActive = 0;
  /** Cancelled in the last pass. */
  numCanceled = 0;
  totalCompletedRequests = 0;
  totalFailedRequests = 0;
  /** Answers that were slower than the time allowed. */
  totalTimedOutRequests = 0;
  totalEmptyTiles = 0;
  totalUndisplayableTiles = 0;
  /** Tiles that a cache didn't have. */
  totalCacheMisses = 0;
  totalDispatchedRequests = 0;
  /** Requests that were cancelled in the backend. */
  totalAbortedRequests = 0;

  addTo(sum: TileRequestChannelStatistics): void {
    for (const key of Object.keys(this) as CountName[]) sum[key] += this[key];
  }
}

type CountName = Exclude<keyof TileRequestChannelStatistics, "addTo">;

/** Loads tiles of one kind: a queue in the order of priority, of which a few requests run at a time. */
export class TileRequestChannel {
  readonly name: string;
  /** The most requests that wait for an answer at once. */
  concurrency: number;
  protected readonly _statistics = new TileRequestChannelStatistics();
  private pending: TileRequest[] = [];
  private previouslyPending = new Set<TileRequest>();
  private readonly active = new Set<TileRequest>();

  constructor(name: string, concurrency: number) {
    this.name = name;
    this.concurrency = concurrency;
  }

  get statistics(): TileRequestChannelStatistics {
    this._statistics.numPending = this.pending.length;
    this._statistics.numActive = this.active.size;
    return this._statistics;
  }

  /** Fetches the content of a tile. */
  requestContent(tile: Tile, isCanceled: () => boolean): Promise<TileResponse> {
    return tile.requestContent(isCanceled);
  }

  /** Called when a request found no content. Returns true to have the tile requested again. */
  onNoContent(_request: TileRequest): boolean {
    return false;
  }

  /** Called with the content that a tile got from this channel. */
  onContentLoaded(_tile: Tile, _content: TileContent): void {}

  /** Called for each request that was given up after it had been sent. */
  onActiveRequestCanceled(_request: TileRequest): void {}

  /** Tells the source of the content which requests were cancelled, once a pass. */
  processCancellations(): void {}

  onVarnixClosed(_varnix: VarnixConnection): void {}

  /** Starts a pass: users name the tiles that they want now, and all others are cancelled. */
  beginPass(): void {
    for (const request of this.pending) this.previouslyPending.add(request);
    this.pending = [];
  }

  /** Puts a request into the queue. */
  append(request: TileRequest): void {
    this.pending.push(request);
  }

  /** Cancels what isn't wanted any longer, and sends the most urgent requests. */
  process(): void {
    this._statistics.numCanceled = 0;
    for (const request of this.pending) {
      request.priority = request.tile.computeLoadPriority(request.viewports, request.users);
    }
    this.pending.sort(compareRequests);
    for (const request of this.previouslyPending) if (request.users.isEmpty) this.cancel(request);
    this.previouslyPending.clear();
    for (const request of this.active) if (request.users.isEmpty) this.cancel(request);
    this.processCancellations();
    this.dispatchPending();
  }

  /** Gives a request up, whether it waits or runs. */
  cancel(request: TileRequest): void {
    if (this.active.delete(request)) this.onActiveRequestCanceled(request);
    request.cancel();
    this._statistics.numCanceled++;
  }

  /** Gives all requests up. */
  cancelAll(): void {
    for (const request of [...this.pending, ...this.previouslyPending, ...this.active]) request.cancel();
    this.pending = [];
    this.previouslyPending.clear();
    this.active.clear();
  }

  /** Sends a request. */
  dispatch(request: TileRequest): void {
    this.active.add(request);
    this._statistics.totalDispatchedRequests++;
    void request
      .dispatch(() => this.dispatchPending())
      .then(() => {
        if (this.active.delete(request)) this.recordResult(request);
        this.dispatchPending();
      });
  }

  private dispatchPending(): void {
    let free = this.concurrency;
    for (const request of this.active) if (request.state === TileRequestState.Dispatched) free--;
    let next = 0;
    for (; free > 0 && next < this.pending.length; next++) {
      const request = this.pending[next];
      if (!request.isQueued) continue;
      this.dispatch(request);
      free--;
    }
    this.pending.splice(0, next);
  }

  private recordResult(request: TileRequest): void {
    const { tile } = request;
    if (!tile.isReady) this._statistics.totalFailedRequests++;
    else {
      this._statistics.totalCompletedRequests++;
      if (tile.isEmpty) this._statistics.totalEmptyTiles++;
      else if (!tile.isDisplayable) this._statistics.totalUndisplayableTiles++;
    }
  }
}

/** Whole classes of trees come one after the other; the priority of a request counts within its class. */
function compareRequests(lhs: TileRequest, rhs: TileRequest): number {
  return lhs.tile.loadPriority - rhs.tile.loadPriority || lhs.priority - rhs.priority;
}
