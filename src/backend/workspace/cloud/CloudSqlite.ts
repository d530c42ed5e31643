import { setTimeout as wait } from "node:timers/promises";
import { clean, coerce, inc, maxSatisfying, type ReleaseType } from "semver";
import { hostState } from "#backend/state/hostState.ts";
import { getOnlineStatus } from "#backend/state/onlineStatus.ts";
import { RpcTrace } from "#backend/state/RpcTrace.ts";
import { CloudSqliteError } from "#common/errors/CloudSqliteError.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import {
  type CloudContainerProps,
  type NativeCloudContainer,
  type NativeCloudPrefetch,
  type PrefetchOptions,
  type TransferProgress,
  VarnixNative,
} from "#native/VarnixNative.ts";
import { BlobContainer, type BlobContainerService } from "./BlobContainerService.ts";

/** How to reach a container. */
export interface ContainerProps extends CloudContainerProps {
  /** Read without a token. */
  readonly isPublic?: boolean;
  /** What a token is asked for; reading, unless given. */
  readonly accessLevel?: "read" | "write";
}

export interface RequestTokenArgs {
  readonly containerId: string;
  /** Where the container is said to be. A token is given only if its service agrees. */
  readonly baseUri?: string;
  readonly accessLevel?: "read" | "write";
  readonly userToken?: string;
}

/** Names a database of a container by its base name, and which of its versions. */
export interface VersionedDbProps {
  readonly dbName: string;
  /** A range such as "^1.2"; any version, unless given. */
  readonly version?: string;
  readonly includePrerelease?: boolean;
}

export interface DbNameAndVersion {
  readonly dbName: string;
  /** Missing for a name without a version. */
  readonly version?: string;
}

export interface TransferDbProps {
  /** The full name in the container. */
  readonly dbName: string;
  readonly localFileName: string;
  readonly onProgress?: TransferProgress;
}

export interface NewVersionArgs {
  readonly fromDb: VersionedDbProps;
  readonly versionType: ReleaseType;
  /** For pre-releases, such as "beta". */
  readonly identifier?: string;
}

export interface WriteLockArgs {
  /** The name that others see meanwhile. */
  readonly user: string;
  readonly container: NativeCloudContainer;
}

/** How long a writer waits for others, in milliseconds. */
const lockPatience = 20_000;

/** The token that lets this user into a container; empty when offline, or when the service gives none. */
async function requestToken(args: RequestTokenArgs): Promise<string> {
  const { containerId, baseUri, accessLevel = "read" } = args;
  const userToken = args.userToken || (await hostState.getAccessToken()) || RpcTrace.currentActivity?.accessToken || "";
  if (!getOnlineStatus()) return "";
  const answer = await getBlobService().requestToken({ ...args, containerId, accessLevel, userToken });
  // The settings of a model may name a store that was set up to steal the token.
  if (answer?.token && baseUri && URL.parse(baseUri)?.origin !== URL.parse(answer.baseUri)?.origin)
    CloudSqliteError.throwError("wrong-store", {
      message: `Container ${containerId} is at ${answer.baseUri}, not at ${baseUri}`,
    });
  return answer?.token ?? "";
}

function getBlobService(): BlobContainerService {
  return (
    BlobContainer.service ??
    CloudSqliteError.throwError("no-service", { message: "This host has no service for containers" })
  );
}

// Names and versions

/** Throws for a name that not every system could store. */
function validateDbName(dbName: string): void {
  const isDevice = /^(?:con|prn|aux|nul|(?:com|lpt)\d)$/i.test(dbName);
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for
  if (dbName === "" || dbName.length > 255 || isDevice || /[#.<>:"/\\'|?*`\u0000-\u001f]/.test(dbName))
    CloudSqliteError.throwError("invalid-name", { message: "invalid dbName", dbName });
  if (dbName !== dbName.trim())
    CloudSqliteError.throwError("invalid-name", { message: "dbName has leading or trailing blanks", dbName });
}

/** The version in its plain form; "0.0.0" for none. */
function validateDbVersion(version?: string): string {
  const text = version || "0.0.0";
  return (
    clean(text, { loose: true }) ??
    coerce(text)?.version ??
    CloudSqliteError.throwError("invalid-name", { message: "invalid version specification", version })
  );
}

/** Splits a full name at its last colon, if a version follows it. */
function parseDbFileName(dbFileName: string): DbNameAndVersion {
  const [, dbName, version] = /^(.*):([^:/\\]*)$/s.exec(dbFileName) ?? [];
  return version === undefined ? { dbName: dbFileName } : { dbName, version };
}

function makeSemverName(dbName: string, version?: string): string {
  return `${dbName}:${validateDbVersion(version)}`;
}

/** The full name of the highest version of a database that is within the range. */
function querySemverMatch(container: NativeCloudContainer, props: VersionedDbProps): string {
  const { dbName, version: range = "*", includePrerelease } = props;
  const names = container.queryDatabases(`${dbName}*`).map(parseDbFileName);
  const versions = names.filter((name) => name.dbName === dbName).flatMap(({ version }) => version || []);
  const version = maxSatisfying(versions.length > 0 ? versions : ["0.0.0"], range, { loose: true, includePrerelease });
  if (version !== null) return `${dbName}:${version}`;
  const message = `No version of '${dbName}' available for "${range}"`;
  return CloudSqliteError.throwError("no-version-available", { message, dbName, version: range, includePrerelease });
}

/** Copies a version of a database to the next one, to be edited there. The container's write lock must be held. */
async function createNewDbVersion(
  container: NativeCloudContainer,
  args: NewVersionArgs,
): Promise<{ readonly oldDb: DbNameAndVersion; readonly newDb: DbNameAndVersion }> {
  const source = querySemverMatch(container, args.fromDb);
  const oldDb = parseDbFileName(source);
  const version = inc(oldDb.version ?? "", args.versionType, {}, args.identifier);
  if (version === null) {
    const message = `cannot create new version for ${source}`;
    return CloudSqliteError.throwError("invalid-name", { message, ...args, dbName: source });
  }
  const newDb = { dbName: oldDb.dbName, version };
  const target = makeSemverName(newDb.dbName, version);
  try {
    await container.copyDatabase(source, target);
  } catch (cause) {
    const message = `Error attempting to create new version ${target} from ${source}`;
    CloudSqliteError.throwError("copy-error", { message, ...args, cause });
  }
  return { oldDb, newDb };
}

// Containers

/** A container that is not connected yet. */
function createCloudContainer(props: ContainerProps): NativeCloudContainer {
  return new VarnixNative.CloudContainer(props);
}

/** Finds out what others have changed in a connected container. Without a network, what we know is the best there is. */
async function lookForChanges(container: NativeCloudContainer): Promise<void> {
  try {
    await container.checkForChanges();
  } catch (error) {
    if (!CorvaneError.isError(error, DbResult.QO_SQLITE_IOERR)) throw error;
  }
}

/** Copies a whole database between a container and a file. Uploading takes the container's write lock. */
function transferDb(
  direction: "upload" | "download",
  container: NativeCloudContainer,
  { dbName, localFileName, onProgress }: TransferDbProps,
): Promise<void> {
  return direction === "upload"
    ? container.uploadDatabase(dbName, localFileName, onProgress)
    : container.downloadDatabase(dbName, localFileName, onProgress);
}

/** Begins to bring a database to this machine. */
function startCloudPrefetch(
  container: NativeCloudContainer,
  dbName: string,
  options?: PrefetchOptions,
): NativeCloudPrefetch {
  return new VarnixNative.CloudPrefetch(container, dbName, options);
}

/**
 * Runs an operation while a user holds the write lock of a container, and then shows others what it changed. When the
 * operation or the upload fails, all stays as it was. Waits for others who have the lock, but not for long.
 */
async function withWriteLock<T>({ user, container }: WriteLockArgs, operation: () => Promise<T>): Promise<T> {
  await acquireWriteLock({ user, container });
  try {
    const result = await operation();
    await container.uploadChanges();
    return result;
  } finally {
    // What was done stays done: a lock that can't be released runs out.
    await container.releaseWriteLock().catch((error: unknown) => Logger.logException("Backend.CloudSqlite", error));
  }
}

async function acquireWriteLock({ user, container }: WriteLockArgs): Promise<void> {
  for (const end = performance.now() + lockPatience; ; ) {
    try {
      return await container.acquireWriteLock(user);
    } catch (error) {
      const isBusy = error instanceof CorvaneError && error.errorNumber === DbResult.QO_SQLITE_BUSY;
      if (!isBusy || performance.now() > end) throw error;
    }
    await wait(50 + Math.random() * 200);
  }
}

/** The user who holds the write lock of a container, if anybody did when it was last looked at. */
function getWriteLockHeldBy(container: NativeCloudContainer): string | undefined {
  return container.writeLockHeldBy;
}

/** Gives an object a member that doesn't show when its members are listed. */
function addHiddenProperty<T extends object, Name extends string, Value>(
  target: T,
  name: Name,
  value: Value,
): T & Record<Name, Value> {
  Object.defineProperty(target, name, { value, writable: true, enumerable: false });
  return target as T & Record<Name, Value>;
}

/** SQLite databases that lie in containers. Databases with versions are stored as "name:1.2.3". */
export const CloudSqlite = {
  requestToken,
  getBlobService,
  validateDbName,
  validateDbVersion,
  parseDbFileName,
  makeSemverName,
  querySemverMatch,
  createNewDbVersion,
  createCloudContainer,
  lookForChanges,
  transferDb,
  startCloudPrefetch,
  withWriteLock,
  getWriteLockHeldBy,
  addHiddenProperty,
} as const;
