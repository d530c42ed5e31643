import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";

/** What somebody who has unsaved work may object to. */
export type ApplicationEventType = "close" | "signOut" | "closeModel";

/** Returns whether the event may happen. It may ask people first. */
export type ApplicationEventHandler = () => boolean | Promise<boolean>;

interface Entry {
  readonly id: string;
  /** Whose handler it is; the host's own unless given. */
  readonly appId?: string;
  readonly callback: ApplicationEventHandler;
}

const handlers: Readonly<Record<ApplicationEventType, Entry[]>> = { close: [], signOut: [], closeModel: [] };
let counter = 0;
const logTrace = (message: string) => Logger.logTrace(LogCategory.Frontend, `lifecycle: ${message}`);

/** Adds a handler that is asked before an event. Returns a function that removes it. */
export function addApplicationEventHandler(
  type: ApplicationEventType,
  callback: ApplicationEventHandler,
  appId?: string,
): () => void {
  const entry = { id: `${type}-${++counter}`, appId, callback };
  const list = handlers[type];
  list.push(entry);
  logTrace(`registered new handler for application event ${type} (id: ${entry.id})`);
  return () => {
    const index = list.indexOf(entry);
    if (index < 0) return;
    list.splice(index, 1);
    logTrace(`removed listener for application event ${type} (id: ${entry.id})`);
  };
}

export function removeApplicationEventHandlers(appId: string): void {
  for (const list of Object.values(handlers))
    for (let index = list.length - 1; index >= 0; index--) if (list[index].appId === appId) list.splice(index, 1);
}

/** The app whose handler hasn't answered yet, if there is one, by the event that it was asked about. */
export const unansweredApps = new Map<ApplicationEventType, string>();

/** Asks the handlers of an event one after another, until one objects. One that fails objects, too. */
export async function checkEventReady(type: ApplicationEventType): Promise<boolean> {
  logTrace(`checking ${type}`);
  for (const { id, appId, callback } of [...handlers[type]]) {
    try {
      if (appId) unansweredApps.set(type, appId);
      if (await callback()) continue;
      logTrace(`handler ${id} prevented ${type}`);
    } catch (error) {
      const message = `lifecycle: error occurred in handler ${id}: ${CorvaneError.getErrorMessage(error)}`;
      Logger.logError(LogCategory.Frontend, message);
    } finally {
      unansweredApps.delete(type);
    }
    return false;
  }
  logTrace(`${type} may go on`);
  return true;
}
