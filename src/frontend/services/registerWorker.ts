import { isRecord } from "#core/json/isRecord.ts";
import type { WorkerReply } from "./createWorkerProxy.ts";

/**
 * Makes this worker carry out operations for the page, which calls them through `createWorkerProxy`. An operation that
 * returns `{ result, transfer }` hands the buffers in `transfer` over instead of copying them.
 */
export function registerWorker(operations: object): void {
  const reply = (message: WorkerReply, transfer: Transferable[] = []) => postMessage(message, { transfer });

  globalThis.onmessage = async ({ data }: MessageEvent<unknown>) => {
    if (!isRecord(data) || typeof data.msgId !== "number") return;
    const { operation, payload, msgId } = data;
    try {
      const run: unknown =
        typeof operation === "string" && Object.hasOwn(operations, operation)
          ? Reflect.get(operations, operation)
          : undefined;
      if (typeof run !== "function") throw new Error(`The worker has no operation "${operation}"`);
      const result: unknown = await Reflect.apply(run, operations, [payload]);
      if (isRecord(result) && Array.isArray(result.transfer)) reply({ result: result.result, msgId }, result.transfer);
      else reply({ result, msgId });
    } catch (error) {
      reply({ error: error instanceof Error ? error : new Error("Unknown worker error"), msgId });
    }
  };
}
