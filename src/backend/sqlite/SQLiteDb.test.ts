/*
 * Checks SQLiteDb, the statements it lends and StatementCache against real files. Before each
 * test, a new folder gets a database with a saved, empty table `item`, so abandoning changes takes
 * back rows but never the table. The helpers `insert` and `read` work on the shared `db`,
 * whichever file and mode the test has open at that moment.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { DbResult } from "#core/database/DbResult.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import type { SqliteStatement } from "#native/VarnixNative.ts";
import { SQLiteDb } from "./SQLiteDb.ts";
import { StatementCache } from "./StatementCache.ts";

let folder: string;
let dbName: string;
let db: SQLiteDb;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "sqlite-"));
  dbName = join(folder, "test.db");
  db = new SQLiteDb();
  db.createDb(dbName);
  db.createTable({ tableName: "item", columns: "name TEXT PRIMARY KEY, val", addTimestamp: true });
  db.saveChanges();
});
afterEach(() => {
  // Closing drops what is still pending and does nothing when the test has closed the file
  // already. It comes before the removal because some platforms refuse to delete an open file.
  db.closeDb();
  rmSync(folder, { recursive: true });
});

/**
 * All rows go through one cached statement. Its bindings are cleared when the cache takes it back,
 * so a row without a value stores NULL and not the value of the row before.
 */
function insert(...rows: (readonly [name: string, val?: number | null])[]): void {
  for (const row of rows)
    db.withPreparedSqliteStatement("INSERT INTO item(name,val) VALUES(?,?)", (statement) => {
      statement.bindValues(row);
      statement.stepForWrite();
    });
}

function read(sql = "SELECT name,val FROM item ORDER BY name"): Record<string, unknown>[] {
  return db.withSqliteStatement(sql, (statement) => {
    const rows: Record<string, unknown>[] = [];
    while (statement.nextRow()) rows.push(statement.getRow());
    return rows;
  });
}

describe("SQLiteDb", () => {
  test("keeps what is saved, and the time of changes", () => {
    insert(["a", 1], ["b"], ["c", null]);
    db.saveChanges();
    insert(["lost", 2]);
    db.abandonChanges();
    expect(read()).toEqual([{ name: "a", val: 1 }, { name: "b" }, { name: "c" }]);

    // The trigger acts only when an update leaves lastMod as it was, so setting it to 5 sticks.
    // The third update changes only val: old and new lastMod are both 5, and the trigger writes
    // the current time for b.
    db.executeSQL("UPDATE item SET lastMod=5 WHERE name='a'");
    db.executeSQL("UPDATE item SET lastMod=5 WHERE name='b'");
    db.executeSQL("UPDATE item SET val=9 WHERE name='b'");
    expect(read("SELECT name, abs(lastMod-julianday('now'))<1 AS isNew FROM item")).toEqual([
      { name: "a", isNew: 0 },
      { name: "b", isNew: 1 },
      { name: "c", isNew: 1 },
    ]);
  });

  test("a save point takes back all of an operation that fails, and stays pending otherwise", () => {
    const failure = new Error("no");
    const fail = () => {
      insert(["b", 2]);
      throw failure;
    };
    insert(["a", 1]);
    // Row a was written before the save point and survives its rollback; b is taken back. With c,
    // two rows remain, still pending, so abandoning empties the table.
    expect(() => db.withSavePoint("one", fail)).toThrow(failure);
    db.withSavePoint("one", () => insert(["c", 3]));
    expect(read()).toHaveLength(2);
    db.abandonChanges();
    expect(read()).toEqual([]);

    db.closeDb();
    db.openDb(dbName, OpenMode.Readonly);
    // The readonly check comes before the operation runs, so its own error isn't what arrives
    // here.
    expect(() => db.withSavePoint("one", fail)).toThrow("database is readonly");
  });

  test("is open for an operation, and saves what it wrote unless it fails", async () => {
    const args = { dbName, openMode: OpenMode.ReadWrite };
    expect(() => db.withOpenDb(args, () => {})).toThrow("database is already open");
    db.closeDb();
    db.withOpenDb(args, () => insert(["sync"]));
    await db.withOpenDb(args, async () => {
      // Puts the insert after `withOpenDb` has returned its promise: it succeeds only if the file
      // stays open until that settles.
      await Promise.resolve();
      insert(["async"]);
    });
    await expect(
      db.withOpenDb(args, async () => {
        insert(["failed"]);
        throw new Error("no");
      }),
    ).rejects.toThrow("no");
    expect(db.isOpen).toBe(false);
    expect(db.withOpenDb({ dbName }, () => read())).toEqual([{ name: "async" }, { name: "sync" }]);
  });

  test("reads and overwrites stretches of bytes", () => {
    db.withSqliteStatement("INSERT INTO item VALUES('bytes',?,0)", (statement) => {
      statement.bindBlob(1, Uint8Array.of(1, 2, 3, 4));
      statement.stepForWrite();
    });
    const blob = SQLiteDb.createBlobIO();
    // The first row of a new table has rowid 1. Writing 9 at offset 1 turns 1,2,3,4 into 1,9,3,4,
    // so two bytes from there are 9,3. Offset 3 has only one byte left.
    blob.open(db.nativeDb, { tableName: "item", columnName: "val", row: 1, writeable: true });
    blob.write(1, Uint8Array.of(9));
    expect([blob.getNumBytes(), ...blob.read(1, 2)]).toEqual([4, 9, 3]);
    expect(() => blob.read(3, 2)).toThrow("2 bytes at 3");
  });
});

describe("SqliteStatement", () => {
  test("failures say what kind they are", () => {
    insert(["a", 1]);
    expect(() => insert(["a", 2])).toThrow(
      expect.objectContaining({ key: "DuplicateValue", errorNumber: DbResult.QO_SQLITE_CONSTRAINT_UNIQUE }),
    );
    expect(() => db.prepareSqliteStatement("SELECT missing")).toThrow("no such column");
  });

  test("columns of the same name get numbers", () => {
    // All three names become `id` in a row object; the first keeps it and the later ones count up
    // from 1.
    expect(read("SELECT 1 AS EntoInstanceId, 2 AS id, 3 AS Id")).toEqual([{ id: 1, id_1: 2, id_2: 3 }]);
  });
});

test("StatementCache keeps the statements used last, one for each text", () => {
  const cache = new StatementCache<SqliteStatement>(2);
  const make = (sql: string) => db.prepareSqliteStatement(sql);
  const statements = ["SELECT 1", "SELECT 2", "SELECT 3", "SELECT 3"].map(make);
  for (const statement of statements) cache.addOrDispose(statement);
  // With room for two, the third text pushes out "SELECT 1", the oldest. The second "SELECT 3" is
  // disposed because its text is already there.
  expect(statements.map(({ isPrepared }) => isPrepared)).toEqual([false, true, true, false]);
  // What is lent while the cache is cleared is of no use afterwards.
  const lent = cache.withStatement(
    "SELECT 2",
    () => make("SELECT 2"),
    (statement) => {
      // The lent statement is out of the cache, so clearing can't dispose it. The changed
      // generation makes its release do that.
      cache.clear();
      return statement;
    },
  );
  expect([lent.isPrepared, cache.size]).toEqual([false, 0]);
});
