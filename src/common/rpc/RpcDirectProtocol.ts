import { VarnixError } from "#common/VarnixError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import type { RpcSerializedValue } from "./RpcMarshaling.ts";
import { RpcProtocol, type RpcRequestFulfillment } from "./RpcProtocol.ts";
import { RpcRequest } from "./RpcRequest.ts";

/** Serves calls in the process that makes them. */
export class RpcDirectProtocol extends RpcProtocol {
  readonly requestType = RpcDirectRequest;
}

export class RpcDirectRequest extends RpcRequest {
  readonly headers = new Map<string, string>();
  private fulfillment: RpcRequestFulfillment | undefined;

  protected async send(): Promise<number> {
    this.fulfillment = await this.protocol.fulfill(await this.protocol.serialize(this));
    return this.fulfillment.status;
  }

  protected async load(): Promise<RpcSerializedValue> {
    if (!this.fulfillment) throw new VarnixError(CorvaneStatus.ERROR, "The request has no answer yet");
    return this.fulfillment.result;
  }

  protected setHeader(name: string, value: string): void {
    this.headers.set(name, value);
  }
}
