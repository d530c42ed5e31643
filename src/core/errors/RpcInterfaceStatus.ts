/** Statuses of the agreement between the two ends of an RPC interface. */
export const RpcInterfaceStatus = {
  Success: 0,
  /** The ends speak versions of the interface that don't fit. */
  IncompatibleVersion: 0x18001,
} as const;
export type RpcInterfaceStatus = (typeof RpcInterfaceStatus)[keyof typeof RpcInterfaceStatus];
