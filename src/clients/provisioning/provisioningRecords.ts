import type { DaxelRecord } from "#clients/projects/DaxelRecord.ts";

/** What the provisioning service copies of a template into a project, such as its forms. */
export interface CopyConfiguration {
  readonly id: string;
  readonly name: string;
  /** The service that keeps it. */
  readonly service: string;
  readonly required: boolean;
  /** The ids of others that it can't be without. */
  readonly dependencies: readonly string[];
}

/** A project that new ones are made from. */
export interface Template {
  readonly id: string;
  readonly displayName: string;
  /** Such as "construction". */
  readonly projectType: string;
  readonly copyConfigurations: readonly CopyConfiguration[];
}

/** What happens to things that the target has already. */
export const CopyMode = { Merge: "Merge" } as const;

export const daxelSubClass = { PROJECT: "Project", ASSET: "Asset", FACILITY: "Facility" } as const;
export type DaxelSubClass = (typeof daxelSubClass)[keyof typeof daxelSubClass];

export interface NewProjectProperties {
  readonly displayName: string;
  readonly number: string;
  readonly subClass: DaxelSubClass;
  readonly dataCenterId: string;
  /** The code of the country in two letters, as in ISO 3166. */
  readonly billingCountry: string;
  readonly geographicLocation?: string;
  readonly latitude?: number;
  readonly longitude?: number;
  readonly ianaTimeZone: string;
  readonly supplyChain: boolean;
  readonly isTemplate?: boolean;
  readonly payForExternalUsers?: boolean;
  readonly allowExternalUsers: true;
}

interface ProvisionRequest {
  /** The template's id. */
  readonly sourceProjectId: string;
  readonly targetDaxelParentId?: string;
  readonly modeEnum: (typeof CopyMode)[keyof typeof CopyMode];
  /** The ids of copy configurations that aren't copied. */
  readonly configurationExclusions: readonly string[];
}

/** Asks for a new project. */
export interface CreateDaxelRequest extends ProvisionRequest {
  readonly projectType: string;
  readonly newProjectProperties: NewProjectProperties;
}

/** Asks for a template's parts in a project that is there already. */
export interface ReprovisionRequest extends ProvisionRequest {
  readonly targetProjectId: string;
}

/** The status of a provision needs the ids of both. */
export interface ProvisionStarted {
  readonly provisionId: string;
  readonly projectId: string;
}

export interface CopyStatus {
  readonly copyConfigurationId: string;
  /** "Succeeded", "Failed", "InProgress" or "Queued". */
  readonly status: string;
  /** Why it has failed. */
  readonly reasonPhrase?: string;
}

export interface ProvisionStatus {
  readonly provisionId: string;
  /** "Succeeded", "Failed", "Terminated", or another state while it runs. */
  readonly state: string;
  readonly copyStatuses: readonly CopyStatus[];
  /** In ISO 8601, once it has ended. */
  readonly endTime?: string;
}

/** The states in which nothing more happens to a provision. */
export const finalStates = ["Succeeded", "Failed", "Terminated"] as const;

export function isProvisionComplete({ state }: Pick<ProvisionStatus, "state">): boolean {
  return finalStates.some((final) => final === state);
}

/** A project with all that people can set. */
export interface ProjectRecord extends DaxelRecord {
  /** The address of its picture, which lists call `image`. */
  readonly imageUrl?: string | null;
  readonly billingCountry?: string | null;
  readonly datacenterLocation?: string | null;
  readonly ianaTimeZone?: string | null;
  readonly isMediaIndexingEnabled?: boolean | null;
  readonly payForExternalUsers?: boolean | null;
  readonly isTemplate?: boolean | null;
}

export interface ProjectUpdate {
  readonly displayName: string;
  readonly number: string;
  readonly billingCountry: string;
  readonly geographicLocation: string;
  readonly latitude: number | null;
  readonly longitude: number | null;
  readonly ianaTimeZone: string;
  readonly isMediaIndexingEnabled: boolean;
  readonly payForExternalUsers?: boolean;
  readonly isTemplate?: boolean;
}

/** Somebody to whom a project belongs. */
export interface Owner {
  readonly id: string;
  readonly displayName?: string;
}

/** The coordinate system that people chose for a project. */
export interface SelectedCrs {
  /** Such as "EPSG:25832". */
  readonly id: string;
  readonly name: string;
}
