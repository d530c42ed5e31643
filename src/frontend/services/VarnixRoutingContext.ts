import { RpcRoutingToken } from "#common/rpc/RpcRoutingToken.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";

/** Chooses the RPC client that a connection reads through. */
export class VarnixRoutingContext {
  /** The context whose `route` is running. */
  static current: VarnixRoutingContext | undefined;
  static readonly default = new VarnixRoutingContext(RpcRoutingToken.default);

  readonly token: RpcRoutingToken;

  constructor(token: RpcRoutingToken) {
    this.token = token;
  }

  static for(token: RpcRoutingToken): VarnixRoutingContext {
    return new VarnixRoutingContext(token);
  }

  get active(): boolean {
    return VarnixRoutingContext.current === this;
  }

  /** Runs a function with this context as the current one. Calls can't be nested. */
  route<T>(handler: () => T): T {
    if (VarnixRoutingContext.current) throw new VarnixError(CorvaneStatus.ERROR, "Concurrent use is not supported.");
    VarnixRoutingContext.current = this;
    try {
      return handler();
    } finally {
      VarnixRoutingContext.current = undefined;
    }
  }
}
