import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { LogCategory } from "./LogCategory.ts";

/**
 * Returns an object whose methods send events to another process, and return at once. What can't be sent is logged:
 * mostly that process has just ended, which is no failure of the caller.
 */
export function createSender<Events extends object>(post: (eventName: string, ...args: unknown[]) => void): Events {
  return new Proxy({} as Events, {
    get(_target, name) {
      // An object with a method `then` would be taken for a promise.
      if (typeof name !== "string" || name === "then") return undefined;
      return (...args: unknown[]) => {
        try {
          post(name, ...args);
        } catch (error) {
          const details = { error: CorvaneError.getErrorMessage(error) };
          Logger.logWarning(LogCategory.Common, `"${name}" could not be sent to the other process`, details);
        }
      };
    },
  });
}
