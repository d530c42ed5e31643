import { VarnixError } from "#common/VarnixError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";

/** Thrown by an operation to answer something other than a result or an error. */
export abstract class RpcControlResponse extends VarnixError {}

/** The operation has started and isn't finished: the client asks again later. The message tells the progress. */
export class RpcPendingResponse extends RpcControlResponse {
  constructor(message = "") {
    super(CorvaneStatus.SUCCESS, message);
  }
}

/** This backend doesn't have what the operation needs. */
export class RpcNotFoundResponse extends RpcControlResponse {
  constructor(message = "Not found") {
    super(VarnixStatus.NotFound, message);
  }
}

/** No open model matches the request's key. */
export class VarnixNotFoundResponse extends RpcNotFoundResponse {
  constructor(message = "The model is not open") {
    super(message);
  }
}

/** The operation succeeded with nothing to send. */
export class NoContentError extends VarnixError {
  constructor(message = "No content") {
    super(VarnixStatus.NoContent, message);
  }
}

/** Carries a control response to clients that know `RpcProtocolVersion.IntroducedStatusCategory`. */
export interface RpcManagedStatus {
  readonly daxelRpcCoreResponse: true;
  readonly managedStatus: "pending" | "notFound" | "noContent";
  readonly responseValue: unknown;
}

export function isManagedStatus(value: unknown): value is RpcManagedStatus {
  if (typeof value !== "object" || value === null || !("daxelRpcCoreResponse" in value && "managedStatus" in value))
    return false;
  const { daxelRpcCoreResponse, managedStatus } = value;
  return daxelRpcCoreResponse === true && ["pending", "notFound", "noContent"].includes(String(managedStatus));
}
