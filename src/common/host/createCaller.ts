import { type IpcAnswer, rebuildIpcError } from "#common/ipc/ipcErrors.ts";

/**
 * An object whose methods are those of another process. `invoke` reaches its dispatcher there, which
 * `createIpcDispatcher` made; a failure of the method rejects with the rebuilt error.
 */
export function createCaller<Methods extends object>(
  invoke: (methodName: string, ...args: unknown[]) => Promise<unknown>,
): Methods {
  const call = async (methodName: string, args: unknown[]): Promise<unknown> => {
    const answer = (await invoke(methodName, ...args)) as IpcAnswer;
    if ("error" in answer) throw rebuildIpcError(answer.error);
    return answer.result;
  };
  return new Proxy({} as Methods, {
    get(_target, name) {
      // An object with a method `then` would be taken for a promise.
      if (typeof name !== "string" || name === "then") return undefined;
      return (...args: unknown[]) => call(name, args);
    },
  });
}
