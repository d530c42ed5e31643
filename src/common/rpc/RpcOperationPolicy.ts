import type { VarnixRpcProps } from "#common/element/VarnixRpcProps.ts";
import type { RpcConfiguration } from "./RpcConfiguration.ts";
import type { RpcRequest } from "./RpcRequest.ts";

export const RpcResponseCacheControl = {
  None: 0,
  /** The response never changes. */
  Immutable: 1,
} as const;
export type RpcResponseCacheControl = (typeof RpcResponseCacheControl)[keyof typeof RpcResponseCacheControl];

/** How the calls of an operation are treated. Callers replace what they want otherwise. */
export class RpcOperationPolicy {
  /** Supplies the model token of a request. */
  token: (request: RpcRequest) => VarnixRpcProps | undefined = (request) => request.findTokenPropsParameter();

  /** Milliseconds until a pending request is sent again. */
  retryInterval: (configuration: RpcConfiguration) => number = (configuration) =>
    configuration.pendingOperationRetryInterval;

  /** Called when a request has been made. */
  requestCallback: (request: RpcRequest) => void = () => {};

  /** Called when a request has been sent. */
  sentCallback: (request: RpcRequest) => void = () => {};

  /** Not every protocol can cache. */
  allowResponseCaching: (request: RpcRequest) => RpcResponseCacheControl = () => RpcResponseCacheControl.None;

  /** Turns `RpcConfiguration.strictMode` on for this operation. */
  forceStrictMode = false;

  /** The model token among the parameters may differ from the one in the request's route. */
  allowTokenMismatch = false;

  /** The response may be compressed, if the client accepts that. */
  allowResponseCompression = true;
}
