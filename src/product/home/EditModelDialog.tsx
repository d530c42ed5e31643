/*
 * Opens a modal dialog under a fixed id and edits a model's name and description in it. Saving
 * checks the values, sends them if they differ from the record's, refreshes the list and closes
 * the dialog. Whatever fails becomes a list of issues, shown beside the field concerned or in an
 * alert below, and the dialog stays open with what was typed.
 */
import { type FormEvent, useId, useState } from "react";
import type { VarnixRecord } from "#clients/models/hubRecords.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { getCloudClients } from "#product/account/cloudClients.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import {
  checkVarnixProps,
  updateVarnix,
  ValidationError,
  type ValidationIssue,
  type VarnixUpdateProps,
} from "#product/models/updateVarnix.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { Alert } from "#ui/kit/frame/Alert.tsx";
import { Button } from "#ui/kit/input/Button.tsx";
import { Input, Textarea } from "#ui/kit/input/Input.tsx";
import { InputGrid, Label } from "#ui/kit/input/InputGrid.tsx";
import { StatusMessage } from "#ui/kit/input/StatusMessage.tsx";
import { StandardDialog } from "#ui/kit/overlay/StandardDialog.tsx";
import { varnixList } from "./lists.ts";
import { text } from "./texts.ts";

const dialogId = "lumaro:editModel";
/**
 * Works by the id, so the cancel button, the dialog's own closing and a finished save can share
 * it.
 */
const close = () => UiFramework.dialogs.modal.closeById(dialogId);

/** Lets people change the name and the description of a model. */
export function openEditModelDialog(varnix: VarnixRecord): void {
  UiFramework.dialogs.modal.open(<EditModelDialog varnix={varnix} />, dialogId);
}

/** Opens the dialog by the id of a shared model: for end-to-end tests. */
export async function openEditVarnixModal(varnixId: string): Promise<void> {
  const { hub } = expectDefined(getCloudClients(), "This build has no cloud services");
  openEditModelDialog(await hub.varnixs.getSingle({ varnixId }));
}

function EditModelDialog({ varnix }: { readonly varnix: VarnixRecord }) {
  // A missing description counts as an empty one, so leaving the field empty isn't taken for a
  // change.
  const before = { name: varnix.name, description: varnix.description ?? "" };
  const [values, setValues] = useState<VarnixUpdateProps>(before);
  const [issues, setIssues] = useState<readonly ValidationIssue[]>([]);
  const [isSaving, setSaving] = useState(false);
  const form = useId();
  const save = async (event: FormEvent) => {
    event.preventDefault();
    // `aria-disabled` on the button doesn't stop a submit, so a second one during a save has to
    // end here.
    if (isSaving) return;
    setSaving(true);
    setIssues([]);
    try {
      const checked = checkVarnixProps(values, text);
      // Compares the checked values, which are also the ones sent. If both are as before, no
      // request is made and the dialog just closes.
      if (checked.name !== before.name || checked.description !== before.description) {
        await updateVarnix(varnix.id, checked);
        // Not awaited: the dialog closes without waiting for the list to load again.
        void varnixList.refresh();
      }
      close();
    } catch (error) {
      // Validation issues name their field. Any other error becomes one issue without a target,
      // which puts it in the alert.
      if (error instanceof ValidationError) setIssues(error.issues);
      else setIssues([{ message: `${text("editVarnix.saveError")} ${reportFailure(error)}` }]);
    } finally {
      setSaving(false);
    }
  };
  // Called as a function rather than used as a component. A component defined in here would be a
  // new type on each render, so the input would be mounted anew and lose focus while people type.
  // If a field has several issues, the first is shown.
  const renderField = (name: keyof VarnixUpdateProps, Field: typeof Input | typeof Textarea) => {
    const message = issues.find(({ target }) => target === name)?.message;
    return (
      <InputGrid>
        <Label>{text(`editVarnix.${name}`)}</Label>
        <Field
          value={values[name]}
          aria-invalid={message !== undefined || undefined}
          onChange={({ target }: { readonly target: { readonly value: string } }) =>
            setValues({ ...values, [name]: target.value })
          }
        />
        {message !== undefined && <StatusMessage status="negative">{message}</StatusMessage>}
      </InputGrid>
    );
  };
  // Takes in the issues without a target too, so that none goes unseen. One with the target "name"
  // stands below that field instead.
  const others = issues.filter(({ target }) => target !== "name" && target !== "description");
  return (
    <StandardDialog
      opened
      width={440}
      title={text("editVarnix.title")}
      onClose={close}
      buttonCluster={
        <>
          <Button onClick={close}>{text("signingIn.cancel")}</Button>
          <Button type="submit" form={form} styleType="high-visibility" aria-disabled={isSaving || undefined}>
            {text("editVarnix.save")}
          </Button>
        </>
      }
    >
      <form id={form} onSubmit={save} style={{ display: "grid", gap: "0.75rem" }}>
        {renderField("name", Input)}
        {renderField("description", Textarea)}
        {others.length > 0 && <Alert type="negative">{others.map(({ message }) => message).join(" ")}</Alert>}
      </form>
    </StandardDialog>
  );
}
