import { existsSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";

/** A file in the folder of such a plugin. Whoever installs it again, or another version, gets another folder. */
const markName = ".hung";

/** The folders of the plugins that are starting, the one that began first at the front. */
const starting = new Set<string>();

/**
 * Plugins that have kept page or backend from responding while they started. They would do so again: without their marks,
 * nobody could use the host any more.
 */
export const hungPlugins = {
  has(folder: string): boolean {
    return existsSync(join(folder, markName));
  },

  noteStart(folder: string, isStarting: boolean): void {
    if (isStarting) starting.add(folder);
    else starting.delete(folder);
  },

  /** Marks the plugin whose code runs, if one is starting. Returns a function that takes the mark back. */
  mark(silent: "page" | "backend"): () => void {
    // The page starts another one only when it is free. The backend does nothing for those behind the one that hangs.
    const folder = Array.from(starting).at(silent === "page" ? -1 : 0);
    if (folder === undefined) return () => {};
    starting.delete(folder);
    const path = join(folder, markName);
    Logger.logError(LogCategory.Root, `An app has kept the ${silent} from responding, and isn't started any more`, {
      folder,
    });
    try {
      writeFileSync(path, "");
    } catch (error) {
      Logger.logError(LogCategory.Root, "The app can't be marked", {
        path,
        error: CorvaneError.getErrorMessage(error),
      });
    }
    return () => rmSync(path, { force: true });
  },
};
