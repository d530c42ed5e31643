import { LogCategory } from "#common/host/LogCategory.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { Logger } from "#core/logging/Logger.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { useConnectivityStatus } from "#product/state/useConnectivityStatus.ts";

const { callRoot, rootProcessEvents } = LumaroIpcApp;

/** How often people without a network may have one again. The browser notices only what happens on this computer. */
const recheckMs = 15_000;

const update = (isOnline: boolean) => useConnectivityStatus.setState({ isOnline });

/** Asks the root to find out whether there is a network. */
export function checkConnectivity(): void {
  callRoot.checkConnection().then(update, UnexpectedErrors.handle);
}

/** Keeps what the page knows of the network. Returns a function that ends that. */
export function followConnectivity(): () => void {
  /** What the browser thinks of the network is a hint only. */
  const check = () => checkConnectivity();
  const timer = setInterval(() => {
    if (useConnectivityStatus.getState().isOnline === false) checkConnectivity();
  }, recheckMs);
  addEventListener("online", check);
  addEventListener("offline", check);
  const stopListening = rootProcessEvents.onConnectionStatusChange((isOnline) => {
    const status = isOnline ? "online" : "offline";
    Logger.logInfo(LogCategory.Frontend, `Override connectivity called with online status: ${status}`);
    update(isOnline);
  });
  check();
  return () => {
    clearInterval(timer);
    removeEventListener("online", check);
    removeEventListener("offline", check);
    stopListening();
  };
}
