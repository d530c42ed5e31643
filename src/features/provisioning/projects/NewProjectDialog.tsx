/*
 * Collects the fields and the template of a new project, checks them, asks the service to begin
 * and hands everything that is left to a run. That run gets the image upload, media indexing and
 * the caller's extra steps as functions, so they don't depend on the dialog staying open. Errors
 * go two ways: those that belong to a field are shown there, the others in an alert below the
 * form. After a failure the form is open again with all that was typed.
 */
import { type FormEvent, useId, useRef, useState } from "react";
import { CorvaneRequestError } from "#clients/request/CorvaneRequestError.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import { Logger } from "#core/logging/Logger.ts";
import { confirmLoss } from "#features/provisioning/confirmLoss.ts";
import type { ProjectType } from "#features/provisioning/form/ProjectTypeSelection.tsx";
import { text, textAbout } from "#features/provisioning/provisioningTexts.ts";
import { setMediaIndexing, uploadImage } from "#features/provisioning/queries/changeProject.ts";
import { useProvisioning } from "#features/provisioning/queries/useQueries.ts";
import { Button } from "#ui/kit/input/Button.tsx";
import { StandardDialog } from "#ui/kit/overlay/StandardDialog.tsx";
import { DaxelCreationAlert } from "./DaxelCreationAlert.tsx";
import { describeRefusal } from "./describeRefusal.ts";
import { ProjectFields } from "./ProjectFields.tsx";
import {
  createProjectForm,
  type ProjectDefaults,
  type ProjectFormErrors,
  type ProvisioningFeatureFlags,
  toCreateDaxel,
  validateForm,
} from "./projectForm.ts";
import type { ProjectRun } from "./projectRuns.ts";
import { type OwnStep, startRun } from "./startRun.ts";
import { TemplateChoice, type TemplateSelection, useTemplates } from "./TemplateChoice.tsx";
import { useFocusOnError } from "./useFocusOnError.ts";

/** Something that a screen does once the service is done with a project. */
export interface AdditionalStep {
  /** Names it among the steps that people see. No two have the same name. */
  readonly displayName: string;
  /** What it throws is shown to people. The project stays. */
  readonly step: (projectId: string, provisionId: string, signal: AbortSignal) => Promise<void>;
}

/** What the screen that people come from may want of the new project. */
export interface NewProjectOptions extends ProjectDefaults {
  /** The template that is chosen at first. */
  readonly templateId?: string;
  /**
   * These come after the dialog's own step for media indexing, in the order given.
   */
  readonly stepsAfterSuccess?: readonly AdditionalStep[];
  /** Run when the service could not make all of the project, or was stopped. */
  readonly stepsAfterFailure?: readonly AdditionalStep[];
  /** Called with the project's name once it is made. */
  readonly onSuccess?: (name: string) => void;
}

export interface NewProjectDialogProps extends NewProjectOptions {
  readonly flags: ProvisioningFeatureFlags;
  /** The project types to choose from; those of the templates unless given. */
  readonly projectTypes?: readonly ProjectType[];
  readonly onClose: () => void;
  /** Called when the service has begun: the rest goes on by itself. */
  readonly onStarted: (projectId: string) => void;
  /**
   * Awaited before `onSuccess` is called.
   */
  readonly onEnd: (run: ProjectRun) => Promise<void>;
}

/** Lets people describe a new project and choose a template for it. */
export function NewProjectDialog(props: NewProjectDialogProps) {
  const { flags, projectTypes, templateId, onClose, onStarted, onEnd, onSuccess } = props;
  const services = useProvisioning();
  // The form as it was when the dialog opened. It is kept as an object, since `leave` compares by
  // identity to learn whether anything was changed; later changes of flags or props don't affect
  // it.
  const [empty] = useState(() => createProjectForm(flags, props));
  const [form, setForm] = useState(empty);
  // `templateId` counts only for the first render; after that the choice is people's own.
  const [selection, setSelection] = useState<TemplateSelection>({ templateId });
  const templates = useTemplates(selection, flags, projectTypes);
  const [errors, setErrors] = useState<ProjectFormErrors>({});
  // Holds what no field can account for. `undefined` means that there is nothing to show.
  const [failure, setFailure] = useState<unknown>();
  const [isCreating, setCreating] = useState(false);
  const formId = useId();
  const element = useRef<HTMLFormElement>(null);
  const focusError = useFocusOnError(element);

  // Checks come first and change nothing on the service. Once `startProvision` has answered, the
  // project has an id, which all the later steps need.
  const create = async (event: FormEvent) => {
    event.preventDefault();
    const { chosen } = templates;
    // A button with `aria-disabled` can still be clicked, and Enter in a field submits too.
    // Without this check a second project could be begun.
    if (isCreating) return;
    setFailure(undefined);
    const missing = validateForm(form);
    // Set even when nothing is missing, so that messages from the last attempt go away.
    setErrors(missing);
    // A missing or forbidden template isn't among the field errors, so it has to be checked
    // separately.
    if (Object.keys(missing).length > 0 || !chosen?.isAllowed) {
      focusError();
      return;
    }
    // Set back only when something fails. After a success the form stays locked, so it can't be
    // sent again before the screen takes the dialog away.
    setCreating(true);
    try {
      const { template, graph } = chosen;
      const started = await services.provisioning.startProvision(toCreateDaxel(form, template, graph));
      const daxelId = started.projectId;
      const image = form.image?.file;
      const name = form.name.trim();
      // The id is built from the name, which is why two steps with the same name would clash.
      // `isOnce` marks a step that can't be done later: `MakingDialog` leaves out its hint about
      // that.
      const toOwnStep = ({ displayName, step }: AdditionalStep): OwnStep => ({
        id: `additional:${displayName}`,
        name: displayName,
        isOnce: true,
        run: (signal) => step(daxelId, started.provisionId, signal),
      });
      // `started` is spread first, so the fields named here win over any of the same name. Nothing
      // is awaited: the dialog doesn't wait for the work. Configurations that are switched off in
      // the template's graph are left out.
      startRun(services, {
        ...started,
        name,
        subClass: props.subClass,
        configurations: graph.getSorted().filter(({ id }) => graph.isEnabled(id)),
        ownSteps: image
          ? [
              {
                id: "set-daxel-image",
                name: text("register.saveDaxelImage"),
                run: () => uploadImage(services, { daxelId, image }),
              },
            ]
          : [],
        stepsAfterSuccess: [
          ...(flags.showEnableMediaIndexing && form.enableMediaIndexing
            ? [
                {
                  id: "set-media-indexing",
                  name: text("register.enableIndexing"),
                  // Needs both the flag and the tick, because the form may hold a value for a
                  // checkbox that isn't shown.
                  run: () => setMediaIndexing(services, { daxelId, isEnabled: true }),
                },
              ]
            : []),
          ...(props.stepsAfterSuccess ?? []).map(toOwnStep),
        ],
        stepsAfterFailure: props.stepsAfterFailure?.map(toOwnStep),
        // `finally` calls `onSuccess` even if `onEnd` fails, and still passes that failure on. A
        // run that didn't get its project provisioned ends without `onSuccess`.
        onEnd: (run, isProvisioned) =>
          onEnd(run).finally(() => {
            if (isProvisioned) onSuccess?.(name);
          }),
      });
      // Comes after `startRun`, since a `MakingDialog` for this id closes itself if it finds no
      // run.
      onStarted(daxelId);
    } catch (error) {
      Logger.logError(LogCategory.Frontend, error);
      // Turns the refusal into messages for fields where it can. If there are any, they replace
      // the alert; with none, the error itself is kept for it.
      const refused = describeRefusal(error);
      setErrors(refused);
      if (Object.keys(refused).length === 0) setFailure(error);
      setCreating(false);
      focusError();
    }
  };
  // A key that was pressed by mistake costs nobody what they have typed.
  const leave = async () => {
    // Typing something and deleting it again still counts as a change, because each edit makes a
    // new object. Choosing another template doesn't, as that isn't part of the form. While the
    // project is being created nobody is asked.
    if (form === empty || isCreating || (await confirmLoss(text("common.confirmLoss")))) onClose();
  };
  // Other errors have neither a status nor an id: the alert then speaks of no conflict and shows
  // "-" as the trace id.
  const request = failure instanceof CorvaneRequestError ? failure : undefined;
  return (
    <StandardDialog
      opened
      width="58rem"
      title={textAbout(props.subClass, "newProject.title")}
      onClose={leave}
      data-testid="zpv-registration-modal"
      buttonCluster={
        <>
          <span className="zpv-hint zpv-footer-hint">{textAbout(props.subClass, "newProject.placeHint")}</span>
          <Button onClick={onClose}>{text("common.cancel")}</Button>
          <Button type="submit" form={formId} styleType="high-visibility" aria-disabled={isCreating || undefined}>
            {isCreating ? text("newProject.creating") : textAbout(props.subClass, "newProject.create")}
          </Button>
        </>
      }
    >
      <form ref={element} id={formId} onSubmit={create} noValidate className="zpv-halves">
        <section aria-labelledby={`${formId}-about`}>
          <h3 id={`${formId}-about`}>{textAbout(props.subClass, "newProject.about")}</h3>
          <ProjectFields
            form={form}
            errors={errors}
            flags={flags}
            disabled={isCreating}
            onChange={(change) => {
              // The fields report just what changed, so the rest has to be carried over.
              setForm({ ...form, ...change });
              // What was wrong is only known of the value before.
              const kept = Object.entries(errors).filter(([field]) => !(field in change));
              // With errors for name and number, a change of the name leaves the one for the
              // number. If no error went away, the state is left alone.
              if (kept.length < Object.keys(errors).length) setErrors(Object.fromEntries(kept));
            }}
          />
        </section>
        <section aria-labelledby={`${formId}-template`}>
          <h3 id={`${formId}-template`}>{text("newProject.template")}</h3>
          <TemplateChoice templates={templates} selection={selection} onChange={setSelection} disabled={isCreating} />
        </section>
        {failure !== undefined && (
          <div className="zpv-wide">
            <DaxelCreationAlert
              subClass={props.subClass}
              conflict={request?.status === 409}
              traceId={request?.correlationId}
            />
          </div>
        )}
      </form>
    </StandardDialog>
  );
}
