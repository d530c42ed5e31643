/*
 * Answers requests about models: lists, creation, copies, changes, deletion, changesets, pictures
 * and checkpoint files. Handlers for one existing model first have `models.expect` check the
 * user's right, then work through the hub of that user. New models, whether empty, copied or made
 * from a template, take one path: the file is written in the work folder, the model is created
 * from it, and its history may follow. Checkpoints take two requests: one route signs an address,
 * and a public route verifies it and streams the file.
 */
import { createReadStream } from "node:fs";
import { stat } from "node:fs/promises";
import type { ServerResponse } from "node:http";
import { pipeline } from "node:stream/promises";
import type { StateDb } from "#backend/sqlite/StateDb.ts";
import type {
  ChangesetRecord,
  ExtentRecord,
  NewVarnixRecord,
  UserRecord,
  VarnixRecord,
} from "#clients/models/hubRecords.ts";
import type { ChangesetIdWithIndex, ChangesetProps } from "#common/element/ChangesetProps.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { sampleDaxelId } from "./addSampleData.ts";
import {
  type Call,
  type PublicCall,
  type Routes,
  readJson,
  ServiceError,
  type ServiceUser,
} from "./createRequestListener.ts";
import { Marks } from "./Marks.ts";
import type { Models, NewModel } from "./Models.ts";
import { copyModel, createEmptyModel, readThumbnail, withNewFile } from "./modelFiles.ts";
import { listRecords } from "./paging.ts";
import type { SampleModel } from "./SampleModel.ts";
import type { SignedAddresses } from "./SignedAddresses.ts";

export interface ModelRoutesOptions {
  readonly db: StateDb;
  readonly models: Models;
  readonly sample: SampleModel;
  readonly signed: SignedAddresses;
  readonly origin: string;
  /** For files while they are made. */
  readonly workFolder: string;
}

/** How many characters the name and the description of a model may have. */
const maxNameLength = 255;
const maxDescriptionLength = 255;

/** Shared models as people see them in lists. */
export function createModelRoutes({ db, models, sample, signed, origin, workFolder }: ModelRoutesOptions): Routes {
  const marks = new Marks(db, "varnixs");
  // Handlers use the result without a check, so a refusal has to come as an error. Those that
  // change or delete the model itself must ask for "varnixs_write", as the default covers reading
  // only.
  const find = async ({ user, params }: Call, right: "varnixs_read" | "varnixs_write" = "varnixs_read") =>
    models.expect(user, params.id, right);
  const answer = async (call: Call) => ({ varnix: models.toRecord(await find(call), origin) });
  // Costs two lookups in the hub, one in the database and one on the disk for each model, which is
  // why `list` calls it for as few as it can.
  const describe = async (user: ServiceUser, varnix: VarnixRecord): Promise<VarnixRecord> => {
    const { index, pushDate, userCreated } = await models.getHub(user).getLatestChangeset({ varnixId: varnix.id });
    const { path } = await findLatestCheckpoint(models, user, varnix.id);
    // Without changesets to name a user, the creator counts. Their id is the last part of the
    // link: "/users/42" gives "42".
    const changedBy = userCreated || varnix._links?.creator?.href.split("/").at(-1) || "";
    // Models can also be changed without these services, by users whom they don't know.
    const row = db.readRow("SELECT displayName FROM users WHERE id=?", changedBy);
    return {
      ...varnix,
      latestChangesetIndex: index,
      lastChangedDateTime: pushDate || varnix.createdDateTime,
      lastChangedBy: row && String(row[0]),
      size: (await stat(path)).size,
    };
  };
  const list = async (call: Call, varnixs: readonly VarnixRecord[]) => {
    // What models are sorted by has to be known of all.
    const isSorted = /^lastChanged/i.test(call.query.get("$orderBy") ?? "");
    const known = isSorted ? await Promise.all(varnixs.map((varnix) => describe(call.user, varnix))) : varnixs;
    const { page, count, links } = listRecords(
      known,
      call.query,
      call.url,
      ["name", "description"],
      ["createdDateTime", "lastChangedDateTime"],
    );
    call.response.setHeader("x-total-count", count);
    // With 200 models and a page of 20, only 20 are described here, unless the order depended on
    // the descriptions. In that case the page already holds them.
    const described = isSorted ? page : await Promise.all(page.map((varnix) => describe(call.user, varnix)));
    return { varnixs: described, ...links };
  };
  const listAll = async ({ user, query }: Call): Promise<VarnixRecord[]> => {
    const daxelId = query.get("daxelId") ?? "";
    // Stands before the sample is made, so that a refused request doesn't set that work going.
    models.rights.expect(user, daxelId, "varnixs_read");
    // Awaited before the query, so that what it adds is already in this list.
    if (daxelId === sampleDaxelId) await sample.ensure();
    const found = await models.getHub(user).queryVarnixs({ daxelId });
    const name = query.get("name");
    const records = found.filter((varnix) => name === undefined || varnix.name === name);
    return records.map((varnix) => models.toRecord(varnix, origin)).sort((a, b) => a.name.localeCompare(b.name));
  };
  // `writeFile` fills the file from which the model is created. `finish` does what needs the id of
  // the new model.
  const create = async (
    call: Call,
    props: Omit<NewModel, "version0">,
    writeFile: (path: string) => Promise<void>,
    finish?: (id: string) => Promise<void>,
  ): Promise<unknown> => {
    // The file is complete before the model is created, so a failure while writing leaves no model
    // behind.
    const id = await withNewFile(workFolder, async (version0) => {
      await writeFile(version0);
      return models.create(call.user, { ...props, version0 });
    });
    // By now the model exists. If `finish` fails, it is deleted again, or people would see a model
    // with part of its history. The caller gets the first error, not a message about the clean-up.
    try {
      await finish?.(id);
    } catch (error) {
      await models.delete(call.user, id);
      throw error;
    }
    // `params` has to be replaced: a request to create has no id, and one to copy has the id of
    // the source, which would be returned instead of the new model.
    call.response.statusCode = 201;
    return answer({ ...call, params: { id } });
  };
  const copy = async (call: Call) => {
    const { varnixId, ...source } = await find(call);
    const body = withoutNothing(await readJson(call.request));
    const { daxelId = source.daxelId, changesetId, changesetIndex, preserveHistory, ...others } = body;
    // What the request gives wins over the source, and the result passes the same checks as a new
    // model. A body with a name alone keeps the description of the source.
    const { name: varnixName, description } = readProps({ ...source, ...others });
    const extent = models.toRecord({ varnixId, ...source }, origin).extent ?? undefined;
    const changeset = readChangeset(changesetId, changesetIndex);
    const props = { daxelId: String(daxelId), varnixName, description, extent };
    const hub = models.getHub(call.user);
    // Take a source with 12 changesets and a request for index 5. Without history, the file as of
    // changeset 5 becomes the start of the new model. With history, the copy starts from index 0
    // and `copyHistory` gets 5 as its end.
    if (preserveHistory !== true) return create(call, props, (path) => copyModel(hub, varnixId, changeset, path));
    // The request may name the changeset by id or not at all, but `copyHistory` needs an index.
    const { index: end } = await (changeset
      ? hub.queryChangeset({ varnixId, changeset })
      : hub.getLatestChangeset({ varnixId }));
    return create(
      call,
      { ...props, usesLocks: source.usesLocks },
      (path) => copyModel(hub, varnixId, { index: 0 }, path),
      (id) => hub.copyHistory({ varnixId: id, sourceId: varnixId, end }),
    );
  };
  // A mark can outlast the model or the right to read it. Such ids aren't in `visible` and drop
  // out, while the others keep the order of the marks.
  const listMarked = async (call: Call, name: "favorites" | "recents") => {
    const visible = new Map((await listAll(call)).map((varnix) => [varnix.id, varnix]));
    return list(
      call,
      marks.list(call.user, name).flatMap((id) => visible.get(id) ?? []),
    );
  };

  return {
    "GET /varnixs": async (call) => list(call, await listAll(call)),
    "GET /varnixs/favorites": (call) => listMarked(call, "favorites"),
    "GET /varnixs/recents": (call) => listMarked(call, "recents"),
    ...marks.createRoutes((user, id) => models.expect(user, id, "varnixs_read")),
    "GET /varnixs/{id}": answer,
    async "PATCH /varnixs/{id}"(call) {
      const { varnixId, daxelId, name, description } = await find(call, "varnixs_write");
      const body = await readJson(call.request);
      // The current values come first, so that a body with only one of the two leaves the other as
      // it is.
      const changed = readProps({ name, description, ...withoutNothing(body) });
      // Asked only for a new name: an unchanged one is already known, as that of this model.
      if (changed.name !== name) await models.refuseKnownName(call.user, daxelId, changed.name);
      await models.getHub(call.user).updateVarnix({ varnixId, ...changed });
      return answer(call);
    },
    async "DELETE /varnixs/{id}"(call) {
      const { varnixId } = await find(call, "varnixs_write");
      await models.delete(call.user, varnixId);
    },
    async "POST /varnixs"(call) {
      const { daxelId, extent, template, ...others } = await readJson(call.request);
      // The order matters: `readProps` comes after `others`, so that the checked and trimmed name
      // replaces the raw one.
      const props = {
        ...others,
        ...readProps(others),
        daxelId: String(daxelId),
        extent: readExtent(extent),
      } satisfies NewVarnixRecord;
      const named = { ...props, varnixName: props.name };
      if (!isRecord(template)) return create(call, named, (path) => createEmptyModel(path, props));
      // Whoever creates a model from a template gets its content, and so needs the right to read
      // it.
      const { varnixId } = await models.expect(call.user, String(template.varnixId), "varnixs_read");
      const changeset = readChangeset(template.changesetId);
      return create(call, named, (path) => copyModel(models.getHub(call.user), varnixId, changeset, path));
    },
    "POST /varnixs/{id}/clone": copy,
    "POST /varnixs/{id}/fork": copy,
    async "GET /varnixs/{id}/createoperation"(call) {
      // Called for its check alone. The request that creates a model is answered only once the
      // work is done, so there is no other state to report.
      await find(call);
      return { createOperation: { state: "successful" } };
    },
    async "GET /varnixs/{id}/baselinefile"(call) {
      await find(call);
      // Models are listed once their files are there.
      return { baselineFile: { state: "initialized" } };
    },

    async "GET /varnixs/{id}/changesets"(call) {
      const { varnixId } = await find(call);
      const changesets = await models.getHub(call.user).queryChangesets({ varnixId });
      const records = changesets.map((changeset) => toChangesetRecord(changeset, varnixId, origin));
      const { page, links } = listRecords(records, call.query, call.url, ["description"], ["index", "pushDateTime"]);
      return { changesets: page, ...links };
    },
    async "GET /varnixs/{id}/changesets/{idOrIndex}"(call) {
      const { varnixId } = await find(call);
      const { idOrIndex } = call.params;
      // "12" is an index and "12ab" an id. From 40 digits on a text counts as an id, even without
      // a letter. The member that isn't set is `undefined` and matches no changeset below.
      const changeset = /^\d{1,39}$/.test(idOrIndex) ? { index: Number(idOrIndex) } : { id: idOrIndex };
      const found = await models.getHub(call.user).queryChangesets({ varnixId });
      const known = found.find(({ id, index }) => id === changeset.id || index === changeset.index);
      if (!known) throw new ServiceError(404, "ChangesetNotFound", "The model has no such changeset");
      return { changeset: toChangesetRecord(known, varnixId, origin) };
    },

    async "GET /varnixs/{id}/users/{userId}"(call) {
      await find(call);
      return { user: findUser(db, call.params.userId) };
    },
    async "GET /varnixs/{id}/permissions"(call) {
      const { daxelId } = await find(call);
      return { permissions: models.rights.list(call.user, daxelId).filter((name) => name.startsWith("varnixs_")) };
    },

    async "GET /varnixs/{id}/thumbnail"(call) {
      const { varnixId } = await find(call);
      const { path } = await findLatestCheckpoint(models, call.user, varnixId);
      const picture = await readThumbnail(path);
      if (!picture) throw new ServiceError(404, "ThumbnailNotFound", "The model has no picture");
      // "private" keeps the picture out of shared caches, since only users with the right to the
      // model may see it. A browser may show an old one for five minutes.
      const headers = { "content-type": `image/${picture.format}`, "cache-control": "private, max-age=300" };
      call.response.writeHead(200, headers).end(picture.image);
    },
    async "GET /varnixs/{id}/briefcases/checkpoint"(call) {
      const { varnixId } = await find(call);
      const { changesetIndex } = await findLatestCheckpoint(models, call.user, varnixId);
      // The signature covers this path without the origin. `createCheckpointRoutes` verifies the
      // path of the request with the same "r", so a change to either has to be made in both
      // places.
      const path = `/checkpoints/${varnixId}/${changesetIndex}`;
      const download = { href: `${origin}${path}?${signed.sign(path, "r")}` };
      return { checkpoint: { changesetIndex, _links: { download } } };
    },
  };
}

/** Files that need no token, since their addresses are signed. */
export function createCheckpointRoutes({ models, signed }: ModelRoutesOptions): Routes<PublicCall> {
  const send = async ({ request, response, url, query, params }: PublicCall) => {
    // Takes the place of a user's rights, and so must come before the lookup: `models.system` is
    // asked here on behalf of nobody in particular.
    signed.verify(url.pathname, "r", query);
    const changeset = { id: "", index: Number(params.index) };
    const path = await models.system.findCheckpointFile({ varnixId: params.id, changeset });
    if (!path) throw new ServiceError(404, "CheckpointNotFound", "The model has no such checkpoint");
    await sendFile(response, path, request.method === "HEAD");
  };
  return { "GET /checkpoints/{id}/{index}": send, "HEAD /checkpoints/{id}/{index}": send };
}

/** Sends a file, or what follows its first `start` bytes. */
export async function sendFile(response: ServerResponse, path: string, isHead = false, start = 0): Promise<void> {
  const { size } = await stat(path);
  // A start of 0 is let through, so that an empty file can still be sent, with a length of 0.
  if (start > 0 && start >= size) throw new ServiceError(416, "RangeNotSatisfiable", `The file has ${size} bytes`);
  // For 1000 bytes and a start of 400 this is "bytes 400-999/1000", with a length of 600 and
  // status 206. Otherwise `range` is `false`, and spreading that adds no header.
  const range = start > 0 && { "content-range": `bytes ${start}-${size - 1}/${size}` };
  const headers = { "content-type": "application/octet-stream", "content-length": size - start, ...range };
  response.writeHead(start > 0 ? 206 : 200, headers);
  if (isHead) response.end();
  else await pipeline(createReadStream(path, { start }), response);
}

async function findLatestCheckpoint(models: Models, user: ServiceUser, varnixId: string) {
  const hub = models.getHub(user);
  // Takes the last entry for the newest, so it relies on `queryCheckpoints` giving ascending
  // indexes. Without entries it falls back to index 0.
  const changesetIndex = (await hub.queryCheckpoints({ varnixId })).at(-1) ?? 0;
  const path = await hub.findCheckpointFile({ varnixId, changeset: { id: "", index: changesetIndex } });
  if (!path) throw new ServiceError(404, "CheckpointNotFound", "The model has no checkpoint");
  return { changesetIndex, path };
}

export function findUser(db: StateDb, id: string): UserRecord {
  const row = db.readRow("SELECT displayName,givenName,surname,email FROM users WHERE id=?", id);
  if (!row) throw new ServiceError(404, "UserNotFound", "There is no such user");
  // The names must stand in the order of the columns in the query. NULL becomes an empty text, so
  // no member is missing.
  const [displayName, givenName, surname, email] = row.map((value) => String(value ?? ""));
  return { id, displayName, givenName, surname, email };
}

function toChangesetRecord(changeset: ChangesetProps, varnixId: string, origin: string): ChangesetRecord {
  const { id, index, description, pushDate, userCreated } = changeset;
  const creator = userCreated ? { href: `${origin}/varnixs/${varnixId}/users/${userCreated}` } : null;
  return { id, index, description, pushDateTime: pushDate, _links: { creator } };
}

/** Names each member that is wrong, so that a form can show the message beside its field. */
function readProps(body: Readonly<Record<string, unknown>>): { name: string; description: string } {
  const { name, description = "" } = body;
  const details = [];
  // A name that isn't a text is treated like a missing one. The length is measured after trimming:
  // 255 characters pass, 256 don't.
  const trimmed = typeof name === "string" ? name.trim() : "";
  if (!trimmed) details.push({ target: "name", message: "A model needs a name" });
  if (trimmed.length > maxNameLength)
    details.push({ target: "name", message: `The name has more than ${maxNameLength} characters` });
  // `null` is allowed and clears the description.
  const isText = description === null || typeof description === "string";
  const text = isText ? (description ?? "") : "";
  if (!isText) details.push({ target: "description", message: "The description must be a text" });
  if (text.length > maxDescriptionLength)
    details.push({
      target: "description",
      message: `The description has more than ${maxDescriptionLength} characters`,
    });
  // Thrown only after all checks, so that one answer names the name and the description if both
  // are wrong.
  if (details.length > 0) throw new ServiceError(422, "InvalidVarnixsRequest", "Some values can't be used", details);
  return { name: trimmed, description: text };
}

/** `undefined` when neither is given: then the last changeset is meant. */
function readChangeset(id: unknown, index?: unknown): Partial<ChangesetIdWithIndex> | undefined {
  // An id wins over an index if both are given.
  if (typeof id === "string" && id !== "") return { id };
  return Number.isInteger(index) ? { index: Number(index) } : undefined;
}

function readExtent(extent: unknown): ExtentRecord | undefined {
  if (extent === undefined || extent === null) return undefined;
  // Anything but an object yields four `undefined` members and so ends in the error below.
  const { west, south, east, north } = isRecord(extent) ? extent : {};
  // `Number.isFinite` converts nothing, so the text "12" is refused like a missing member.
  if ([west, south, east, north].every(Number.isFinite)) return { west, south, east, north } as ExtentRecord;
  const details = [{ target: "extent", message: "An extent has west, south, east and north, in degrees" }];
  throw new ServiceError(422, "InvalidVarnixsRequest", "Some values can't be used", details);
}

function withoutNothing(body: Readonly<Record<string, unknown>>) {
  // When objects are spread, a member that is `undefined` would still overwrite the current value.
  // `null` stays, as it is a value that the request has given.
  return Object.fromEntries(Object.entries(body).filter(([, value]) => value !== undefined));
}
