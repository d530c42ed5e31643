/*
 * Shows errors that reached no handler in a modal dialog, whether they come from this page or from
 * the backend. The hook listens to both sources and keeps one error, so a newer one replaces what
 * is shown. It also tells the root process when the page can receive backend errors and when it no
 * longer can.
 */
import { useCallback, useEffect, useState } from "react";
import { unhandledBackendErrorChannel } from "#common/host/hostChannels.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import { rebuildIpcError, type SerializedError } from "#common/ipc/ipcErrors.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { Logger } from "#core/logging/Logger.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { text } from "#product/texts.ts";
import { ErrorPage } from "./ErrorPage.tsx";
import { globalErrorEvent, toError } from "./globalErrorHandler.ts";

/** Shows the latest error that nothing has caught, above a page that stays as it is. */
export function GlobalError() {
  const { error, clearError } = useGlobalErrorCache();
  // The callback must stay the same function: React calls a ref again whenever it gets a new one,
  // here at each drawing. `showModal` puts the dialog above the page and blocks what is below.
  const open = useCallback((dialog: HTMLDialogElement | null) => dialog?.showModal(), []);
  if (!error) return null;
  // Escape closes the dialog without the button. `onClose` then clears the error, so that the next
  // one opens a new dialog.
  return (
    <dialog ref={open} className="globalError" aria-label={text("errorBoundary.heading")} onClose={clearError}>
      <ErrorPage error={error} onClose={clearError} />
    </dialog>
  );
}

/** The latest error that nothing has caught, in the page or in the backend, until `clearError` is called. */
export function useGlobalErrorCache(): { readonly error: Error | undefined; readonly clearError: () => void } {
  const [error, setError] = useState<Error>();
  useEffect(() => {
    const { addListener, callRoot } = LumaroIpcApp;
    const stopListening = [
      globalErrorEvent.addListener(setError),
      addListener(unhandledBackendErrorChannel, (_event, received) => setError(readError(received))),
    ];
    // Comes after the listeners are in place, so that errors the root sends in response find one.
    // If the message fails, errors of the page are still shown.
    callRoot.notifyBackendErrorHandlerReady(true).catch((reason: unknown) => {
      const message = "Failed to notify root that frontend backend-error handler is ready.";
      Logger.logWarning(LogCategory.Frontend, message, { error: reason });
    });
    // Runs when the component goes. A failure to tell the root is ignored, as nothing here depends
    // on it any more.
    return () => {
      for (const stop of stopListening) stop();
      callRoot.notifyBackendErrorHandlerReady(false).catch(() => {});
    };
  }, []);
  return { error, clearError: useCallback(() => setError(undefined), []) };
}

/** Errors of other processes arrive as records. */
function readError(received: unknown): Error {
  // A record with a text as its message is rebuilt as an error; anything else, such as a plain
  // string, becomes one through `toError`.
  const isError = isRecord(received) && typeof received.message === "string";
  return isError ? rebuildIpcError(received as SerializedError) : toError(received, "Unknown error: ");
}
