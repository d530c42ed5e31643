import { createCaller } from "#common/host/createCaller.ts";
import type { FrontendToBackendMethods } from "#common/host/FrontendToBackendMethods.ts";
import type { FrontendToRootMethods } from "#common/host/FrontendToRootMethods.ts";
import { getHostBridge } from "#common/host/HostBridge.ts";
import { backendChannel } from "#common/host/hostChannels.ts";
import type { IpcAppFunctions } from "#common/ipc/IpcAppFunctions.ts";
import type { IpcListener } from "#common/ipc/IpcSocket.ts";
import { ipcAppStrings } from "#common/ipc/ipcChannels.ts";
import { backendSocket } from "./backendSocket.ts";

const { _rootProcess, _rootProcessCalls, _rootProcessEvents } = getHostBridge();

/** The page's one door to the other two processes. A call rejects with the error that it failed with there. */
export const LumaroIpcApp = {
  callRoot: createCaller<FrontendToRootMethods>((...call) => getHostBridge()._rootProcess.invoke(...call)),
  /** Calls the backend's application interface. */
  ipcCall: createCaller<FrontendToBackendMethods>((methodName, ...args) =>
    backendSocket.invoke(backendChannel, methodName, ...args),
  ),
  /** Calls the backend's library, which opens models. */
  callLibrary: createCaller<IpcAppFunctions>((methodName, ...args) =>
    backendSocket.invoke(ipcAppStrings.functionChannel, methodName, ...args),
  ),
  /** What the root tells the page. Each takes a listener, and returns the function that removes it. */
  rootProcessEvents: _rootProcessEvents,
  /** What the root asks the page. Each takes the one handler, and returns the function that removes it. */
  onRootCall: _rootProcessCalls,
  /**
   * Listens to a named channel of the root, such as `userChangedChannel`. Returns a function that removes the listener.
   */
  addListener: (channel: string, listener: IpcListener): (() => void) =>
    _rootProcess.addListener(channel, (...args) => listener({}, ...args)),
};
