import { RpcInterface } from "#common/rpc/RpcInterface.ts";

/** What the backend process knows of itself. */
export interface BackendStatus {
  readonly lumaroVersion: string;
  /** The version of the runtime. */
  readonly nodeVersion: string;
  readonly processId: number;
  /** Milliseconds since 1970. */
  readonly startedAt: number;
}

export class HostRpcInterface extends RpcInterface {
  static readonly interfaceName = "HostRpcInterface";
  static readonly interfaceVersion = "1.0.0";

  getBackendStatus(): Promise<BackendStatus> {
    return this.remote();
  }
}
