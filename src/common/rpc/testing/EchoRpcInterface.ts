import { RpcInterface } from "#common/rpc/RpcInterface.ts";

export type FailureKind =
  "status" | "identity" | "text" | "noJson" | "notFound" | "noContent" | "pendingTwice" | "never" | "exit";

/** What the backend of the RPC tests serves. */
export class EchoRpcInterface extends RpcInterface {
  static readonly interfaceName = "EchoRpcInterface";
  static readonly interfaceVersion = "1.2.0";

  nothing(): Promise<void> {
    return this.remote();
  }

  /** Returns its arguments. */
  echo(..._values: unknown[]): Promise<unknown[]> {
    return this.remote();
  }

  /** Returns this many bytes, each its index modulo 256. */
  bytes(_size: number): Promise<Uint8Array> {
    return this.remote();
  }

  fail(_kind: FailureKind): Promise<unknown> {
    return this.remote();
  }

  /** No implementation has it. */
  missing(): Promise<void> {
    return this.remote();
  }
}

/** Added to a connection that serves others already, as apps do. */
export class LateRpcInterface extends RpcInterface {
  static readonly interfaceName = "LateRpcInterface";
  static readonly interfaceVersion = "1.0.0";

  light(_lamp: string): Promise<string> {
    return this.remote();
  }
}
