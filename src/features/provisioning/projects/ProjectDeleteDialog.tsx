import { useState } from "react";
import { LogCategory } from "#common/host/LogCategory.ts";
import { Logger } from "#core/logging/Logger.ts";
import { text, textAbout } from "#features/provisioning/provisioningTexts.ts";
import { Alert } from "#ui/kit/frame/Alert.tsx";
import { Button } from "#ui/kit/input/Button.tsx";
import { StandardDialog } from "#ui/kit/overlay/StandardDialog.tsx";
import { getReason } from "./describeRefusal.ts";

export interface ProjectDeleteDialogProps {
  readonly name: string;
  /** "Asset", for example. */
  readonly subClass: string | undefined;
  /** `undefined` while it isn't known. */
  readonly modelCount: number | undefined;
  /** How many elements were changed on this computer and never sent. */
  readonly unsentCount: number;
  readonly onClose: () => void;
  /** Deletes the project. The dialog stays, with the reason, when that fails. */
  readonly onPrimaryClick: () => Promise<void>;
}

/** Asks whether a project is really to be deleted, and says what goes with it. */
export function ProjectDeleteDialog({
  name,
  subClass,
  modelCount,
  unsentCount,
  onClose,
  onPrimaryClick,
}: ProjectDeleteDialogProps) {
  const [isDeleting, setDeleting] = useState(false);
  const [failure, setFailure] = useState<string>();
  const remove = async () => {
    if (isDeleting) return;
    setDeleting(true);
    try {
      await onPrimaryClick();
    } catch (error) {
      Logger.logError(LogCategory.Frontend, error);
      setFailure(textAbout(subClass, "deleteProject.failed", { reason: getReason(error) }));
      setDeleting(false);
    }
  };
  return (
    <StandardDialog
      opened
      role="alertdialog"
      width="28rem"
      title={text("deleteProject.deleteConfirmationTitle", { name })}
      onClose={onClose}
      data-testid="daxel-delete-project-modal"
      buttonCluster={
        <>
          <Button onClick={onClose} ref={focus}>
            {text("common.cancel")}
          </Button>
          <Button styleType="high-visibility" aria-disabled={isDeleting || undefined} onClick={remove}>
            {textAbout(subClass, "deleteProject.yesDelete")}
          </Button>
        </>
      }
    >
      {modelCount !== undefined && <p>{text("deleteProject.models", { count: modelCount })}</p>}
      {/* Copies without such changes aren't listed any more. */}
      {unsentCount > 0 && (
        <Alert type="warning">
          {text("deleteProject.unsent", { count: unsentCount })} {text("deleteProject.localCopies")}
        </Alert>
      )}
      <p>{text("delete.deleteConfirmation")}</p>
      {failure !== undefined && <Alert type="negative">{failure}</Alert>}
    </StandardDialog>
  );
}

/** Enter must not delete anything. */
function focus(button: HTMLButtonElement | null): void {
  button?.focus();
}
