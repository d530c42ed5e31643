import { LogCategory } from "#common/host/LogCategory.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { Logger } from "#core/logging/Logger.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { useConnectivityStatus } from "#product/state/useConnectivityStatus.ts";

const { callRoot, rootProcessEvents } = LumaroIpcApp;

/** Keeps what the page knows of the network. Returns a function that ends that. */
export function followConnectivity(): () => void {
  const update = (isOnline: boolean) => useConnectivityStatus.setState({ isOnline });
  /** What the browser thinks of the network is a hint only: the root finds out. */
  const check = () => void callRoot.checkConnection().then(update, UnexpectedErrors.handle);
  addEventListener("online", check);
  addEventListener("offline", check);
  const stopListening = rootProcessEvents.onConnectionStatusChange((isOnline) => {
    const status = isOnline ? "online" : "offline";
    Logger.logInfo(LogCategory.Frontend, `Override connectivity called with online status: ${status}`);
    update(isOnline);
  });
  check();
  return () => {
    removeEventListener("online", check);
    removeEventListener("offline", check);
    stopListening();
  };
}
