/*
 * Lists, creates, reads and changes the named versions of a model, each of which ties a name to
 * one changeset. The handlers first ask models.expect for the caller's right and take from it the
 * varnixId that their SQL uses, so none of these queries runs for a model the caller may not use.
 * Rows leave through toRecord, whatever the route. Whether a version is hidden is no column of its
 * own: a row in hiddenVersions says so.
 */
import { randomUUID } from "node:crypto";
import type { SqlRow, StateDb } from "#backend/sqlite/StateDb.ts";
import type { NamedVersionRecord } from "#clients/models/hubRecords.ts";
import { type Call, type Routes, readJson, ServiceError } from "./createRequestListener.ts";
import type { Models } from "./Models.ts";
import { listRecords } from "./paging.ts";

/**
 * The columns stand in the order in which toRecord unpacks them, so both have to change together.
 * The text ends within a WHERE clause, so that callers can append a further AND or an ORDER BY;
 * the varnixId is always their first parameter.
 */
const select = `SELECT id,varnixId,name,description,changesetId,changesetIndex,creator,created,
  EXISTS(SELECT 1 FROM hiddenVersions WHERE versionId=id) FROM namedVersions WHERE varnixId=?`;
const states: readonly unknown[] = ["visible", "hidden"];

/** The states of models that people have given names. */
export function createNamedVersionRoutes(db: StateDb, models: Models, origin: string): Routes {
  // Looks only within the model of the call, so a version's id under the wrong model ends in a 404
  // too.
  const find = async ({ user, params }: Call) => {
    const { varnixId } = await models.expect(user, params.id, "varnixs_read");
    const row = db.readRow(`${select} AND id=?`, varnixId, params.versionId);
    if (!row) throw new ServiceError(404, "NamedVersionNotFound", "The model has no such version");
    return toRecord(row, origin);
  };
  // Leaves out versionId itself, so that a version can be saved under the name it already has. It
  // belongs in the transaction that writes the name: otherwise the same name could come in between
  // this look and the write.
  const refuseKnownName = (varnixId: string, name: string, versionId: string) => {
    if (db.readRow(`${select} AND name=? AND id<>?`, varnixId, name, versionId))
      throw new ServiceError(409, "NamedVersionExists", `The model has a version "${name}" already`);
  };
  return {
    async "GET /varnixs/{id}/namedversions"(call) {
      const { varnixId } = await models.expect(call.user, call.params.id, "varnixs_read");
      // The creation times are ISO strings in UTC, whose order as text is their order in time.
      const versions = db.readRows(`${select} ORDER BY created DESC`, varnixId).map((row) => toRecord(row, origin));
      const name = call.query.get("name");
      const wanted = versions.filter((version) => name === undefined || version.name === name);
      const { page, links } = listRecords(wanted, call.query, call.url, ["name", "description"], ["changesetIndex"]);
      return { namedVersions: page, ...links };
    },
    async "POST /varnixs/{id}/namedversions"(call) {
      const { user, params } = call;
      const { varnixId } = await models.expect(user, params.id, "varnixs_write");
      const { name, description, changesetId } = await readJson(call.request);
      if (!isName(name)) throw refuse("name", "A version needs a name");
      const hub = models.getHub(user);
      // The callback of db.transact is synchronous, so what has to be awaited from the hub is
      // fetched before it.
      const changeset = changesetId
        ? await hub.queryChangeset({ varnixId, changeset: { id: String(changesetId) } })
        : await hub.getLatestChangeset({ varnixId });
      const versionId = randomUUID();
      db.transact(() => {
        // The new id is in no row yet, so here any version of that name is a conflict.
        refuseKnownName(varnixId, name, versionId);
        const sql = `INSERT INTO namedVersions(id,varnixId,name,description,changesetId,changesetIndex,creator,created)
          VALUES(?,?,?,?,?,?,?,?)`;
        const text = typeof description === "string" ? description : "";
        const values = [name, text, changeset.id, changeset.index, user.id, new Date().toISOString()];
        db.write("can't add a named version", sql, versionId, varnixId, ...values);
      });
      call.response.statusCode = 201;
      // The path of this call holds no versionId, so find gets parameters that do.
      return { namedVersion: await find({ ...call, params: { id: varnixId, versionId } }) };
    },
    "GET /varnixs/{id}/namedversions/{versionId}": async (call) => ({ namedVersion: await find(call) }),
    async "PATCH /varnixs/{id}/namedversions/{versionId}"(call) {
      const { varnixId } = await models.expect(call.user, call.params.id, "varnixs_write");
      const known = await find(call);
      // Defaults step in for missing members, not for null: a null description becomes an empty
      // one, while a null name or state is refused with 422.
      const { name = known.name, description = known.description, state = known.state } = await readJson(call.request);
      if (!isName(name)) throw refuse("name", "A version needs a name");
      if (!states.includes(state)) throw refuse("state", "A version is visible or hidden");
      db.transact(() => {
        refuseKnownName(varnixId, name, known.id);
        const text = typeof description === "string" ? description : "";
        const sql = "UPDATE namedVersions SET name=?,description=? WHERE id=?";
        db.write("can't change a named version", sql, name, text, known.id);
        // Hiding a hidden version or showing a visible one changes nothing, so a PATCH can be
        // repeated.
        const change = state === "hidden" ? "INSERT OR IGNORE INTO hiddenVersions VALUES(?)" : deleteHidden;
        db.write("can't hide or show a named version", change, known.id);
      });
      return { namedVersion: await find(call) };
    },
  };
}

/**
 * Stands below its use, which works because handlers run after the whole module has been
 * evaluated.
 */
const deleteHidden = "DELETE FROM hiddenVersions WHERE versionId=?";

function isName(name: unknown): name is string {
  return typeof name === "string" && name.trim() !== "";
}

function refuse(target: string, message: string): ServiceError {
  return new ServiceError(422, "InvalidVarnixsRequest", "Some values can't be used", [{ target, message }]);
}

function toRecord(row: SqlRow, origin: string): NamedVersionRecord {
  // SqlRow is read by position. The last value comes from EXISTS, which gives 0 or 1, so its truth
  // decides the state.
  const [id, varnixId, name, description, changesetId, changesetIndex, creator, created, isHidden] = row;
  const address = `${origin}/varnixs/${varnixId}`;
  return {
    id: String(id),
    name: String(name),
    description: String(description ?? ""),
    state: isHidden ? "hidden" : "visible",
    changesetId: changesetId ? String(changesetId) : null,
    changesetIndex: Number(changesetIndex ?? 0),
    createdDateTime: String(created),
    _links: {
      creator: { href: `${address}/users/${creator}` },
      changeset: changesetId ? { href: `${address}/changesets/${changesetId}` } : null,
    },
  };
}
