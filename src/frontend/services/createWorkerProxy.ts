import { AbandonedError } from "#core/time/AbandonedError.ts";

/** What the page sends to a worker. */
export interface WorkerRequest {
  readonly operation: string;
  readonly payload: unknown;
  readonly msgId: number;
}

/** What a worker sends back. */
export type WorkerReply =
  { readonly result: unknown; readonly msgId: number } | { readonly error: Error; readonly msgId: number };

/** The operations of a worker, as its script hands them to `registerWorker`. Each takes one argument. */
export type WorkerOperations<T> = {
  readonly [name in keyof T]: T[name] extends (payload: infer Payload) => infer Result
    ? (payload: Payload, transfer?: Transferable[]) => Promise<WorkerResult<Awaited<Result>>>
    : never;
};
type WorkerResult<T> = T extends { readonly result: infer Result; readonly transfer: Transferable[] } ? Result : T;

/** Calls the operations of a worker. `transfer` names buffers that are handed over to it instead of copied. */
export type WorkerProxy<T> = WorkerOperations<T> & {
  /** Whether the worker has ended: by `terminate`, or since its script failed. It handles no calls any more. */
  readonly isTerminated: boolean;
  /** Ends the worker. Calls without an answer fail with an `AbandonedError`, as they do when its script fails. */
  terminate(): void;
};

/** Returns an object with the operations of a worker, whose script has called `registerWorker`. */
export function createWorkerProxy<T>(workerOrUrl: Worker | URL | string): WorkerProxy<T> {
  const worker = workerOrUrl instanceof Worker ? workerOrUrl : new Worker(workerOrUrl, { type: "module" });
  const pending = new Map<number, { resolve: (result: unknown) => void; reject: (error: Error) => void }>();
  let lastMsgId = 0;
  let isTerminated = false;

  const end = (reason: string) => {
    isTerminated = true;
    worker.terminate();
    for (const { reject } of pending.values()) reject(new AbandonedError(reason));
    pending.clear();
  };
  worker.onmessage = ({ data }: MessageEvent<WorkerReply>) => {
    const call = pending.get(data.msgId);
    pending.delete(data.msgId);
    if ("error" in data) call?.reject(data.error);
    else call?.resolve(data.result);
  };
  // Errors of operations come as replies: this one means that the script can't be loaded or is broken.
  worker.onerror = (event) => end(`The worker has failed: ${event.message || "its script can't be loaded"}`);

  const call = (operation: string, payload: unknown, transfer: Transferable[] = []) =>
    new Promise<unknown>((resolve, reject) => {
      if (isTerminated) throw new AbandonedError("The worker has ended");
      const request: WorkerRequest = { operation, payload, msgId: ++lastMsgId };
      worker.postMessage(request, transfer);
      pending.set(request.msgId, { resolve, reject });
    });

  return new Proxy({} as WorkerProxy<T>, {
    get: (_, name) => {
      if (name === "terminate") return () => end("The worker has been ended");
      if (name === "isTerminated") return isTerminated;
      // A promise that resolves to the proxy would take it for another promise.
      if (typeof name !== "string" || name === "then") return undefined;
      return (payload: unknown, transfer?: Transferable[]) => call(name, payload, transfer);
    },
  });
}
