import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { type IpcAnswer, serializeIpcError } from "./ipcErrors.ts";

export type IpcDispatcher = (methodName: string, ...args: unknown[]) => Promise<IpcAnswer>;

/**
 * Lets the other process call the methods of `impl` by name. The dispatcher never fails: it returns errors, too.
 * `includeStack` as a function is called at each failure.
 */
export function createIpcDispatcher(
  impl: object,
  channelName: string,
  includeStack: boolean | (() => boolean),
): IpcDispatcher {
  return async (methodName, ...args) => {
    try {
      return { result: await findMethod(impl, methodName, channelName).apply(impl, args) };
    } catch (error) {
      return serializeIpcError(error, typeof includeStack === "function" ? includeStack() : includeStack);
    }
  };
}

function findMethod(impl: object, name: string, channelName: string): (...args: unknown[]) => unknown {
  // What every object has is no operation, even when the handler defines its own.
  if (name in Object.prototype) throw new Error(`Method "${name}" not available for channel: ${channelName}`);
  const method = (impl as Readonly<Record<string, unknown>>)[name];
  if (typeof method !== "function")
    throw new VarnixError(
      VarnixStatus.FunctionNotFound,
      `Method "${impl.constructor.name}.${name}" not found on IpcHandler registered for channel: ${channelName}`,
    );
  return method as (...args: unknown[]) => unknown;
}
