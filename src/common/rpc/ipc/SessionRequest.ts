/*
 * Sends a call over IPC and turns the answer into the request's outcome. `send` enters the request
 * in the protocol's `requests` map and returns a promise of the status. `notifyResponse` keeps the
 * answer, removes the entry and resolves that promise, and `handleResponse` reads the kept answer
 * to resolve, reject or submit again. An entry stands for a sending that awaits its answer, so
 * whatever ends the waiting must delete it.
 */
import type { RpcRequestContext } from "#common/rpc/RpcConfiguration.ts";
import { isManagedStatus, NoContentError, type RpcManagedStatus } from "#common/rpc/RpcControlResponse.ts";
import { RpcSerializedValue } from "#common/rpc/RpcMarshaling.ts";
import { currentRpcProtocolVersion } from "#common/rpc/RpcProtocolVersion.ts";
import { RpcRequest, resubmitOnce } from "#common/rpc/RpcRequest.ts";
import { ServerError } from "#common/rpc/ServerError.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import { JsonUtils } from "#core/json/JsonUtils.ts";
import type { RpcSessionMessage, RpcSessionResponse } from "./RpcSessionMessage.ts";
import type { SessionProtocol } from "./SessionProtocol.ts";

/** A call that travels over IPC. */
export class SessionRequest extends RpcRequest {
  /**
   * `declare` narrows the inherited type without creating a field, which could overwrite the value
   * set by the base class.
   */
  declare readonly protocol: SessionProtocol;
  private waiting: PromiseWithResolvers<number> | undefined;
  private answer: RpcSessionResponse | undefined;

  /** Takes the message with the response to this request. */
  notifyResponse(message: RpcSessionResponse): void {
    // Frees the id, since a pending request is submitted again under the same one and
    // `sendMessage` refuses an id that is still listed.
    this.protocol.requests.delete(this.id);
    this.answer = message;
    this.waiting?.resolve(message.status);
  }

  /** The answer will never come. */
  notifyClosed(): void {
    this.protocol.requests.delete(this.id);
    const { interfaceDefinition, operationName } = this.operation;
    const call = `${interfaceDefinition.interfaceName}.${operationName}`;
    this.waiting?.reject(new ServerError(-1, `The connection closed before ${call} was answered`));
  }

  override cancel(): void {
    super.cancel();
    // A late answer then finds no request under its id and is dropped.
    this.protocol.requests.delete(this.id);
  }

  override dispose(): void {
    // The entry is removed only if it is this very request, not another one listed under the same
    // id.
    if (this.protocol.requests.get(this.id) === this) this.protocol.requests.delete(this.id);
    this.answer = undefined;
    super.dispose();
  }

  protected send(): Promise<number> {
    // Each sending gets its own promise. A failure to get the context or to send rejects it too.
    const waiting = Promise.withResolvers<number>();
    this.waiting = waiting;
    this.getContext()
      .then((context) => this.sendMessage(context))
      .catch(waiting.reject);
    return waiting.promise;
  }

  private sendMessage(context: RpcRequestContext): void {
    const { requests, transport } = this.protocol;
    if (!transport) throw new ServerError(-1, "Only a page that is connected to the backend can make this call");
    if (requests.has(this.id)) throw new VarnixError(CorvaneStatus.ERROR, `Request ${this.id} is already under way`);
    transport.send(this.toMessage(context));
    // Entered after sending, so a call that can't travel throws first and leaves no entry behind.
    requests.set(this.id, this);
  }

  protected async load(): Promise<RpcSerializedValue> {
    return RpcSerializedValue.create(); // The answer came with its status, as an object.
  }

  /** The context travels in the message. */
  protected override setHeaders(): undefined {}

  protected setHeader(): void {}

  /**
   * The order of the cases matters: with code 200 a result counts as the operation's value even if
   * it looks like a managed status.
   */
  override handleResponse(code: number): void {
    const { error, result } = this.answer ?? {};
    if (error) {
      this.reject(this.toBackendError(error));
    } else if (code === 200 || !isManagedStatus(result)) {
      this.resolveWith(result, result);
    } else if (result.managedStatus === "pending") {
      void this.handlePending(result, () => this.submit());
    } else if (result.managedStatus === "noContent") {
      this.reject(new NoContentError());
    } else {
      // A rejection without a reason, as when there are no handlers, becomes the error that the
      // backend described.
      this.handleNotFoundRecord(result, () => this.submit()).catch((reason: unknown) =>
        this.reject(reason ?? this.toBackendError(result.responseValue)),
      );
    }
  }

  private toMessage({ applicationId, applicationVersion, sessionId }: RpcRequestContext): RpcSessionMessage {
    const { interfaceDefinition, interfaceVersion, operationName } = this.operation;
    const protocolVersion = String(currentRpcProtocolVersion);
    return {
      context: { id: this.id, applicationId, applicationVersion, sessionId, protocolVersion },
      definition: { interfaceName: interfaceDefinition.interfaceName, interfaceVersion },
      operation: operationName,
      parameters: this.parameters,
    };
  }

  /** Waits, and returns what sending again does. */
  private async handlePending<T>({ responseValue }: RpcManagedStatus, dispatch: () => Promise<T>): Promise<T> {
    this.notePending(JsonUtils.isObject(responseValue) ? JsonUtils.asString(responseValue.message) : "");
    // Asked anew in each round, so a policy can change the interval between attempts.
    const interval = this.operation.policy.retryInterval(this.client.configuration);
    await new Promise((resolve) => setTimeout(resolve, interval));
    return dispatch();
  }

  /** Lets the not-found handlers decide; without any, the call fails. */
  private handleNotFoundRecord<T>({ responseValue }: RpcManagedStatus, dispatch: () => Promise<T>): Promise<T> {
    if (RpcRequest.notFoundHandlers.numberOfListeners === 0) return Promise.reject();
    return new Promise((resolve, reject) => {
      // The promise settles with the outcome of the resubmission or with a handler's `reject`;
      // until a handler calls one of them, the call stays open.
      const resubmit = resubmitOnce(() => dispatch().then(resolve, reject));
      RpcRequest.notFoundHandlers.raiseEvent(this, responseValue, resubmit, reject);
    });
  }
}
