export type UnexpectedErrorHandler = (error: unknown) => void;

let writeToLog: UnexpectedErrorHandler = () => {};

/** The logger announces itself here: it builds on events, which report their listeners' errors to this file. */
export function connectErrorLog(write: UnexpectedErrorHandler): void {
  writeToLog = write;
}

/** Where an error goes that no caller can take, such as that of an event's listener. */
export class UnexpectedErrors {
  /** Throws the error at once, into whatever reported it. */
  static readonly reThrowImmediate: UnexpectedErrorHandler = (error) => {
    throw error;
  };
  /** Throws the error on a later turn of the event loop, where nothing catches it. */
  static readonly reThrowDeferred: UnexpectedErrorHandler = (error) => {
    setTimeout(() => {
      throw error;
    }, 0);
  };
  static readonly consoleLog: UnexpectedErrorHandler = (error) => console.error(error);
  /** Writes the error to the log, in the category "unhandled". In force until another handler is set. */
  static readonly errorLog: UnexpectedErrorHandler = (error) => writeToLog(error);

  private static handler = UnexpectedErrors.errorLog;
  private static trackers: readonly UnexpectedErrorHandler[] = [];

  private constructor() {}

  static handle(error: unknown, notifyTelemetry = true): void {
    UnexpectedErrors.handler(error);
    if (!notifyTelemetry) return;
    for (const track of UnexpectedErrors.trackers) {
      try {
        track(error);
      } catch {
        // The error has been handled; telemetry must not make a second one of it.
      }
    }
  }

  /** Installs the handler and returns the previous one. */
  static setHandler(handler: UnexpectedErrorHandler): UnexpectedErrorHandler {
    const previous = UnexpectedErrors.handler;
    UnexpectedErrors.handler = handler;
    return previous;
  }

  /** Adds a function that sees every error after the handler. Returns a function that removes it. */
  static addTelemetry(track: UnexpectedErrorHandler): () => void {
    // A wrapper of its own, so that a tracker that was added twice is removed once by each remover.
    const tracker: UnexpectedErrorHandler = (error) => track(error);
    UnexpectedErrors.trackers = [...UnexpectedErrors.trackers, tracker];
    return () => {
      UnexpectedErrors.trackers = UnexpectedErrors.trackers.filter((other) => other !== tracker);
    };
  }
}
