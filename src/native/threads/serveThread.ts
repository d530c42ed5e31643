import { parentPort, type Transferable } from "node:worker_threads";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { type LogFunction, Logger } from "#core/logging/Logger.ts";
import { LogLevel } from "#core/logging/LogLevel.ts";
import { CancelToken } from "./CancelToken.ts";
import { type ThreadAnswer, type ThreadMessage, ThreadOrder } from "./threadMessages.ts";

const logCategory = "VarnixNative.Threads";

/** What the threads of a pool do with files. */
export interface ThreadWork<File> {
  /** Called when the first task for a file comes. */
  open(path: string): File;
  close(file: File): void;
  /**
   * Carries out a task. Long ones ask `token` now and then, and return early when they are cancelled.
   * @returns what is sent back, and which buffers move there instead of being copied
   */
  run(file: File, request: unknown, token: CancelToken): ThreadResult;
  /** Done step by step until the first task comes, to make that one faster. */
  readonly preparation?: Iterator<unknown>;
}

export interface ThreadResult {
  readonly result: unknown;
  readonly transfer?: readonly Transferable[];
  /** Done when the result is on its way. */
  readonly afterwards?: () => void;
}

/** Does the tasks of a `ThreadPool`. The script of a thread calls it once. */
export function serveThread<File>(work: ThreadWork<File>): void {
  const port = parentPort;
  if (!port) throw new Error("This script runs in a thread only");
  const log = (isError: boolean): LogFunction => {
    return (category, message, metaData) => {
      const record = { isError, category, message, metaData: toPlain(Logger.getMetaData(metaData)) };
      port.postMessage({ log: record } satisfies ThreadAnswer);
    };
  };
  Logger.initialize(log(true), log(false));
  Logger.setLevelDefault(LogLevel.Warning);
  const files = new Map<string, File>();
  const run = (path: string, request: unknown, token: CancelToken): ThreadResult => {
    let file = files.get(path);
    if (file === undefined) {
      // A thread that was still starting: the file may be closed by now, and is left alone.
      if (token.isCanceled) throw new Error("The task was cancelled before it began");
      file = work.open(path);
      files.set(path, file);
    }
    return work.run(file, request, token);
  };
  const close = (path: string) => {
    const file = files.get(path);
    files.delete(path);
    if (file !== undefined) work.close(file);
  };

  let hasTasks = false;
  const prepare = () => {
    if (hasTasks || work.preparation?.next().done !== false) return;
    // A task may have come meanwhile.
    setImmediate(prepare);
  };
  setImmediate(prepare);

  port.on("message", (message: ThreadMessage) => {
    hasTasks = true;
    if (message.order === ThreadOrder.Close) {
      try {
        close(message.path);
      } finally {
        Atomics.store(message.closedCell, 0, 1);
        Atomics.notify(message.closedCell, 0);
      }
      return;
    }
    let afterwards: ThreadResult["afterwards"];
    try {
      const token = new CancelToken(message.cancelCell);
      const { result, transfer = [], ...rest } = run(message.path, message.request, token);
      port.postMessage({ result } satisfies ThreadAnswer, transfer);
      afterwards = rest.afterwards;
    } catch (error) {
      port.postMessage({ error: describeError(error) } satisfies ThreadAnswer);
    }
    try {
      afterwards?.();
    } catch (error) {
      // A second answer would be taken for that of the next task.
      Logger.logError(logCategory, error);
    }
  });
  port.postMessage({ isReady: true } satisfies ThreadAnswer);
}

/** Only what can be copied to another thread. */
function toPlain(metaData: unknown): unknown {
  return metaData === undefined ? undefined : JSON.parse(JSON.stringify(metaData));
}

function describeError(error: unknown): ThreadAnswer["error"] {
  if (!(error instanceof Error)) return { message: String(error) };
  const { message, stack } = error;
  return CorvaneError.isError(error) ? { message, stack, errorNumber: error.errorNumber } : { message, stack };
}
