/*
 * Puts sample records into the database in one transaction: a user, an organization with one
 * project below it, the project's details and the user's rights to both, then a template for the
 * organization. The two halves have separate conditions, so a database that already has its user
 * can still get the template. `addDaxel` writes the rows of both the organization and the project.
 */
import type { StateDb } from "#backend/sqlite/StateDb.ts";
import { allRights, type Rights } from "./Rights.ts";
import { addSampleTemplate } from "./templates.ts";

export const sampleUserId = "local-user";
const organizationId = "5f2d1c0e-94a4-4f0a-9d0c-2b6c3d1e7a10";
export const sampleDaxelId = "9c9bbb4f-5a3e-4c2d-8a55-0d1d5ba0f001";

/** Adds a user with a project and a template, unless the records have some already. */
export function addSampleData(db: StateDb, rights: Rights): void {
  db.transact(() => {
    addUser(db, rights);
    // Without the organization's row, as when the users here came from elsewhere, no template is
    // added and no right to one is granted.
    const templateId =
      db.readRow("SELECT 1 FROM daxels WHERE id=?", organizationId) && addSampleTemplate(db, organizationId);
    if (templateId) rights.grant(sampleUserId, templateId, allRights);
  });
}

function addUser(db: StateDb, rights: Rights): void {
  // One user of whatever name is enough to leave the records alone, so a sample project that was
  // deleted doesn't come back.
  if (db.readRow("SELECT id FROM users LIMIT 1")) return;
  const user = [sampleUserId, "Local User", "Local", "User", "local.user@example.invalid", "Sample Organization"];
  db.write("can't add the sample user", "INSERT INTO users VALUES(?,?,?,?,?,?)", ...user);
  addDaxel(db, { id: organizationId, displayName: "Sample Organization", subClass: "Account" });
  const daxel = { id: sampleDaxelId, displayName: "Sample Project", number: "S-001", parentId: organizationId };
  addDaxel(db, { ...daxel, subClass: "Project" });
  const details = {
    ianaTimeZone: "Europe/Berlin",
    datacenterLocation: "europe",
    billingCountry: "DE",
    geographicLocation: "Munich",
    latitude: 48.14,
    longitude: 11.58,
  };
  const sql = "INSERT INTO daxelDetails VALUES(?,?)";
  db.write("can't describe the sample project", sql, sampleDaxelId, JSON.stringify(details));
  for (const daxelId of [organizationId, sampleDaxelId]) rights.grant(sampleUserId, daxelId, allRights);
}

interface NewDaxel {
  readonly id: string;
  readonly displayName: string;
  readonly number?: string;
  readonly subClass: string;
  readonly parentId?: string;
}

export function addDaxel(db: StateDb, { id, displayName, number, subClass, parentId }: NewDaxel): void {
  const sql = "INSERT INTO daxels(id,displayName,number,subClass,parentId) VALUES(?,?,?,?,?)";
  // The organization has neither number nor parent, and gets null in both columns.
  db.write("can't add a project", sql, id, displayName, number ?? null, subClass, parentId ?? null);
}
