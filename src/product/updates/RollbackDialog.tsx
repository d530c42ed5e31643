/*
 * Asks which earlier version of the host to go back to and why, then ends the host to start that
 * version. The dialog keeps the choice, the reason, a busy flag and the last failure as its own
 * state. Confirming first asks whether the host may close, then logs the choice and posts
 * telemetry, and last of all calls the root process. A refusal or a failure leaves the dialog
 * open, so that people can try again.
 */
import { useId, useState } from "react";
import { getHostBridge } from "#common/host/HostBridge.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { checkEventReady } from "#product/state/applicationEvents.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { modalDialogs } from "#ui/dialogs/DialogManager.ts";
import { Button } from "#ui/kit/input/Button.tsx";
import { Textarea } from "#ui/kit/input/Input.tsx";
import { LabelledSelectField } from "#ui/kit/input/LabelledSelect.tsx";
import { StatusMessage } from "#ui/kit/input/StatusMessage.tsx";
import { StandardDialog } from "#ui/kit/overlay/StandardDialog.tsx";
import "./RollbackDialog.css";

const { callRoot } = LumaroIpcApp;
/**
 * Opening and closing share this id, so closing needs nothing that the opening call returned.
 */
const dialogId = "lumaro:rollback";
const translate = (key: string, values?: object) =>
  DaxelLumaroLocalization.translate(`DaxelLumaro:rollback.${key}`, { ...values });

/** Lets people go back to one of these versions of the host. */
export function openRollbackDialog(versions: readonly string[]): void {
  modalDialogs.open(<RollbackDialog versions={versions} />, dialogId);
}

function RollbackDialog({ versions }: { readonly versions: readonly string[] }) {
  // The first version in the list is preselected, and an empty list makes this the empty string
  // instead of undefined.
  const [version = "", setVersion] = useState<string | undefined>(versions[0]);
  const [reason, setReason] = useState("");
  const [isLeaving, setLeaving] = useState(false);
  const [failure, setFailure] = useState<string>();
  const installed = getHostBridge()._rootProcess.initOptions.versions.lumaro;
  const reasonId = useId();
  const close = () => modalDialogs.closeById(dialogId);
  const goBack = async () => {
    setLeaving(true);
    setFailure(undefined);
    try {
      // Success returns with the button still disabled, as the host is about to end; a refusal or
      // an error goes on to the last line, which enables it again.
      if (await startRollback(version, reason.trim())) return;
    } catch (error) {
      setFailure(reportFailure(error));
    }
    setLeaving(false);
  };
  return (
    <StandardDialog
      opened
      width={440}
      title={translate("title", { version })}
      onClose={close}
      buttonCluster={
        <>
          <Button onClick={close}>{translate("cancel")}</Button>
          <Button styleType="high-visibility" disabled={isLeaving} onClick={() => void goBack()}>
            {translate("goBack", { version })}
          </Button>
        </>
      }
    >
      <div className="rollback">
        <p>{translate("detail", { installed })}</p>
        {versions.length > 1 && (
          <LabelledSelectField
            label={translate("version")}
            options={versions.map((value) => ({ value, label: value }))}
            value={version}
            onChange={setVersion}
          />
        )}
        <label htmlFor={reasonId}>{translate("reason")}</label>
        <Textarea id={reasonId} rows={2} value={reason} onChange={({ target }) => setReason(target.value)} />
        {failure && <StatusMessage status="negative">{failure}</StatusMessage>}
      </div>
    </StandardDialog>
  );
}

/** Ends the host, to start the earlier version. Returns false if an app refuses because of unsaved work. */
async function startRollback(rollbackVersion: string, reason: string): Promise<boolean> {
  // This comes before everything else, so a refusal leaves no log entry and no telemetry of a
  // rollback that never began.
  if (!(await checkEventReady("close"))) return false;
  Logger.logInfo(LogCategory.Frontend, `User choose to rollback to version ${rollbackVersion}`, { reason });
  // Posted without waiting for the answer, and ahead of the call that ends the host.
  postRollback(rollbackVersion, reason);
  await callRoot.rollback(rollbackVersion);
  return true;
}

/**
 * When the state holds no user, fixed texts such as "unknown user" take the place of the id and
 * the organization.
 */
function postRollback(rollbackVersion: string, reason: string): void {
  const { appConfig, versions, isDevModeEnabled, isPrerelease } = getHostBridge()._rootProcess.initOptions;
  const { user } = useAppState.getState();
  const additionalProperties = {
    appId: appConfig?.appId,
    installedVersion: versions.lumaro,
    rollbackVersion,
    buildId: versions.lumaroBuild,
    devMode: isDevModeEnabled,
    prerelease: isPrerelease,
    reason,
    userId: user?.id ?? "unknown user",
    organization: user?.organizationName ?? "unknown organization",
  };
  // The promise isn't returned, so its rejection has to be caught here; it is only logged, and the
  // rollback goes on regardless.
  callRoot.postTelemetry({ eventName: "DaxelLumaro.Rollback", additionalProperties }).catch((error: unknown) => {
    const message = `Unable to track telemetry: ${CorvaneError.getErrorMessage(error)}`;
    Logger.logError(LogCategory.Frontend, message);
  });
}
