import { useEffect, useState } from "react";
import type { NetworkReport } from "#common/host/NetworkReport.ts";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { modalDialogs } from "#ui/dialogs/DialogManager.ts";
import { saveFile } from "#ui/kit/foundation/saveFile.ts";
import { Button } from "#ui/kit/input/Button.tsx";
import { StatusMessage } from "#ui/kit/input/StatusMessage.tsx";
import { StandardDialog } from "#ui/kit/overlay/StandardDialog.tsx";
import { ProgressLinear } from "#ui/kit/progress/ProgressBar.tsx";
import "./NetworkReport.css";

const dialogId = "lumaro:networkReport";
const translate = (key: string) => DaxelLumaroLocalization.translate(`DaxelLumaro:networkReport.${key}`);
const close = () => modalDialogs.closeById(dialogId);

/** Tests which hosts can be reached, and shows what keeps them away. */
export function openNetworkReport(): void {
  modalDialogs.open(<NetworkReportDialog />, dialogId);
}

function NetworkReportDialog() {
  const [report, setReport] = useState<NetworkReport>();
  const [failure, setFailure] = useState<string>();
  useEffect(() => {
    LumaroIpcApp.callRoot.getNetworkReport().then(setReport, (error: unknown) => setFailure(reportFailure(error)));
  }, []);
  return (
    <StandardDialog
      opened
      width={560}
      title={translate("title")}
      onClose={close}
      buttonCluster={
        <>
          <Button disabled={!report} onClick={() => report && downloadReport(report)}>
            {translate("save")}
          </Button>
          <Button styleType="high-visibility" onClick={close}>
            {translate("close")}
          </Button>
        </>
      }
    >
      {failure && <StatusMessage status="negative">{failure}</StatusMessage>}
      {!report && !failure && <ProgressLinear labels={[translate("testing")]} />}
      {report && (
        <ul className="network-report">
          {report.domains.map(({ host, issue }) => (
            <li key={host}>
              <strong>{host}</strong>
              <StatusMessage status={issue ? "negative" : "positive"}>{issue ?? translate("reached")}</StatusMessage>
            </li>
          ))}
        </ul>
      )}
    </StandardDialog>
  );
}

/** Saves the report as a text file with the browser's own dialog. */
export function downloadReport(report: NetworkReport): void {
  saveFile(`network-diagnostics-${report.generatedAt.replaceAll(":", "-")}.txt`, formatReportForExport(report));
}

function formatReportForExport({ text }: NetworkReport): string {
  return `${text}\n`;
}
