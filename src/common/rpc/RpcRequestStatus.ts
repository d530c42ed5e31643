/** Where an RPC request stands. The numbers are part of the protocol. */
export const RpcRequestStatus = {
  Unknown: 0,
  Created: 1,
  Submitted: 2,
  Pending: 3,
  Resolved: 4,
  Rejected: 5,
  Disposed: 6,
  NotFound: 7,
  Cancelled: 8,
  NoContent: 9,
  BadGateway: 10,
  ServiceUnavailable: 11,
  GatewayTimeout: 12,
  RequestTimeout: 13,
  TooManyRequests: 14,
  /** Whether the same request may succeed when it is sent again. */
  isTransientError: (status: number): boolean => status >= 10 && status <= 14,
} as const;
export type RpcRequestStatus = Extract<(typeof RpcRequestStatus)[keyof typeof RpcRequestStatus], number>;
