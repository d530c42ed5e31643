import type { VarnixRpcProps } from "#common/element/VarnixRpcProps.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { Guid } from "#core/ids/Guid.ts";
import { JsonUtils } from "#core/json/JsonUtils.ts";
import { BackendError } from "./BackendError.ts";
import { ResponseLike } from "./ResponseLike.ts";
import { RpcConfiguration, type RpcRequestContext } from "./RpcConfiguration.ts";
import { isManagedStatus, NoContentError, type RpcManagedStatus } from "./RpcControlResponse.ts";
import type { RpcInterface, RpcInterfaceDefinition } from "./RpcInterface.ts";
import { RpcMarshaling, type RpcSerializedValue } from "./RpcMarshaling.ts";
import { RpcOperation } from "./RpcOperation.ts";
import type { RpcProtocol } from "./RpcProtocol.ts";
import { RpcProtocolEvent } from "./RpcProtocolEvent.ts";
import { currentRpcProtocolVersion, RpcProtocolVersion } from "./RpcProtocolVersion.ts";
import { CURRENT_REQUEST } from "./RpcRegistryKeys.ts";
import { RpcRequestStatus } from "./RpcRequestStatus.ts";
import { ServerError } from "./ServerError.ts";

export const RpcRequestEvent = {
  StatusChanged: 0,
  /** The operation goes on in the backend; `extendedStatus` tells its progress. */
  PendingUpdateReceived: 1,
  /** The request took a fault and stays alive. */
  TransientErrorReceived: 2,
} as const;
export type RpcRequestEvent = (typeof RpcRequestEvent)[keyof typeof RpcRequestEvent];

/**
 * Decides about a request whose model, say, isn't open in the backend: `resubmit` sends it again, once; `reject` fails
 * it, without a reason with the backend's answer.
 */
export type RpcNotFoundHandler = (
  request: RpcRequest,
  response: unknown,
  resubmit: () => void,
  reject: (reason?: unknown) => void,
) => void;

/**
 * The calling side of one operation call. It is sent, again if need be, until it settles, once. Transports supply
 * `send` and `load`.
 */
export abstract class RpcRequest {
  static readonly events = new QoEvent<(event: RpcRequestEvent, request: RpcRequest) => void>();
  static readonly notFoundHandlers = new QoEvent<RpcNotFoundHandler>();
  /** The requests under way, by id. */
  static readonly activeRequests = new Map<string, RpcRequest>();

  readonly id: string;
  readonly client: RpcInterface;
  readonly protocol: RpcProtocol;
  readonly operation: RpcOperation;
  readonly parameters: unknown[];
  /** What the caller awaits. */
  readonly response: Promise<unknown>;
  readonly created = Date.now();
  path = "";
  method = "";
  /** Milliseconds until the request is sent again while the operation is pending. */
  retryInterval: number;
  lastSubmitted = 0;
  lastUpdated = 0;
  /** The protocol version that the answer declared. */
  responseProtocolVersion: number = RpcProtocolVersion.None;

  private readonly settled = Promise.withResolvers<unknown>();
  /** Created when the raw response is asked for. */
  private settledRaw: PromiseWithResolvers<unknown> | undefined;
  private currentStatus: RpcRequestStatus = RpcRequestStatus.Unknown;
  private pendingMessage = "";
  private isActive = true;
  /** The transport's own response, for `resolveRaw`. */
  protected transportResponse: unknown;
  private context: Promise<RpcRequestContext> | undefined;
  /** The sending in progress. Answers to an earlier one are ignored. */
  private sending: object | undefined;
  private connecting = false;
  private attempts = 0;
  private transientFaults = 0;
  private retryAfter = 0;

  constructor(client: RpcInterface, operationName: string, parameters: unknown[]) {
    this.client = client;
    this.protocol = client.configuration.protocol;
    this.operation = RpcOperation.lookup(client.constructor as unknown as RpcInterfaceDefinition, operationName);
    this.parameters = parameters;
    this.retryInterval = this.operation.policy.retryInterval(client.configuration);
    this.response = this.settled.promise;
    this.id = RpcConfiguration.requestContext.getId(this) || Guid.createValue();
    this.setStatus(RpcRequestStatus.Created);
    this.operation.policy.requestCallback(this);
    this.protocol.events.raiseEvent(RpcProtocolEvent.RequestCreated, this);
  }

  /** The request last made through a client, until it is settled. */
  static current(client: RpcInterface): RpcRequest | undefined {
    return client[CURRENT_REQUEST];
  }

  get status(): RpcRequestStatus {
    return this.currentStatus;
  }

  /** What the backend last said about a pending operation. */
  get extendedStatus(): string {
    return this.pendingMessage;
  }

  /** Whether the request has yet to settle. */
  get active(): boolean {
    return this.isActive;
  }

  /** Whether the request is on its way and nothing has come back. */
  get isConnecting(): boolean {
    return this.connecting;
  }

  /** The answer in the shape of a web response. Ask for it before the answer arrives. */
  get rawResponse(): Promise<unknown> {
    this.settledRaw ??= Promise.withResolvers();
    return this.settledRaw.promise;
  }

  /** Sends the request; resolves with the transport's status code. */
  protected abstract send(): Promise<number>;
  /** Reads the answer. */
  protected abstract load(): Promise<RpcSerializedValue>;
  protected abstract setHeader(name: string, value: string): void;

  /** Sends the request. Never fails: the failure is the caller's answer. */
  async submit(): Promise<void> {
    if (!this.isActive) return;
    const sending = this.beginSending();
    try {
      const headers = this.setHeaders();
      if (headers) await headers;
      const sent = this.send();
      this.operation.policy.sentCallback(this);
      const code = await sent;
      if (this.sending !== sending) return;
      this.connecting = false;
      this.protocol.events.raiseEvent(RpcProtocolEvent.ResponseLoading, this);
      const value = await this.load();
      if (this.sending !== sending) return;
      this.protocol.events.raiseEvent(RpcProtocolEvent.ResponseLoaded, this);
      this.sending = undefined;
      this.handleResponse(code, value);
    } catch (error) {
      // Cancelled, or settled otherwise.
      if (this.sending !== sending) return;
      if (this.connecting) this.protocol.events.raiseEvent(RpcProtocolEvent.ConnectionErrorReceived, this);
      this.reject(error);
    }
  }

  /** Gives the sending in progress up. The response stays unsettled, and the request may be submitted again. */
  cancel(): void {
    if (!this.sending) return;
    this.sending = undefined;
    this.connecting = false;
    RpcRequest.activeRequests.delete(this.id);
    this.setStatus(RpcRequestStatus.Cancelled);
  }

  /** Who makes the request. Asked once for each sending, since access tokens expire. */
  getContext(): Promise<RpcRequestContext> {
    this.context ??= RpcConfiguration.requestContext.serialize(this);
    return this.context;
  }

  /** The first parameter that has at least one of these members, of this type: `{ key: "string" }`. */
  findParameterOfType(requiredProperties: Readonly<Record<string, string>>): object | undefined {
    const required = Object.entries(requiredProperties);
    return this.parameters
      .filter(JsonUtils.isObject)
      .find((parameter) => required.some(([name, type]) => name in parameter && typeof parameter[name] === type));
  }

  /** The parameter that names the model. */
  findTokenPropsParameter(): VarnixRpcProps | undefined {
    return this.findParameterOfType({ key: "string" }) as VarnixRpcProps | undefined;
  }

  /** Takes the transport's code and the answer that it loaded. */
  handleResponse(code: number, value: RpcSerializedValue): void {
    const answer = this.transformResponse(this.protocol.getStatus(code), value);
    if (RpcRequestStatus.isTransientError(answer.status)) {
      this.handleTransientError(answer.status);
      return;
    }
    switch (answer.status) {
      case RpcRequestStatus.Resolved:
        this.resolve(answer.value);
        break;
      case RpcRequestStatus.Rejected:
        this.rejectWithBackendError(answer.value);
        break;
      case RpcRequestStatus.Pending:
        this.setPending(answer.status, answer.value.objects);
        break;
      case RpcRequestStatus.NotFound:
        this.handleNotFound(answer.value);
        break;
      case RpcRequestStatus.NoContent:
        this.reject(new NoContentError());
        break;
      default:
        this.protocol.events.raiseEvent(RpcProtocolEvent.UnknownErrorReceived, this);
        this.reject(new ServerError(code, `The server answered with the unexpected status ${code}`));
    }
  }

  /** Writes the version and the request context through `setHeader`. */
  protected setHeaders(): Promise<void> | undefined {
    return this.writeHeaders();
  }

  private async writeHeaders(): Promise<void> {
    const { protocolVersionHeaderName, serializedClientRequestContextHeaderNames: names } = this.protocol;
    if (protocolVersionHeaderName) this.setHeader(protocolVersionHeaderName, String(currentRpcProtocolVersion));
    const context = await this.getContext();
    if (names.id) this.setHeader(names.id, context.id || this.id);
    if (names.applicationVersion) this.setHeader(names.applicationVersion, context.applicationVersion);
    if (names.applicationId) this.setHeader(names.applicationId, context.applicationId);
    if (names.sessionId) this.setHeader(names.sessionId, context.sessionId);
    if (names.authorization && context.authorization) this.setHeader(names.authorization, context.authorization);
    if (context.csrfToken) this.setHeader(context.csrfToken.headerName, context.csrfToken.headerValue);
  }

  /** Marks the request as sent. The answer identifies this sending. */
  protected beginSending(): object {
    const sending = {};
    this.sending = sending;
    this.connecting = true;
    this.context = undefined;
    this.attempts++;
    this.lastSubmitted = Date.now();
    RpcRequest.activeRequests.set(this.id, this);
    this.setStatus(RpcRequestStatus.Submitted);
    return sending;
  }

  /** Milliseconds until the next attempt, after this many: doubled each time, and spread so that clients don't return all at once. */
  protected computeRetryAfter(attempts: number): number {
    return Math.min(250 * 2 ** attempts, 10_000) * (0.75 + Math.random() / 2);
  }

  protected recordTransientFault(): void {
    this.transientFaults++;
  }

  protected resetTransientFaultCount(): void {
    this.transientFaults = 0;
  }

  /** Resolves the raw response with the transport's own one. */
  protected resolveRaw(): void {
    if (this.transportResponse === undefined) throw new VarnixError(CorvaneStatus.ERROR, "Cannot access raw response.");
    if (!this.isActive) return;
    this.finish();
    this.settledRaw?.resolve(this.transportResponse);
    this.setStatus(RpcRequestStatus.Resolved);
    this.dispose();
  }

  protected resolve(value: RpcSerializedValue): void {
    let result: unknown;
    try {
      result = RpcMarshaling.deserialize(this.protocol, value);
    } catch (error) {
      this.reject(error);
      return;
    }
    this.resolveWith(result, value.objects);
  }

  /** `raw` is what raw listeners get, unless the result is bytes. */
  protected resolveWith(result: unknown, raw: unknown): void {
    if (!this.isActive) return;
    this.finish();
    this.settled.resolve(result);
    if (this.settledRaw) {
      const answer = ArrayBuffer.isView(result) ? getWholeBuffer(result) : raw;
      if (answer === undefined)
        this.settledRaw.reject(new VarnixError(CorvaneStatus.ERROR, "Cannot access raw response."));
      else this.settledRaw.resolve(new ResponseLike(answer));
    }
    this.setStatus(RpcRequestStatus.Resolved);
    this.dispose();
  }

  protected reject(reason: unknown): void {
    if (!this.isActive) return;
    this.finish();
    this.settled.reject(reason);
    this.settledRaw?.reject(reason);
    this.setStatus(RpcRequestStatus.Rejected);
    this.dispose();
  }

  protected rejectWithBackendError(value: RpcSerializedValue): void {
    try {
      this.reject(this.toBackendError(RpcMarshaling.deserialize(this.protocol, value)));
    } catch (error) {
      this.reject(error);
    }
  }

  /** The error that the backend described. */
  protected toBackendError(description: unknown): BackendError {
    this.protocol.events.raiseEvent(RpcProtocolEvent.BackendErrorReceived, this);
    const error = JsonUtils.isObject(description) ? description : undefined;
    const isNamed = error !== undefined && Object.hasOwn(error, "name") && Object.hasOwn(error, "message");
    const number = isNamed && CorvaneError.isError(error) ? error.errorNumber : CorvaneStatus.ERROR;
    const name = isNamed ? String(error.name) : "";
    return new BackendError(number, name, isNamed ? String(error.message) : "", error);
  }

  /** Releases what the request holds. */
  dispose(): void {
    this.setStatus(RpcRequestStatus.Disposed);
    this.transportResponse = undefined;
    if (this.client[CURRENT_REQUEST] === this) this.client[CURRENT_REQUEST] = undefined;
  }

  /** Takes what the backend said about the progress, without raising `StatusChanged`. */
  protected notePending(message: string): void {
    this.currentStatus = RpcRequestStatus.Pending;
    this.pendingMessage = message;
    RpcRequest.events.raiseEvent(RpcRequestEvent.PendingUpdateReceived, this);
  }

  protected setStatus(status: RpcRequestStatus): void {
    if (this.currentStatus === status) return;
    this.currentStatus = status;
    RpcRequest.events.raiseEvent(RpcRequestEvent.StatusChanged, this);
  }

  private finish(): void {
    this.isActive = false;
    this.sending = undefined;
    this.connecting = false;
    this.lastUpdated = Date.now();
    RpcRequest.activeRequests.delete(this.id);
  }

  /** Reads the status from a managed-status record. */
  private transformResponse(
    status: RpcRequestStatus,
    value: RpcSerializedValue,
  ): { status: RpcRequestStatus; value: RpcSerializedValue } {
    const { IntroducedStatusCategory } = RpcProtocolVersion;
    const isSupported =
      this.protocol.supportsStatusCategory &&
      currentRpcProtocolVersion >= IntroducedStatusCategory &&
      this.responseProtocolVersion >= IntroducedStatusCategory;
    // A result may well contain the words of a record.
    if (!isSupported || status === RpcRequestStatus.Resolved) return { status, value };
    const record = parseManagedStatus(value.objects);
    if (record) {
      const managed = { ...value, objects: String(record.responseValue) };
      if (record.managedStatus === "pending") return { status: RpcRequestStatus.Pending, value: managed };
      if (record.managedStatus === "notFound") return { status: RpcRequestStatus.NotFound, value: managed };
      return { status, value: managed };
    }
    const { Pending, NotFound, Unknown, Rejected } = RpcRequestStatus;
    const isPlainError = status === Pending || status === NotFound || status === Unknown;
    return { status: isPlainError ? Rejected : status, value };
  }

  private setPending(status: RpcRequestStatus, message: string): void {
    if (!this.isActive) return;
    this.lastUpdated = Date.now();
    this.pendingMessage = message;
    this.setStatus(status);
    RpcRequest.events.raiseEvent(RpcRequestEvent.PendingUpdateReceived, this);
    setTimeout(() => this.submit(), this.retryInterval);
  }

  private handleTransientError(status: RpcRequestStatus): void {
    if (!this.isActive) return;
    this.lastUpdated = Date.now();
    this.retryAfter = this.computeRetryAfter(this.attempts - 1);
    if (this.transientFaults > this.protocol.configuration.transientFaultLimit) {
      this.reject(new VarnixError(CorvaneStatus.ERROR, "Exceeded transient fault limit."));
      return;
    }
    this.setStatus(status);
    RpcRequest.events.raiseEvent(RpcRequestEvent.TransientErrorReceived, this);
    // A longer delay would overflow the timer and end at once.
    setTimeout(() => this.submit(), Math.min(Math.max(this.retryAfter, 0), 2 ** 31 - 1));
  }

  private handleNotFound(value: RpcSerializedValue): void {
    if (RpcRequest.notFoundHandlers.numberOfListeners === 0) {
      this.rejectWithBackendError(value);
      return;
    }
    let response: unknown;
    try {
      response = RpcMarshaling.deserialize(this.protocol, value);
    } catch (error) {
      this.reject(error);
      return;
    }
    this.setStatus(RpcRequestStatus.NotFound);
    const resubmit = resubmitOnce(() => void this.submit());
    const reject = (reason?: unknown) => this.reject(reason ?? this.toBackendError(response));
    RpcRequest.notFoundHandlers.raiseEvent(this, response, resubmit, reject);
  }
}

/** The buffer of the view; a copy when others share it, as those of Node's sockets. */
function getWholeBuffer({ buffer, byteOffset, byteLength }: ArrayBufferView): ArrayBufferLike {
  return byteLength === buffer.byteLength ? buffer : buffer.slice(byteOffset, byteOffset + byteLength);
}

/** Makes a function that fails when a not-found handler calls it again. */
export function resubmitOnce(resubmit: () => void): () => void {
  let isDone = false;
  return () => {
    if (isDone) throw new VarnixError(CorvaneStatus.ERROR, "Already resubmitted using this handler.");
    isDone = true;
    resubmit();
  };
}

function parseManagedStatus(objects: string): RpcManagedStatus | undefined {
  if (!objects.includes("daxelRpcCoreResponse") || !objects.includes("managedStatus")) return undefined;
  try {
    const record: unknown = JSON.parse(objects);
    return isManagedStatus(record) ? record : undefined;
  } catch {
    return undefined; // An error that mentions both words, in no JSON.
  }
}
