import { existsSync, mkdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { EntoDb, EntoDbOpenMode } from "#backend/sqlite/entosql/EntoDb.ts";
import type { StorageValue, StorageValueType } from "#common/ipc/NativeAppFunctions.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { SqliteStatement } from "#native/VarnixNative.ts";

const openStorages = new Map<string, NativeAppStorage>();

/** Values by keys, in a small file of their own. */
export class NativeAppStorage {
  readonly id: string;
  private readonly path: string;
  private db: EntoDb | undefined;

  private constructor(id: string, folder: string) {
    this.id = id;
    this.path = join(folder, id);
    this.db = new EntoDb();
    try {
      if (existsSync(this.path)) this.db.openDb(this.path, EntoDbOpenMode.ReadWrite);
      else this.db.createDb(this.path);
      // Also when an earlier start ended between the two.
      this.run("CREATE TABLE IF NOT EXISTS app_setting(key TEXT PRIMARY KEY NOT NULL,type TEXT NOT NULL,val)");
      this.db.saveChanges();
    } catch (error) {
      this.db.closeDb();
      throw error;
    }
  }

  /** The storage of this id, whose file is made in the folder when it is missing. The id may come from a page. */
  static open(id: string, folder: string): NativeAppStorage {
    let storage = openStorages.get(id);
    if (storage) return storage;
    // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for
    const isFileName = /^[^<>:"/\\|?*\u0000-\u001f]{1,200}$/.test(id) && !/^[. ]|[. ]$/.test(id);
    if (!isFileName || /^(?:con|prn|aux|nul|(?:com|lpt)\d)(?:\.|$)/i.test(id))
      throw new VarnixError(VarnixStatus.BadArg, `"${id}" is no id for a storage: no file can have this name`);
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    storage = new NativeAppStorage(id, folder);
    openStorages.set(id, storage);
    return storage;
  }

  static closeAll(): void {
    for (const storage of openStorages.values()) storage.close();
  }

  private withStatement<T>(sql: string, operation: (statement: SqliteStatement) => T): T {
    if (!this.db) throw new VarnixError(DbResult.QO_SQLITE_MISUSE, `Storage ${this.id} is closed`);
    return this.db.withPreparedSqliteStatement(sql, operation);
  }

  private run(sql: string, ...values: readonly StorageValue[]): void {
    this.withStatement(sql, (statement) => {
      for (const [index, value] of values.entries()) statement.bindValue(index + 1, value);
      const result = statement.step();
      if (result !== DbResult.QO_SQLITE_DONE) throw new VarnixError(result, "SQLite error");
    });
  }

  /** Keeps a value, in place of the one that the key had. */
  setData(key: string, value: StorageValue): void {
    const type = typeOf(value);
    if (!isValueType(type))
      throw new VarnixError(DbResult.QO_SQLITE_ERROR, `Unsupported type ${type} for value for key='${key}'`);
    this.run(
      "INSERT INTO app_setting(key,type,val)VALUES(?,?,?) ON CONFLICT(key) DO UPDATE SET type=excluded.type,val=excluded.val",
      key,
      type,
      value,
    );
    this.db?.saveChanges();
  }

  /** `undefined` when the key isn't there, or holds nothing. */
  getData(key: string): StorageValue {
    return this.withStatement("SELECT type,val FROM app_setting WHERE key=?", (statement) => {
      statement.bindString(1, key);
      if (!statement.nextRow()) return undefined;
      const type = statement.getValueString(0);
      switch (type) {
        case "null":
          return undefined;
        case "number":
          // SQLite has no other way to keep what is not a number.
          return statement.getValue(1).isNull ? Number.NaN : statement.getValueDouble(1);
        case "string":
          return statement.getValueString(1);
        case "boolean":
          return statement.getValueBoolean(1);
        case "Uint8Array":
          return statement.getValueBlob(1);
        default:
          throw new VarnixError(DbResult.QO_SQLITE_ERROR, `Unsupported type in cache ${type}`);
      }
    });
  }

  /** `undefined` when the key isn't there. */
  getValueType(key: string): StorageValueType | undefined {
    return this.withStatement("SELECT type FROM app_setting WHERE key=?", (statement) => {
      statement.bindString(1, key);
      return statement.nextRow() ? (statement.getValueString(0) as StorageValueType) : undefined;
    });
  }

  getKeys(): string[] {
    return this.withStatement("SELECT key FROM app_setting ORDER BY key", (statement) => {
      const keys: string[] = [];
      while (statement.nextRow()) keys.push(statement.getValueString(0));
      return keys;
    });
  }

  /** The file is without it after the next `setData` or `close`. */
  removeData(key: string): void {
    this.run("DELETE FROM app_setting WHERE key=?", key);
  }

  removeAll(): void {
    this.run("DELETE FROM app_setting");
    this.db?.saveChanges();
  }

  /** The storage can't be used again: the next one who opens it gets another object. */
  close(deleteFile = false): void {
    if (!this.db) return;
    this.db.saveChanges();
    this.db.closeDb();
    this.db = undefined;
    openStorages.delete(this.id);
    if (deleteFile) rmSync(this.path, { force: true });
  }
}

function typeOf(value: unknown): string {
  if (value === null || value === undefined) return "null";
  return value instanceof Uint8Array ? "Uint8Array" : typeof value;
}

function isValueType(type: string): type is StorageValueType {
  return ["null", "number", "string", "boolean", "Uint8Array"].includes(type);
}
