import type { CoordinateDto } from "#clients/site/siteRecords.ts";

/** The keys of cached answers. Each has all that its answer depends on; a shorter key means all that begin with it. */
export const MapServiceApiKeys = {
  projectBoundary: (projectId: string) => ["projectBoundary", projectId],
  locationSnapshot: (coordinates: readonly CoordinateDto[] = []) => [
    "locationSnapshot",
    ...coordinates.map(({ longitude, latitude }) => `${longitude} ${latitude}`),
  ],
} as const;

export const ProvisionApiKeys = {
  templates: (source: "corvane" | "organisation", ...of: readonly string[]) => ["templates", source, ...of],
  provisionList: (targetProjectId: string, ...states: readonly string[]) => [
    "provisionList",
    targetProjectId,
    ...states,
  ],
  provisionStatus: (projectId: string, provisionId: string) => ["provisionStatus", projectId, provisionId],
} as const;

export const DaxelsApiKeys = {
  daxel: (projectId: string) => ["daxel", projectId],
  daxels: (...subClass: readonly string[]) => ["daxels", ...subClass],
  childDaxels: (parentId: string, subClass: string) => ["daxels", subClass, parentId],
  owners: (projectId: string, templateType: TemplateType, isForEdit: boolean) => [
    "owners",
    projectId,
    templateType,
    isForEdit,
  ],
} as const;

export const PssApiKeys = { selectedCrs: (projectId: string) => ["selectedCrs", projectId] } as const;

/** "project-template" comes with the service; "project" is a project of the organisation. */
export type TemplateType = "project-template" | "project";
