import type { VarnixRecord } from "#clients/models/hubRecords.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { ChangeSetStatus } from "#core/errors/ChangeSetStatus.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { downloadAndOpenBriefcase } from "./downloadAndOpenBriefcase.ts";
import { type ModelDownload, useDownloads } from "./useDownloads.ts";

/** Opens a shared model as people see it: its tile shows how far the download is, and what fails. */
export async function openSharedModel({ id, daxelId }: Pick<VarnixRecord, "id" | "daxelId">): Promise<void> {
  const update = (change: ModelDownload | undefined) => useDownloads.setState({ [id]: change });
  update({});
  try {
    const handle = await downloadAndOpenBriefcase({
      varnixId: id,
      daxelId,
      upgradeSchemas: true,
      reuseIfOpen: true,
      downloadProps: { progressCallback: (progress) => update({ progress, onCancel }) },
    });
    function onCancel(): void {
      handle.requestCancel().catch(reportFailure);
    }
    await handle.downloadOpenPromise;
    update(undefined);
  } catch (error) {
    // By people, or in favour of another model.
    const isCancelled = VarnixError.isError(error, ChangeSetStatus.DownloadCancelled);
    const { progress } = useDownloads.getState()[id] ?? {};
    update(isCancelled ? undefined : { progress, failure: reportFailure(error) });
  }
}
