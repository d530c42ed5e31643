import { LogCategory } from "#common/host/LogCategory.ts";
import { Logger } from "#core/logging/Logger.ts";

/** What has to be done before the process ends. Each is waited for, the last one added first. */
const closers: (() => unknown)[] = [];

/** Returns a function that removes it. */
export function onBackendShutdown(close: () => unknown): () => void {
  closers.unshift(close);
  return () => {
    const index = closers.indexOf(close);
    if (index >= 0) closers.splice(index, 1);
  };
}

let closing: Promise<void> | undefined;

/** Closes all that is open. The process then ends by itself. */
export function closeBackend(): Promise<void> {
  closing ??= closeAll();
  return closing;
}

async function closeAll(): Promise<void> {
  // One that is done may remove itself.
  for (let close = closers.shift(); close; close = closers.shift()) {
    try {
      await close();
    } catch (error) {
      // The others still have something to save.
      Logger.logError(LogCategory.Backend, error);
    }
  }
}
