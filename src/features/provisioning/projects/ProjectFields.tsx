/*
 * Draws the inputs for a project's data and holds none of it: values and errors come in, and each
 * edit goes out as a partial form that the owner merges and passes back. Flags and `isEdit` decide
 * which inputs appear and which are locked. Hiding an input doesn't clear its value, so whoever
 * sends the form has to look at the flags as well.
 */
import { useMemo } from "react";
import { getCountries } from "#features/provisioning/form/countries.ts";
import { dataCenters } from "#features/provisioning/form/dataCenters.ts";
import { ImageSelection } from "#features/provisioning/form/ImageSelection.tsx";
import { LabeledComboBox } from "#features/provisioning/form/LabeledComboBox.tsx";
import { TextField } from "#features/provisioning/form/TextField.tsx";
import { getTimeZones } from "#features/provisioning/form/timeZones.ts";
import { getProvisioningLocale, text } from "#features/provisioning/provisioningTexts.ts";
import { Checkbox } from "#ui/kit/input/Checkbox.tsx";
import type { ProjectForm, ProjectFormErrors, ProvisioningFeatureFlags } from "./projectForm.ts";

export interface ProjectFieldsProps {
  readonly form: ProjectForm;
  /**
   * Messages by field; a field without an entry is shown as valid.
   */
  readonly errors: ProjectFormErrors;
  readonly flags: ProvisioningFeatureFlags;
  /** Whether the project is there already: then its data centre stays. */
  readonly isEdit?: boolean;
  /**
   * Locks all inputs, for instance while a new project is being created.
   */
  readonly disabled?: boolean;
  /**
   * Gets just the changed fields. Their keys matter too: `NewProjectDialog` uses them to drop the
   * errors of those fields.
   */
  readonly onChange: (change: Partial<ProjectForm>) => void;
}

/** What a new project and a project's settings have in common. */
export function ProjectFields({ form, errors, flags, isEdit = false, disabled, onChange }: ProjectFieldsProps) {
  // The empty list of dependencies keeps the same options while the component is mounted, instead
  // of building the long list at each key press.
  const zones = useMemo(
    () => getTimeZones().map(({ timezone, description }) => ({ value: timezone, label: description })),
    [],
  );
  // Names are in the language that is set when the component mounts, or in English if there is
  // none. A later change of language doesn't reach this list.
  const countries = useMemo(
    () => getCountries(getProvisioningLocale() ?? "en").map(({ code, name }) => ({ value: code, label: name })),
    [],
  );
  // Called as a plain function and not used as a component. A component defined in here would be a
  // new type in each render, so React would replace the input and the focus would be lost while
  // typing. The field's name also picks its label, value and error.
  const renderText = (field: "name" | "number") => (
    <TextField
      fieldName={field}
      label={text(`daxelForm.${field}`)}
      required
      disabled={disabled}
      value={form[field]}
      error={errors[field]}
      onChange={(value) => onChange({ [field]: value })}
    />
  );
  // A flag that was never set is `undefined`; `false` in its place keeps the checkbox controlled
  // by the form from the start.
  const renderFlag = (field: "enableMediaIndexing" | "payForExternalUsers" | "isTemplate") => (
    <Checkbox
      label={text(`daxelForm.${field}`)}
      disabled={disabled}
      checked={form[field] ?? false}
      onChange={({ target }) => onChange({ [field]: target.checked })}
    />
  );
  // The data centre is locked by `isEdit` even when the other inputs are open. Whether a project
  // is a template can be set only once it exists, so that checkbox is left out for new ones.
  return (
    <>
      {renderText("name")}
      {renderText("number")}
      <LabeledComboBox
        fieldName="timezone"
        label={text("daxelForm.timezone")}
        required
        disabled={disabled}
        options={zones}
        value={form.timezone}
        onChange={(timezone) => onChange({ timezone })}
        status={errors.timezone ? "negative" : undefined}
        message={errors.timezone}
      />
      <LabeledComboBox
        fieldName="dataCenter"
        label={text("daxelForm.dataCenter")}
        disabled={disabled || isEdit}
        options={dataCenters.map((id) => ({ value: id as string, label: text(`dataCenters.${id}`) }))}
        value={form.dataCenter}
        onChange={(dataCenter) => onChange({ dataCenter })}
        message={text("daxelForm.dataCenterHint")}
      />
      {flags.showBillingCountry && (
        <LabeledComboBox
          fieldName="billingCountry"
          label={text("daxelForm.billingCountry")}
          disabled={disabled}
          options={countries}
          value={form.billingCountry}
          onChange={(billingCountry) => onChange({ billingCountry })}
          status={errors.billingCountry ? "negative" : undefined}
          message={errors.billingCountry}
        />
      )}
      <ImageSelection
        label={text("daxelForm.image")}
        image={form.image}
        imageHandler={(image) => onChange({ image })}
        isDisabled={disabled}
      />
      {flags.showEnableMediaIndexing && renderFlag("enableMediaIndexing")}
      {flags.showPayForExternalUser && renderFlag("payForExternalUsers")}
      {isEdit && renderFlag("isTemplate")}
    </>
  );
}
