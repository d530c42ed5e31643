let lastId = -1;

/** Keeps the clients that a page has for one interface apart. */
export class RpcRoutingToken {
  /** Unique in the process. */
  readonly id: number;
  /** For diagnostics only. */
  readonly debugLabel: string;

  private constructor(debugLabel: string) {
    this.id = ++lastId;
    this.debugLabel = debugLabel;
  }

  static generate(debugLabel = ""): RpcRoutingToken {
    return new RpcRoutingToken(debugLabel);
  }

  static readonly default = RpcRoutingToken.generate("default");
}
