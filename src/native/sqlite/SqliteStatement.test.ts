/*
 * Checks statements and connections against real SQLite files, mostly in memory: binding and
 * stepping, which SQL opens a transaction, what the read guard refuses, and when one connection
 * sees what another has saved. Several cases rely on `execute` committing at once, while a stepped
 * write stays open until `save` or `abandon`.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { describe, expect, onTestFinished, test } from "vitest";
import { DbResult } from "#core/database/DbResult.ts";
import { SqliteConnection } from "./SqliteConnection.ts";
import { SqliteStatement } from "./SqliteStatement.ts";

function prepared(connection: SqliteConnection, sql: string): SqliteStatement {
  const statement = new SqliteStatement(sql);
  statement.prepare(connection);
  return statement;
}

describe("SqliteStatement", () => {
  test("steps, binds by index and name, and is used again", () => {
    const connection = new SqliteConnection(":memory:");
    // Committed at once, so the table outlives the `abandon` below, which drops only the two rows.
    connection.execute("CREATE TABLE t(id INTEGER PRIMARY KEY, name TEXT)");
    const insert = prepared(connection, "INSERT INTO t VALUES(?,:name)");
    for (const [id, name] of [
      ["0x10000000001", "a"],
      ["0xffffffffffffffff", "b"],
    ]) {
      // The second id exceeds the largest signed 64-bit integer, the widest that SQLite stores,
      // and must still come back as the same text.
      insert.bindId(1, id);
      insert.bindString("name", name);
      expect(insert.step()).toBe(DbResult.QO_SQLITE_DONE);
      insert.reset();
    }
    // Sorting by name keeps the expected order independent of how the large id is stored.
    const select = prepared(connection, "SELECT id,name FROM t ORDER BY name");
    const read = () => {
      const rows: unknown[] = [];
      while (select.step() === DbResult.QO_SQLITE_ROW) rows.push([select.getValueId(0), select.getValueString(1)]);
      // Without this, the second call of `read` would not start again from the first row.
      select.reset();
      return rows;
    };
    expect(read()).toEqual([
      ["0x10000000001", "a"],
      ["0xffffffffffffffff", "b"],
    ]);
    connection.abandon();
    expect(read()).toEqual([]);
    connection.close();
  });

  test("a failing step answers its result code, and the file keeps its text", () => {
    const connection = new SqliteConnection(":memory:");
    connection.execute("CREATE TABLE t(id INTEGER PRIMARY KEY); INSERT INTO t VALUES(1)");
    const insert = prepared(connection, "INSERT INTO t VALUES(1)");
    expect(insert.step()).toBe(DbResult.QO_SQLITE_CONSTRAINT_UNIQUE);
    expect(connection.getLastError()).toContain("t.id");
    // The failed insert was the first write, so it must leave no transaction behind.
    expect(connection.isInTransaction).toBe(false);
    connection.close();
  });

  // Comments before the first word are skipped, and words like "delete" inside a string or a
  // comment must not count as writes. The UPDATE finds no rows and still opens a transaction.
  test.each([
    ["INSERT INTO t VALUES(1)", true],
    ["-- Why\n/* and * how */; UPDATE t SET id=2", true],
    ["WITH a AS (SELECT 1) INSERT INTO t SELECT * FROM a", true],
    ["BEGIN", true],
    ["/* INSERT INTO t */ SELECT replace('delete','e','')", false],
    ["WITH a AS (SELECT 'delete') SELECT * FROM a", false],
  ])("%s begins a transaction: %s", (sql, isWrite) => {
    const connection = new SqliteConnection(":memory:");
    connection.execute("CREATE TABLE t(id INTEGER PRIMARY KEY)");
    prepared(connection, sql).step();
    expect(connection.isInTransaction).toBe(isWrite);
    connection.close();
  });
});

test("only plain reads pass the guard", () => {
  const connection = new SqliteConnection(":memory:");
  connection.execute("CREATE TABLE t(id INTEGER PRIMARY KEY)");
  // The guard acts while SQL is being prepared and is lifted afterwards. The statements are never
  // run, so nothing is attached or deleted.
  const prepare = (sql: string) => connection.withReadsOnly(() => connection.prepare(sql));
  expect(() =>
    prepare("WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i+1 FROM n LIMIT 3) SELECT * FROM n,t,json_each('[1]')"),
  ).not.toThrow();
  for (const sql of ["DELETE FROM t", "ATTACH 'x' AS y", "PRAGMA user_version=3", "CREATE TABLE u(a)"])
    expect(() => prepare(sql), sql).toThrow(expect.objectContaining({ errorNumber: DbResult.QO_SQLITE_AUTH }));
  connection.close();
});

test("what one connection has saved, the others of the process see at once", () => {
  const folder = mkdtempSync(join(tmpdir(), "connections-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const path = join(folder, "a.db");
  // Closes both connections when the test function ends, before the hook above removes the folder.
  using stack = new DisposableStack();
  const open = (create: boolean) => stack.adopt(new SqliteConnection(path, { create }), (opened) => opened.close());
  const first = open(true);
  // With a log, the read transaction that `second` still has open can't block the save by `first`.
  first.keepWriteAheadLog();
  first.execute("CREATE TABLE t(id INTEGER PRIMARY KEY)");
  const second = open(false);
  const read = () => second.readRows("SELECT id FROM t");
  // Several reads share a transaction.
  expect([read(), read()]).toEqual([[], []]);
  // No `await` comes between, so the microtask that ends shared reads has not run yet. `save`
  // itself has to end those of `second`, or the last read would still see the empty table.
  first.write("INSERT INTO t VALUES(1)");
  first.save();
  expect(read()).toEqual([[1n]]);
});
