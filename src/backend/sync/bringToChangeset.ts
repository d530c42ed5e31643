import { type ChangesetFileProps, type ChangesetIdWithIndex, ChangesetType } from "#common/element/ChangesetProps.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import type { GuidString } from "#core/ids/Guid.ts";
import { mergeInThread, renewTriggers, VarnixNative } from "#native/VarnixNative.ts";
import type { HubAccess } from "./hub/HubAccess.ts";
import { worthThread } from "./LargeChanges.ts";
import { withTransferFolder } from "./withTransferFolder.ts";

export interface DownloadedModel {
  readonly varnixId: GuidString;
  /** The one that is wanted. */
  readonly changeset: ChangesetIdWithIndex;
  readonly fileName: string;
}

/**
 * Merges the changesets with a downloaded file that lead to the one wanted, or takes back those after it. Returns the one that
 * the file was at. `onChangesets` is called with them before they are merged.
 */
export async function bringToChangeset(
  hub: HubAccess,
  { varnixId, changeset, fileName }: DownloadedModel,
  onChangesets?: (changesets: readonly ChangesetFileProps[]) => void,
): Promise<ChangesetIdWithIndex> {
  const wanted = changeset.index ?? (await hub.queryChangeset({ varnixId, changeset })).index;
  const db = new VarnixNative.QvfDb();
  try {
    db.openVarnix(fileName, OpenMode.ReadWrite);
    renewTriggers(db.connection);
    const found = db.getCurrentChangeset();
    const { index = 0 } = found;
    if (index === wanted) return found;
    await withTransferFolder({ pathName: fileName }, async (targetDir) => {
      const range = { first: Math.min(index, wanted) + 1, end: Math.max(index, wanted) };
      const changesets = await hub.downloadChangesets({ varnixId, range, targetDir });
      onChangesets?.(changesets);
      if (index < wanted && isWorthThread(changesets)) {
        const merge = { changesets, local: [], isTrackingGeometry: false };
        if (await mergeInThread(db.connection, merge)) return;
      }
      const merger = db.changesets;
      merger.beginMerge();
      if (index < wanted) for (const file of changesets) merger.applyChangeset(file);
      else for (const file of changesets.toReversed()) merger.reverseChangeset(file);
      merger.endMerge();
    });
    return found;
  } finally {
    db.closeFile();
  }
}

/** Whether the process couldn't answer anybody for too long. A thread doesn't know new schemas. */
function isWorthThread(changesets: readonly ChangesetFileProps[]): boolean {
  const size = changesets.reduce((sum, { uncompressedSize = 0 }) => sum + uncompressedSize, 0);
  return size >= worthThread.bytes && changesets.every(({ changesType }) => (changesType & ChangesetType.Schema) === 0);
}
