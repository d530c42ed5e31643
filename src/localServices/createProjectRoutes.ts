/*
 * Lists projects, the caller's favourites and recent ones among them, and tells which rights the
 * caller has. The three listings end in the same function, which filters, cuts out a page and adds
 * the number of models to what is left. They start from projects.list for the caller, so a mark
 * alone doesn't bring a project into view.
 */
import type { StateDb } from "#backend/sqlite/StateDb.ts";
import type { DaxelRecord } from "#clients/projects/DaxelRecord.ts";
import { type Call, type Routes, ServiceError } from "./createRequestListener.ts";
import { Marks } from "./Marks.ts";
import type { Models } from "./Models.ts";
import { account, type Projects } from "./Projects.ts";
import { listRecords } from "./paging.ts";
import { templateSubClass } from "./templates.ts";

/** Classes that are listed only when they are asked for. */
const hidden: readonly string[] = [account, templateSubClass];

/** Projects, and what people may do in them. */
export function createProjectRoutes(db: StateDb, projects: Projects, models: Models): Routes {
  const { rights } = projects;
  const marks = new Marks(db, "daxels");
  // Without a subClass in the query, the classes in hidden are left out; with one, only that class
  // stays, whatever its case, and hidden no longer matters. This holds for favourites and recents
  // too.
  const list = async (call: Call, daxels: readonly DaxelRecord[]) => {
    const subClass = call.query.get("subClass")?.toLowerCase();
    const parentId = call.query.get("parentId");
    const wanted = daxels.filter(
      (daxel) =>
        (subClass ? daxel.subClass?.toLowerCase() === subClass : !hidden.includes(daxel.subClass ?? "")) &&
        (!parentId || daxel.parentId === parentId),
    );
    const { page, count, links } = listRecords(wanted, call.query, call.url, ["displayName", "number"], ["subClass"]);
    call.response.setHeader("x-total-count", count);
    // The models are grouped once for the whole page instead of being queried per project. They
    // are asked for as the system, so the count doesn't depend on the caller's rights in the
    // models.
    const byDaxel = Map.groupBy(await models.system.queryAllVarnixs(), ({ daxelId }) => daxelId);
    const described = page.map((daxel) => ({ ...daxel, modelCount: byDaxel.get(daxel.id)?.length ?? 0 }));
    return { daxels: described, ...links };
  };
  const listMarked = (call: Call, name: "favorites" | "recents") => {
    // Keeps the order of the marks, not that of the projects. A marked project that the caller
    // can't see gives an empty array, which flatMap removes: marks a, b, c without access to b
    // give a, c.
    const visible = new Map(projects.list(call.user).map((daxel) => [daxel.id, daxel]));
    return list(
      call,
      marks.list(call.user, name).flatMap((id) => visible.get(id) ?? []),
    );
  };

  return {
    "GET /daxels": (call) => list(call, projects.list(call.user)),
    "GET /daxels/favorites": (call) => listMarked(call, "favorites"),
    "GET /daxels/recents": (call) => listMarked(call, "recents"),
    ...marks.createRoutes((user, id) => rights.expect(user, id, "daxels_read")),
    "GET /daxels/{id}": (call) => ({ daxel: projects.expect(call.user, call.params.id) }),
    "GET /daxels/{id}/account": (call) => {
      const { parentId } = projects.expect(call.user, call.params.id);
      if (!parentId) throw new ServiceError(404, "AccountNotFound", "The project belongs to no organisation");
      // The parent is checked on its own, as a right in a project doesn't imply one in its parent.
      return { daxel: projects.expect(call.user, parentId) };
    },
    "GET /accesscontrol/daxels/permissions": ({ user }) => {
      // The same right may be held in many projects; DISTINCT names it once.
      const sql = "SELECT DISTINCT name FROM rights WHERE userId=? ORDER BY name";
      return { permissions: db.readRows(sql, user.id).map(([name]) => name) };
    },
    "GET /accesscontrol/daxels/{id}/permissions": ({ user, params }) => {
      rights.expect(user, params.id, "daxels_read");
      return { permissions: rights.list(user, params.id) };
    },
  };
}
