import { isManagedStatus, NoContentError, type RpcManagedStatus } from "#common/rpc/RpcControlResponse.ts";
import { RpcSerializedValue } from "#common/rpc/RpcMarshaling.ts";
import { currentRpcProtocolVersion } from "#common/rpc/RpcProtocolVersion.ts";
import { RpcRequest, resubmitOnce } from "#common/rpc/RpcRequest.ts";
import { ServerError } from "#common/rpc/ServerError.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { CorvaneStatus } from "#core/CorvaneStatus.ts";
import { JsonUtils } from "#core/JsonUtils.ts";
import type { RpcSessionMessage, RpcSessionResponse } from "./RpcSessionMessage.ts";
import type { SessionProtocol } from "./SessionProtocol.ts";

/** A call that travels over IPC. */
export class SessionRequest extends RpcRequest {
  declare readonly protocol: SessionProtocol;
  private waiting: PromiseWithResolvers<RpcSessionResponse> | undefined;
  private answer: RpcSessionResponse | undefined;

  /** Takes the message that answers this request. */
  notifyResponse(message: RpcSessionResponse): void {
    this.protocol.requests.delete(this.id);
    this.waiting?.resolve(message);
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
    this.protocol.requests.delete(this.id);
  }

  override dispose(): void {
    if (this.protocol.requests.get(this.id) === this) this.protocol.requests.delete(this.id);
    super.dispose();
  }

  protected async send(): Promise<number> {
    const { requests, transport } = this.protocol;
    const message = this.toMessage(await this.getContext());
    if (!transport) throw new ServerError(-1, "Only a page that is connected to the backend can make this call");
    if (requests.has(this.id)) throw new VarnixError(CorvaneStatus.ERROR, `Request ${this.id} is already under way`);
    const waiting = Promise.withResolvers<RpcSessionResponse>();
    this.waiting = waiting;
    transport.send(message);
    requests.set(this.id, this);
    this.answer = await waiting.promise;
    return this.answer.status;
  }

  protected async load(): Promise<RpcSerializedValue> {
    return RpcSerializedValue.create(); // The answer came with its status, as an object.
  }

  protected setHeader(): void {}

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
      this.handleNotFoundRecord(result, () => this.submit()).catch((reason: unknown) =>
        this.reject(reason ?? this.toBackendError(result.responseValue)),
      );
    }
  }

  private toMessage(context: Omit<RpcSessionMessage["context"], "protocolVersion">): RpcSessionMessage {
    const { applicationId, applicationVersion, sessionId } = context;
    const { interfaceDefinition, interfaceVersion, operationName } = this.operation;
    const protocolVersion = String(currentRpcProtocolVersion);
    return {
      context: { id: this.id, applicationId, applicationVersion, sessionId, protocolVersion },
      definition: { interfaceName: interfaceDefinition.interfaceName, interfaceVersion },
      operation: operationName,
      parameters: this.parameters,
    };
  }

  /** Waits, and answers what sending again does. */
  private async handlePending<T>({ responseValue }: RpcManagedStatus, dispatch: () => Promise<T>): Promise<T> {
    this.notePending(JsonUtils.isObject(responseValue) ? JsonUtils.asString(responseValue.message) : "");
    const interval = this.operation.policy.retryInterval(this.client.configuration);
    await new Promise((resolve) => setTimeout(resolve, interval));
    return dispatch();
  }

  /** Lets the not-found handlers decide; without any, the call fails. */
  private handleNotFoundRecord<T>({ responseValue }: RpcManagedStatus, dispatch: () => Promise<T>): Promise<T> {
    if (RpcRequest.notFoundHandlers.numberOfListeners === 0) return Promise.reject();
    return new Promise((resolve, reject) => {
      const resubmit = resubmitOnce(() => dispatch().then(resolve, reject));
      RpcRequest.notFoundHandlers.raiseEvent(this, responseValue, resubmit, reject);
    });
  }
}
