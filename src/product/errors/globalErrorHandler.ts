import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { Logger } from "#core/logging/Logger.ts";

/** Raised with each error that nothing has caught and people should know of. */
export const globalErrorEvent = new QoEvent<(error: Error) => void>();

/** What browsers report when an observer of sizes changes sizes itself. They go on in the next frame. */
const resizeObserverMessage = "ResizeObserver loop";
/** As many as an endless loop makes in the time below, with one in most frames. */
const ResizeObserverLoopThreshold = 100;
const ResizeObserverErrorResetTimeoutMs = 2000;
let resizeObserverErrors = 0;
let resetTimer: ReturnType<typeof setTimeout> | undefined;

/** Logs what nothing in the page has caught, and has it shown. For the window's errors and unhandled rejections. */
export function globalErrorHandler(event: ErrorEvent | PromiseRejectionEvent): void {
  event.preventDefault();
  if (handleResizeObserverError(event)) return;
  const error = toError("reason" in event ? event.reason : (event.error ?? event.message));
  Logger.logError(LogCategory.Sentry, error);
  globalErrorEvent.raiseEvent(error);
}

/** Whether the event is one of a harmless kind, which is reported only when it doesn't end. */
export function handleResizeObserverError(event: Event): boolean {
  if (!(event instanceof ErrorEvent) || !event.message.includes(resizeObserverMessage)) {
    resizeObserverErrors = 0;
    return false;
  }
  resizeObserverErrors++;
  resetTimer ??= setTimeout(forgetResizeObserverErrors, ResizeObserverErrorResetTimeoutMs);
  if (resizeObserverErrors < ResizeObserverLoopThreshold) return true;
  const message = `'${resizeObserverMessage}' occurred ${resizeObserverErrors} times in a row`;
  const error = new CorvaneError(CorvaneStatus.ERROR, message, CorvaneError.getErrorProps(event.error));
  forgetResizeObserverErrors();
  Logger.logError(LogCategory.Frontend, error);
  globalErrorEvent.raiseEvent(error);
  return true;
}

function forgetResizeObserverErrors(): void {
  clearTimeout(resetTimer);
  resetTimer = undefined;
  resizeObserverErrors = 0;
}

/** Anything can be thrown. */
export function toError(value: unknown, prefix = ""): Error {
  if (value instanceof Error) return value;
  let text: string | undefined;
  try {
    text = JSON.stringify(value);
  } catch {
    // It holds itself, or a number too large for JSON.
  }
  return new Error(prefix + (text ?? String(value)));
}
