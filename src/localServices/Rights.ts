import type { StateDb } from "#backend/sqlite/StateDb.ts";
import { ServiceError, type ServiceUser } from "./createRequestListener.ts";

/** What a person may do in a project. "manage" is for models, "modify" for the project itself. */
export type Right =
  | "daxels_read"
  | "daxels_modify"
  | "varnixs_read"
  | "varnixs_write"
  | "varnixs_manage"
  | "settings_read"
  | "settings_write";

export const allRights: readonly Right[] = [
  "daxels_read",
  "daxels_modify",
  "varnixs_read",
  "varnixs_write",
  "varnixs_manage",
  "settings_read",
  "settings_write",
];

/** Knows who may do what in which project. */
export class Rights {
  private readonly db: StateDb;

  constructor(db: StateDb) {
    this.db = db;
  }

  list(user: ServiceUser, daxelId: string): string[] {
    const sql = "SELECT name FROM rights WHERE userId=? AND daxelId=? ORDER BY name";
    return this.db.readRows(sql, user.id, daxelId).map(([name]) => String(name));
  }

  has(user: ServiceUser, daxelId: string, right: Right): boolean {
    const sql = "SELECT 1 FROM rights WHERE userId=? AND daxelId=? AND name=?";
    return this.db.readRow(sql, user.id, daxelId, right) !== undefined;
  }

  /** Throws for projects that the user may not see, without saying whether they exist. */
  expect(user: ServiceUser, daxelId: string, right: Right): void {
    if (this.has(user, daxelId, right)) return;
    if (!this.has(user, daxelId, "daxels_read"))
      throw new ServiceError(404, "DaxelNotFound", "There is no such project");
    const message = `You may not do that in this project ("${right}"). Ask somebody who manages it.`;
    throw new ServiceError(403, "InsufficientPermissions", message);
  }

  grant(userId: string, daxelId: string, rights: readonly Right[]): void {
    const sql = "INSERT OR IGNORE INTO rights(userId,daxelId,name) VALUES(?,?,?)";
    for (const right of rights) this.db.write("can't give a right", sql, userId, daxelId, right);
  }
}
