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

/** The call as a plain list: its form on the wire, which takes half the time of the record's to write and to read. */
export function packCall({ context, definition, operation, parameters }: RpcSessionMessage): unknown[] {
  const { id, applicationId, applicationVersion, sessionId, protocolVersion } = context;
  const { interfaceName, interfaceVersion } = definition;
  return [
    id,
    interfaceName,
    interfaceVersion,
    operation,
    parameters,
    applicationId,
    applicationVersion,
    sessionId,
    protocolVersion,
  ];
}

export function unpackCall(packed: readonly unknown[]): RpcSessionMessage {
  const [id, interfaceName, interfaceVersion, operation, parameters, ...others] = packed;
  const [applicationId, applicationVersion, sessionId, protocolVersion] = others as string[];
  return {
    context: { id: id as string, applicationId, applicationVersion, sessionId, protocolVersion },
    definition: { interfaceName: interfaceName as string, interfaceVersion: interfaceVersion as string },
    operation: operation as string,
    parameters: parameters as unknown[],
  };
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
