import {
  CopyMode,
  type CreateDaxelRequest,
  type DaxelSubClass,
  daxelSubClass,
  type ProjectRecord,
  type ProjectUpdate,
  type ReprovisionRequest,
  type SelectedCrs,
  type Template,
} from "#clients/provisioning/provisioningRecords.ts";
import type { CopyConfigurationGraph } from "#features/provisioning/form/CopyConfigurationGraph.ts";
import { getCountryShortName } from "#features/provisioning/form/countries.ts";
import { type DataCenterId, getDefaultDataCenter } from "#features/provisioning/form/dataCenters.ts";
import { getBrowserTimeZone } from "#features/provisioning/form/timeZones.ts";
import type { ProjectBoundary } from "#features/provisioning/geo/ProjectBoundary.ts";
import { text, textAbout } from "#features/provisioning/provisioningTexts.ts";

/** What the startup app lets people set. */
export interface ProvisioningFeatureFlags {
  readonly showSupplyChain: boolean;
  readonly showPayForExternalUser: boolean;
  readonly showEnableMediaIndexing: boolean;
  readonly showBillingCountry: boolean;
}

/** A picture that people have chosen, or that the project has. */
export interface ProjectImage {
  /** Absent for the one that the project has. */
  readonly file?: File;
  readonly url: string;
}

/** A project as people fill it in. */
export interface ProjectForm {
  readonly name: string;
  readonly number: string;
  readonly timezone: string;
  readonly dataCenter: string;
  /** The code of the country in two letters; "" for none. */
  readonly billingCountry: string;
  readonly enableMediaIndexing: boolean;
  readonly payForExternalUsers?: boolean;
  readonly isTemplate: boolean;
  readonly subClass?: DaxelSubClass;
  /** The organisation that a project belongs to. */
  readonly parentId?: string;
  readonly image?: ProjectImage;
  /** The name of a place. */
  readonly location: string;
  readonly latitude?: number;
  readonly longitude?: number;
  readonly boundary?: ProjectBoundary;
  readonly selectedCrs?: SelectedCrs;
}

export type ProjectFormErrors = { readonly [Field in keyof ProjectForm]?: string };

/** What a screen may say of a new project before people do. */
export interface ProjectDefaults {
  /** `daxelSubClass.PROJECT` unless given. */
  readonly subClass?: DaxelSubClass;
  /** What it will belong to. */
  readonly parentId?: string;
  /** The one nearest to people unless given. */
  readonly dataCenter?: DataCenterId;
}

export function createProjectForm(
  { showPayForExternalUser }: ProvisioningFeatureFlags,
  { subClass, parentId, dataCenter }: ProjectDefaults = {},
): ProjectForm {
  const timezone = getBrowserTimeZone();
  return {
    name: "",
    number: "",
    timezone,
    dataCenter: dataCenter ?? getDefaultDataCenter(timezone),
    billingCountry: "",
    enableMediaIndexing: true,
    payForExternalUsers: showPayForExternalUser ? false : undefined,
    isTemplate: false,
    subClass,
    parentId,
    location: "",
  };
}

export interface LoadedProject {
  readonly project: ProjectRecord;
  readonly boundary: ProjectBoundary | null;
  readonly selectedCrs: SelectedCrs | null;
}

export function daxelToForm({ project, boundary, selectedCrs }: LoadedProject): ProjectForm {
  const picture = project.imageUrl ?? project.image;
  return {
    name: project.displayName,
    number: project.number ?? "",
    timezone: project.ianaTimeZone ?? "",
    dataCenter: project.datacenterLocation ?? "",
    billingCountry: getCountryShortName(project.billingCountry ?? ""),
    enableMediaIndexing: project.isMediaIndexingEnabled ?? false,
    payForExternalUsers: project.payForExternalUsers ?? false,
    isTemplate: project.isTemplate ?? false,
    subClass: Object.values(daxelSubClass).find((known) => known === project.subClass) ?? daxelSubClass.PROJECT,
    parentId: project.parentId ?? undefined,
    image: picture ? { url: picture } : undefined,
    location: project.geographicLocation ?? "",
    latitude: project.latitude ?? undefined,
    longitude: project.longitude ?? undefined,
    boundary: boundary ?? undefined,
    selectedCrs: selectedCrs ?? undefined,
  };
}

/** Returns texts that say what is missing. What a project was without before, it can stay without. */
export function validateForm(form: ProjectForm, before?: ProjectForm): ProjectFormErrors {
  const required = ["name", "number", "timezone"] as const;
  const missing = required.filter((field) => form[field].trim() === "" && before?.[field] !== "");
  return Object.fromEntries(
    missing.map((field) => [
      field,
      field === "timezone" ? text("validation.timezone") : textAbout(form.subClass, `validation.${field}`),
    ]),
  );
}

/** The names of a project's members in the form, for what a service says of them. */
const fields: Readonly<Record<string, keyof ProjectForm>> = {
  displayName: "name",
  number: "number",
  ianaTimeZone: "timezone",
  dataCenterId: "dataCenter",
  billingCountry: "billingCountry",
  geographicLocation: "location",
  latitude: "latitude",
  longitude: "longitude",
};

export function getField(member: string): keyof ProjectForm | undefined {
  return Object.hasOwn(fields, member) ? fields[member] : undefined;
}

/** The part that hands orders on to suppliers. Only the standard template of the service offers it. */
export const supplyChainConfiguration = {
  id: "supply-chain",
  name: "Enable Supply chain",
  service: "supplychain",
  required: false,
  dependencies: [],
} as const;

export function toCreateDaxel(
  form: ProjectForm,
  template: Template,
  graph: CopyConfigurationGraph,
): CreateDaxelRequest {
  return {
    sourceProjectId: template.id,
    targetDaxelParentId: form.parentId,
    modeEnum: CopyMode.Merge,
    configurationExclusions: getExclusions(graph),
    projectType: template.projectType,
    newProjectProperties: {
      displayName: form.name.trim(),
      number: form.number.trim(),
      // Facilities are kept as assets.
      subClass:
        form.subClass === daxelSubClass.FACILITY ? daxelSubClass.ASSET : (form.subClass ?? daxelSubClass.PROJECT),
      dataCenterId: form.dataCenter,
      billingCountry: form.billingCountry,
      ianaTimeZone: form.timezone,
      supplyChain: graph.isEnabled(supplyChainConfiguration.id),
      payForExternalUsers: form.payForExternalUsers,
      allowExternalUsers: true,
    },
  };
}

export function toReprovision(
  { id, parentId }: ProjectRecord,
  template: Template,
  graph: CopyConfigurationGraph,
): ReprovisionRequest {
  return {
    sourceProjectId: template.id,
    targetProjectId: id,
    targetDaxelParentId: parentId ?? undefined,
    modeEnum: CopyMode.Merge,
    configurationExclusions: getExclusions(graph),
  };
}

export function toUpdateProject(form: ProjectForm): ProjectUpdate {
  return {
    displayName: form.name.trim(),
    number: form.number.trim(),
    billingCountry: form.billingCountry,
    geographicLocation: form.location.trim(),
    latitude: form.latitude ?? null,
    longitude: form.longitude ?? null,
    ianaTimeZone: form.timezone,
    isMediaIndexingEnabled: form.enableMediaIndexing,
    payForExternalUsers: form.payForExternalUsers,
    isTemplate: form.isTemplate,
  };
}

/** Whether the project itself has to be saved. Its picture, boundary and coordinate system are kept elsewhere. */
export function areFormProjectFieldsEdited(before: ProjectForm, after: ProjectForm): boolean {
  return JSON.stringify(toUpdateProject(before)) !== JSON.stringify(toUpdateProject(after));
}

function getExclusions({ disabledIds, hiddenIds }: CopyConfigurationGraph): readonly string[] {
  return [...disabledIds, ...hiddenIds];
}
