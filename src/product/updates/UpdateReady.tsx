/*
 * Lists the updates planned for the next start and offers to restart into them. The same dialog is
 * used in two ways: the header button holds it in its own tree and opens it by state, while the
 * exported functions fetch the list anew and hand it to the dialog manager. Either way the restart
 * button closes the dialog and passes the kind of update on to the restart. The header's list is
 * read at mounting and again after each finished download.
 */
import { ArrowDownToLine } from "lucide-react";
import { useEffect, useState } from "react";
import { lumaroAppId, type PlannedAppUpdate } from "#common/host/AppUpdates.ts";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { modalDialogs } from "#ui/dialogs/DialogManager.ts";
import { createLineIcon } from "#ui/kit/icons/createIcon.tsx";
import { Button } from "#ui/kit/input/Button.tsx";
import { StandardDialog } from "#ui/kit/overlay/StandardDialog.tsx";
import { restartForUpdate, type UpdateType } from "./restartForUpdate.ts";
import "./UpdateReady.css";

const SvgUpdate = createLineIcon(ArrowDownToLine);
const { callRoot, rootProcessEvents } = LumaroIpcApp;
const translate = (key: string) => DaxelLumaroLocalization.translate(`DaxelLumaro:updateReady.${key}`);

/** Says in the header that the next start brings newer versions, and offers that start. */
export function UpdateReady() {
  const updates = usePlannedUpdates();
  const [isOpen, setOpen] = useState(false);
  // The hooks above have to run before this return, since React needs the same hooks in the same
  // order at every render.
  if (updates.length === 0) return null;
  return (
    <>
      <Button
        styleType="borderless"
        startIcon={<SvgUpdate fill="var(--dxu-accent)" />}
        aria-haspopup="dialog"
        onClick={() => setOpen(true)}
      >
        {translate("title")}
      </Button>
      <RestartDialog
        opened={isOpen}
        title={translate("title")}
        detail={translate("detail")}
        updates={updates}
        onClose={() => setOpen(false)}
      />
    </>
  );
}

/** Offers the restart to somebody who has asked for updates. Returns false when none is ready. */
export async function offerReadyUpdates(): Promise<boolean> {
  const updates = await callRoot.getPlannedAppUpdates();
  if (updates.length > 0) openRestartDialog(translate("title"), translate("detail"), updates);
  return updates.length > 0;
}

/** Asks people to restart, wherever they are: the marketplace has withdrawn the version of an app that they run. */
export async function offerDowngrade(): Promise<void> {
  const updates = await callRoot.getPlannedAppUpdates();
  openRestartDialog(translate("withdrawn.title"), translate("withdrawn.detail"), updates);
}

/** Offers the restart into an update of the host or of its apps, whether one is ready or not: for end-to-end tests. */
export async function openUpdateDialog(updateType: UpdateType): Promise<void> {
  // Each update is judged by itself, as a list of one. The type is handed on as well, because an
  // empty list would be taken for "app" even when "lumaro" was asked for.
  const updates = (await callRoot.getPlannedAppUpdates()).filter((update) => getUpdateType([update]) === updateType);
  openRestartDialog(translate("title"), translate("detail"), updates, updateType);
}

function openRestartDialog(
  title: string,
  detail: string,
  updates: readonly PlannedAppUpdate[],
  updateType?: UpdateType,
): void {
  // This can name the id ahead of its declaration because it runs only once the dialog is open and
  // somebody closes it.
  const close = () => modalDialogs.closeById(id);
  const id = modalDialogs.open(<RestartDialog opened {...{ title, detail, updates, updateType }} onClose={close} />);
}

/**
 * One update of the host decides for the whole list: the host with two apps gives "lumaro", two
 * apps alone give "app", and so does an empty list.
 */
function getUpdateType(updates: readonly PlannedAppUpdate[]): UpdateType {
  return updates.some(({ appId }) => appId === lumaroAppId) ? "lumaro" : "app";
}

interface RestartDialogProps {
  readonly opened: boolean;
  readonly title: string;
  readonly detail: string;
  readonly updates: readonly PlannedAppUpdate[];
  /** The type to show; that of the updates unless given. */
  readonly updateType?: UpdateType;
  onClose(): void;
}

/**
 * Callers may pass updateType as undefined: the default applies then too, and is worked out from
 * the updates.
 */
function RestartDialog({
  opened,
  title,
  detail,
  updates,
  updateType = getUpdateType(updates),
  onClose,
}: RestartDialogProps) {
  // The dialog is closed before the restart asks the apps whether they may close. Nothing has to
  // be caught here, since the restart handles its own errors.
  const restart = () => {
    onClose();
    void restartForUpdate(updateType);
  };
  return (
    <StandardDialog
      opened={opened}
      width={440}
      title={title}
      onClose={onClose}
      buttonCluster={
        <>
          <Button onClick={onClose}>{translate("later")}</Button>
          <Button styleType="high-visibility" onClick={restart}>
            {translate("restart")}
          </Button>
        </>
      }
    >
      {detail}
      <ul className="planned-updates">
        {updates.map(({ appId, appName, installedVersion, newVersion, newDisplayVersion, releaseNotesUrl }) => (
          <li key={appId}>
            <strong>{appName}</strong> {installedVersion && `${installedVersion} → `}
            {newDisplayVersion ?? newVersion}
            {releaseNotesUrl && (
              <a className="dxu-anchor" href={releaseNotesUrl} target="_blank" rel="noreferrer">
                {translate("whatsNew")}
              </a>
            )}
          </li>
        ))}
      </ul>
    </StandardDialog>
  );
}

function usePlannedUpdates(): readonly PlannedAppUpdate[] {
  const [updates, setUpdates] = useState<readonly PlannedAppUpdate[]>([]);
  useEffect(() => {
    const read = () => callRoot.getPlannedAppUpdates().then(setUpdates, reportFailure);
    void read();
    // What onUpdate returns serves as the effect's cleanup, so the listener goes when the
    // component does. States other than a finished download don't cause a new read.
    return rootProcessEvents.onUpdate((state) => {
      if (state === "update-downloaded") void read();
    });
  }, []);
  return updates;
}
