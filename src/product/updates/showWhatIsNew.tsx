/*
 * Shows a notice about one change unless the root process has it down as announced already. The
 * name of the change is both the key of that record and part of the key of its text.
 */
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { modalDialogs } from "#ui/dialogs/DialogManager.ts";
import { Button } from "#ui/kit/input/Button.tsx";
import { StandardDialog } from "#ui/kit/overlay/StandardDialog.tsx";

const { callRoot } = LumaroIpcApp;
const translate = (key: string) => DaxelLumaroLocalization.translate(`DaxelLumaro:changes.${key}`);

/** Tells people once of a change that asks something of them. The texts of `change` say what. */
export async function announceWhatIsNew(change: string): Promise<void> {
  if (!(await callRoot.isWhatIsNewAnnounced(change))) showWhatIsNew(change);
}

function showWhatIsNew(change: string): void {
  // The change is marked on closing and not on opening, so a notice that was never closed appears
  // again the next time it is announced.
  const close = () => {
    modalDialogs.closeById(id);
    callRoot.markWhatIsNewAnnounced(change).catch(reportFailure);
  };
  const id = modalDialogs.open(
    <StandardDialog
      opened
      width={440}
      title={translate("title")}
      onClose={close}
      buttonCluster={
        <Button styleType="high-visibility" onClick={close}>
          {translate("close")}
        </Button>
      }
    >
      {translate(`${change}.description`)}
    </StandardDialog>,
  );
}
