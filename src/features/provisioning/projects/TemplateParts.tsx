/*
 * Shows how the last copy from a template ended and, on request, lets people start another.
 * Opening it mounts Reprovision, which keeps the selection, has useTemplates complete it and
 * starts the copy with the result. Once the service has accepted the copy, it is registered as a
 * run, onCopying leads people on, and onCopied follows when the run ends.
 */
import { useEffect, useRef, useState } from "react";
import type { ProjectRecord, ProvisionStatus } from "#clients/provisioning/provisioningRecords.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { formatList } from "#features/provisioning/form/formatList.ts";
import { getConfigurationName } from "#features/provisioning/form/getConfigurationName.ts";
import { getProvisioningLocale, text, textAbout } from "#features/provisioning/provisioningTexts.ts";
import { useLatestProvision, useProvisioning } from "#features/provisioning/queries/useQueries.ts";
import { Alert } from "#ui/kit/frame/Alert.tsx";
import { Button } from "#ui/kit/input/Button.tsx";
import { type ProvisioningFeatureFlags, toReprovision } from "./projectForm.ts";
import type { ProjectRun } from "./projectRuns.ts";
import { startRun } from "./startRun.ts";
import { TemplateChoice, type TemplateSelection, useTemplates } from "./TemplateChoice.tsx";

export interface TemplatePartsProps {
  readonly project: ProjectRecord;
  readonly flags: ProvisioningFeatureFlags;
  readonly disabled?: boolean;
  /**
   * Called as soon as the copy has started, not when it is finished.
   */
  readonly onCopying: (projectId: string) => void;
  readonly onCopied: (run: ProjectRun) => void;
}

/** Says what a project got of its template, and copies more into it. */
export function TemplateParts(props: TemplatePartsProps) {
  const { project, disabled } = props;
  // Undefined until there is an answer, and nothing is said until then; null is an answer and gets
  // a text.
  const { data: latest } = useLatestProvision(project.id);
  // Isn't set back to false here. The templates are requested by Reprovision, so not before people
  // open it.
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      {latest !== undefined && <p className="zpv-hint zpv-last-copy">{describeLatest(latest)}</p>}
      {isOpen ? (
        <Reprovision {...props} />
      ) : (
        <div>
          <Button size="small" disabled={disabled} aria-expanded={false} onClick={() => setOpen(true)}>
            {text("settings.copyAgain")}
          </Button>
        </div>
      )}
    </>
  );
}

function Reprovision({ project, flags, disabled, onCopying, onCopied }: TemplatePartsProps) {
  const services = useProvisioning();
  const [selection, setSelection] = useState<TemplateSelection>({});
  const templates = useTemplates(selection, flags);
  const [failure, setFailure] = useState<string>();
  const { chosen } = templates;
  // A boolean, because the chosen object is made anew at each render and would make the effect
  // below scroll again and again.
  const isReady = chosen !== undefined;
  const last = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // Below the edge of the dialog, nobody would look for the button that copies.
    if (isReady) last.current?.scrollIntoView({ block: "nearest" });
  }, [isReady]);
  const copy = async () => {
    if (!chosen?.isAllowed) return;
    const { template, graph } = chosen;
    try {
      // Comes first, so that a copy the service refuses leaves no run behind and people stay here
      // with the message.
      const started = await services.provisioning.startProvision(toReprovision(project, template, graph));
      // The run lists just the parts that are copied, in the sorted order of the graph.
      const configurations = graph.getSorted().filter(({ id }) => graph.isEnabled(id));
      startRun(services, {
        ...started,
        name: project.displayName,
        isAgain: true,
        configurations,
        onEnd: async (run) => onCopied(run),
      });
      // Follows startRun, so the run is already registered when the owner leads people away from
      // this dialog.
      onCopying(project.id);
    } catch (error) {
      Logger.logError(LogCategory.Frontend, error);
      setFailure(CorvaneError.getErrorMessage(error));
    }
  };
  return (
    <>
      <TemplateChoice templates={templates} selection={selection} onChange={setSelection} disabled={disabled} />
      {failure !== undefined && <Alert type="negative">{failure}</Alert>}
      <div ref={last} className="zpv-row">
        <Button size="small" disabled={disabled || !chosen?.isAllowed} onClick={copy}>
          {text("settings.copy")}
        </Button>
        <span className="zpv-hint">{textAbout(project.subClass, "settings.copyHint")}</span>
      </div>
    </>
  );
}

/**
 * A missing record, missing statuses or end time, and a state other than these three endings share
 * one text. For "Failed" with parts a and b, of which b failed, the text settings.lastCopy.Failed
 * gets the date and the name of b.
 */
function describeLatest(latest: ProvisionStatus | null): string {
  const { state, endTime, copyStatuses } = latest ?? {};
  if (!copyStatuses || !endTime || (state !== "Succeeded" && state !== "Failed" && state !== "Terminated"))
    return text("settings.lastCopy.none");
  const format = new Intl.DateTimeFormat(getProvisioningLocale(), { dateStyle: "medium" });
  // Filled whatever the state, so a copy that was terminated can name its failed parts too.
  const failed = copyStatuses.filter(({ status }) => status === "Failed");
  const parts = failed.map(({ copyConfigurationId: id }) => getConfigurationName({ id, name: id }));
  return text(`settings.lastCopy.${state}`, { time: format.format(new Date(endTime)), parts: formatList(parts) });
}
