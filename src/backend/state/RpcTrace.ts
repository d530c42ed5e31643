import { AsyncLocalStorage } from "node:async_hooks";
import { type RpcActivity, RpcInvocation } from "#common/rpc/RpcInvocation.ts";

const activities = new AsyncLocalStorage<RpcActivity>();

/** Knows for whom code runs. */
export const RpcTrace = {
  /** The activity of the RPC operation under way, also in what it started; `undefined` outside of one. */
  get currentActivity(): RpcActivity | undefined {
    return activities.getStore();
  },

  /** Follows all RPC operations of this process. */
  start(): void {
    RpcInvocation.runActivity = (activity, operation) => activities.run(activity, operation);
  },
};
