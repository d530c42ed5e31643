import { mkdtempSync, rmSync } from "node:fs";
import { hostname, tmpdir } from "node:os";
import { join } from "node:path";
import type { SQLiteDb } from "#backend/sqlite/SQLiteDb.ts";
import { hostState } from "#backend/state/hostState.ts";
import { RpcTrace } from "#backend/state/RpcTrace.ts";
import { CloudSqliteError } from "#common/errors/CloudSqliteError.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import type { NativeCloudCache, NativeCloudContainer } from "#native/VarnixNative.ts";
import type { ContainerMetadata, ContainerScope } from "./BlobContainerService.ts";
import { CloudCaches } from "./CloudCaches.ts";
import { CloudSqlite, type ContainerProps } from "./CloudSqlite.ts";

/** A kind of database that lies in containers. */
export interface CloudDbType<Db extends SQLiteDb> {
  new (): Db;
  /** The methods that can be called through a `DbAccess`, also by name from other processes. No other is. */
  readonly operations: readonly (keyof Db & string)[];
  /** Makes an empty database in a new file. */
  createNewDb(path: string): void;
}

type Operation = (...args: never[]) => unknown;

/** The operations of a database, each of them asynchronous. */
export type CloudOperations<Db extends SQLiteDb> = {
  readonly [Name in Exclude<keyof Db, keyof SQLiteDb> as Db[Name] extends Operation ? Name : never]: Db[Name] extends (
    ...args: infer Args
  ) => infer Result
    ? (...args: Args) => Promise<Awaited<Result>>
    : never;
};

export interface DbAccessProps<Db extends SQLiteDb> {
  readonly dbType: CloudDbType<Db>;
  readonly props: ContainerProps;
  readonly dbName: string;
  /** All accesses share one cache, unless given. */
  readonly cacheName?: string;
}

export interface CreateContainerArgs {
  readonly scope: ContainerScope;
  readonly metadata: ContainerMetadata;
}

export interface InitializeDbArgs<Db extends SQLiteDb> extends Omit<DbAccessProps<Db>, "cacheName"> {
  /** 64 KiB unless given. */
  readonly blockSize?: "4M";
}

/** One database in one container. Its operations run one at a time, each on the database as others have left it. */
export class DbAccess<Db extends SQLiteDb> {
  readonly container: NativeCloudContainer;
  private readonly dbType: CloudDbType<Db>;
  private readonly dbName: string;
  protected readonly db: Db;
  private readonly cacheName: string | undefined;
  private lastCall: Promise<unknown> = Promise.resolve();
  private operationsForReading: CloudOperations<Db> | undefined;
  private operationsForWriting: CloudOperations<Db> | undefined;

  constructor({ dbType, props, dbName, cacheName }: DbAccessProps<Db>) {
    CloudSqlite.validateDbName(dbName);
    this.dbType = dbType;
    this.dbName = dbName;
    this.container = CloudSqlite.createCloudContainer(props);
    this.db = new dbType();
    this.cacheName = cacheName;
  }

  /** Runs operations that change nothing. */
  get reader(): CloudOperations<Db> {
    this.operationsForReading ??= this.collectOperations((_, operation) => this.withReadableDb(operation));
    return this.operationsForReading;
  }

  /** Runs each operation under the container's write lock, and shows others at once what it changed. */
  get writeLocker(): CloudOperations<Db> {
    this.operationsForWriting ??= this.collectOperations((operationName, operation) =>
      this.withLockedDb({ operationName, user: RpcTrace.currentActivity?.user }, operation),
    );
    return this.operationsForWriting;
  }

  private collectOperations(run: (name: string, operation: () => unknown) => Promise<unknown>): CloudOperations<Db> {
    // No prototype: what every object has is no operation.
    const operations: Record<string, unknown> = Object.create(null);
    for (const name of this.dbType.operations) {
      const method = this.db[name] as (...args: unknown[]) => unknown;
      operations[name] = (...args: unknown[]) => run(name, () => method.apply(this.db, args));
    }
    return Object.freeze(operations) as CloudOperations<Db>;
  }

  private withReadableDb<T>(operation: () => T | Promise<T>): Promise<T> {
    return this.inTurn(async () => {
      const { container, dbName } = this;
      await this.connect();
      await container.load(dbName);
      return await this.db.withOpenDb({ dbName, openMode: OpenMode.Readonly, container }, operation);
    });
  }

  /**
   * Runs an operation on the database while `user` holds the write lock. What it changed is shown to others before the
   * lock goes; when it fails, nothing has changed.
   */
  withLockedDb<T>(
    {
      operationName,
      user = hostState.userMoniker ?? hostname(),
    }: { readonly operationName: string; readonly user?: string },
    operation: () => T | Promise<T>,
  ): Promise<T> {
    return this.inTurn(async () => {
      const { container, dbName } = this;
      await this.connect();
      try {
        return await CloudSqlite.withWriteLock({ user, container }, async () => {
          await container.edit(dbName);
          return await this.db.withOpenDb({ dbName, openMode: OpenMode.ReadWrite, container }, operation);
        });
      } catch (error) {
        if (error instanceof CorvaneError && error.errorNumber === DbResult.QO_SQLITE_BUSY)
          error.message = `${operationName}: ${error.message}`;
        throw error;
      }
    });
  }

  /** All calls use the one database object. */
  private inTurn<T>(call: () => Promise<T>): Promise<T> {
    const result = this.lastCall.then(call);
    this.lastCall = result.catch(() => {});
    return result;
  }

  private async connect(): Promise<void> {
    const { container } = this;
    if (container.isConnected) await CloudSqlite.lookForChanges(container);
    else await container.connect(getCache(this.cacheName));
  }

  /** After the calls that are under way. The access can't be used again. */
  async close(): Promise<void> {
    await this.lastCall;
    this.container.disconnect({ detach: true });
  }

  /** Makes a container that belongs to a project or a model. */
  static async createBlobContainer(props: CreateContainerArgs): Promise<ContainerProps> {
    const authorizationClient = verifyService("Authorization Client", hostState.configuration?.authorizationClient);
    const userToken = await authorizationClient.getAccessToken();
    const { baseUri, containerId, provider } = await CloudSqlite.getBlobService().create({ ...props, userToken });
    return { baseUri, containerId, storageType: provider };
  }

  /** Makes a container with one new database. */
  protected static async _createNewContainer<Db extends SQLiteDb>(
    args: CreateContainerArgs & Omit<InitializeDbArgs<Db>, "props">,
  ): Promise<ContainerProps> {
    const { scope, metadata, ...database } = args;
    const props = await DbAccess.createBlobContainer({ scope, metadata });
    await DbAccess._initializeDb({ ...database, props });
    return props;
  }

  /** Empties a container, whatever it held, and puts one new database into it. */
  protected static async _initializeDb<Db extends SQLiteDb>(args: InitializeDbArgs<Db>): Promise<void> {
    const { props, dbType, dbName, blockSize } = args;
    const accessToken = props.accessToken ?? (await CloudSqlite.requestToken({ ...props, accessLevel: "write" }));
    const container = CloudSqlite.createCloudContainer({ ...props, writeable: true, accessToken });
    // Other users can't put a file there first.
    const folder = mkdtempSync(join(tmpdir(), "cloud-database-"));
    try {
      await container.initialize({ blockSize: blockSize === "4M" ? 4 * 1024 * 1024 : 64 * 1024 });
      await container.connect(getCache());
      await CloudSqlite.withWriteLock({ user: "initialize", container }, async () => {
        const localFileName = join(folder, "blank.db");
        dbType.createNewDb(localFileName);
        await CloudSqlite.transferDb("upload", container, { dbName, localFileName });
      });
    } finally {
      container.disconnect({ detach: true });
      rmSync(folder, { recursive: true, force: true });
    }
  }
}

function getCache(cacheName = "cloud-databases"): NativeCloudCache {
  return CloudCaches.getCache({ cacheName });
}

function verifyService<T>(serviceName: string, service: T | undefined): T {
  if (service) return service;
  return CloudSqliteError.throwError("no-service", { message: `This host has no ${serviceName}` });
}
