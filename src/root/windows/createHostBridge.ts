import type { FrontendInitOptions } from "#common/host/FrontendInitOptions.ts";
import type { HostBridge } from "#common/host/HostBridge.ts";
import { rootChannel } from "#common/host/hostChannels.ts";
import type { BridgeMember } from "#shell/Bridge.ts";

/** On which the root asks the page for a sign of life. */
export const handshakeChannel = "handshake";

/** What the page of a profile's window finds on its `window`. */
export function createHostBridge(initOptions: FrontendInitOptions): {
  readonly [Name in keyof HostBridge]: { readonly [Member in keyof HostBridge[Name]]: BridgeMember };
} {
  return {
    _rootProcess: {
      initOptions: { kind: "value", value: initOptions },
      invoke: { kind: "invoke", channel: rootChannel },
      addListener: { kind: "on" },
      onHandshake: { kind: "handle", channel: handshakeChannel, initial: true },
    },
    _rootProcessEvents: {
      onShutdown: { kind: "on", channel: "onShutdown" },
      onDaxelRequested: { kind: "on", channel: "onDaxelRequested" },
      onConnectionStatusChange: { kind: "on", channel: "onConnectionStatusChange" },
      onLumaroApiKeysChanged: { kind: "on", channel: "onLumaroApiKeysChanged" },
      onAccessTokenChanged: { kind: "on", channel: "onAccessTokenChanged" },
      onAccessTokenExpirationChanged: { kind: "on", channel: "onAccessTokenExpirationChanged" },
      onLogToDevConsole: { kind: "on", channel: "onLogToDevConsole" },
      onAppDowngrade: { kind: "on", channel: "onAppDowngrade" },
      onUpdate: { kind: "on", channel: "onUpdate" },
    },
    _rootProcessCalls: {
      // A page that has nothing to lose yet may be closed.
      cleanupForClose: { kind: "handle", channel: "cleanupForClose", initial: true },
      waitForShutdown: { kind: "handle", channel: "waitForShutdown", initial: true },
    },
  };
}
