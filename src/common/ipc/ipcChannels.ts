/** The full name of a channel. The prefix keeps our channels apart from the desktop shell's own. */
export function daxelChannel(channel: string): string {
  return `daxel.${channel}`;
}

/** The channel that RPC calls and their answers run on. */
export const rpcOverIpcStrings = { channelName: "daxeljs-core/rpc-over-ipc" } as const;

/** Channels of the application interface: the page's calls, and the backend's notifications. */
export const ipcAppStrings = {
  functionChannel: "daxeljs-core/ipc-app",
  notifyChannel: "daxeljs-core/ipc-app-notify",
} as const;

/** Channels of what only a desktop application has. */
export const nativeAppStrings = {
  functionChannel: "daxeljs-core/native-app",
  notifyChannel: "daxeljs-core/native-app-notify",
} as const;

/**
 * The channel on which the page returns what the backend has invoked: with the number of the request, and an
 * `IpcAnswer`.
 */
export const ipcAnswerChannel = "daxeljs-core/ipc-answers";

/** Notifications about the transactions of the open model with this key. */
export function getTxnsIpcChannel(key: string): string {
  return `daxeljs-core/txns:${key}`;
}

/** Progress of pulling changes into the open model with this key. */
export function getPullChangesIpcChannel(key: string): string {
  return `daxeljs-core/pull-changes:${key}`;
}

/** Progress of pushing the changes of the open model with this key. */
export function getPushChangesIpcChannel(key: string): string {
  return `daxeljs-core/push-changes:${key}`;
}

/** Progress of downloading a local copy of the model with this id. */
export function getDownloadBriefcaseIpcChannel(varnixId: string): string {
  return `daxeljs-core/download-briefcase:${varnixId}`;
}
