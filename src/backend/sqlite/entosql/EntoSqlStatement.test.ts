/*
 * Runs statements against one in-memory database that the query tests share. The first suite takes
 * a single statement through its whole life, so its steps depend on their order. The second
 * borrows readers from one shared object, whose cache carries over from test to test. The table at
 * the end checks type predicates and needs no database.
 */
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { QueryBinder } from "#common/query/QueryBinder.ts";
import { QueryRowFormat } from "#common/query/QueryRowFormat.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { VarnixNative } from "#native/VarnixNative.ts";
import { EntoSqlStatement } from "./EntoSqlStatement.ts";
import { EntoSqlStatements } from "./EntoSqlStatements.ts";
import { EntoSqlTypeHelper } from "./EntoSqlTypeHelper.ts";

const file = new VarnixNative.EntoDb();
beforeAll(() => void file.createDb(":memory:"));
afterAll(() => file.closeDb());

const query = "SELECT Name, Description, VersionMajor Major FROM meta.EntoSchemaDef WHERE Name=:name";

describe("EntoSqlStatement", () => {
  test("formats rows and describes their columns", () => {
    const statement = new EntoSqlStatement();
    expect(() => statement.getMetadata()).toThrow("EntoSqlStatement is not prepared");
    // A failed attempt leaves the object unprepared, so the same one can take the next text; only
    // success makes a further attempt throw.
    expect(statement.tryPrepare(file, "SELECT Missing FROM meta.EntoSchemaDef").message).toContain("Missing");
    expect(statement.tryPrepare(file, query).status).toBe(DbResult.QO_SQLITE_OK);
    expect(() => statement.tryPrepare(file, query)).toThrow("EntoSqlStatement is already prepared");

    expect(() => statement.bindParams(new QueryBinder().bindInt("other", 1).serialize())).toThrow(
      "Failed to bind parameters: ",
    );
    statement.bindParams(new QueryBinder().bindString("name", "EntoDbMeta").serialize());
    expect(statement.step()).toBe(DbResult.QO_SQLITE_ROW);
    const row = statement.toRow({});
    // `toBe` holds because the index format hands back the data array itself, not a copy.
    expect(statement.formatCurrentRow(row, QueryRowFormat.UseEntoSqlPropertyIndexes)).toBe(row.data);
    const { name, major }: Record<string, unknown> = Object(statement.formatCurrentRow(row));
    expect([name, typeof major]).toEqual(["EntoDbMeta", "number"]);
    expect(statement.formatCurrentRow(row, QueryRowFormat.UseEntoSqlPropertyNames)).toHaveProperty("Major", major);

    const metadata = statement.getMetadata();
    // The change lands in a copy; the cached columns must keep their names.
    metadata.properties[0].name = "changed";
    expect(statement.getMetadata().properties.map((column) => column.name)).toEqual(["Name", "Description", "Major"]);
    statement.dispose();
  });
});

describe("EntoSqlStatements", () => {
  const statements = new EntoSqlStatements(file, "test");
  const read = (name: string) =>
    statements.withReader(
      query,
      (reader) => {
        const rows = [...reader];
        // Iteration has used up the rows, and a further step must not start the query again.
        expect(reader.step()).toBe(false);
        return rows.map((row) => row[0]);
      },
      new QueryBinder().bindString("name", name),
    );

  test("prepare a query once, and bind it anew each time", () => {
    expect([read("EntoDbMeta"), read("none"), read("EntoDbMeta")]).toEqual([["EntoDbMeta"], [], ["EntoDbMeta"]]);
    // Without parameters nothing is bound, so a name left over from the last read would yield a
    // row. An unbound `:name` is NULL, which equals no name.
    expect(statements.withReader(query, (reader) => reader.step())).toBe(false);
    expect(statements.cache.size).toBe(1);
  });

  test("keep no query that failed, and end with its callback", async () => {
    expect(() => statements.withReader("SELECT", () => {})).toThrow(
      expect.objectContaining({ errorNumber: DbResult.QO_SQLITE_ERROR }),
    );
    // The one entry is the query of the test before; the failed text was not added.
    expect(statements.cache.size).toBe(1);
    // The reader still steps after the await, since release waits for the promise; once that
    // settles, stepping throws.
    const escaped = await statements.withReader("SELECT Name FROM meta.EntoSchemaDef", async (reader) => {
      await Promise.resolve();
      expect(reader.step()).toBe(true);
      return reader;
    });
    expect(() => escaped.step()).toThrow("not prepared");
  });
});

test.each([
  ["isBlob", new Uint8Array(1), "AQ=="],
  ["isXAndY", { x: 1, y: 2 }, { x: 1 }],
  ["isXYAndZ", { x: 1, y: 2, z: 3 }, { x: 1, y: 2 }],
  ["isLowAndHighXYZ", { low: { x: 1, y: 2, z: 3 }, high: { x: 1, y: 2, z: 3 } }, { low: { x: 1, y: 2, z: 3 } }],
  ["isNavigationBindingValue", { id: "0x1" }, { id: 1 }],
] as const)("%s", (predicate, accepted, refused) => {
  // Null is tried with each predicate too, because its `typeof` is "object".
  expect([accepted, refused, null].map((value) => EntoSqlTypeHelper[predicate](value))).toEqual([true, false, false]);
});
