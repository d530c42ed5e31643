import { existsSync } from "node:fs";
import { join, sep } from "node:path";
import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import { hostState } from "#backend/state/hostState.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { type TilePreparation, VarnixNative } from "#native/VarnixNative.ts";

/** After a file was opened or closed, nothing is prepared for so long, in milliseconds. */
const quietDelay = 3000;

const waiting = new Set<string>();
let running: RunningPreparation | undefined;
let timer: NodeJS.Timeout | undefined;

interface RunningPreparation {
  readonly path: string;
  readonly preparation: TilePreparation;
}

/** Makes the first tiles of model files before somebody waits for them: one file at a time, while none is opened or closed. */
export const firstTiles = {
  /** The file was saved or downloaded, and is closed. Only those in the folder of models stay where they are. */
  prepareLater(path: string): void {
    if (!path.startsWith(join(hostState.modelDir, sep))) return;
    waiting.add(path);
    proceedLater();
  },

  /** Somebody opens or closes a file: what is being prepared goes on when it is quiet again. */
  pause(): void {
    if (running) {
      waiting.add(running.path);
      running.preparation.stop();
      running = undefined;
    }
    proceedLater();
  },

  /** The file is about to be opened or deleted. */
  forget(path: string): void {
    firstTiles.pause();
    waiting.delete(path);
  },
} as const;

function proceedLater(): void {
  clearTimeout(timer);
  if (waiting.size > 0) timer = setTimeout(proceed, quietDelay).unref();
}

/** Prepares the next file, and those after it, until somebody opens or closes one. */
async function proceed(): Promise<void> {
  if (running) return;
  for (const path of waiting) {
    waiting.delete(path);
    if (existsSync(path) && !(await prepare(path))) return;
  }
}

/** False when it was stopped: the file waits again. */
async function prepare(path: string): Promise<boolean> {
  let started: RunningPreparation | undefined;
  try {
    started = { path, preparation: VarnixNative.prepareTiles(path) };
    running = started;
    await started.preparation.done;
  } catch (error) {
    // The error is shown when the file is opened.
    Logger.logWarning(BackendLoggerCategory.VarnixDb, `The tiles of ${path} can't be prepared`, {
      error: CorvaneError.getErrorMessage(error),
    });
  }
  if (running !== started) return false;
  running = undefined;
  return true;
}
