/*
 * Brings templates of two sources together, settles which one is chosen and shows the controls to
 * choose another. The selection belongs to the caller: useTemplates completes it with defaults,
 * TemplateChoice shows the result, and each change goes back as a whole new selection for the next
 * render. Choosing another type drops the template and its parts, and choosing another template
 * drops the parts, since they belong to what was chosen before. Changing parts also fixes the
 * template they were taken from.
 */
import { useId } from "react";
import type { Template } from "#clients/provisioning/provisioningRecords.ts";
import { CopyConfigurationGraph } from "#features/provisioning/form/CopyConfigurationGraph.ts";
import { GroupedCopyConfigurationList } from "#features/provisioning/form/GroupedCopyConfigurationList.tsx";
import { LabeledComboBox } from "#features/provisioning/form/LabeledComboBox.tsx";
import { type ProjectType, ProjectTypeSelection } from "#features/provisioning/form/ProjectTypeSelection.tsx";
import { text } from "#features/provisioning/provisioningTexts.ts";
import type { TemplateType } from "#features/provisioning/queries/queryKeys.ts";
import {
  useCorvaneTemplates,
  useDaxelOwners,
  useOrganisationTemplates,
  useProvisioning,
} from "#features/provisioning/queries/useQueries.ts";
import { Alert } from "#ui/kit/frame/Alert.tsx";
import { Button } from "#ui/kit/input/Button.tsx";
import { Spinner } from "#ui/kit/progress/ProgressBar.tsx";
import { type ProvisioningFeatureFlags, supplyChainConfiguration } from "./projectForm.ts";

/**
 * Compared exactly with the display name; it decides which template is given the supply chain
 * part.
 */
const standardTemplateName = "Standard CDE Template";

/**
 * Remembers which of the two lists a template came from, as that decides who may use it and how
 * its source is described.
 */
interface OfferedTemplate extends Template {
  readonly templateType: TemplateType;
}

/** What people have chosen; nothing of it until they do. */
export interface TemplateSelection {
  readonly projectType?: string;
  readonly templateId?: string;
  /** The chosen parts, once somebody has changed them. */
  readonly graph?: CopyConfigurationGraph;
}

/**
 * The graph is the one people have changed, or a fresh one made from the template.
 */
export interface ChosenTemplate {
  readonly template: Template;
  readonly graph: CopyConfigurationGraph;
  /** Whether the person may make projects from it. */
  readonly isAllowed: boolean;
}

export interface Templates {
  readonly projectTypes: readonly ProjectType[];
  readonly projectType: string;
  readonly offered: readonly OfferedTemplate[];
  /**
   * Undefined while nothing is loaded, and when no template has the current project type.
   */
  readonly chosen: ChosenTemplate | undefined;
  readonly isLoading: boolean;
  /**
   * Can be set together with a chosen template, if one list failed and the other arrived.
   */
  readonly error: Error | null;
  readonly retry: () => void;
}

/** Loads the templates, and completes what people have chosen among them: the first ones unless they choose others. */
export function useTemplates(
  { projectType: wantedType, templateId, graph }: TemplateSelection,
  { showSupplyChain }: ProvisioningFeatureFlags,
  configuredTypes: readonly ProjectType[] = [],
): Templates {
  const organisation = useOrganisationTemplates();
  const corvane = useCorvaneTemplates();
  const { isAdministrator, id: userId } = useProvisioning().user;
  // The order matters: the organisation's templates come first, so one of them is the default
  // wherever the type has any.
  const all: readonly OfferedTemplate[] = [
    ...(organisation.data ?? []).map((template) => ({ ...template, templateType: "project" as const })),
    ...(corvane.data ?? []).map((template) => ({ ...template, templateType: "project-template" as const })),
  ];
  const types = [...new Set(all.map(({ projectType }) => projectType))];
  // Configured types replace those found among the templates; without them, the types appear in
  // the order in which templates first mention them.
  const projectTypes = configuredTypes.length > 0 ? configuredTypes : types.map(describeType);
  const wanted = all.find(({ id }) => id === templateId);
  // A template id is enough to find the type: if only the id of an "operation" template is given,
  // the type becomes "operation". A type that was chosen explicitly still wins over it.
  const projectType = wantedType ?? wanted?.projectType ?? projectTypes[0]?.id ?? "";
  const offered = all.filter((template) => template.projectType === projectType);
  // An id that belongs to another type isn't among those offered, so the first offered template
  // takes its place.
  const template = offered.find(({ id }) => id === templateId) ?? offered[0];
  // Hooks have to run at each render, so this one is called even when there is no template to ask
  // about.
  const owners = useDaxelOwners(template?.id ?? "", template?.templateType ?? "project-template");
  // Ownership matters for the organisation's templates alone, and not to administrators. A
  // template counts as allowed while its owners are loading; if they can't be loaded, it doesn't.
  const isAllowed =
    template?.templateType === "project-template" ||
    isAdministrator ||
    owners.isPending ||
    owners.data?.some(({ id }) => id === userId) === true;
  return {
    projectTypes,
    projectType,
    offered,
    chosen: template && { template, graph: graph ?? createGraph(template, showSupplyChain), isAllowed },
    isLoading: organisation.isPending || corvane.isPending,
    error: organisation.error ?? corvane.error,
    retry: () => {
      // Leaves a list that has arrived as it is and asks again for the failed ones.
      for (const query of [organisation, corvane]) if (query.error) void query.refetch();
    },
  };
}

/**
 * Two types have texts of their own. Another id, such as "bridge", serves as its own name and has
 * no description.
 */
function describeType(id: string): ProjectType {
  if (id !== "construction" && id !== "operation") return { id, name: id };
  return { id, name: text(`projectTypes.${id}`), description: text(`projectTypes.${id}Hint`) };
}

function createGraph(template: OfferedTemplate, showSupplyChain: boolean): CopyConfigurationGraph {
  const isStandard = template.templateType === "project-template" && template.displayName === standardTemplateName;
  // The supply chain part isn't in the template's own list, so it is added here: a standard
  // template with four parts gives a list of five.
  const list = [...template.copyConfigurations, ...(isStandard ? [supplyChainConfiguration] : [])];
  return new CopyConfigurationGraph(list, [], isStandard && !showSupplyChain ? [supplyChainConfiguration.id] : []);
}

export interface TemplateChoiceProps {
  readonly templates: Templates;
  readonly selection: TemplateSelection;
  /**
   * Receives the complete selection, not a patch: what is left out is forgotten and falls back to
   * a default.
   */
  readonly onChange: (selection: TemplateSelection) => void;
  readonly disabled?: boolean;
}

/** Lets people choose a template, and what is copied of it. */
export function TemplateChoice({ templates, selection, onChange, disabled }: TemplateChoiceProps) {
  const { projectTypes, projectType, offered, chosen, isLoading, error, retry } = templates;
  // Stands before the early returns, because hooks may not be skipped between renders.
  const labelId = useId();
  // Waits for both lists. With one of them, the default could still change under people's eyes
  // when the other arrives.
  if (isLoading) return <Spinner />;
  // An error matters here only if it leaves nothing to choose; otherwise people can go on with
  // what did load.
  if (error && !chosen)
    return (
      <Alert type="negative">
        {text("template.failed")}{" "}
        <Button size="small" onClick={retry}>
          {text("common.retry")}
        </Button>
      </Alert>
    );
  return (
    <fieldset disabled={disabled} className="zpv-template">
      {projectTypes.length > 1 && (
        <ProjectTypeSelection
          label={text("template.type")}
          value={projectType}
          projectTypes={projectTypes}
          onChange={(id) => onChange({ projectType: id })}
        />
      )}
      {chosen ? (
        <>
          <LabeledComboBox
            fieldName="template"
            label={text("template.label")}
            disabled={disabled}
            value={chosen.template.id}
            options={offered.map(({ id, displayName, templateType }) => ({
              value: id,
              label: displayName,
              sublabel: describeSource(templateType),
            }))}
            onChange={(templateId) => onChange({ projectType: selection.projectType, templateId })}
            status={chosen.isAllowed ? undefined : "negative"}
            message={
              chosen.isAllowed
                ? describeSource(offered.find(({ id }) => id === chosen.template.id)?.templateType)
                : text("template.notOwner")
            }
          />
          <div>
            <div id={labelId} className="zpv-label">
              {text("template.copy")}
            </div>
            <GroupedCopyConfigurationList
              labelledBy={labelId}
              copyConfigurations={chosen.graph}
              onChange={(graph) => onChange({ ...selection, templateId: chosen.template.id, graph })}
            />
          </div>
        </>
      ) : (
        <p className="zpv-hint">{text("template.none")}</p>
      )}
    </fieldset>
  );
}

/**
 * Anything but "project" is described as coming from the service, undefined included.
 */
function describeSource(templateType: TemplateType | undefined): string {
  return text(templateType === "project" ? "template.organisation" : "template.corvane");
}
