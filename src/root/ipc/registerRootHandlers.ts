/*
 * Connects the root with the other processes through listeners, so it has to run before the first
 * window or backend starts. Pages, backends and local services each call the root over the same
 * channel, but reach different handlers. One store of backend errors is shared between the page's
 * handlers and the backend's, which is how an error from one side gets to the other. The current
 * profile is looked up at the time of each event, not at registration.
 */
import { backendSocketPath, rootChannel } from "#common/host/hostChannels.ts";
import type { LogRecordProps } from "#common/host/LogRecordProps.ts";
import type { ServiceAddresses } from "#common/host/ServiceAddresses.ts";
import { createIpcDispatcher } from "#common/ipc/createIpcDispatcher.ts";
import { isPackaged } from "#root/files/getLumaroVersion.ts";
import { HostShell } from "#root/HostShell.ts";
import { RootLogger } from "#root/logging/RootLogger.ts";
import { ConnectivityMonitor } from "#root/network/ConnectivityMonitor.ts";
import { areServicesReachable, isInternetConnected } from "#root/network/isInternetConnected.ts";
import { LocalServices } from "#root/profiles/LocalServices.ts";
import { ProfileBackend } from "#root/profiles/ProfileBackend.ts";
import { ProfilesHandler } from "#root/profiles/ProfilesHandler.ts";
import { ProfileBrowserWindow } from "#root/windows/ProfileBrowserWindow.ts";
import { BackendToRootHandlers } from "./BackendToRootHandlers.ts";
import { expectLogRecord } from "./checkArguments.ts";
import { FrontendToRootHandlers } from "./FrontendToRootHandlers.ts";
import { UnhandledBackendErrors } from "./UnhandledBackendErrors.ts";

export interface RootHandlerOptions {
  /** The product is online as long as it reaches them; as long as they run, where this machine stands in for the cloud. */
  readonly cloud?: { readonly addresses: ServiceAddresses; readonly local?: LocalServices };
  /** Called when the page shows something for the first time. */
  onFirstPaint(): void;
}

/**
 * Registers what the root does for each page and each backend process that starts from now on, and connects the two.
 */
export function registerRootHandlers({ cloud, onFirstPaint }: RootHandlerOptions): void {
  const connectivityMonitor = new ConnectivityMonitor({
    async isInternetConnected(attempts) {
      if (!cloud) return isInternetConnected(attempts);
      // With local services their state decides alone: false is an answer too, as ?? passes on
      // only null and undefined. The addresses are tried only where there are no local services.
      return cloud.local?.isAvailable ?? areServicesReachable(cloud.addresses.api, attempts);
    },
    getProfile: () => ProfilesHandler.profileBasedInvocation,
  });
  const backendErrors = new UnhandledBackendErrors();
  const frontendHandlers = new FrontendToRootHandlers({ connectivityMonitor, backendErrors, onFirstPaint });
  const backendHandlers = new BackendToRootHandlers(backendErrors);
  ProfileBrowserWindow.onNewWindow.addListener((renderer) => {
    // A page that is only just being loaded can't show them.
    const hideErrors = () => backendErrors.setReady(false);
    // Readiness outlives a window, so it is reset at once and not only after a crash. Otherwise an
    // error could be sent to the new page before it can show it; now it waits, and a later one
    // replaces it.
    hideErrors();
    renderer.window.onCrashed.addListener(hideErrors);
    const dispatch = createDispatcher(frontendHandlers);
    renderer.window.messages.handle(rootChannel, (...call) => {
      // Any call proves that the page's side of the channel works, so this is set before the
      // dispatch, even if the call then fails.
      renderer.isFrontendIpcReady = true;
      return dispatch(...call);
    });
  });
  ProfileBackend.onNewConnection.addListener(({ connection }) => {
    connection.messages.handle(rootChannel, createDispatcher(backendHandlers));
  });
  LocalServices.onNewConnection.addListener(({ messages }) => {
    // Local services can do nothing here but log. As the function is async, a malformed record
    // rejects the call instead of throwing in the listener.
    const logMessage = async (record: LogRecordProps) => RootLogger.logMessage(expectLogRecord(record), "backend");
    messages.handle(rootChannel, createDispatcher({ logMessage }));
  });

  // The socket goes to the backend that is running when the request comes in; without one it is
  // refused, not left open.
  HostShell.current?.server.onSocket(backendSocketPath, (upgrade) => {
    const backend = ProfilesHandler.profileBasedInvocation?.launchedBackend;
    if (backend) backend.connection.adoptSocket(upgrade);
    else upgrade.refuse();
  });
  // Raised for records of all processes, the root's included. Without a page they are dropped
  // here, though the log has them.
  RootLogger.onRecord.addListener((record) => {
    ProfilesHandler.getProfileRenderer()?.launchedRenderer.send.onLogToDevConsole(record);
  });
}

/**
 * A call is an untyped list whose first item names the method, so the name is made a string before
 * the lookup.
 */
function createDispatcher(handlers: object): (...call: unknown[]) => Promise<unknown> {
  const dispatch = createIpcDispatcher(handlers, rootChannel, !isPackaged());
  return (methodName, ...args) => dispatch(String(methodName), ...args);
}
