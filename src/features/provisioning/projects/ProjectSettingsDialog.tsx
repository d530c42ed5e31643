/*
 * Loads a project with its boundary and coordinate system, and shows one form for them once all
 * three have arrived. The form starts as a snapshot of what was loaded, and edits replace it with
 * new objects, so that comparing the two tells whether there is something to save. Saving
 * validates the form, hands both snapshot and form to saveProject, waits for onSaved and then goes
 * on to the next step. Drawing a boundary or following a copy of template parts takes the same
 * path when something has changed. Closing the dialog is left to its owner.
 */
import { type ReactNode, useEffect, useId, useMemo, useRef, useState } from "react";
import { isNotFound } from "#clients/request/CorvaneRequestError.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import { Logger } from "#core/logging/Logger.ts";
import { confirmLoss } from "#features/provisioning/confirmLoss.ts";
import { CoordinateSystemField } from "#features/provisioning/form/CoordinateSystemField.tsx";
import { LabeledComboBox } from "#features/provisioning/form/LabeledComboBox.tsx";
import { PlaceFields } from "#features/provisioning/form/PlaceFields.tsx";
import { PlacePicture } from "#features/provisioning/form/PlacePicture.tsx";
import { text, textAbout } from "#features/provisioning/provisioningTexts.ts";
import {
  useDaxel,
  useDaxels,
  useProjectBoundary,
  useProvisioning,
  useSelectedCrs,
} from "#features/provisioning/queries/useQueries.ts";
import { Alert } from "#ui/kit/frame/Alert.tsx";
import { Button } from "#ui/kit/input/Button.tsx";
import { StandardDialog } from "#ui/kit/overlay/StandardDialog.tsx";
import { Spinner } from "#ui/kit/progress/ProgressBar.tsx";
import { describeRefusal, getReason } from "./describeRefusal.ts";
import { ProjectFields } from "./ProjectFields.tsx";
import {
  daxelToForm,
  type LoadedProject,
  type ProjectForm,
  type ProjectFormErrors,
  type ProvisioningFeatureFlags,
  validateForm,
} from "./projectForm.ts";
import type { ProjectRun } from "./projectRuns.ts";
import { saveProject } from "./saveProject.ts";
import { TemplateParts } from "./TemplateParts.tsx";
import { useFocusOnError } from "./useFocusOnError.ts";

/**
 * The dialog is rendered as opened throughout, so it disappears when its owner stops rendering it
 * in answer to one of these callbacks.
 */
export interface ProjectSettingsDialogProps {
  readonly daxelId: string;
  readonly flags: ProvisioningFeatureFlags;
  /** Why nothing can be changed. */
  readonly readOnly?: "offline" | "readOnly";
  /**
   * Called after a successful save as well as when people leave without saving.
   */
  readonly onClose: () => void;
  /** People go on once it has resolved. */
  readonly onSaved: () => Promise<void>;
  /**
   * Called straight from the button: nothing typed is saved and no question is asked here before
   * it.
   */
  readonly onDelete: () => void;
  /** Called when somebody else has deleted the project. */
  readonly onGone: () => void;
  /** Leads to where boundaries are drawn. */
  readonly onDrawBoundary: () => void;
  /** Called with a project that gets parts of a template. */
  readonly onCopying: (projectId: string) => void;
  /** Called once nothing more is copied. */
  readonly onCopied: (run: ProjectRun) => void;
}

/** Lets people change a project's name, picture and place, and delete it. */
export function ProjectSettingsDialog(props: ProjectSettingsDialogProps) {
  const { daxelId, onClose, onGone } = props;
  const queries = [useDaxel(daxelId), useProjectBoundary(daxelId), useSelectedCrs(daxelId)] as const;
  // The order has to match the hooks above; "as const" keeps them a tuple, so that each result has
  // its own type of data.
  const [{ data: project, error }, { data: boundary }, { data: selectedCrs }] = queries;
  // Looks at the error of the project alone. A boundary or coordinate system that isn't found
  // counts as a failure to load instead.
  const isGone = isNotFound(error);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is told once
  useEffect(() => {
    // Depends on isGone and not on the callback, so a new onGone at the next render doesn't report
    // the same loss again.
    if (isGone) onGone();
  }, [isGone]);
  // null is an answer here: the project has no boundary or no coordinate system. Testing for
  // undefined lets such a project through, where a test for truth would leave the spinner turning
  // for good.
  if (project && boundary !== undefined && selectedCrs !== undefined)
    return <Settings {...props} loaded={{ project, boundary, selectedCrs }} />;
  // A deleted project isn't offered a retry; the spinner stays until the owner has reacted to
  // onGone.
  const hasFailed = !isGone && queries.some((query) => query.error);
  return (
    <StandardDialog opened width="58rem" title={text("settings.title")} onClose={onClose}>
      {hasFailed ? (
        <Alert type="negative">
          {text("settings.loadFailed")}{" "}
          <Button size="small" onClick={() => queries.map((query) => query.error && query.refetch())}>
            {text("common.retry")}
          </Button>
        </Alert>
      ) : (
        <Spinner />
      )}
    </StandardDialog>
  );
}

/**
 * Mounted once everything is loaded, because its state takes its first values from the loaded data
 * and doesn't follow that data later.
 */
function Settings({
  loaded,
  daxelId,
  flags,
  readOnly,
  onClose,
  onSaved,
  onDelete,
  onGone,
  onDrawBoundary,
  onCopying,
  onCopied,
}: ProjectSettingsDialogProps & { readonly loaded: LoadedProject }) {
  const services = useProvisioning();
  const { data: organizations = [] } = useDaxels("Account");
  // What others change meanwhile doesn't take away what is typed.
  const [before] = useState(() => daxelToForm(loaded));
  // Starts as the very same object as the snapshot, which the comparison for isChanged relies on.
  const [form, setForm] = useState(before);
  const [errors, setErrors] = useState<ProjectFormErrors>({});
  // PlaceFields reports this on its own. A position that isn't valid stops a save even when
  // validateForm finds nothing missing.
  const [isPositionValid, setPositionValid] = useState(true);
  // Holds the failures that can't be shown at a single field.
  const [failure, setFailure] = useState<string>();
  const [isSaving, setSaving] = useState(false);
  // The save button stands outside the form element, among the buttons of the dialog; this id ties
  // it to the form so that it can submit it.
  const formId = useId();
  const element = useRef<HTMLFormElement>(null);
  const focusError = useFocusOnError(element);
  const disabled = isSaving || readOnly !== undefined;
  // Merges into the latest state, so two changes in a row don't undo each other. Errors go by the
  // keys of the change, even where the new value is undefined: a change of latitude and longitude
  // clears the errors of both and leaves one at the name.
  const change = (changed: Partial<ProjectForm>) => {
    setForm((current) => ({ ...current, ...changed }));
    setErrors((current) => Object.fromEntries(Object.entries(current).filter(([field]) => !(field in changed))));
  };
  // Compares identity, not content. Typing a letter and deleting it again still counts as a
  // change.
  const isChanged = form !== before;
  /** Calls `goOn` once all is saved. */
  const save = async (goOn: () => void) => {
    // While saving, the submit button is marked with aria-disabled but can still submit, so a
    // second press has to be stopped here.
    if (disabled) return;
    setFailure(undefined);
    // The snapshot lets a project that was loaded without a number stay without one, while a name
    // of nothing but spaces is refused if there was a name before.
    const missing = validateForm(form, before);
    setErrors(missing);
    if (Object.keys(missing).length > 0 || !isPositionValid) {
      focusError();
      return;
    }
    setSaving(true);
    try {
      await saveProject(services, daxelId, before, form);
      // Waited for before going on, so that the next step begins after the owner has finished its
      // part. If this or the save fails, goOn isn't called.
      await onSaved();
      goOn();
    } catch (error) {
      Logger.logError(LogCategory.Frontend, error);
      // Somebody deleted the project in the meantime. There is nothing left to correct, so the
      // form stays disabled and the owner takes over.
      if (isNotFound(error)) {
        onGone();
        return;
      }
      const refused = describeRefusal(error);
      // Puts the refusal at the fields it names. A conflict (409) about displayName becomes an
      // error at "name" that says it is taken; an error without details gives an empty object, and
      // the general alert appears instead.
      setErrors(refused);
      if (Object.keys(refused).length === 0) setFailure(text("settings.saveFailed", { reason: getReason(error) }));
      // Saving disables the fields, and a disabled control can't take the focus, so this comes
      // before focusError. After a success the flag stays set, which keeps the form locked until
      // the dialog is gone.
      setSaving(false);
      focusError();
    }
  };
  /** Leads people on from here, with what they have typed. */
  const leaveTo = (goOn: () => void) => (isChanged ? void save(goOn) : goOn());
  // A key that was pressed by mistake costs nobody what they have typed.
  const leave = async () => {
    // Asks only if something has changed and no save is under way; during a save the dialog closes
    // at once. The cancel button calls onClose directly and doesn't pass through here.
    if (!isChanged || isSaving || (await confirmLoss(text("common.confirmLoss")))) onClose();
  };
  const { location, latitude, longitude, boundary } = form;
  // Needs both numbers, and compares with undefined so that 0, on the equator or the prime
  // meridian, remains a position. The memo keeps the same object while neither number changes.
  const position = useMemo(
    () => (latitude === undefined || longitude === undefined ? undefined : { latitude, longitude }),
    [latitude, longitude],
  );
  const places = useMemo(() => position && [position], [position]);
  const corners = new Set(boundary?.coordinates.map(String)).size;
  return (
    <StandardDialog
      opened
      width="58rem"
      title={textAbout(form.subClass, "settings.title")}
      onClose={leave}
      buttonCluster={
        <>
          <Button styleType="borderless" className="zpv-delete" disabled={disabled} onClick={onDelete}>
            {textAbout(form.subClass, "deleteProject.action")}
          </Button>
          <Button onClick={onClose}>{text(readOnly ? "common.close" : "common.cancel")}</Button>
          {!readOnly && (
            <Button type="submit" form={formId} styleType="high-visibility" aria-disabled={isSaving || undefined}>
              {text(isSaving ? "settings.saving" : "settings.save")}
            </Button>
          )}
        </>
      }
    >
      {readOnly && <Alert>{text(`settings.${readOnly}`)}</Alert>}
      <form
        ref={element}
        id={formId}
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load a page.
          event.preventDefault();
          void save(onClose);
        }}
        noValidate
        className="zpv-halves"
      >
        <Section heading={textAbout(form.subClass, "settings.about")}>
          <ProjectFields form={form} errors={errors} flags={flags} isEdit disabled={disabled} onChange={change} />
          {organizations.length > 1 && (
            <LabeledComboBox
              fieldName="parentId"
              label={text("daxelForm.organisation")}
              disabled={disabled}
              value={form.parentId ?? null}
              options={organizations.map(({ id, displayName }) => ({ value: id, label: displayName }))}
              onChange={(parentId) => change({ parentId })}
            />
          )}
        </Section>
        <div>
          <Section heading={text("settings.place")}>
            <PlaceFields
              value={{ name: location, location: position }}
              disabled={disabled}
              onValidated={setPositionValid}
              onChange={({ name, location: point }) =>
                change({ location: name, latitude: point?.latitude, longitude: point?.longitude })
              }
            />
            <PlacePicture coordinates={boundary?.coordinates ?? places} />
            <CoordinateSystemField
              value={form.selectedCrs}
              disabled={disabled}
              range={position && { low: toXY(position), high: toXY(position) }}
              onChange={(selectedCrs) => change({ selectedCrs })}
            />
            <div>
              <div className="zpv-label">{text("boundarySelection.boundary")}</div>
              <div className="zpv-row">
                <span className="zpv-hint">
                  {text(boundary ? "boundarySelection.corners" : "boundarySelection.none", { count: corners })}
                </span>
                <Button size="small" disabled={disabled} onClick={() => leaveTo(onDrawBoundary)}>
                  {text("boundarySelection.edit")}
                </Button>
                {boundary && (
                  <Button
                    size="small"
                    styleType="borderless"
                    disabled={disabled}
                    aria-label={text("boundarySelection.remove")}
                    onClick={() => change({ boundary: undefined })}
                  >
                    {text("common.remove")}
                  </Button>
                )}
              </div>
            </div>
          </Section>
          <Section heading={text("settings.template")}>
            <TemplateParts
              project={loaded.project}
              flags={flags}
              disabled={disabled}
              onCopying={(id) => leaveTo(() => onCopying(id))}
              onCopied={onCopied}
            />
          </Section>
        </div>
        {failure !== undefined && (
          <Alert type="negative" className="zpv-wide">
            {failure}
          </Alert>
        )}
      </form>
    </StandardDialog>
  );
}

/**
 * Names the section by its heading for assistive technology. Each instance gets an id of its own,
 * so several can stand in one dialog.
 */
function Section({ heading, children }: { readonly heading: string; readonly children: ReactNode }) {
  const id = useId();
  return (
    <section aria-labelledby={id}>
      <h3 id={id}>{heading}</h3>
      {children}
    </section>
  );
}

/**
 * Longitude runs east and becomes x, latitude runs north and becomes y: longitude 5 and latitude
 * 52 give x 5 and y 52. Swapping them would move the point elsewhere on the map.
 */
function toXY({ longitude: x, latitude: y }: { readonly longitude: number; readonly latitude: number }) {
  return { x, y };
}
