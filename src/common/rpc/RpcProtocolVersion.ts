/** What each version of the protocol brought. A client without a version understands none of it. */
export const RpcProtocolVersion = {
  None: 0,
  IntroducedNoContent: 1,
  /** "Pending", "not found" and "no content" travel as records, and errors with the code of their category. */
  IntroducedStatusCategory: 2,
} as const;
export type RpcProtocolVersion = (typeof RpcProtocolVersion)[keyof typeof RpcProtocolVersion];

/** The version that this build speaks. */
export const currentRpcProtocolVersion = RpcProtocolVersion.IntroducedStatusCategory;
