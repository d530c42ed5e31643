import type { StateDb } from "#backend/sqlite/StateDb.ts";
import type { CopyConfiguration, ProjectRecord, Template } from "#clients/provisioning/provisioningRecords.ts";

/** In tests a part may be made to fail. */
export interface LocalTemplate extends Template {
  readonly copyConfigurations: readonly (CopyConfiguration & { readonly failure?: string })[];
}

/** The class of projects that only new ones are made from. Lists of projects leave them out. */
export const templateSubClass = "Template";

const toConfiguration = (
  id: string,
  name: string,
  service: string,
  { required = false, dependencies = [] }: Partial<CopyConfiguration> = {},
): CopyConfiguration => ({ id, name, service, required, dependencies });

const standardParts: readonly CopyConfiguration[] = [
  toConfiguration("documents", "Copy Folders and documents", "documents", { required: true }),
  toConfiguration("roles", "Copy Roles and members", "accesscontrol", { required: true }),
  toConfiguration("views", "Copy Saved views", "views"),
  toConfiguration("forms", "Copy Forms", "forms"),
  toConfiguration("inspections", "Copy Inspections", "forms", { dependencies: ["forms"] }),
];

/** The templates that come with the service. */
export const globalTemplates: readonly LocalTemplate[] = [
  {
    id: "7b1d9c52-0f7e-4a5a-8a54-2d9b0c1e0001",
    displayName: "Standard CDE Template",
    projectType: "construction",
    copyConfigurations: standardParts.slice(0, 4),
  },
  {
    id: "7b1d9c52-0f7e-4a5a-8a54-2d9b0c1e0002",
    displayName: "Standard Operations Template",
    projectType: "operation",
    copyConfigurations: [...standardParts.slice(0, 3), toConfiguration("sensors", "Enable Sensors", "sensors")],
  },
];

const sampleTemplateId = "7b1d9c52-0f7e-4a5a-8a54-2d9b0c1e0003";

/** Adds a template to the sample organisation, unless it is there. Returns whether it was added. */
export function addSampleTemplate(db: StateDb, organizationId: string): string | undefined {
  const sql = "INSERT OR IGNORE INTO daxels(id,displayName,subClass,parentId) VALUES(?,?,?,?)";
  const count = db.write(
    "can't add a template",
    sql,
    sampleTemplateId,
    "Office buildings",
    templateSubClass,
    organizationId,
  );
  if (count === 0) return undefined;
  const details = JSON.stringify({ isTemplate: true, projectType: "construction", copyConfigurations: standardParts });
  db.write("can't add a template", "INSERT OR REPLACE INTO daxelDetails VALUES(?,?)", sampleTemplateId, details);
  return sampleTemplateId;
}

/** Projects that were made templates have the usual parts. */
export function toTemplate({ id, displayName, ...details }: ProjectRecord & Partial<LocalTemplate>): LocalTemplate {
  const { projectType = "construction", copyConfigurations = standardParts } = details;
  return { id, displayName, projectType, copyConfigurations };
}
