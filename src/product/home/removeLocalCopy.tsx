import type { VarnixRecord } from "#clients/models/hubRecords.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { tellOfFailure } from "#product/logging/tellOfFailure.ts";
import { deleteBriefcase } from "#product/models/deleteBriefcase.ts";
import { refreshLocalModels } from "#product/models/refreshLocalModels.ts";
import { useDownloads } from "#product/models/useDownloads.ts";
import { useLocalModels } from "#product/state/useLocalModels.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { Button } from "#ui/kit/input/Button.tsx";
import { StandardDialog } from "#ui/kit/overlay/StandardDialog.tsx";
import { varnixList } from "./lists.ts";
import { text } from "./texts.ts";

const dialogId = "lumaro:removeCopy";
const close = () => UiFramework.dialogs.modal.closeById(dialogId);

/** Takes a model off this computer. People are asked first if they would lose changes that were never sent. */
export async function removeLocalCopy({ id, name }: VarnixRecord): Promise<void> {
  // They may have changed it a moment ago.
  await refreshLocalModels();
  const count = useLocalModels.getState().copies.get(id)?.changedElementCount ?? 0;
  const remove = async () => {
    close();
    const current = useDownloads.getState()[id];
    // Somebody has just opened it, or removes it already.
    if (current && current.failure === undefined) return;
    useDownloads.setState({ [id]: { isRemoval: true } });
    try {
      await deleteBriefcase(id);
    } catch (error) {
      tellOfFailure(text("removeCopy.failed", { name }), error);
    }
    await refreshLocalModels();
    useDownloads.setState({ [id]: undefined });
    // The list has some only for the changes that were in them.
    await varnixList.refresh();
  };
  if (count === 0) return remove();
  UiFramework.dialogs.modal.open(
    <StandardDialog
      opened
      role="alertdialog"
      width={440}
      title={text("removeCopy.title", { name })}
      onClose={close}
      buttonCluster={
        <>
          <Button onClick={() => remove().catch(reportFailure)}>{text("removeCopy.remove")}</Button>
          <Button styleType="high-visibility" onClick={close}>
            {text("removeCopy.keep")}
          </Button>
        </>
      }
    >
      {text("removeCopy.detail", { count })}
    </StandardDialog>,
    dialogId,
  );
}
