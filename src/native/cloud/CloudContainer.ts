import { hash, randomUUID } from "node:crypto";
import { constants, existsSync, utimesSync } from "node:fs";
import { copyFile, readdir, readFile, rename, rm, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { DbResult } from "#core/database/DbResult.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import type { CloudCache } from "./CloudCache.ts";
import type { CloudStorage, StoredRecord } from "./CloudStorage.ts";
import {
  blocksOf,
  type ContainerManifest,
  formatManifest,
  makeEmptyManifest,
  parseManifest,
  type StoredDatabase,
  withDatabases,
} from "./ContainerManifest.ts";
import { ContainerToken, type ContainerTokenProps } from "./ContainerToken.ts";
import { downloadBlocks, type TransferProgress, uploadBlocks } from "./databaseBlocks.ts";
import { openStorage } from "./openStorage.ts";
import { WriteLock } from "./WriteLock.ts";

export interface CloudContainerProps extends ContainerTokenProps {
  /** Where its store is: an address with "https:", or "file:" for a folder. */
  readonly baseUri: string;
  readonly containerId: string;
  /** The provider behind the store. */
  readonly storageType: string;
  readonly writeable?: boolean;
}

/** How long others may go on with what they know of the container, in milliseconds. */
const unusedBlocksStay = 24 * 3600_000;

/**
 * A container of databases in a store that others use too. Reading goes through whole local copies, which a cache keeps;
 * only blocks that have changed are transferred. Writing takes the container's lock, and goes to a copy of its own until
 * `uploadChanges` shows all of it to others at once.
 */
export class CloudContainer {
  readonly baseUri: string;
  readonly containerId: string;
  readonly storageType: string;
  readonly isWriteable: boolean;
  private readonly token: ContainerToken;
  private readonly storage: CloudStorage;
  private readonly lock: WriteLock;
  private lockUser = "";
  private cache: CloudCache | undefined;
  /** Where the cache keeps the copies of this container; "" while there is none. */
  private folder = "";
  private contents: { readonly manifest: ContainerManifest; readonly state: string } | undefined;
  /** The local copies that were asked for, by the names of their databases. */
  private readonly loaded = new Map<string, string>();
  private readonly copyNames = new WeakMap<StoredDatabase, string>();
  /** The copies that are written to, by the names of their databases. */
  private readonly edits = new Map<string, string>();
  private readonly listFiles = () => [...this.loaded.values(), ...this.edits.values()];
  /** The user who had the lock when we last looked. */
  private lastHolder: string | undefined;

  constructor(props: CloudContainerProps) {
    const { baseUri, containerId } = props;
    this.baseUri = baseUri;
    this.containerId = containerId;
    this.storageType = props.storageType;
    this.isWriteable = props.writeable === true;
    this.token = new ContainerToken(props);
    this.storage = openStorage({ baseUri, containerId, getToken: () => this.token.getFresh() });
    this.lock = new WriteLock(this.storage);
  }

  get accessToken(): string {
    return this.token.value;
  }

  set accessToken(token: string) {
    this.token.value = token;
  }

  // Connection

  get isConnected(): boolean {
    return this.cache !== undefined;
  }

  /** Finds out what the container holds. Without a network, what it held the last time counts. */
  async connect(cache: CloudCache): Promise<void> {
    if (this.cache) throw misuse(`${this} is connected already`);
    this.cache = cache;
    this.folder = cache.folderOf(this.baseUri, this.containerId);
    cache.users.add(this.listFiles);
    try {
      await this.checkForChanges().catch((error: unknown) => this.readLastContents(error));
    } catch (error) {
      this.disconnect();
      throw error;
    }
  }

  private async readLastContents(reason: unknown): Promise<void> {
    const isOffline = reason instanceof CorvaneError && reason.errorNumber === DbResult.QO_SQLITE_IOERR;
    const text = isOffline ? await readFile(this.lastContentsPath, "utf8").catch(() => undefined) : undefined;
    if (text === undefined) throw reason;
    this.contents = { manifest: parseManifest(text), state: "" };
  }

  private get lastContentsPath(): string {
    return join(this.folder, "manifest.json");
  }

  /** With `detach`, for good: the token is forgotten too. Local copies stay in the cache. */
  disconnect({ detach = false }: { readonly detach?: boolean } = {}): void {
    this.lock.forget();
    this.edits.clear();
    this.loaded.clear();
    this.cache?.users.delete(this.listFiles);
    this.cache = undefined;
    this.contents = undefined;
    if (detach) this.accessToken = "";
  }

  /** Looks what others have changed. Databases that are open stay as they are. */
  async checkForChanges(): Promise<void> {
    const [record, holder] = await Promise.all([this.storage.readRecord("manifest"), this.lock.queryHolder()]);
    if (!record) throw new CorvaneError(DbResult.QO_SQLITE_NOTFOUND, `${this} doesn't exist, or was never initialized`);
    this.lastHolder = holder;
    await this.keepContents(parseManifest(record.text), record);
  }

  private async keepContents(manifest: ContainerManifest, { text, state }: StoredRecord): Promise<void> {
    if (this.contents?.state === state) return;
    this.contents = { manifest, state };
    if (!this.cache) return;
    const path = this.lastContentsPath;
    const written = `${path}.${randomUUID()}`;
    try {
      await writeFile(written, text);
      await rename(written, path);
    } catch {
      // It would only have been for times without a network.
      await rm(written, { force: true });
    }
  }

  private get known(): { readonly manifest: ContainerManifest; readonly state: string } {
    if (!this.contents) throw misuse(`${this} is not connected`);
    return this.contents;
  }

  /** The names of the databases, in order. In the pattern, "*" means any text and "?" one character. */
  queryDatabases(pattern = "*"): string[] {
    const expression = RegExp.escape(pattern).replaceAll("\\*", ".*").replaceAll("\\?", ".");
    const matcher = new RegExp(`^${expression}$`, "s");
    return [...this.known.manifest.databases.keys()].filter((name) => matcher.test(name)).sort();
  }

  // Reading

  /** Brings a database to this machine, unless it is here in its present state. Returns its file. */
  async load(dbName: string, onProgress?: TransferProgress): Promise<string> {
    const { cache, known } = this;
    const path = this.copyOf(dbName);
    const partial = `${path}.part`;
    while (cache && !existsSync(path)) {
      const running = cache.transfers.get(partial);
      if (running) await running.catch(() => {});
      else {
        const transfer = this.download(dbName, path, onProgress).finally(() => cache.transfers.delete(partial));
        cache.transfers.set(partial, transfer);
        try {
          await transfer;
        } catch (error) {
          if (!(error instanceof CorvaneError) || error.errorNumber !== DbResult.QO_SQLITE_NOTFOUND) throw error;
          // What we know of the container is too old.
          await this.checkForChanges();
          if (this.known.state === known.state) throw error;
          return this.load(dbName, onProgress);
        }
      }
    }
    this.loaded.set(dbName, path);
    return path;
  }

  private async download(dbName: string, path: string, onProgress?: TransferProgress): Promise<void> {
    const partial = `${path}.part`;
    const earlier = existsSync(partial) ? undefined : (this.edits.get(dbName) ?? (await this.findEarlierCopy(dbName)));
    if (earlier) await copyFile(earlier, partial, constants.COPYFILE_FICLONE);
    const { manifest } = this.known;
    await downloadBlocks(this.storage, this.stored(dbName), manifest.blockSize, path, onProgress);
    // The cache must not drop it at once, however little room there is.
    this.loaded.set(dbName, path);
    await this.cache?.trim();
  }

  /** Most of the blocks are usually the same. */
  private async findEarlierCopy(dbName: string): Promise<string | undefined> {
    const { folder } = this;
    let latest: { path: string; time: number } | undefined;
    for (const file of await readdir(folder)) {
      if (!file.startsWith(shortHash(dbName)) || !file.endsWith(".db")) continue;
      const path = join(folder, file);
      const time = (await stat(path)).mtimeMs;
      if (!latest || time > latest.time) latest = { path, time };
    }
    return latest?.path;
  }

  private stored(dbName: string): StoredDatabase {
    const database = this.known.manifest.databases.get(dbName);
    if (!database) throw new CorvaneError(DbResult.QO_SQLITE_CANTOPEN, `There is no database ${dbName} in ${this}`);
    return database;
  }

  /** Another file for each state of a database, since the last one may still be open. */
  private copyOf(dbName: string): string {
    const database = this.stored(dbName);
    let name = this.copyNames.get(database);
    if (!name) {
      name = `${shortHash(dbName)}-${shortHash(database.blocks.join())}.db`;
      this.copyNames.set(database, name);
    }
    return join(this.folder, name);
  }

  /** The file to open for a database that was loaded or, for writing, that `edit` has prepared. */
  localFile(dbName: string, openMode: OpenMode): string {
    if (openMode === OpenMode.ReadWrite) {
      const path = this.edits.get(dbName);
      if (path) return path;
      throw new CorvaneError(DbResult.QO_SQLITE_READONLY, `${dbName} of ${this} was not prepared for editing`);
    }
    const path = this.copyOf(dbName);
    if (!existsSync(path))
      throw new CorvaneError(DbResult.QO_SQLITE_CANTOPEN, `${dbName} of ${this} is not loaded yet`);
    // Used now: the cache drops it last.
    utimesSync(path, new Date(), new Date());
    return path;
  }

  /** Copies a database to a file outside of the cache. */
  async downloadDatabase(dbName: string, target: string, onProgress?: TransferProgress): Promise<void> {
    if (!this.contents) await this.checkForChanges();
    await downloadBlocks(this.storage, this.stored(dbName), this.known.manifest.blockSize, target, onProgress);
  }

  // Writing

  /** Makes the container an empty one, whatever it held. */
  async initialize({ blockSize }: { readonly blockSize: number }): Promise<void> {
    this.checkWriteable();
    const holder = await this.lock.queryHolder();
    if (holder) throw this.busy(`it is locked by ${holder}`);
    const before = await this.storage.readRecord("manifest");
    const manifest = makeEmptyManifest(blockSize, before?.text);
    const written = await this.storage.writeRecord("manifest", formatManifest(manifest), before?.state);
    if (!written) throw this.busy("somebody else is writing to it");
    await this.keepContents(manifest, written);
  }

  get hasWriteLock(): boolean {
    return this.lock.isHeld;
  }

  /** The user who holds the write lock, as far as is known: others may have taken or released it since the last look. */
  get writeLockHeldBy(): string | undefined {
    return this.hasWriteLock ? this.lockUser : this.lastHolder;
  }

  /** Throws with `QO_SQLITE_BUSY` when the lock is taken, also within this process. */
  async acquireWriteLock(user: string): Promise<void> {
    this.checkWriteable();
    if (this.hasWriteLock) throw this.busy(`it is locked by ${this.lockUser}`);
    try {
      await this.lock.acquire(user);
    } catch (error) {
      this.lastHolder = await this.lock.queryHolder();
      throw error;
    }
    this.lockUser = user;
    try {
      await this.checkForChanges();
    } catch (error) {
      await this.lock.release();
      throw error;
    }
  }

  /** Changes that were not uploaded are lost. */
  async releaseWriteLock(): Promise<void> {
    await this.abandonChanges();
    this.lastHolder = undefined;
    await this.lock.release();
  }

  /**
   * Prepares a database for writing while the lock is held, and returns its file. Changes from before a crash are still
   * in it, if the database wasn't changed since.
   */
  async edit(dbName: string): Promise<string> {
    this.checkLocked();
    let path = this.edits.get(dbName);
    if (path) return path;
    const copy = await this.load(dbName);
    path = `${copy.slice(0, -".db".length)}-${shortHash(this.lockUser)}.edit`;
    if (!existsSync(path)) {
      // One that was left behind would be taken for changes to undo in the new copy.
      await rm(`${path}-journal`, { force: true });
      await copyFile(copy, `${path}.new`, constants.COPYFILE_FICLONE);
      await rename(`${path}.new`, path);
    }
    this.edits.set(dbName, path);
    return path;
  }

  /** Shows all changes to others at once. The databases have to be closed. */
  async uploadChanges(): Promise<void> {
    this.checkLocked();
    const { manifest } = this.known;
    const changes: [string, StoredDatabase][] = [];
    const blocks = blocksOf(manifest);
    for (const [dbName, path] of this.edits) {
      const database = await uploadBlocks(this.storage, path, manifest.blockSize, blocks);
      if (database.blocks.join() !== manifest.databases.get(dbName)?.blocks.join()) changes.push([dbName, database]);
    }
    if (changes.length === 0) return;
    await this.publish(changes);
    // Others see the changes already: what fails here is loaded by the next reader.
    for (const [dbName] of changes) await this.load(dbName).catch(() => {});
  }

  /** Drops what was not uploaded. */
  async abandonChanges(): Promise<void> {
    const paths = [...this.edits.values()];
    this.edits.clear();
    for (const path of paths) for (const end of ["", "-journal"]) await rm(path + end, { force: true });
  }

  /** Puts a file into the container, in place of the database with this name. */
  async uploadDatabase(dbName: string, source: string, onProgress?: TransferProgress): Promise<void> {
    this.checkLocked();
    const { manifest } = this.known;
    const database = await uploadBlocks(this.storage, source, manifest.blockSize, blocksOf(manifest), onProgress);
    await this.publish([[dbName, database]]);
  }

  /** Copies a database within the container, to a name that isn't taken. */
  async copyDatabase(from: string, to: string): Promise<void> {
    this.checkLocked();
    if (this.known.manifest.databases.has(to))
      throw new CorvaneError(DbResult.QO_SQLITE_CONSTRAINT_UNIQUE, `There is a database ${to} in ${this} already`);
    await this.publish([[to, this.stored(from)]]);
  }

  private async publish(changes: readonly (readonly [string, StoredDatabase])[]): Promise<void> {
    await this.lock.renew();
    const { manifest, state } = this.known;
    const next = withDatabases(manifest, new Map([...manifest.databases, ...changes]));
    const isOld = ({ since }: { readonly since: number }) => since < Date.now() - unusedBlocksStay;
    const published = { ...next, unused: next.unused.filter((entry) => !isOld(entry)) };
    const written = await this.storage.writeRecord("manifest", formatManifest(published), state);
    if (!written) throw this.busy("somebody else has changed it meanwhile");
    await this.keepContents(published, written);
    // They aren't used from here on. One that stays only takes disk space.
    for (const block of next.unused.filter(isOld).flatMap(({ blocks }) => blocks))
      await this.storage.removeBlock(block).catch(() => {});
  }

  private checkWriteable(): void {
    if (!this.isWriteable) throw new CorvaneError(DbResult.QO_SQLITE_READONLY, `${this} was opened for reading only`);
  }

  private checkLocked(): void {
    if (!this.hasWriteLock) throw new CorvaneError(DbResult.QO_SQLITE_LOCKED, `The write lock of ${this} is not held`);
  }

  private busy(reason: string): CorvaneError {
    return new CorvaneError(DbResult.QO_SQLITE_BUSY, `${this} can't be written: ${reason}`);
  }

  toString(): string {
    return `container ${this.containerId}`;
  }
}

function misuse(message: string): CorvaneError {
  return new CorvaneError(DbResult.QO_SQLITE_MISUSE, message);
}

function shortHash(text: string): string {
  return hash("sha256", text).slice(0, 24);
}
