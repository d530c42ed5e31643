import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";

/** What somebody who has unsaved work may object to. */
export type ApplicationEventType = "close" | "signOut" | "closeModel";

/** Returns whether the event may happen. It may ask people first. */
export type ApplicationEventHandler = () => boolean | Promise<boolean>;

interface Entry {
  readonly id: string;
  readonly callback: ApplicationEventHandler;
}

const handlers: Readonly<Record<ApplicationEventType, Entry[]>> = { close: [], signOut: [], closeModel: [] };
let counter = 0;
const logTrace = (message: string) => Logger.logTrace(LogCategory.Frontend, `lifecycle: ${message}`);

/** Has a handler asked before an event. Returns the function that removes it. */
export function addApplicationEventHandler(type: ApplicationEventType, callback: ApplicationEventHandler): () => void {
  const entry = { id: `${type}-${++counter}`, callback };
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

/** Asks the handlers of an event one after another, until one objects. One that fails objects, too. */
export async function checkEventReady(type: ApplicationEventType): Promise<boolean> {
  logTrace(`checking ${type}`);
  for (const { id, callback } of [...handlers[type]]) {
    try {
      if (await callback()) continue;
      logTrace(`handler ${id} prevented ${type}`);
    } catch (error) {
      const message = `lifecycle: error occurred in handler ${id}: ${CorvaneError.getErrorMessage(error)}`;
      Logger.logError(LogCategory.Frontend, message);
    }
    return false;
  }
  logTrace(`${type} may go on`);
  return true;
}
