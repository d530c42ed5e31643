import { CommonLoggerCategory } from "#common/CommonLoggerCategory.ts";
import { describeError } from "#common/ipc/ipcErrors.ts";
import { RpcConfiguration } from "#common/rpc/RpcConfiguration.ts";
import { isManagedStatus } from "#common/rpc/RpcControlResponse.ts";
import type { RpcRequestFulfillment } from "#common/rpc/RpcProtocol.ts";
import { Logger } from "#core/logging/Logger.ts";
import { DesktopIpcTransport } from "./DesktopIpcTransport.ts";
import { RpcSessionInvocation } from "./RpcSessionInvocation.ts";
import {
  type RpcPushMessage,
  type RpcSessionMessage,
  type RpcSessionResponse,
  unpackCall,
} from "./RpcSessionMessage.ts";

/** The backend's end of RPC over IPC. */
export class BackendIpcTransport extends DesktopIpcTransport {
  private pushed = 0;
  /** How many pages have gone. The next one gets no answers to their calls. */
  private formerPages = 0;

  /** Sends a message to the page's subscribers of a push channel. */
  push(channelName: string, content: unknown): void {
    const message: RpcPushMessage = { id: `push-${++this.pushed}`, push: channelName, content };
    this.post(message);
  }

  protected receive(values: readonly unknown[]): void {
    void this.serve(unpackCall(values));
  }

  protected override handleClosed(): void {
    this.formerPages++;
  }

  /** Never fails: what can't be served or sent is an error to the caller. */
  private async serve(message: RpcSessionMessage): Promise<void> {
    const page = this.formerPages;
    try {
      const invocation = RpcSessionInvocation.create(message);
      const fulfillment = await invocation.fulfillment;
      if (page === this.formerPages) this.post(toResponse(fulfillment, invocation.rejected));
    } catch (error) {
      Logger.logError(CommonLoggerCategory.RpcInterfaceBackend, error);
      try {
        this.post(toFailure(message.context.id, 500, error));
      } catch (failure) {
        Logger.logError(CommonLoggerCategory.RpcInterfaceBackend, failure); // No connection, or no id to answer to.
      }
    }
  }
}

function toResponse({ id, status, rawResult }: RpcRequestFulfillment, isRejected: boolean): RpcSessionResponse {
  if (isRejected) return toFailure(id, status, rawResult);
  if (status === 200 || !isManagedStatus(rawResult)) return { id, status, result: rawResult };
  const responseValue = describeError(rawResult.responseValue, RpcConfiguration.developmentMode);
  return { id, status, result: { ...rawResult, responseValue } };
}

function toFailure(id: string, status: number, error: unknown): RpcSessionResponse {
  return { id, status, error: describeError(error, RpcConfiguration.developmentMode) };
}
