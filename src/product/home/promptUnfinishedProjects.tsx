import { useProjectRuns } from "#features/provisioning/projects/projectRuns.ts";
import { modalDialogs } from "#ui/dialogs/DialogManager.ts";
import { Button } from "#ui/kit/input/Button.tsx";
import { StandardDialog } from "#ui/kit/overlay/StandardDialog.tsx";
import { text } from "./texts.ts";

const dialogId = "lumaro:unfinishedProject";

/**
 * Asks people who close the window whether to wait for a project of which this page still has something to send, such as its
 * picture. Resolves with whether the window may close: at once when nothing is missing any more.
 */
export async function promptUnfinishedProjects(): Promise<boolean> {
  const findUnfinished = () => useProjectRuns.getState().runs.find(({ isSending }) => isSending);
  const run = findUnfinished();
  if (!run) return true;
  const { promise, resolve } = Promise.withResolvers<boolean>();
  const stop = useProjectRuns.subscribe(() => findUnfinished() ?? resolve(true));
  const wait = () => resolve(false);
  modalDialogs.open(
    <StandardDialog
      opened
      role="alertdialog"
      width={440}
      title={text("closing.title", { name: run.name })}
      onClose={wait}
      buttonCluster={
        <>
          <Button onClick={() => resolve(true)}>{text("closing.close")}</Button>
          <Button styleType="high-visibility" onClick={wait} ref={(button) => button?.focus()}>
            {text("closing.wait")}
          </Button>
        </>
      }
    >
      {text("closing.detail")}
    </StandardDialog>,
    dialogId,
  );
  try {
    return await promise;
  } finally {
    stop();
    modalDialogs.closeById(dialogId);
  }
}
