import { hostState } from "#backend/state/hostState.ts";
import type { VarnixRpcProps } from "#common/element/VarnixRpcProps.ts";
import { RpcPendingResponse } from "#common/rpc/RpcControlResponse.ts";
import { Logger } from "#core/logging/Logger.ts";

/** What every tile request says. */
export interface TileRequestProps {
  readonly tokenProps: VarnixRpcProps;
  readonly treeId: string;
}

/** How the requests of one kind are carried out. */
export interface TileRequestKind<Props extends TileRequestProps, Result> {
  /** For log records. */
  readonly operationName: string;
  /** Returns the same key for requests that share one operation. */
  makeKey(props: Props): string;
  /** For log records. */
  stringify(props: Props): string;
  /** The members of log records. */
  describe(props: Props): object;
  /** In milliseconds; the client then asks again. */
  readonly timeout: () => number;
  run(props: Props): Promise<Result>;
}

interface MemoizedRequest<Result> {
  readonly result: Promise<Result>;
  isSettled: boolean;
  waiting: number;
}

const logCategory = "Backend.VarnixTileRequestRpc";

/**
 * Carries out each request once, for all that ask for the same at the same time. Callers that wait too long learn that
 * it is pending, and find the result when they ask again. An answered request is forgotten: the model may change.
 */
export class TileRequestMemoizer<Props extends TileRequestProps, Result> {
  private readonly kind: TileRequestKind<Props, Result>;
  private readonly requests = new Map<string, MemoizedRequest<Result>>();

  constructor(kind: TileRequestKind<Props, Result>) {
    this.kind = kind;
    hostState.onBeforeShutdown.addListener(() => this.requests.clear());
  }

  /** Fails with `RpcPendingResponse` when it takes longer than a client should wait. */
  async perform(props: Props): Promise<Result> {
    const key = this.kind.makeKey(props);
    const request = this.requests.get(key) ?? this.start(key, props);
    request.waiting++;
    const { promise: timeUp, resolve } = Promise.withResolvers<"pending">();
    const timer = setTimeout(resolve, this.kind.timeout(), "pending");
    try {
      const answer = await Promise.race([request.result.then((result) => ({ result })), timeUp]);
      if (answer !== "pending") return answer.result;
    } finally {
      clearTimeout(timer);
      request.waiting--;
      if (request.isSettled) this.forget(key, request);
    }
    Logger.logTrace(logCategory, `Backend ${this.kind.operationName} is pending`, () => ({
      request: this.kind.stringify(props),
      ...this.kind.describe(props),
    }));
    throw new RpcPendingResponse(`${this.kind.operationName} is pending`);
  }

  /** The next request starts again. */
  deleteMemoized(props: Props): void {
    this.requests.delete(this.kind.makeKey(props));
  }

  private start(key: string, props: Props): MemoizedRequest<Result> {
    const result = this.kind.run(props);
    const request: MemoizedRequest<Result> = { result, isSettled: false, waiting: 0 };
    this.requests.set(key, request);
    const settle = () => {
      request.isSettled = true;
      // For clients that never come back.
      if (request.waiting === 0) setTimeout(() => this.forget(key, request), 5 * this.kind.timeout()).unref();
    };
    result.then(settle, settle);
    return request;
  }

  private forget(key: string, request: MemoizedRequest<Result>): void {
    if (this.requests.get(key) === request) this.requests.delete(key);
  }
}
