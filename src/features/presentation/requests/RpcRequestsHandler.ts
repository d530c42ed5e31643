import type { ClientDiagnostics, DiagnosticsOptions } from "#common/presentation/PresentationDiagnostics.ts";
import { PresentationError } from "#common/presentation/PresentationError.ts";
import type { PresentationRequest, PresentationResponse } from "#common/presentation/PresentationRequests.ts";
import { PresentationRpcInterface } from "#common/presentation/PresentationRpcInterface.ts";
import { PresentationStatus } from "#common/presentation/PresentationStatus.ts";
import { Guid } from "#core/ids/Guid.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { createCancellableTimeoutPromise } from "./createCancellableTimeoutPromise.ts";

export interface RpcRequestsHandlerProps {
  /** Says in the backend whose variables of rulesets count. */
  readonly clientId?: string;
  /** After this many milliseconds a request fails; without it, requests take as long as they need. */
  readonly timeout?: number;
}

/** What a request wants to know of how it was handled, and the function that gets it. */
export interface RequestDiagnosticsOptions extends DiagnosticsOptions {
  readonly handler: (diagnostics: ClientDiagnostics) => void;
}

type Operations = Omit<PresentationRpcInterface, keyof import("#common/rpc/RpcInterface.ts").RpcInterface>;
type RequestOf<Name extends keyof Operations> = Parameters<Operations[Name]>[1];
type ResultOf<Name extends keyof Operations> = Awaited<ReturnType<Operations[Name]>>["result"];

/** Sends requests to the rules engine. */
export class RpcRequestsHandler {
  readonly clientId: string;
  private readonly timeout: number | undefined;

  constructor({ clientId = Guid.createValue(), timeout }: RpcRequestsHandlerProps = {}) {
    this.clientId = clientId;
    this.timeout = timeout;
  }

  /** Calls an operation of `PresentationRpcInterface`. Returns `undefined` when there is no result. */
  async request<Name extends keyof Operations>(
    varnix: VarnixConnection,
    operationName: Name,
    request: Omit<RequestOf<Name>, "diagnostics" | "clientId"> & { readonly diagnostics?: RequestDiagnosticsOptions },
  ): Promise<ResultOf<Name>> {
    const { handler, ...diagnostics } = request.diagnostics ?? { handler: undefined };
    const client = PresentationRpcInterface.getClientForRouting(varnix.routingContext.token);
    const operation = client[operationName] as (
      model: ReturnType<VarnixConnection["getRpcProps"]>,
      request: PresentationRequest,
    ) => Promise<PresentationResponse<ResultOf<Name>>>;
    try {
      const response = await this.limitTime(
        operation.call(client, varnix.getRpcProps(), {
          ...request,
          clientId: this.clientId,
          diagnostics: handler && diagnostics,
        }),
      );
      if (response.diagnostics) handler?.(response.diagnostics);
      return response.result;
    } catch (error) {
      throw PresentationError.from(error);
    }
  }

  private async limitTime<T>(answer: Promise<T>): Promise<T> {
    if (this.timeout === undefined) return answer;
    const { promise, cancel } = createCancellableTimeoutPromise(this.timeout);
    const timeout = promise.then(() => {
      throw new PresentationError(PresentationStatus.Error, `No answer after ${this.timeout} ms`);
    });
    try {
      return await Promise.race([answer, timeout]);
    } finally {
      cancel();
      timeout.catch(() => {});
    }
  }
}
