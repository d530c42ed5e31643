// Symbols collide with no operation's name, and `Symbol.for` makes them the same in every copy of this module.

/** Property of the global object that holds the registry. */
export const REGISTRY: unique symbol = Symbol.for("lumaro.rpc.registry");
/** Property of a declared operation's function that holds its `RpcOperation`. */
export const OPERATION: unique symbol = Symbol.for("lumaro.rpc.operation");
/** Static property of a definition with the `RpcOperationPolicy` that all its operations share. */
export const POLICY: unique symbol = Symbol.for("lumaro.rpc.policy");
/** Property of a client that holds the request last made through it, until that is settled. */
export const CURRENT_REQUEST: unique symbol = Symbol.for("lumaro.rpc.currentRequest");
/** Property of an implementation that holds the invocation last started on it, until that is answered. */
export const CURRENT_INVOCATION: unique symbol = Symbol.for("lumaro.rpc.currentInvocation");
