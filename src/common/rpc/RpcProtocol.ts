import type { VarnixRpcProps } from "#common/element/VarnixRpcProps.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import type { RpcConfiguration } from "./RpcConfiguration.ts";
import type { RpcInterface } from "./RpcInterface.ts";
import { RpcInvocation } from "./RpcInvocation.ts";
import { RpcMarshaling, type RpcSerializedValue } from "./RpcMarshaling.ts";
import type { RpcResponseCacheControl } from "./RpcOperationPolicy.ts";
import type { RpcProtocolEvent } from "./RpcProtocolEvent.ts";
import { currentRpcProtocolVersion } from "./RpcProtocolVersion.ts";
import type { RpcRequest } from "./RpcRequest.ts";
import { RpcRequestStatus } from "./RpcRequestStatus.ts";

/** A request as the serving end receives it. */
export interface SerializedRpcRequest {
  readonly id: string;
  readonly applicationId: string;
  readonly applicationVersion: string;
  readonly sessionId: string;
  readonly user?: string;
  /** Empty when there is none. */
  readonly authorization: string;
  readonly operation: {
    readonly interfaceDefinition: string;
    /** The client's version of the interface. */
    readonly interfaceVersion: string;
    readonly operationName: string;
  };
  /** Empty, as `path`, where the transport has none. */
  readonly method: string;
  readonly path: string;
  readonly parameters: RpcSerializedValue;
  /** The parameters themselves, from transports that carry objects. */
  readonly parametersOverride?: readonly unknown[];
  readonly caching: RpcResponseCacheControl;
  /** The client's version of the protocol; 0 when it sent none. */
  readonly protocolVersion?: number;
}

/** What the serving end hands back. */
export interface RpcRequestFulfillment {
  /** The result or error, serialized; the empty value when the protocol carries objects. */
  readonly result: RpcSerializedValue;
  /** The result, not serialized. */
  readonly rawResult: unknown;
  /** The protocol's code for the outcome. */
  readonly status: number;
  /** The request's id. */
  readonly id: string;
  /** Empty when the operation was not found. */
  readonly interfaceName: string;
  readonly allowCompression: boolean;
}

/** Names of the headers that carry the request context. Fields without one are not sent. */
export interface SerializedClientRequestContextHeaderNames {
  readonly id?: string;
  readonly applicationId?: string;
  readonly applicationVersion?: string;
  readonly sessionId?: string;
  readonly authorization?: string;
}

export type RpcProtocolListener = (event: RpcProtocolEvent, subject: RpcRequest | RpcInvocation) => void;

export type RpcRequestClass = new (client: RpcInterface, operationName: string, parameters: unknown[]) => RpcRequest;

/** HTTP codes; the transports of our own use them too. */
const codes = new Map<RpcRequestStatus, number>([
  [RpcRequestStatus.Resolved, 200],
  [RpcRequestStatus.Pending, 202],
  [RpcRequestStatus.NoContent, 204],
  [RpcRequestStatus.NotFound, 404],
  [RpcRequestStatus.RequestTimeout, 408],
  [RpcRequestStatus.TooManyRequests, 429],
  [RpcRequestStatus.Rejected, 500],
  [RpcRequestStatus.BadGateway, 502],
  [RpcRequestStatus.ServiceUnavailable, 503],
  [RpcRequestStatus.GatewayTimeout, 504],
]);
const statuses = new Map([...codes].map(([status, code]) => [code, status]));

/** Reaches the listeners of all protocols too. */
class ProtocolEvent extends QoEvent<RpcProtocolListener> {
  override raiseEvent(event: RpcProtocolEvent, subject: RpcRequest | RpcInvocation): void {
    super.raiseEvent(event, subject);
    RpcProtocol.events.raiseEvent(event, subject);
  }
}

/** The contract of every transport. */
export abstract class RpcProtocol {
  /** The version that this build speaks. */
  static readonly protocolVersion: number = currentRpcProtocolVersion;
  /** What is raised on the events of any protocol. */
  static readonly events = new QoEvent<RpcProtocolListener>();

  readonly configuration: RpcConfiguration;
  readonly events = new ProtocolEvent();
  /** The kind of request that clients of this protocol make. */
  abstract readonly requestType: RpcRequestClass;

  /** Whether the model tokens among the parameters are checked against the request's route. */
  checkToken = false;
  /** Whether this protocol carries managed statuses and the codes of status categories. */
  supportsStatusCategory = false;
  /** Whether values travel as objects, so that nothing need be serialized here. */
  carriesObjects = false;
  /** Byte values longer than this leave the JSON text; with 0, none does. */
  transferChunkThreshold = 0;
  protocolVersionHeaderName: string | undefined;
  serializedClientRequestContextHeaderNames: SerializedClientRequestContextHeaderNames = {};

  constructor(configuration: RpcConfiguration) {
    this.configuration = configuration;
  }

  /** The transport's code for a status. */
  getCode(status: RpcRequestStatus): number {
    return codes.get(status) ?? 0;
  }

  getStatus(code: number): RpcRequestStatus {
    return statuses.get(code) ?? RpcRequestStatus.Unknown;
  }

  /** The token that the request's route implies for one among the parameters. */
  inflateToken(token: VarnixRpcProps, _request: SerializedRpcRequest): VarnixRpcProps {
    return token;
  }

  async serialize(request: RpcRequest): Promise<SerializedRpcRequest> {
    const { operation } = request;
    const context = await request.getContext();
    return {
      id: context.id || request.id,
      applicationId: context.applicationId,
      applicationVersion: context.applicationVersion,
      sessionId: context.sessionId,
      authorization: context.authorization,
      operation: {
        interfaceDefinition: operation.interfaceDefinition.interfaceName,
        interfaceVersion: operation.interfaceVersion,
        operationName: operation.operationName,
      },
      method: request.method,
      path: request.path,
      parameters: RpcMarshaling.serialize(this, request.parameters),
      caching: operation.policy.allowResponseCaching(request),
      protocolVersion: RpcProtocol.protocolVersion,
    };
  }

  /** Serves a request in this process. Never fails: an error is a fulfilment too. */
  fulfill(request: SerializedRpcRequest): Promise<RpcRequestFulfillment> {
    return new RpcInvocation(this, request).fulfillment;
  }
}
