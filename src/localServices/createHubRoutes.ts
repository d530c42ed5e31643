/*
 * Answers the requests of `HttpHub` by handing each to the entry of its name in `operations`,
 * which calls the hub or, for a new model, `Models`. The order is fixed: find the operation, read
 * its argument, check the rights, make a folder for the request's files, run the operation, delete
 * the folder. Results leave as JSON unless the operation has streamed the answer itself. Failures
 * leave serialized with status 400, or cut the connection when part of the answer is already out.
 */
import { randomUUID } from "node:crypto";
import { createReadStream, createWriteStream, mkdirSync, readFileSync } from "node:fs";
import { rm, stat } from "node:fs/promises";
import type { IncomingMessage } from "node:http";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import type { FolderHub } from "#backend/sync/hub/FolderHub.ts";
import { checksumHeader } from "#backend/sync/hub/HttpHub.ts";
import type { BriefcaseArg, HubAccess } from "#backend/sync/hub/HubAccess.ts";
import type { LockState } from "#common/element/LockState.ts";
import { serializeIpcError } from "#common/ipc/ipcErrors.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixHubStatus } from "#core/errors/VarnixHubStatus.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { type Call, type Routes, readJson, ServiceError, sendJson } from "./createRequestListener.ts";
import type { Models } from "./Models.ts";

/** The operations that need no files on this side. `queryV2Checkpoint` is for containers. */
type Operation = Exclude<keyof HubAccess, "findCheckpointFile" | "queryV2Checkpoint">;
type Arg<Name extends Operation> = Parameters<HubAccess[Name]>[0];

/**
 * One MiB. A file of exactly this size is streamed.
 */
const smallFile = 2 ** 20;

/**
 * A `Map` would become an empty object in JSON.
 */
type LockPairs = readonly (readonly [Id64String, LockState])[];

interface OperationCall extends Call {
  readonly models: Models;
  readonly hub: FolderHub;
  /** For the files of this request. It is deleted afterwards. */
  readonly folder: string;
}

/** Each returns what is sent as the result, or nothing when it has sent the answer itself. */
type Operations = { readonly [Name in Operation]: (call: OperationCall, arg: never) => Promise<unknown> };

/** Keyed by name, as `HttpHub` asks for them. Locks travel as pairs of ids and states. */
const operations: Operations = {
  // The body is the model's file, so the other properties come in the query. `Models` creates it,
  // not the hub directly.
  createVarnix: async ({ models, user, folder, request }, arg: Omit<Arg<"createVarnix">, "version0">) =>
    models.create(user, { ...arg, version0: await receiveFile(request, folder) }),
  getVarnix: async ({ hub }, arg: Arg<"getVarnix">) => hub.getVarnix(arg),
  queryVarnixs: async ({ hub }, arg: Arg<"queryVarnixs">) => hub.queryVarnixs(arg),
  deleteVarnix: async ({ hub }, arg: Arg<"deleteVarnix">) => hub.deleteVarnix(arg),

  acquireNewBriefcaseId: async ({ hub }, arg: Arg<"acquireNewBriefcaseId">) => hub.acquireNewBriefcaseId(arg),
  restoreBriefcase: async ({ hub }, arg: Arg<"restoreBriefcase">) => hub.restoreBriefcase(arg),
  releaseBriefcaseId: async ({ hub }, arg: Arg<"releaseBriefcaseId">) => hub.releaseBriefcaseId(arg),

  getLatestChangeset: async ({ hub }, arg: Arg<"getLatestChangeset">) => hub.getLatestChangeset(arg),
  queryChangeset: async ({ hub }, arg: Arg<"queryChangeset">) => hub.queryChangeset(arg),
  queryChangesets: async ({ hub }, arg: Arg<"queryChangesets">) => hub.queryChangesets(arg),
  async downloadChangesets({ hub, response }, arg: Arg<"downloadChangesets">) {
    // Awaited before the head is written, so that a failure here can still be sent as an error.
    const files = await hub.queryChangesetFiles(arg);
    response.writeHead(200, { "content-type": "application/octet-stream" });
    // The files follow one another with nothing between them, so the receiver has to know their
    // sizes to take them apart. `pipeline` asks for the next one only as the response takes up the
    // last.
    await pipeline(async function* () {
      for (const { pathname, size } of files) {
        // Most are small: reading one at once takes a tenth of the time.
        if (size < smallFile) yield readFileSync(pathname);
        else yield* createReadStream(pathname);
      }
    }, response);
  },
  pushChangeset: async (call, arg: Arg<"pushChangeset">) => call.hub.pushChangeset(await receiveChangeset(call, arg)),
  queryLostChangesets: async ({ hub }, arg: Arg<"queryLostChangesets">) => hub.queryLostChangesets(arg),
  returnChangeset: async (call, arg: Arg<"returnChangeset">) =>
    call.hub.returnChangeset(await receiveChangeset(call, arg)),

  uploadCheckpoint: async ({ hub, folder, request }, arg: Omit<Arg<"uploadCheckpoint">, "localFile">) =>
    hub.uploadCheckpoint({ ...arg, localFile: await receiveFile(request, folder) }),
  queryCheckpoints: async ({ hub }, arg: Arg<"queryCheckpoints">) => hub.queryCheckpoints(arg),
  async downloadCheckpoint({ hub, folder, response }, arg: Arg<"downloadCheckpoint">) {
    // The hub writes its copy into the request's folder, which stays until the pipeline below has
    // ended.
    const targetFile = join(folder, "checkpoint");
    const checksum = await hub.downloadCheckpoint({ ...arg, targetFile });
    const { size } = await stat(targetFile);
    // Size and checksum go ahead of the bytes, so the receiver can tell whether the file came
    // whole.
    response.writeHead(200, {
      "content-type": "application/octet-stream",
      "content-length": size,
      [checksumHeader]: checksum,
    });
    await pipeline(createReadStream(targetFile), response);
  },

  // The pairs become a map again; if an id comes twice, the later state wins.
  acquireLocks: async ({ hub }, { locks, ...arg }: Arg<"acquireLocks"> & { readonly locks: LockPairs }) =>
    hub.acquireLocks(arg, new Map(locks)),
  abandonLocks: async ({ hub }, { locks, ...arg }: Arg<"abandonLocks"> & { readonly locks: LockPairs }) =>
    hub.abandonLocks(arg, new Map(locks)),
  releaseAllLocks: async ({ hub }, arg: Arg<"releaseAllLocks">) => hub.releaseAllLocks(arg),
  abandonAllLocks: async ({ hub }, arg: Arg<"abandonAllLocks">) => hub.abandonAllLocks(arg),
  revokeLocks: async ({ hub }, arg: Arg<"revokeLocks">) => hub.revokeLocks(arg),
  // Spreading gives the pairs that JSON can carry.
  queryAllLocks: async ({ hub }, arg: Arg<"queryAllLocks">) => [...(await hub.queryAllLocks(arg))],
};

/**
 * What isn't listed takes the right to write, `queryAllLocks` included, so an operation that is
 * added and forgotten here gets the stricter check.
 */
const reading: readonly Operation[] = [
  "getVarnix",
  "queryVarnixs",
  "getLatestChangeset",
  "queryChangeset",
  "queryChangesets",
  "downloadChangesets",
  "queryLostChangesets",
  "queryCheckpoints",
  "downloadCheckpoint",
];

/** Locks of a whole model are a long list. */
const maxLocks = 2 ** 25;

/** Handles the requests of the hubs in backends: each operation has its name as address. */
export function createHubRoutes(models: Models, workFolder: string): Routes {
  return {
    async "POST /hub/{operation}"(call) {
      // A name of its own for each request keeps files that arrive at the same time apart, though
      // each is called "received".
      const folder = join(workFolder, "requests", randomUUID());
      try {
        const name = findOperation(call.params.operation);
        const inQuery = call.query.get("arg");
        // An argument in the query leaves the body free for a file. Otherwise the body is the
        // argument, with a higher limit for the sake of locks.
        const arg = inQuery === undefined ? await readJson(call.request, maxLocks) : JSON.parse(inQuery);
        await checkRights(models, call, name, arg);
        // Made only once the rights are checked, so a refused request leaves nothing on the disk.
        mkdirSync(folder, { recursive: true, mode: 0o700 });
        const hub = models.getHub(call.user);
        const result = await operations[name]({ ...call, models, hub, folder }, arg as never);
        // The downloads have sent their head by now. For the others `undefined` becomes null,
        // because JSON would drop the property.
        if (!call.response.headersSent) sendJson(call.response, 200, { result: result ?? null });
      } catch (error) {
        // What was sent already mustn't pass for all.
        if (call.response.headersSent) call.response.destroy();
        else sendJson(call.response, 400, serializeIpcError(toHubError(error), false));
      } finally {
        // `force` lets this pass when the request failed before the folder was made.
        await rm(folder, { recursive: true, force: true });
      }
    },
  };
}

function findOperation(name: string): Operation {
  // An own property is asked for, because `in` would also find inherited names such as "toString".
  if (Object.hasOwn(operations, name)) return name as Operation;
  throw new ServiceError(404, "NotFound", `The hub has no operation "${name}"`);
}

/**
 * People see only models of their projects, and speak only for their own briefcases. Whoever manages the models can also take
 * locks from those of others.
 */
async function checkRights(
  models: Models,
  { user }: Call,
  name: Operation,
  arg: Partial<BriefcaseArg> & { readonly daxelId?: string; readonly changeset?: { readonly briefcaseId?: number } },
): Promise<void> {
  // `getVarnix` takes `varnixs_read`, for instance, and `pushChangeset` takes `varnixs_write`.
  const right = reading.includes(name) ? "varnixs_read" : "varnixs_write";
  // These two name a project and no existing model, so the right is checked there directly.
  if (name === "createVarnix" || name === "queryVarnixs") {
    models.rights.expect(user, String(arg.daxelId), right);
    return;
  }
  // The model's id is taken from this answer from here on, not from the argument.
  const { varnixId } = await models.expect(user, String(arg.varnixId), right);
  // A push carries the id of its briefcase inside the changeset.
  const briefcaseId = name === "pushChangeset" ? arg.changeset?.briefcaseId : arg.briefcaseId;
  // Where no briefcase is named there is no owner to compare, and the right to the model is
  // enough.
  if (briefcaseId === undefined) return;
  let owner: string;
  try {
    owner = (await models.getHub(user).getBriefcase({ varnixId, briefcaseId })).user;
  } catch (error) {
    // Nobody else has a briefcase that the hub doesn't know.
    if (name === "restoreBriefcase" && VarnixError.isError(error, VarnixStatus.NotFound)) return;
    throw error;
  }
  // For one's own briefcase the first check was enough, also for `revokeLocks`.
  if (owner === user.id) return;
  // Taking locks from somebody else's briefcase needs this right on top of the one to write.
  if (name === "revokeLocks") await models.expect(user, varnixId, "varnixs_manage");
  else
    throw new VarnixError(
      VarnixHubStatus.ForeignBriefcase,
      "This copy of the model is that of somebody else who has signed in here. Open the model again to have one of your own.",
    );
}

/** Callers tell failures apart by their numbers, as those of a hub in a folder. */
function toHubError(error: unknown): unknown {
  // Errors of the hub have their numbers already and pass unchanged. Of the services' own, 404
  // becomes `NotFound`, and others, such as a 403, become `BadRequest`.
  if (!(error instanceof ServiceError)) return error;
  return new VarnixError(error.status === 404 ? VarnixStatus.NotFound : VarnixStatus.BadRequest, error.message);
}

async function receiveChangeset(
  { folder, request }: OperationCall,
  { varnixId, changeset }: Arg<"pushChangeset">,
): Promise<Arg<"pushChangeset">> {
  // The path comes last, so it replaces one that the sender may have given, which would mean
  // nothing on this side.
  return { varnixId, changeset: { ...changeset, pathname: await receiveFile(request, folder) } };
}

async function receiveFile(request: IncomingMessage, folder: string): Promise<string> {
  // One fixed name will do, as a request brings one file at most. The folder must exist by now.
  const path = join(folder, "received");
  // Resolves when the file is written in full, and rejects if the sender breaks off, so the hub
  // doesn't get half a file.
  await pipeline(request, createWriteStream(path));
  return path;
}
