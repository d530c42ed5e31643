/*
 * Turns a call's IPC message into the request form that `RpcInvocation` serves. The parameters
 * stay objects: they go in as `parametersOverride`, beside an empty serialized value.
 */
import { RpcInvocation } from "#common/rpc/RpcInvocation.ts";
import { RpcSerializedValue } from "#common/rpc/RpcMarshaling.ts";
import { RpcResponseCacheControl } from "#common/rpc/RpcOperationPolicy.ts";
import { RpcRequestStatus } from "#common/rpc/RpcRequestStatus.ts";
import type { RpcSessionMessage } from "./RpcSessionMessage.ts";
import { SessionProtocol } from "./SessionProtocol.ts";

/** Serves a call that came over IPC, with its parameters as objects. */
export class RpcSessionInvocation extends RpcInvocation {
  static create({ context, definition, operation, parameters }: RpcSessionMessage): RpcSessionInvocation {
    // The version is text in the message and a number here: "3" becomes 3, and text that does not
    // start with a number becomes NaN.
    return new RpcSessionInvocation(SessionProtocol.instance, {
      id: context.id,
      applicationId: context.applicationId,
      applicationVersion: context.applicationVersion,
      sessionId: context.sessionId,
      authorization: "",
      operation: {
        interfaceDefinition: definition.interfaceName,
        interfaceVersion: definition.interfaceVersion,
        operationName: operation,
      },
      method: operation,
      path: "",
      parameters: RpcSerializedValue.create(),
      parametersOverride: parameters,
      caching: RpcResponseCacheControl.None,
      protocolVersion: Number.parseInt(context.protocolVersion, 10),
    });
  }

  /** Whether the call failed. */
  get rejected(): boolean {
    // Meant to be read after `fulfillment` has settled; `BackendIpcTransport` then chooses between
    // an error and a result by it.
    return this.status === RpcRequestStatus.Rejected;
  }
}
