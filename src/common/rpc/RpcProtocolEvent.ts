/** What happens to requests and invocations. The numbers are part of the protocol. */
export const RpcProtocolEvent = {
  RequestCreated: 0,
  ResponseLoaded: 1,
  ResponseLoading: 2,
  /** The transport failed to reach the other end. */
  ConnectionErrorReceived: 3,
  /** A response that fits no known outcome. */
  UnknownErrorReceived: 4,
  BackendErrorReceived: 5,
  ConnectionAborted: 6,
  /** The backend starts an invocation. */
  RequestReceived: 7,
  BackendResponseCreated: 8,
  BackendReportedPending: 9,
  BackendReportedNotFound: 10,
  BackendErrorOccurred: 11,
  BackendReportedNoContent: 12,
} as const;
export type RpcProtocolEvent = (typeof RpcProtocolEvent)[keyof typeof RpcProtocolEvent];
