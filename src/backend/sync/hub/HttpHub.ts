import { randomUUID } from "node:crypto";
import { createWriteStream, openAsBlob } from "node:fs";
import { appendFile, open, rename, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import type { ReadableStream } from "node:stream/web";
import { setTimeout } from "node:timers/promises";
import { throwIfCancelled } from "#backend/state/cancellation.ts";
import { type ProgressFunction, reportProgress } from "#backend/state/copyFile.ts";
import { getOnlineStatus } from "#backend/state/onlineStatus.ts";
import type { ChangesetFileProps, ChangesetProps } from "#common/element/ChangesetProps.ts";
import type { LockState } from "#common/element/LockState.ts";
import { type IpcAnswer, rebuildIpcError } from "#common/ipc/ipcErrors.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { VarnixHubStatus } from "#core/errors/VarnixHubStatus.ts";
import type { GuidString } from "#core/ids/Guid.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { getRetryPause, isPassing } from "#core/time/getRetryPause.ts";
import { timeoutResolve } from "#core/time/timeoutResolve.ts";
import { checkChangesetId } from "./checkChangeset.ts";
import type { BriefcaseArg, HubAccess, HubVarnix, LockingBriefcase, LockStates, VarnixArg } from "./HubAccess.ts";

type Arg<Name extends keyof HubAccess> = Parameters<NonNullable<HubAccess[Name]>>[0];

/** What must not be asked twice when the first answer got lost. */
const onceOnly: readonly (keyof HubAccess)[] = ["createVarnix", "deleteVarnix"];
/** How many pieces of a file are kept before they are written: some 16 MB. */
const maxPieces = 256;
/** People wait for locks before they can change anything, so they soon hear of a hub that doesn't answer. */
const lockTimeoutMs = 8000;
/** For other questions. */
const timeoutMs = 20_000;
/** For the first piece of a file: the hub may have to prepare it. */
const firstPieceMs = 60_000;
/** Between two pieces of a file. */
const pauseMs = 20_000;
/** Uploads that are slower than this count as silent. */
const slowestBytesPerMs = 16;
/** A connection may be dead, as after the computer has slept: then there is time left for another one. */
const silencePart = 0.4;
/** How often people may have cancelled a download of which nothing comes. */
const watchMs = 250;

/** Tells the checksum of a model file. */
export const checksumHeader = "x-checksum";

/** A hub behind an address: each operation is a request of its name, and files travel as they are. */
export class HttpHub implements HubAccess {
  private readonly address: string;
  private readonly getAccessToken: (refused?: string) => Promise<string>;

  /** `getAccessToken` is called with a token that the hub has refused, to get another one. */
  constructor(address: string, getAccessToken: (refused?: string) => Promise<string>) {
    this.address = address;
    this.getAccessToken = getAccessToken;
  }

  // Models

  createVarnix({ version0, ...arg }: Arg<"createVarnix">): Promise<GuidString> {
    return this.upload("createVarnix", arg, version0);
  }

  getVarnix(arg: VarnixArg): Promise<HubVarnix> {
    return this.call("getVarnix", getIds(arg));
  }

  queryVarnixs({ daxelId }: Arg<"queryVarnixs">): Promise<HubVarnix[]> {
    return this.call("queryVarnixs", { daxelId });
  }

  deleteVarnix(arg: VarnixArg): Promise<void> {
    return this.call("deleteVarnix", getIds(arg));
  }

  // Briefcases

  acquireNewBriefcaseId({ alias, requestId = randomUUID(), ...arg }: Arg<"acquireNewBriefcaseId">): Promise<number> {
    return this.call("acquireNewBriefcaseId", { ...getIds(arg), alias, requestId });
  }

  restoreBriefcase(arg: BriefcaseArg): Promise<void> {
    return this.call("restoreBriefcase", getIds(arg));
  }

  releaseBriefcaseId(arg: BriefcaseArg): Promise<void> {
    return this.call("releaseBriefcaseId", getIds(arg));
  }

  // History

  getLatestChangeset(arg: VarnixArg): Promise<ChangesetProps> {
    return this.call("getLatestChangeset", getIds(arg));
  }

  queryChangeset(arg: Arg<"queryChangeset">): Promise<ChangesetProps> {
    return this.call("queryChangeset", getIds(arg));
  }

  queryChangesets({ range, ...arg }: Arg<"queryChangesets">): Promise<ChangesetProps[]> {
    return this.call("queryChangesets", { ...getIds(arg), range });
  }

  /** All files come in one answer: a request for each would take longer than the files themselves. */
  async downloadChangesets({
    varnixId,
    range,
    targetDir,
    onProgress,
  }: Arg<"downloadChangesets">): Promise<ChangesetFileProps[]> {
    const changesets = await this.queryChangesets({ varnixId, range });
    for (const { id } of changesets) checkChangesetId(id);
    const files = changesets.map((changeset) => ({ ...changeset, pathname: join(targetDir, changeset.id) }));
    if (files.length === 0) return files;
    const total = changesets.reduce((sum, { size }) => sum + size, 0);
    // Others may push meanwhile.
    const known = { first: changesets[0].index, end: changesets.at(-1)?.index };
    const read = (pieces: AsyncIterable<Uint8Array>) => splitIntoFiles(pieces, files);
    await this.download("downloadChangesets", { varnixId, range: known }, read, { total, onProgress });
    return files;
  }

  pushChangeset({ varnixId, changeset: { pathname, ...changeset } }: Arg<"pushChangeset">): Promise<number> {
    return this.upload("pushChangeset", { varnixId, changeset }, pathname);
  }

  queryLostChangesets(arg: VarnixArg): Promise<ChangesetProps[]> {
    return this.call("queryLostChangesets", getIds(arg));
  }

  returnChangeset({ varnixId, changeset: { pathname, ...changeset } }: Arg<"returnChangeset">): Promise<number> {
    return this.upload("returnChangeset", { varnixId, changeset }, pathname);
  }

  // Checkpoints

  uploadCheckpoint({ varnixId, changesetIndex, localFile }: Arg<"uploadCheckpoint">): Promise<void> {
    return this.upload("uploadCheckpoint", { varnixId, changesetIndex }, localFile);
  }

  queryCheckpoints({ range, ...arg }: Arg<"queryCheckpoints">): Promise<number[]> {
    return this.call("queryCheckpoints", { ...getIds(arg), range });
  }

  /** Downloads a whole model. When the connection breaks off, it begins anew. */
  async downloadCheckpoint({ targetFile, onProgress, ...arg }: Arg<"downloadCheckpoint">): Promise<number | undefined> {
    const unfinished = `${targetFile}.part`;
    try {
      const read = async (pieces: AsyncIterable<Uint8Array>, headers: Headers) => {
        await pipeline(pieces, createWriteStream(unfinished, { flush: true }));
        if (!(await isWholeDatabase(unfinished))) throw new TypeError("The answer broke off");
        return headers.get(checksumHeader);
      };
      const checksum = await this.download("downloadCheckpoint", getIds(arg), read, { onProgress });
      await rename(unfinished, targetFile);
      return checksum === null ? undefined : Number(checksum);
    } finally {
      await rm(unfinished, { force: true });
    }
  }

  /** Nothing of a hub elsewhere can be read in place. */
  async findCheckpointFile(): Promise<undefined> {}

  // Locks

  acquireLocks(arg: LockingBriefcase, locks: LockStates): Promise<void> {
    const { heldLock } = arg;
    return this.call("acquireLocks", { ...getIds(arg), heldLock, locks: [...locks] }, lockTimeoutMs);
  }

  abandonLocks(arg: BriefcaseArg, locks: LockStates): Promise<void> {
    return this.call("abandonLocks", { ...getIds(arg), locks: [...locks] }, lockTimeoutMs);
  }

  releaseAllLocks(arg: Arg<"releaseAllLocks">): Promise<void> {
    return this.call("releaseAllLocks", getIds(arg));
  }

  abandonAllLocks(arg: BriefcaseArg): Promise<void> {
    return this.call("abandonAllLocks", getIds(arg));
  }

  revokeLocks(arg: BriefcaseArg): Promise<void> {
    return this.call("revokeLocks", getIds(arg));
  }

  async queryAllLocks(arg: BriefcaseArg): Promise<LockStates> {
    return new Map(await this.call<[Id64String, LockState][]>("queryAllLocks", getIds(arg), lockTimeoutMs));
  }

  // Requests

  private async call<T>(operation: keyof HubAccess, arg: object, limitMs = timeoutMs): Promise<T> {
    const ending = new AbortController();
    const late = Symbol();
    const options = { silenceMs: limitMs * silencePart, signal: ending.signal };
    const result = await timeoutResolve(this.request(operation, arg, readResult<T>, options), limitMs, late);
    if (result !== late) return result as T;
    ending.abort();
    throw createSilenceError(`No answer to ${operation} within ${limitMs} ms`);
  }

  private async upload<T>(operation: keyof HubAccess, arg: object, path: string): Promise<T> {
    const file = await openAsBlob(path);
    const silenceMs = pauseMs + file.size / slowestBytesPerMs;
    return this.request(operation, arg, readResult<T>, { file, silenceMs });
  }

  /** `total` is the size in bytes, for answers that don't tell it. */
  private download<T>(
    operation: keyof HubAccess,
    arg: object,
    read: (pieces: AsyncIterable<Uint8Array>, headers: Headers) => Promise<T>,
    { total = 0, onProgress }: { readonly total?: number; readonly onProgress?: ProgressFunction },
  ): Promise<T> {
    let loaded = 0;
    let size = total;
    const report = () => reportProgress(size, onProgress)(loaded);
    const readFile = ({ body, headers }: Response, noteLife: () => void) => {
      if (headers.get("content-type")?.startsWith("text/")) throw new TypeError("Something else than the hub answered");
      loaded = 0;
      size = total || Number(headers.get("content-length"));
      const follow = async function* () {
        for await (const piece of body as ReadableStream<Uint8Array>) {
          noteLife();
          loaded += piece.length;
          report();
          yield piece;
        }
      };
      return read(follow(), headers);
    };
    return this.request(operation, arg, readFile, { silenceMs: firstPieceMs, check: report });
  }

  /** Rejects with the error of the hub, or with that of a hub that can't be reached. */
  private async request<T>(
    operation: keyof HubAccess,
    arg: object,
    read: (response: Response, noteLife: () => void) => Promise<T>,
    { file, silenceMs, signal, check = throwIfCancelled }: RequestOptions,
  ): Promise<T> {
    let accessToken = await this.getAccessToken();
    if (!accessToken) throw new VarnixError(DbResult.QO_SQLITE_AUTH, "Sign in to work on shared models");
    // Long lists, such as those of locks, don't fit into an address.
    const text = JSON.stringify(arg);
    const query = file ? `?${new URLSearchParams({ arg: text })}` : "";
    let mayRenew = true;
    let mayBeSilent = true;
    for (let attempt = 0; ; attempt++) {
      let pause = getRetryPause(attempt);
      using watch = new SilenceWatch(silenceMs, check);
      try {
        const headers = { Authorization: accessToken };
        const ending = signal ? AbortSignal.any([signal, watch.signal]) : watch.signal;
        const init = { method: "POST", headers, body: file ?? text, redirect: "error", signal: ending } as const;
        const response = await fetch(`${this.address}/${operation}${query}`, init);
        if (response.ok) return await read(response, watch.noteLife);
        if (response.status === 401 && mayRenew) {
          mayRenew = false;
          const renewed = await this.getAccessToken(accessToken);
          if (renewed && renewed !== accessToken) {
            accessToken = renewed;
            continue;
          }
        }
        pause = getRetryPause(attempt, response);
        throw await readError(response);
      } catch (error) {
        const isSilent = watch.signal.aborted && watch.signal.reason instanceof TypeError;
        // That is how `fetch` and the bodies of its answers tell that the connection broke off.
        if (!isSilent && !(error instanceof TypeError)) throw error;
        const isFinal = (isSilent && !mayBeSilent) || !getOnlineStatus() || onceOnly.includes(operation);
        if (pause === undefined || isFinal) throw createSilenceError(error);
        if (isSilent) mayBeSilent = false;
        else await waitUnlessCancelled(pause, check);
      }
    }
  }
}

interface RequestOptions {
  readonly file?: Blob;
  /** After so long without a sign of life, the request is sent once more. */
  readonly silenceMs: number;
  readonly signal?: AbortSignal;
  /** Called again and again during the request; `throwIfCancelled` unless given. What it throws ends that. */
  readonly check?: () => void;
}

/** Ends a request of which nothing is heard: connections can die without a word. */
class SilenceWatch implements Disposable {
  private readonly controller = new AbortController();
  private readonly timer: NodeJS.Timeout;
  /** Counted, not measured: while this process is busy or asleep, answers wait. */
  private silentMs = 0;
  private limitMs: number;

  constructor(limitMs: number, check: () => void) {
    this.limitMs = limitMs;
    this.timer = setInterval(() => {
      try {
        check();
        this.silentMs += watchMs;
        if (this.silentMs > this.limitMs) throw new TypeError(`No answer within ${this.limitMs} ms`);
      } catch (error) {
        this.controller.abort(error);
      }
    }, watchMs);
  }

  /** Its reason is a `TypeError` after a silence, as for other connections that break off. */
  get signal(): AbortSignal {
    return this.controller.signal;
  }

  /** Call it for each piece of an answer. */
  readonly noteLife = (): void => {
    this.silentMs = 0;
    this.limitMs = Math.min(this.limitMs, pauseMs);
  };

  [Symbol.dispose](): void {
    clearInterval(this.timer);
  }
}

async function waitUnlessCancelled(ms: number, check: () => void): Promise<void> {
  for (let left = ms; left > 0; left -= watchMs) {
    await setTimeout(Math.min(left, watchMs));
    check();
  }
}

/** What people get to read who can't reach the hub for now. */
export function createSilenceError(cause: unknown): VarnixError {
  const message = "The hub of shared models doesn't answer. Your changes are safe here: try again later.";
  return Object.assign(new VarnixError(VarnixHubStatus.NoAnswer, message), { cause });
}

/** Callers pass whole databases as arguments: only what names them travels. */
function getIds({
  varnixId,
  briefcaseId,
  changeset,
  copy,
}: VarnixArg & {
  readonly briefcaseId?: number;
  readonly copy?: BriefcaseArg["copy"];
  readonly changeset?: { readonly id?: string; readonly index?: number };
}) {
  return { varnixId, briefcaseId, copy, changeset: changeset && { id: changeset.id, index: changeset.index } };
}

async function readResult<T>(response: Response): Promise<T> {
  const answer = await readAnswer(response);
  if (!("result" in answer)) throw new TypeError("This is no answer of the hub");
  return answer.result as T;
}

async function readError(response: Response): Promise<Error> {
  if (response.status === 401)
    return new VarnixError(DbResult.QO_SQLITE_AUTH, "Sign in again to work on shared models");
  // The hub answers 400 when it fails: other words are those of a gateway before it.
  if (isPassing(response.status)) {
    await response.body?.cancel();
    return new TypeError(`A gateway answered ${response.status}`);
  }
  const { error } = (await readAnswer(response)) as Partial<Extract<IpcAnswer, { error: unknown }>>;
  return error ? rebuildIpcError(error) : new TypeError(`Something else than the hub answered ${response.status}`);
}

/** Networks have pages of their own, such as those that ask people to log in, or say that the hub can't be reached. */
async function readAnswer(response: Response): Promise<object> {
  try {
    return Object(await response.json());
  } catch (cause) {
    if (!(cause instanceof SyntaxError)) throw cause;
    throw new TypeError(`Something else than the hub answered ${response.status}`, { cause });
  }
}

/** Compares the size of an SQLite file with the one in its header. Some proxies cut answers off and hide their length. */
async function isWholeDatabase(path: string): Promise<boolean> {
  await using file = await open(path);
  const { bytesRead, buffer } = await file.read(Buffer.alloc(32), 0, 32, 0);
  if (bytesRead < 32) return false;
  // The field has 2 bytes, too few for 65,536: 1 means pages of that size.
  const pageSize = buffer.readUInt16BE(16);
  return (await file.stat()).size >= (pageSize === 1 ? 65_536 : pageSize) * buffer.readUInt32BE(28);
}

/** Writes files that come one after the other. Small ones are written together. */
async function splitIntoFiles(pieces: AsyncIterable<Uint8Array>, files: readonly ChangesetFileProps[]): Promise<void> {
  const writing: Promise<void>[] = [];
  let index = 0;
  let left = files[0].size;
  let own: Uint8Array[] = [];
  let isBegun = false;
  const write = () => {
    const { pathname } = files[index];
    const bytes = Buffer.concat(own);
    own = [];
    return isBegun ? appendFile(pathname, bytes) : writeFile(pathname, bytes);
  };
  for await (let piece of pieces) {
    while (index < files.length && piece.length >= left) {
      own.push(piece.subarray(0, left));
      piece = piece.subarray(left);
      const written = write();
      // A failure is thrown at the end.
      written.catch(() => {});
      writing.push(written);
      isBegun = false;
      left = files[++index]?.size ?? 0;
    }
    if (index === files.length || piece.length === 0) continue;
    own.push(piece);
    left -= piece.length;
    // A large one doesn't have to fit into the memory.
    if (own.length < maxPieces) continue;
    await write();
    isBegun = true;
  }
  await Promise.all(writing);
  if (index < files.length) throw new TypeError("The answer broke off");
}
