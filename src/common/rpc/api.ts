// What apps import of this folder, in the page and in the backend: interfaces of their own, and their calls.

export { aggregateLoad } from "#common/rpc/aggregateLoad.ts";
export { BackendError } from "#common/rpc/BackendError.ts";
export { CorvaneCloudRpcConfiguration, CorvaneCloudRpcProtocol } from "#common/rpc/http/CorvaneCloudRpcProtocol.ts";
export { SessionConfiguration } from "#common/rpc/ipc/SessionProtocol.ts";
export { RpcConfiguration, type RpcRequestContext } from "#common/rpc/RpcConfiguration.ts";
export type { RpcInterfaceEndpoint } from "#common/rpc/RpcControlChannel.ts";
export {
  NoContentError,
  RpcNotFoundResponse,
  RpcPendingResponse,
  VarnixNotFoundResponse,
} from "#common/rpc/RpcControlResponse.ts";
export { RpcDefaultConfiguration } from "#common/rpc/RpcDefaultConfiguration.ts";
export { RpcInterface, type RpcInterfaceDefinition } from "#common/rpc/RpcInterface.ts";
export { type RpcActivity, RpcInvocation } from "#common/rpc/RpcInvocation.ts";
export { RpcManager } from "#common/rpc/RpcManager.ts";
export { RpcMarshaling, RpcSerializedValue } from "#common/rpc/RpcMarshaling.ts";
export { RpcOperation } from "#common/rpc/RpcOperation.ts";
export { RpcOperationPolicy, RpcResponseCacheControl } from "#common/rpc/RpcOperationPolicy.ts";
export { RpcProtocol, type RpcRequestFulfillment, type SerializedRpcRequest } from "#common/rpc/RpcProtocol.ts";
export { RpcProtocolEvent } from "#common/rpc/RpcProtocolEvent.ts";
export { RpcProtocolVersion } from "#common/rpc/RpcProtocolVersion.ts";
export { type RpcImplementationClass, RpcRegistry } from "#common/rpc/RpcRegistry.ts";
export { POLICY } from "#common/rpc/RpcRegistryKeys.ts";
export { type RpcNotFoundHandler, RpcRequest, RpcRequestEvent } from "#common/rpc/RpcRequest.ts";
export { RpcRequestStatus } from "#common/rpc/RpcRequestStatus.ts";
export { RpcRoutingToken } from "#common/rpc/RpcRoutingToken.ts";
export { ServerError, ServerTimeoutError } from "#common/rpc/ServerError.ts";
export { TestRpcManager } from "#common/rpc/TestRpcManager.ts";
