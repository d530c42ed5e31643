import { AsyncLocalStorage } from "node:async_hooks";
import { type ProgressFunction, reportProgress } from "./copyFile.ts";

const progressFunctions = new AsyncLocalStorage<ProgressFunction | undefined>();

/** Runs an operation that ends with its next question to the hub once `onProgress` says so, also while there is no answer. */
export function runCancellable<T>(onProgress: ProgressFunction | undefined, operation: () => Promise<T>): Promise<T> {
  return progressFunctions.run(onProgress, operation);
}

/** Throws when people have cancelled the operation of which the caller is a part. */
export function throwIfCancelled(): void {
  reportProgress(0, progressFunctions.getStore())(0);
}
