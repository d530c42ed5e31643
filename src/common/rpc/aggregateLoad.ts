/*
 * Records when RPC traffic last happened by listening to two sources: status changes of requests
 * that this process sends, and protocol events of requests that it serves. Both write to the same
 * shared object, so the later event wins whichever side it came from. Both times stay 0 until such
 * an event arrives.
 */
import { RpcProtocol } from "./RpcProtocol.ts";
import { RpcProtocolEvent } from "./RpcProtocolEvent.ts";
import { RpcRequest, RpcRequestEvent } from "./RpcRequest.ts";
import { RpcRequestStatus } from "./RpcRequestStatus.ts";

/** When this process last sent or served a request, and last got or made an answer; in milliseconds. */
export const aggregateLoad = { lastRequest: 0, lastResponse: 0 };

let isInitialized = false;

/** Keeps `aggregateLoad`, from the first call on. */
export function initializeRpcRequest(): void {
  // Without this guard a second call would add both listeners again.
  if (isInitialized) return;
  isInitialized = true;
  RpcRequest.events.addListener((event, request) => {
    if (event !== RpcRequestEvent.StatusChanged) return;
    const { Submitted, Pending, Resolved, Rejected } = RpcRequestStatus;
    const { status } = request;
    // The sending side takes the times that the request itself keeps; the serving side below reads
    // the clock. Statuses such as Cancelled or Disposed change neither time.
    if (status === Submitted) aggregateLoad.lastRequest = request.lastSubmitted;
    else if (status === Pending || status === Resolved || status === Rejected)
      aggregateLoad.lastResponse = request.lastUpdated;
  });
  RpcProtocol.events.addListener((event) => {
    const { RequestReceived, BackendReportedPending, BackendErrorOccurred, BackendResponseCreated } = RpcProtocolEvent;
    if (event === RequestReceived) aggregateLoad.lastRequest = Date.now();
    else if (event === BackendReportedPending || event === BackendErrorOccurred || event === BackendResponseCreated)
      aggregateLoad.lastResponse = Date.now();
  });
}
