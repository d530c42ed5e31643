import type { SqlRow, StateDb } from "#backend/sqlite/StateDb.ts";
import type { DaxelRecord } from "#clients/projects/DaxelRecord.ts";
import { type Call, type Routes, ServiceError } from "./createRequestListener.ts";
import { Marks } from "./Marks.ts";
import type { Models } from "./Models.ts";
import { listRecords } from "./paging.ts";
import type { Rights } from "./Rights.ts";

const select = "SELECT id,displayName,number,subClass,parentId,image,imageName FROM daxels";
/** The class of organisations. They are listed only when they are asked for. */
const account = "Account";

/** Projects, and what people may do in them. */
export function createProjectRoutes(db: StateDb, rights: Rights, models: Models): Routes {
  const marks = new Marks(db, "daxels");
  const find = (call: Call, id: string): DaxelRecord => {
    rights.expect(call.user, id, "daxels_read");
    const row = db.readRow(`${select} WHERE id=?`, id);
    if (!row) throw new ServiceError(404, "DaxelNotFound", "There is no such project");
    return toRecord(row);
  };
  const list = async (call: Call, daxels: readonly DaxelRecord[]) => {
    const subClass = call.query.get("subClass")?.toLowerCase();
    const wanted = daxels.filter((daxel) =>
      subClass ? daxel.subClass?.toLowerCase() === subClass : daxel.subClass !== account,
    );
    const { page, count, links } = listRecords(wanted, call.query, call.url, ["displayName", "number"], ["subClass"]);
    call.response.setHeader("x-total-count", count);
    const byDaxel = Map.groupBy(await models.system.queryAllVarnixs(), ({ daxelId }) => daxelId);
    const described = page.map((daxel) => ({ ...daxel, modelCount: byDaxel.get(daxel.id)?.length ?? 0 }));
    return { daxels: described, ...links };
  };
  const listAll = ({ user }: Call): DaxelRecord[] => {
    const sql = `${select} WHERE id IN (SELECT daxelId FROM rights WHERE userId=? AND name='daxels_read') ORDER BY displayName`;
    return db.readRows(sql, user.id).map(toRecord);
  };
  const listMarked = (call: Call, name: "favorites" | "recents") => {
    const visible = new Map(listAll(call).map((daxel) => [daxel.id, daxel]));
    return list(
      call,
      marks.list(call.user, name).flatMap((id) => visible.get(id) ?? []),
    );
  };

  return {
    "GET /daxels": (call) => list(call, listAll(call)),
    "GET /daxels/favorites": (call) => listMarked(call, "favorites"),
    "GET /daxels/recents": (call) => listMarked(call, "recents"),
    ...marks.createRoutes((user, id) => rights.expect(user, id, "daxels_read")),
    "GET /daxels/{id}": (call) => ({ daxel: find(call, call.params.id) }),
    "GET /daxels/{id}/account": (call) => {
      const { parentId } = find(call, call.params.id);
      if (!parentId) throw new ServiceError(404, "AccountNotFound", "The project belongs to no organisation");
      return { daxel: find(call, parentId) };
    },
    "GET /accesscontrol/daxels/permissions": ({ user }) => {
      const sql = "SELECT DISTINCT name FROM rights WHERE userId=? ORDER BY name";
      return { permissions: db.readRows(sql, user.id).map(([name]) => name) };
    },
    "GET /accesscontrol/daxels/{id}/permissions": ({ user, params }) => {
      rights.expect(user, params.id, "daxels_read");
      return { permissions: rights.list(user, params.id) };
    },
    "GET /provisioning/api/v3/provisions/authorizationinformation": () => ({ isAuthorized: false }),
  };
}

function toRecord([id, displayName, ...others]: SqlRow): DaxelRecord {
  const [number, subClass, parentId, image, imageName] = others.map((value) => (value === null ? null : String(value)));
  return { id: String(id), displayName: String(displayName), number, subClass, parentId, image, imageName };
}
