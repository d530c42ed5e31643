import { CommonLoggerCategory } from "#common/CommonLoggerCategory.ts";
import { describeError } from "#common/ipc/ipcErrors.ts";
import { RpcConfiguration } from "#common/rpc/RpcConfiguration.ts";
import { isManagedStatus } from "#common/rpc/RpcControlResponse.ts";
import type { RpcRequestFulfillment } from "#common/rpc/RpcProtocol.ts";
import { Logger } from "#core/Logger.ts";
import { DesktopIpcTransport } from "./DesktopIpcTransport.ts";
import { RpcSessionInvocation } from "./RpcSessionInvocation.ts";
import type { RpcPushMessage, RpcSessionMessage, RpcSessionResponse } from "./RpcSessionMessage.ts";

/** The backend's end of RPC over IPC. */
export class BackendIpcTransport extends DesktopIpcTransport<RpcSessionResponse | RpcPushMessage, RpcSessionMessage> {
  private pushed = 0;

  /** Sends a message to the page's subscribers of a push channel. */
  push(channelName: string, content: unknown): void {
    this.send({ id: `push-${++this.pushed}`, push: channelName, content });
  }

  protected receive(message: RpcSessionMessage): void {
    void this.serve(message);
  }

  /** Never fails: what can't be served or sent is an error to the caller. */
  private async serve(message: RpcSessionMessage): Promise<void> {
    try {
      const invocation = RpcSessionInvocation.create(message);
      this.send(toResponse(await invocation.fulfillment, invocation.rejected));
    } catch (error) {
      Logger.logError(CommonLoggerCategory.RpcInterfaceBackend, error);
      try {
        this.send({
          id: message.context.id,
          status: 500,
          error: describeError(error, RpcConfiguration.developmentMode),
        });
      } catch (failure) {
        Logger.logError(CommonLoggerCategory.RpcInterfaceBackend, failure); // No connection, or no id to answer to.
      }
    }
  }
}

function toResponse({ id, status, rawResult }: RpcRequestFulfillment, isRejected: boolean): RpcSessionResponse {
  const { developmentMode } = RpcConfiguration;
  if (isRejected) return { id, status, error: describeError(rawResult, developmentMode) };
  if (status === 200 || !isManagedStatus(rawResult)) return { id, status, result: rawResult };
  return {
    id,
    status,
    result: { ...rawResult, responseValue: describeError(rawResult.responseValue, developmentMode) },
  };
}
