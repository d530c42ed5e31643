import type { SerializedError } from "#common/ipc/ipcErrors.ts";

/** A call, as a page sends it over IPC. */
export interface RpcSessionMessage {
  readonly context: {
    readonly id: string;
    readonly applicationId: string;
    readonly applicationVersion: string;
    readonly sessionId: string;
    readonly protocolVersion: string;
  };
  readonly definition: { readonly interfaceName: string; readonly interfaceVersion: string };
  readonly operation: string;
  readonly parameters: readonly unknown[];
}

/** The answer to the call with this id. */
export interface RpcSessionResponse {
  readonly id: string;
  /** The protocol's code for the outcome. */
  readonly status: number;
  /** The operation's value, or an `RpcManagedStatus`. */
  readonly result?: unknown;
  readonly error?: SerializedError;
}

/** What the backend sends without having been asked. */
export interface RpcPushMessage {
  readonly id: string;
  /** Name of the push channel. */
  readonly push: string;
  readonly content: unknown;
}
