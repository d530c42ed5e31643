import type { VarnixRecord } from "#clients/models/hubRecords.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { ChangeSetStatus } from "#core/errors/ChangeSetStatus.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { useLocalModels } from "#product/state/useLocalModels.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { downloadAndOpenBriefcase } from "./downloadAndOpenBriefcase.ts";
import { offerNewCopy } from "./offerNewCopy.ts";
import { renameOpenModel } from "./openBriefcase.ts";
import { readOpenModelRecord } from "./openModelRecord.ts";
import { type ModelDownload, useDownloads } from "./useDownloads.ts";

/** Opens a shared model as people see it: its tile shows how far the download is, and what fails. Returns whether it is open. */
export async function openSharedModel(varnix: VarnixRecord): Promise<boolean> {
  const { id, daxelId } = varnix;
  if (useDownloads.getState()[id]?.isRemoval) return false;
  const update = (change: ModelDownload | undefined) => useDownloads.setState({ [id]: change });
  update({});
  try {
    const handle = await downloadAndOpenBriefcase({
      varnixId: id,
      daxelId,
      upgradeSchemas: true,
      // One that could only be viewed is opened again: people may be able to change it now.
      reuseIfOpen: !UiFramework.getVarnixConnection()?.isReadonly,
      downloadProps: { progressCallback: (progress) => update({ progress, onCancel }) },
    });
    function onCancel(): void {
      handle.requestCancel().catch(reportFailure);
    }
    // The first bytes may take long to come.
    if (!useLocalModels.getState().copies.has(id)) update({ ...useDownloads.getState()[id], onCancel });
    await handle.downloadOpenPromise;
    renameOpenModel(varnix);
    update(undefined);
    remember(varnix);
    return true;
  } catch (error) {
    if (await offerNewCopy(varnix, error)) return openSharedModel(varnix);
    // Cancelled by people, or in favour of another model.
    const isCancelled = VarnixError.isError(error, ChangeSetStatus.DownloadCancelled);
    const { progress } = useDownloads.getState()[id] ?? {};
    update(isCancelled ? undefined : { progress, failure: reportFailure(error) });
    return false;
  }
}

/** Remembers a model that was opened: without a network, home lists these. */
function remember({ id: varnixId, name, description }: VarnixRecord): void {
  const { daxel } = useAppState.getState();
  const { fileName } = readOpenModelRecord() ?? {};
  if (!daxel || !fileName) return;
  const daxelEntry = { daxelId: daxel.daxelId, displayName: daxel.name, daxelNumber: daxel.number ?? "" };
  const varnixEntry = { varnixId, displayName: name, description: description ?? "", bimFiles: { default: fileName } };
  LumaroIpcApp.callRoot.addCachedVarnix(daxelEntry, varnixEntry).catch(reportFailure);
}
