import { createHash, randomUUID } from "node:crypto";
import { chmodSync, mkdirSync, renameSync, rmSync, statSync, utimesSync } from "node:fs";
import { dirname, join } from "node:path";
import { SQLiteDb } from "#backend/sqlite/SQLiteDb.ts";
import { CloudSqlite, type ContainerProps } from "#backend/workspace/cloud/CloudSqlite.ts";
import { WorkspaceError } from "#common/errors/WorkspaceError.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { EmbeddedFile, NativeBlobIO, NativeCloudPrefetch, PrefetchOptions } from "#native/VarnixNative.ts";
import type { WorkspaceContainer } from "./WorkspaceContainer.ts";
import { WorkspaceSqliteDb } from "./WorkspaceSqliteDb.ts";

/** Names a workspace database. Settings have these records. */
export interface WorkspaceDbProps extends Omit<ContainerProps, "writeable" | "tokenFn"> {
  /** "workspace-db" unless given. */
  readonly dbName?: string;
  /** A range such as "^1.2"; any version, unless given. */
  readonly version?: string;
  readonly includePrerelease?: boolean;
  /** Loads the database before anybody asks for something in it. */
  readonly prefetch?: boolean;
}

const nameOperators = ["=", "<>", "<", "<=", ">", ">=", "LIKE", "NOT LIKE", "GLOB", "NOT GLOB"] as const;

export interface QueryResourcesArgs {
  readonly type?: "string" | "blob";
  /** All resources, unless given. */
  readonly namePattern?: string;
  /** How names compare with the pattern; "=" unless given. */
  readonly nameCompare?: (typeof nameOperators)[number];
  /** Gets the names as they are read. It has to read them before it returns. */
  readonly callback: (names: Iterable<string>) => void;
}

export interface FileResource {
  readonly localFileName: string;
  readonly info: EmbeddedFile;
}

/** In characters, and in bytes of UTF-8. */
const maxExtensionLength = 16;

/** Whether a text can follow the last point of a file name on any system. */
export function isSafeFileExtension(extension: string): boolean {
  if (extension.length > maxExtensionLength || Buffer.byteLength(extension) > maxExtensionLength) return false;
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for
  return !/[ .]$|[<>:"/\\|?*\u0000-\u001f]/.test(extension);
}

/** Named resources to be read: texts, bytes and files. */
export class WorkspaceDbImpl {
  readonly container: WorkspaceContainer;
  readonly dbName: string;
  /** The name in a cloud container, or the path of a local file. */
  readonly dbFileName: string;
  readonly sqliteDb = new WorkspaceSqliteDb();

  constructor(props: WorkspaceDbProps, container: WorkspaceContainer) {
    const { dbName = "workspace-db", prefetch } = props;
    CloudSqlite.validateDbName(dbName);
    this.container = container;
    this.dbName = dbName;
    this.dbFileName = container.resolveDbFileName({ ...props, dbName });
    container.addWorkspaceDb(this);
    if (prefetch && container.cloudContainer) this.prefetch();
  }

  /** Makes sure that the database is on this machine and can be read. */
  async load(): Promise<void> {
    await this.container.cloudContainer?.load(this.dbFileName);
    this.withOpenDb(() => {});
  }

  /** Begins to load the database from the cloud. */
  prefetch(options?: PrefetchOptions): NativeCloudPrefetch {
    const { cloudContainer } = this.container;
    if (!cloudContainer)
      return WorkspaceError.throwError("no-cloud-container", { message: "no cloud container to prefetch" });
    return CloudSqlite.startCloudPrefetch(cloudContainer, this.dbFileName, options);
  }

  /** Keeps the database open until `close`, for blob readers. */
  open(): void {
    this.sqliteDb.openDb(this.dbFileName, OpenMode.Readonly, this.container.cloudContainer);
  }

  close(): void {
    this.sqliteDb.closeDb();
  }

  private withOpenDb<T>(operation: () => T): T {
    if (this.sqliteDb.isOpen) return operation();
    return this.sqliteDb.withOpenDb({ dbName: this.dbFileName, container: this.container.cloudContainer }, operation);
  }

  /** `undefined` when there is no such text. */
  getString(name: string): string | undefined {
    return this.withOpenDb(() =>
      this.sqliteDb.withSqliteStatement("SELECT value FROM strings WHERE id=?", (statement) => {
        statement.bindString(1, name);
        return statement.nextRow() ? statement.getValueString(0) : undefined;
      }),
    );
  }

  /** `undefined` when there are no such bytes. */
  getBlob(name: string): Uint8Array | undefined {
    return this.withOpenDb(() =>
      this.sqliteDb.withSqliteStatement("SELECT value FROM blobs WHERE id=?", (statement) => {
        statement.bindString(1, name);
        return statement.nextRow() ? statement.getValueBlob(0) : undefined;
      }),
    );
  }

  /** Reads stretches of large bytes. The database must be open, and stay so until the caller closes the reader. */
  getBlobReader(name: string): NativeBlobIO {
    return this.sqliteDb.withSqliteStatement("SELECT rowid FROM blobs WHERE id=?", (statement) => {
      statement.bindString(1, name);
      if (!statement.nextRow())
        return WorkspaceError.throwError("no-resource", { message: `${this.dbName} has no blob "${name}"` });
      const reader = SQLiteDb.createBlobIO();
      const row = statement.getValueInteger(0);
      reader.open(this.sqliteDb.nativeDb, { tableName: "blobs", columnName: "value", row });
      return reader;
    });
  }

  /** Lists the names of texts or bytes. */
  queryResources({ type, namePattern, nameCompare = "=", callback }: QueryResourcesArgs): void {
    if (!nameOperators.includes(nameCompare))
      throw new VarnixError(VarnixStatus.BadArg, `"${nameCompare}" compares no names: expected ${nameOperators}`);
    const where = namePattern === undefined ? "" : ` WHERE id ${nameCompare} ?`;
    this.withOpenDb(() =>
      this.sqliteDb.withSqliteStatement(
        `SELECT id FROM ${type === "blob" ? "blobs" : "strings"}${where}`,
        (statement) => {
          if (namePattern !== undefined) statement.bindString(1, namePattern);
          function* readNames() {
            while (statement.nextRow()) yield statement.getValueString(0);
          }
          callback(readNames());
        },
      ),
    );
  }

  /** Where a file of the database goes on this machine; `undefined` when there is no such file. */
  queryFileResource(name: string): FileResource | undefined {
    const info = this.withOpenDb(() => this.sqliteDb.nativeDb.queryEmbeddedFile(name));
    if (!info) return undefined;
    // Names can have characters that files can't. Neither of the two can have the one between them.
    const digest = createHash("sha1").update(`${this.dbFileName}\0${name}`).digest("hex");
    const extension = info.fileExt !== "" && isSafeFileExtension(info.fileExt) ? `.${info.fileExt}` : "";
    return { localFileName: join(this.container.filesDir, digest + extension), info };
  }

  /**
   * Extracts a file, unless it is there already, and returns its path: the one that was asked for, or one of the
   * container's own. `undefined` when there is no such file.
   */
  getFile(name: string, targetFileName?: string): string | undefined {
    return this.withOpenDb(() => {
      const file = this.queryFileResource(name);
      if (!file) return undefined;
      const { size, date } = file.info;
      const target = targetFileName ?? file.localFileName;
      const found = statSync(target, { throwIfNoEntry: false });
      if (found?.size === size && Math.round(found.mtimeMs) === date) return target;
      mkdirSync(dirname(target), { recursive: true });
      // The file appears under its name only when it is complete.
      const extracted = `${target}.${randomUUID()}`;
      try {
        this.sqliteDb.nativeDb.extractEmbeddedFile(name, extracted);
        utimesSync(extracted, date / 1000, date / 1000);
        chmodSync(extracted, 0o444);
        rmSync(target, { force: true });
        renameSync(extracted, target);
      } finally {
        rmSync(extracted, { force: true });
      }
      return target;
    });
  }
}
