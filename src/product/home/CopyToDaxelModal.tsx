/*
 * Asks for a project and a name, then copies a sample there and hands the project to the caller.
 * The form's state decides what is shown: fields stay locked while a copy runs, progress comes
 * from the copying code, and a failure unlocks the form for another try. The dialog doesn't close
 * itself after success; that is left to the caller.
 */
import { type FormEvent, useId, useState } from "react";
import { type Daxel, toDaxel } from "#clients/projects/DaxelRecord.ts";
import { LabeledComboBox } from "#features/provisioning/form/LabeledComboBox.tsx";
import { TextField } from "#features/provisioning/form/TextField.tsx";
import { useDaxels } from "#features/provisioning/queries/useQueries.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { type CopyProgress, copySampleToProject } from "#product/models/copySampleToProject.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { Alert } from "#ui/kit/frame/Alert.tsx";
import { Button } from "#ui/kit/input/Button.tsx";
import { StandardDialog } from "#ui/kit/overlay/StandardDialog.tsx";
import { ProgressLinear } from "#ui/kit/progress/ProgressBar.tsx";
import { text } from "./texts.ts";

export interface CopyToDaxelModalProps {
  readonly sampleName: string;
  readonly onClose: () => void;
  /**
   * Called once the copy has succeeded, with the project in the form that the app state uses.
   */
  readonly onCopied: (daxel: Daxel) => void;
}

/** Lets people copy the sample into one of their projects, where others can work with it too. */
export function CopyToDaxelModal({ sampleName, onClose, onCopied }: CopyToDaxelModalProps) {
  const { data: daxels = [], error } = useDaxels("Project");
  const chosenId = useAppState(({ daxel }) => daxel?.daxelId);
  // Starts with the project that is open in the app, if there is one. Later changes of the app
  // state don't move the choice made here.
  const [daxelId, setDaxelId] = useState(chosenId);
  // Passed as a function, so that the timestamp is taken once and doesn't change with each render.
  const [name, setName] = useState(() => generateName(sampleName));
  const [isCopying, setCopying] = useState(false);
  const [progress, setProgress] = useState<CopyProgress>();
  const [failure, setFailure] = useState<string>();
  // Ties the submit button to the form, as the button stands in the dialog's button cluster,
  // outside the form element.
  const formId = useId();
  // Undefined until the projects have loaded, and also when the chosen id isn't among them. Either
  // way copying stays blocked.
  const daxel = daxels.find(({ id }) => id === daxelId);
  const copy = async (event: FormEvent) => {
    event.preventDefault();
    // The button is merely marked with `aria-disabled`, which doesn't stop a click, and the Enter
    // key can submit too. This check is what prevents a second copy or one without a project or
    // name.
    if (isCopying || !daxel || !name.trim()) return;
    setCopying(true);
    setFailure(undefined);
    // Otherwise a new attempt that fails early would name the step which the last one had reached.
    setProgress(undefined);
    try {
      await copySampleToProject(daxel.id, name.trim(), setProgress);
      onCopied(toDaxel(daxel));
    } catch (caught) {
      // The progress is kept here, so the alert can add the step at which copying stopped, once it
      // was past the first. After success `isCopying` stays set, which keeps the form locked until
      // the caller closes it.
      setFailure(reportFailure(caught));
      setCopying(false);
    }
  };
  return (
    <StandardDialog
      opened
      width={440}
      title={text("copyToProject.title", { name: sampleName })}
      onClose={onClose}
      data-testid="copy-to-daxel-modal"
      buttonCluster={
        <>
          <Button onClick={onClose}>{text("createVarnix.buttons.cancel")}</Button>
          <Button
            type="submit"
            form={formId}
            styleType="high-visibility"
            aria-disabled={isCopying || !daxel || !name.trim() || undefined}
          >
            {text(isCopying ? "copyToProject.copying" : "copyToProject.copy")}
          </Button>
        </>
      }
    >
      <form id={formId} onSubmit={copy} noValidate style={{ display: "grid", gap: "0.75rem" }}>
        <LabeledComboBox
          fieldName="daxel"
          label={text("createVarnix.labels.project")}
          required
          disabled={isCopying}
          value={daxelId ?? null}
          options={daxels.map(({ id, displayName, number }) => ({ value: id, label: displayName, sublabel: number }))}
          onChange={setDaxelId}
          status={error ? "negative" : undefined}
          message={error ? text("projects.failed") : undefined}
        />
        <TextField
          fieldName="copyName"
          label={text("createVarnix.labels.name")}
          required
          disabled={isCopying}
          value={name}
          error={name.trim() ? undefined : text("editVarnix.nameRequired")}
          onChange={setName}
        />
        {isCopying && (
          <div role="status">
            <ProgressLinear aria-label={text("copyToProject.copying")} />
            {progress && text(progress.stepI18nKey)}
          </div>
        )}
        {failure !== undefined && (
          <Alert type="negative">
            {failure} {progress && progress.currentStep > 1 && text(progress.stepI18nKey)}
          </Alert>
        )}
      </form>
    </StandardDialog>
  );
}

/** Tells copies of one sample apart: "Sample building - 2026.03.05T14.07.09.123". */
function generateName(sampleName: string): string {
  // The time is in UTC, so it can differ from the clock on the wall. Hyphens, colons and dots all
  // become dots, and the milliseconds separate copies made within one second.
  const timestamp = new Date().toISOString().replace(/[:.-]/g, ".").replace("Z", "");
  return `${text("copyToProject.defaultCopyName", { sampleName })} - ${timestamp}`;
}
