import type { LoggerModule } from "i18next";
import { Logger } from "#core/logging/Logger.ts";

const category = "i18n";

/** Hands what the translation engine has to say to the system's logger. */
export class TranslationLogger implements LoggerModule {
  static readonly type = "logger";
  readonly type = TranslationLogger.type;

  log(args: readonly unknown[]): void {
    Logger.logInfo(category, toMessage(args));
  }

  warn(args: readonly unknown[]): void {
    Logger.logWarning(category, toMessage(args));
  }

  error(args: readonly unknown[]): void {
    Logger.logError(category, toMessage(args));
  }
}

/** The first argument, and each further text on a line of its own. */
function toMessage([first, ...others]: readonly unknown[]): string {
  return [String(first), ...others.filter((other) => typeof other === "string")].join("\n  ");
}
