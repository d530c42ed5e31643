import { StateDb } from "#backend/sqlite/StateDb.ts";
import { Base64EncodedString } from "#common/Base64EncodedString.ts";
import type { IDisposable } from "#core/disposal/dispose.ts";
import type { ChangedInstance } from "./ChangesetEntoAdaptor.ts";

/** Keeps changed instances until all of their parts are there. */
export interface ChangeCache extends IDisposable {
  get(key: string): ChangedInstance | undefined;
  set(key: string, value: ChangedInstance): void;
  /** In the order of the keys. */
  all(): Iterable<ChangedInstance>;
  count(): number;
}

/** How many bytes of instances are read at a time. */
const defaultReadSize = 10 * 1024 * 1024;

export const ChangeUnifierCache = {
  /** Fast, for as much as fits into memory. */
  createInMemoryCache: (): ChangeCache => new InMemoryCache(),
  /** For changesets of any size: what doesn't fit into memory goes to the disk. */
  createSqliteBackedCache: (bufferedReadInstanceSizeInBytes = defaultReadSize): ChangeCache =>
    new SqliteBackedCache(bufferedReadInstanceSizeInBytes),
} as const;

class InMemoryCache implements ChangeCache {
  private readonly instances = new Map<string, ChangedInstance>();

  get(key: string): ChangedInstance | undefined {
    return this.instances.get(key);
  }

  set(key: string, value: ChangedInstance): void {
    const meta = Object.fromEntries(Object.entries(value.$meta).filter(([, member]) => member !== undefined));
    this.instances.set(key, { ...value, $meta: meta as unknown as ChangedInstance["$meta"] });
  }

  *all(): Iterable<ChangedInstance> {
    for (const key of [...this.instances.keys()].sort()) {
      const instance = this.instances.get(key);
      if (instance) yield instance;
    }
  }

  count(): number {
    return this.instances.size;
  }

  dispose(): void {
    this.instances.clear();
  }
}

class SqliteBackedCache implements ChangeCache {
  /** A file without a name is SQLite's own: it is in memory as long as it is small, and goes with the connection. */
  private readonly db = new StateDb(
    "",
    "CREATE TABLE instances(key TEXT PRIMARY KEY, json TEXT NOT NULL) WITHOUT ROWID",
  );
  private readonly readSize: number;

  constructor(readSize: number) {
    this.readSize = readSize;
  }

  get(key: string): ChangedInstance | undefined {
    const row = this.db.readRow("SELECT json FROM instances WHERE key=?", key);
    return row && parse(String(row[0]));
  }

  set(key: string, value: ChangedInstance): void {
    const json = JSON.stringify(value, Base64EncodedString.replacer);
    this.db.write("can't keep a changed instance", "REPLACE INTO instances VALUES(?,?)", key, json);
  }

  *all(): Iterable<ChangedInstance> {
    const sql = `SELECT key,json FROM (SELECT key,json,sum(length(json)) OVER (ORDER BY key) AS size
      FROM (SELECT key,json FROM instances WHERE key>? ORDER BY key LIMIT 10000)) WHERE size-length(json)<?`;
    for (let last = ""; ; ) {
      const rows = this.db.readRows(sql, last, this.readSize);
      if (rows.length === 0) return;
      for (const [, json] of rows) yield parse(String(json));
      last = String(rows.at(-1)?.[0]);
    }
  }

  count(): number {
    return Number(this.db.readRow("SELECT count(*) FROM instances")?.[0]);
  }

  dispose(): void {
    this.db.close();
  }
}

function parse(json: string): ChangedInstance {
  return JSON.parse(json, Base64EncodedString.reviver);
}
