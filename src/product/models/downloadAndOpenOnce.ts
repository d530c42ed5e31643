import type { DownloadProgress } from "#common/ipc/IpcAppFunctions.ts";
import { getDownloadBriefcaseIpcChannel } from "#common/ipc/ipcChannels.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { GuidString } from "#core/ids/Guid.ts";
import type { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { closeConnection } from "./closeConnection.ts";
import { findReusableBriefcase } from "./findReusableBriefcase.ts";
import { openBriefcase } from "./openBriefcase.ts";

/** Asks for a shared model to be opened, which is downloaded first unless there is a local copy. */
export interface OpenRequest {
  readonly varnixId: GuidString;
  readonly daxelId: GuidString;
  /** Whether older schemas are brought in line with this program. */
  readonly upgradeSchemas?: boolean;
  readonly openFileProps?: { readonly key?: string; readonly readonly?: boolean; readonly watchForChanges?: boolean };
  /** Whether the model may be open already. */
  readonly reuseIfOpen?: boolean;
  readonly downloadProps?: { readonly progressCallback?: (progress: DownloadProgress) => void };
}

/** An attempt to open a model. */
export interface OpenHandle {
  readonly downloadOpenPromise: Promise<BriefcaseConnection>;
  /** Ends the download. Returns false when that was finished already. */
  requestCancel(): Promise<boolean>;
}

export function downloadAndOpenOnce(request: OpenRequest): OpenHandle {
  const { varnixId, upgradeSchemas, openFileProps } = request;
  const reusable = findReusableBriefcase(request);
  if (reusable) return { downloadOpenPromise: Promise.resolve(reusable), requestCancel: async () => false };
  const { ipcCall } = LumaroIpcApp;
  const download = downloadBriefcase(request);
  const open = async () => {
    const { fileName } = await download;
    // Only now: a download that fails leaves people where they were.
    if (!(await closeConnection("changingVarnix")))
      throw new VarnixError(VarnixStatus.AlreadyOpen, "Another model stays open");
    return openBriefcase({ fileName, key: openFileProps?.key, readonly: openFileProps?.readonly }, upgradeSchemas);
  };
  return {
    downloadOpenPromise: open(),
    async requestCancel() {
      await ipcCall.cancelDownloadBriefcase(varnixId);
      return download.then(
        () => false,
        () => true,
      );
    },
  };
}

async function downloadBriefcase({ varnixId, downloadProps }: OpenRequest) {
  const progressCallback = downloadProps?.progressCallback;
  const stopListening =
    progressCallback &&
    IpcApp.addListener(getDownloadBriefcaseIpcChannel(varnixId), (_event, progress) =>
      progressCallback(progress as DownloadProgress),
    );
  try {
    const options = { reportProgress: progressCallback !== undefined, enableCancellation: true };
    return await LumaroIpcApp.ipcCall.downloadBriefcase(varnixId, options);
  } finally {
    stopListening?.();
  }
}
