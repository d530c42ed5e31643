/*
 * Keeps projects and organisations in the table `daxels`, their other properties as JSON in
 * `daxelDetails`, and their pictures in `pictures`. Reads share one SELECT, whose rows `toRecord`
 * turns into records. What a user sees depends on the table of rights, which `create` fills for
 * the maker and `delete` clears. Only `expect` and `list` look at rights: `update`, `delete` and
 * `setPicture` take a bare id, so their callers have to check first.
 */
import { createHash } from "node:crypto";
import type { SqlRow, StateDb } from "#backend/sqlite/StateDb.ts";
import type { ProjectRecord } from "#clients/provisioning/provisioningRecords.ts";
import { Guid } from "#core/ids/Guid.ts";
import { ServiceError, type ServiceUser } from "./createRequestListener.ts";
import { allRights, type Right, type Rights } from "./Rights.ts";

/** The class of organisations. */
export const account = "Account";

/** What the table of projects has no columns for. */
export type ProjectDetails = Omit<
  ProjectRecord,
  "id" | "displayName" | "number" | "subClass" | "parentId" | "image" | "imageName" | "modelCount"
>;

export interface NewProject extends ProjectDetails {
  readonly displayName: string;
  readonly number: string;
  readonly subClass: string;
  readonly parentId: string;
}

export interface Picture {
  readonly type: string;
  readonly bytes: Uint8Array;
}

/**
 * The order of the columns matters: `toRecord` unpacks them by position, and `update` takes
 * `value` as the last. The LEFT JOIN keeps projects without details, with NULL there.
 */
const select = `SELECT id,displayName,number,subClass,parentId,image,imageName,value
  FROM daxels LEFT JOIN daxelDetails ON daxelId=id`;

/** The projects and organisations of this machine, as people may see them. */
export class Projects {
  private readonly db: StateDb;
  readonly rights: Rights;
  private readonly origin: string;

  constructor(db: StateDb, rights: Rights, origin: string) {
    this.db = db;
    this.rights = rights;
    this.origin = origin;
  }

  /** Throws for one that the user may not see, as if it weren't there, and without the right. */
  expect(user: ServiceUser, id: string, right: Right = "daxels_read"): ProjectRecord {
    // Comes before the row is read, so that a hidden project and a missing one give the same 404.
    this.rights.expect(user, id, right);
    const row = this.db.readRow(`${select} WHERE id=?`, id);
    if (!row) throw new ServiceError(404, "DaxelNotFound", "There is no such project");
    return this.toRecord(row);
  }

  list({ id }: ServiceUser, right: Right = "daxels_read"): ProjectRecord[] {
    const sql = `${select} WHERE id IN (SELECT daxelId FROM rights WHERE userId=? AND name=?) ORDER BY displayName`;
    return this.db.readRows(sql, id, right).map((row) => this.toRecord(row));
  }

  /** Adds a project, in which its maker may do everything. Returns its id. */
  create(user: ServiceUser, { displayName, number, subClass, parentId, ...details }: NewProject): string {
    const id = Guid.createValue();
    this.db.transact(() => {
      this.refuseTaken(id, { displayName, number, parentId });
      const sql = "INSERT INTO daxels(id,displayName,number,subClass,parentId) VALUES(?,?,?,?,?)";
      this.db.write("can't add a project", sql, id, displayName, number, subClass, parentId);
      this.saveDetails(id, details);
      // Without these rows the maker would get a 404 for the new project, and `list` would leave
      // it out.
      this.rights.grant(user.id, id, allRights);
    });
    return id;
  }

  /** Changes what is given. */
  update(id: string, { displayName, number, parentId, ...details }: Partial<NewProject>): void {
    this.db.transact(() => {
      const row = this.db.readRow(`${select} WHERE id=?`, id);
      if (!row) throw new ServiceError(404, "DaxelNotFound", "There is no such project");
      const before = this.toRecord(row);
      // Only null and undefined keep the old value. An empty string is a change: a number of ""
      // clears the number.
      const after = {
        displayName: displayName ?? before.displayName,
        number: number ?? before.number ?? "",
        parentId: parentId ?? before.parentId ?? "",
      };
      this.refuseTaken(id, after);
      const sql = "UPDATE daxels SET displayName=?,number=?,parentId=? WHERE id=?";
      // An empty parentId is stored as NULL; `refuseTaken` treats both alike.
      this.db.write("can't change a project", sql, after.displayName, after.number, after.parentId || null, id);
      // `saveDetails` replaces the whole JSON, so the stored details are merged in first. The
      // merge is shallow: {a: 1, b: 2} changed by {b: 3} gives {a: 1, b: 3}, while a nested object
      // is replaced as a whole.
      this.saveDetails(id, { ...readDetails(row.at(-1)), ...details });
    });
  }

  /** Forgets a project, and what people could do in it. */
  delete(id: string): void {
    this.db.transact(() => {
      this.db.write("can't delete a project", "DELETE FROM daxels WHERE id=?", id);
      for (const table of ["rights", "daxelDetails", "sites"])
        this.db.write("can't delete what belongs to a project", `DELETE FROM ${table} WHERE daxelId=?`, id);
      // These tables hold marks of models too, hence the condition on `kind`.
      for (const table of ["favorites", "recents"])
        this.db.write("can't delete marks of a project", `DELETE FROM ${table} WHERE kind='daxels' AND id=?`, id);
    });
  }

  /** Returns the address of the picture. Whoever knows it can see the picture, and nobody can guess it. */
  setPicture(id: string, picture: Picture | undefined): string | undefined {
    // The project's id is part of the hash, so the same image in two projects has two ids, and
    // removing one leaves the other. A changed image gets a new address.
    const imageId = picture && createHash("sha256").update(id).update(picture.bytes).digest("hex");
    this.db.transact(() => {
      // Has to come before the deletion below, which then finds the former picture without a
      // project. Without a picture the column becomes NULL.
      this.db.write("can't set a picture", "UPDATE daxels SET image=? WHERE id=?", imageId ?? null, id);
      // Clears whatever no project refers to, also pictures of projects deleted since. NULLs must
      // be kept out of the subquery: with one in the list, NOT IN is never true and nothing would
      // be deleted.
      this.db.write(
        "can't delete pictures",
        "DELETE FROM pictures WHERE id NOT IN (SELECT image FROM daxels WHERE image IS NOT NULL)",
      );
      if (picture && imageId)
        this.db.write(
          "can't save a picture",
          "INSERT OR REPLACE INTO pictures VALUES(?,?,?)",
          imageId,
          picture.type,
          Buffer.from(picture.bytes).toString("base64"),
        );
    });
    return imageId && this.toAddress(imageId);
  }

  readPicture(imageId: string): Picture | undefined {
    const row = this.db.readRow("SELECT type,bytes FROM pictures WHERE id=?", imageId);
    // The bytes are stored as base64 text, so they are decoded here.
    return row && { type: String(row[0]), bytes: Buffer.from(String(row[1]), "base64") };
  }

  /** Refuses a name or a number that another project of the organisation has already. */
  private refuseTaken(
    id: string,
    { displayName, number, parentId }: Pick<NewProject, "displayName" | "number" | "parentId">,
  ) {
    // An empty value is never taken, so many projects can lack a number. NOCASE folds only ASCII
    // letters: "Bridge" equals "BRIDGE", but "É" differs from "é". Leaving out the project's own
    // id lets `update` keep a name.
    const isTaken = (column: "displayName" | "number", value: string) =>
      value !== "" &&
      this.db.readRow(
        `SELECT id FROM daxels WHERE ${column}=? COLLATE NOCASE AND coalesce(parentId,'')=? AND id<>?`,
        value,
        parentId,
        id,
      ) !== undefined;
    // Collects both conflicts, so that one answer can name the displayName and the number
    // together.
    const details = [
      ...(isTaken("displayName", displayName)
        ? [{ target: "displayName", message: `A project is called "${displayName}" already` }]
        : []),
      ...(isTaken("number", number)
        ? [{ target: "number", message: `A project has the number "${number}" already` }]
        : []),
    ];
    if (details.length > 0)
      throw new ServiceError(409, "DaxelExists", details.map(({ message }) => message).join(". "), details);
  }

  private saveDetails(id: string, details: ProjectDetails): void {
    const sql = "INSERT OR REPLACE INTO daxelDetails(daxelId,value) VALUES(?,?)";
    this.db.write("can't save a project", sql, id, JSON.stringify(details));
  }

  private toAddress(imageId: string): string {
    return `${this.origin}/pictures/${imageId}`;
  }

  /**
   * NULL stays null instead of becoming the text "null". The details are spread first, so that a
   * column wins over a detail with the same key.
   */
  private toRecord([id, displayName, ...others]: SqlRow): ProjectRecord {
    const [number, subClass, parentId, image, imageName, details] = others.map((value) =>
      value === null ? null : String(value),
    );
    return {
      ...readDetails(details),
      id: String(id),
      displayName: String(displayName),
      number,
      subClass,
      parentId,
      image: image && this.toAddress(image),
      imageName,
    };
  }
}

function readDetails(value: SqlRow[number] | undefined): ProjectDetails {
  return value === null || value === undefined ? {} : JSON.parse(String(value));
}
