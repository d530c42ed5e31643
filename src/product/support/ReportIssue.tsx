import { useState } from "react";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { modalDialogs } from "#ui/dialogs/DialogManager.ts";
import { Button } from "#ui/kit/input/Button.tsx";
import { Checkbox } from "#ui/kit/input/Checkbox.tsx";
import { StandardDialog } from "#ui/kit/overlay/StandardDialog.tsx";

const { callRoot } = LumaroIpcApp;
const dialogId = "lumaro:reportIssue";
const translate = (key: string) => DaxelLumaroLocalization.translate(`DaxelLumaro:reportIssue.${key}`);

/** Lets people save what support needs to know. */
export function openReportIssue(): void {
  modalDialogs.open(<ReportIssue />, dialogId);
}

/** Makes the root write the archive where people want it, and shows where it is. Never rejects. */
export async function collectLogFiles(): Promise<void> {
  const show = (priority: OutputMessagePriority, message: string) =>
    VarnixApp.notifications.outputMessage(new NotifyMessageDetails(priority, message));
  try {
    const { canceled, filePath } = await callRoot.collectLogs();
    if (!canceled) show(OutputMessagePriority.Success, `${translate("logsSaved")} ${filePath}`);
  } catch (error) {
    reportFailure(error);
    show(OutputMessagePriority.Error, translate("errorSavingLogs"));
  }
}

function ReportIssue() {
  const [pictures, setPictures] = useState<readonly string[]>([]);
  const [hasPictures, setHasPictures] = useState(false);
  const choosePictures = async (isChecked: boolean) => {
    setHasPictures(isChecked);
    if (isChecked) {
      const { filePaths } = await callRoot.selectScreenshotsForLogs();
      setPictures(filePaths);
      setHasPictures(filePaths.length > 0);
    } else {
      await callRoot.clearScreenshotsForLogs();
      setPictures([]);
    }
  };
  const close = () => modalDialogs.closeById(dialogId);
  const cancel = () => {
    close();
    callRoot.clearScreenshotsForLogs().catch(reportFailure);
  };
  return (
    <StandardDialog
      opened
      width={480}
      title={translate("title")}
      onClose={cancel}
      buttonCluster={
        <>
          <Button onClick={cancel}>{translate("cancel")}</Button>
          <Button
            styleType="high-visibility"
            onClick={() => {
              close();
              void collectLogFiles();
            }}
          >
            {translate("save")}
          </Button>
        </>
      }
    >
      <p>{translate("detail")}</p>
      <Checkbox
        label={translate("pictures")}
        checked={hasPictures}
        onChange={({ target }) => {
          choosePictures(target.checked).catch((error: unknown) => {
            reportFailure(error);
            setHasPictures(false);
          });
        }}
      />
      {pictures.map((path) => (
        <div key={path}>{path.split(/[\\/]/).at(-1)}</div>
      ))}
    </StandardDialog>
  );
}
