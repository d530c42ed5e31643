import type { StateDb } from "#backend/sqlite/StateDb.ts";
import type { Routes, ServiceUser } from "./createRequestListener.ts";

/** How many projects or models are listed as recent. */
const maxRecent = 100;

/** What a person has marked as a favourite or opened lately: of projects or of models. */
export class Marks {
  private readonly db: StateDb;
  private readonly kind: "daxels" | "varnixs";

  constructor(db: StateDb, kind: "daxels" | "varnixs") {
    this.db = db;
    this.kind = kind;
  }

  /** The ids; of recent things, the latest first. */
  list(user: ServiceUser, list: "favorites" | "recents"): string[] {
    const order = list === "recents" ? `ORDER BY time DESC LIMIT ${maxRecent}` : "ORDER BY id";
    const rows = this.db.readRows(`SELECT id FROM ${list} WHERE userId=? AND kind=? ${order}`, user.id, this.kind);
    return rows.map(([id]) => String(id));
  }

  /** `expect` throws for what the user may not see. */
  createRoutes(expect: (user: ServiceUser, id: string) => unknown): Routes {
    const { db, kind } = this;
    return {
      [`PUT /${kind}/favorites/{id}`]: async ({ user, params: { id } }) => {
        await expect(user, id);
        const sql = "INSERT OR IGNORE INTO favorites(userId,kind,id) VALUES(?,?,?)";
        db.write("can't add a favourite", sql, user.id, kind, id);
      },
      [`DELETE /${kind}/favorites/{id}`]: ({ user, params: { id } }) => {
        const sql = "DELETE FROM favorites WHERE userId=? AND kind=? AND id=?";
        db.write("can't remove a favourite", sql, user.id, kind, id);
      },
      [`POST /${kind}/recents/{id}`]: async ({ user, params: { id } }) => {
        await expect(user, id);
        // Two within a millisecond have an order, too.
        const sql = `INSERT OR REPLACE INTO recents(userId,kind,id,time)
          VALUES(?,?,?,max(?,coalesce((SELECT max(time)+1 FROM recents),0)))`;
        db.write("can't note what was opened", sql, user.id, kind, id, Date.now());
      },
    };
  }
}
