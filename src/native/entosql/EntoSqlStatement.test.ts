/*
 * Checks EntoSQL from text to rows against a real model file: the form of values, the meaning of
 * parameters, class hierarchies, joins, limits, error messages, metadata and inserts. The tests
 * share one database, filled and saved once at the start, so a test that changes it has to take
 * its changes back. Many expectations are counts, compared with sums over classes or with plain
 * SQL over views. Soft expectations let a loop go on, so one run shows each text that fails.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, describe, expect, onTestFinished, test } from "vitest";
import { EntoSqlValueType } from "#common/query/EntoSqlValueType.ts";
import { QueryBinder } from "#common/query/QueryBinder.ts";
import { QueryParamType } from "#common/query/QueryParamType.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { varnixChange } from "#native/builtin/builtInSchemas.ts";
import { EntoDb } from "#native/EntoDb.ts";
import type { QvfDb } from "#native/QvfDb.ts";
import { EntoSqlStatement } from "./EntoSqlStatement.ts";
import { julianDayFromIso } from "./julianDay.ts";
import { searchLimit } from "./searchLimit.ts";
import { readRows } from "./testing/readRows.ts";
import { fillTinyModel, insertInstance, openModelFile, wall } from "./testing/tinyModel.ts";

let db: QvfDb;
let close: () => void;

// The save at the end matters: a later test abandons its changes, which would otherwise take the
// model's content with them.
beforeAll(() => {
  ({ db, close } = openModelFile());
  fillTinyModel(db);
  insertHouse();
  db.connection.save();
});
afterAll(() => close());

/** A house with a value of every kind. */
function insertHouse(): void {
  // LastMod is a Julian day. 2460000 is noon on 24 February 2023, and a quarter of a day more
  // makes 18:00, which the first test expects.
  insertInstance(db, 0x100, "Buildings.House", {
    "Model.Id": 0x10,
    "CodeSpec.Id": 1,
    "CodeScope.Id": 1,
    "Category.Id": 0x20,
    LastMod: 2460000.25,
    Heights: "[2.5,3]",
    IsOpen: 1,
    Key: new Uint8Array([1, 2]),
  });
  // The members of the struct are written straight to their columns, with plain SQL.
  db.connection.write("UPDATE b_House SET Home_City='Ulm', Home_Place_X=1, Home_Place_Y=2 WHERE Id=0x100");
}

test("values of every kind come out in the form that records have, also through inner queries", () => {
  // Home is read as a whole and Home.Place.x as a single member of it, so both ways to a struct
  // are covered in one row.
  const columns = "Model, Home, Home.Place.x, Heights, IsOpen, Key, LastMod";
  const expected = [
    { id: "0x10", relClassName: "FundoCore:ModelContainsElements" },
    { City: "Ulm", Place: { x: 1, y: 2 } },
    1,
    [2.5, 3],
    true,
    new Uint8Array([1, 2]),
    "2023-02-24T18:00:00.000Z",
  ];
  // The forms below must all give the same single row. In the union, the first half yields
  // nothing, so the row comes from the second.
  const query = `SELECT ${columns} FROM b.House`;
  for (const text of [
    query,
    `SELECT * FROM (${query}) q`,
    `WITH h AS (${query}) SELECT * FROM h`,
    `${query} WHERE FALSE UNION ALL ${query}`,
  ])
    expect.soft(readRows(db, text), text).toEqual([expected]);
  // A point that is missing has to come out as one null, not as an object with three of them.
  expect(readRows(db, "SELECT Origin, FederationGuid FROM Generic.PhysicalObject ORDER BY CodeValue DESC")).toEqual([
    [{ x: 1, y: 2, z: 3 }, "00112233-4455-6677-8899-aabbccddeeff"],
    [null, null],
  ]);
});

test("a whole instance has the properties of its own class", () => {
  // The query names only Element, yet the category and home of a house must be there. Names of
  // members start in lower case here, unlike in the columns above.
  const [[house]] = readRows(db, "SELECT $ FROM FundoCore.Element WHERE EntoInstanceId=0x100");
  expect(house).toMatchObject({
    id: "0x100",
    className: "Buildings.House",
    model: { id: "0x10" },
    category: { id: "0x20" },
    home: { city: "Ulm" },
    isOpen: true,
  });
  // The house was inserted without a parent. The match above ignores further properties, so the
  // absence needs its own check.
  expect(house).not.toHaveProperty("parent");
});

describe("parameters and literals mean what they stand beside", () => {
  // There are two physical objects, so a count of 2 means that the condition holds for both, 1
  // that it picks one, and 0 that it picks none. A point with the same x but another y and z must
  // give 0, which shows that more than the first column is compared.
  test.each<[name: string, where: string, params: unknown[] | QueryBinder, count: number]>([
    ["an id as text", "EntoInstanceId=?", [wall], 1],
    ["an id bound as one", "EntoInstanceId=?", new QueryBinder().bindId(1, wall), 1],
    ["a quoted id", `'${wall}'=EntoInstanceId`, [], 1],
    ["a navigation property as a whole", "Category=?", ["0x20"], 1],
    ["an id in a list", "Parent.Id IN (?,'0x999')", [wall], 1],
    ["an id between others", "? BETWEEN EntoInstanceId AND EntoInstanceId", [wall], 1],
    ["a text that looks like an id", "CodeValue=?", ["0x1f"], 1],
    ["such a text without quotes", "CodeValue=0x1f OR CodeValue IN (0x1f)", [], 1],
    ["one parameter as an id and as text", "EntoInstanceId=?1 OR CodeValue=?1", ["0x1f"], 1],
    ["a GUID", "FederationGuid=?", ["00112233-4455-6677-8899-AABBCCDDEEFF"], 1],
    ["a quoted GUID", "FederationGuid='00112233-4455-6677-8899-aabbccddeeff'", [], 1],
    ["a date", "LastMod=?", ["2023-02-25T00:00:00.000Z"], 2],
    ["a quoted date", "LastMod<'2023-02-25T00:00:01Z' AND LastMod>'2023-02-24'", [], 2],
    ["a point", "Origin=?", [Point3d.create(1, 2, 3)], 1],
    ["another point with the same x", "Origin=?", [Point3d.create(1, 9, 9)], 0],
    ["a point that is missing", "Origin IS NULL", [], 1],
    ["an empty set", "InVirtualSet(?, EntoInstanceId)", [[]], 0],
    ["a set beyond exact numbers", "InVirtualSet(?, EntoInstanceId)", [[wall, "0x2"]], 1],
    ["a number for LIMIT", "TRUE LIMIT ?", [1], 1],
    ["nothing bound", "EntoInstanceId=?", [], 0],
    ["text that tries to be SQL", "UserLabel=? OR CodeValue='''; DROP TABLE fundo_Element; --'", ["' OR 1=1 --"], 0],
    ["IS beside a computed value, which is no class", "Model.Id IS (Model.Id+0)", [], 2],
    ["a class alone, not those below it", "EntoClassId IS (ONLY FundoCore.PhysicalElement)", [], 0],
  ])("%s", (_, where, params, count) => {
    // The condition stands at the very end of the text, which is why a case can add LIMIT to it.
    expect(readRows(db, `SELECT 1 FROM Generic.PhysicalObject WHERE ${where}`, params)).toHaveLength(count);
  });
});

test("a time is the same number in rows, parameters and literals", () => {
  // A quotient of another form differs in its last digit.
  const time = "1996-03-19T11:59:27.097Z";
  // The comparison has no tolerance: a difference in the last digit would make equal times unequal
  // in a query.
  expect(readRows(db, `SELECT julianday('${time}')`)).toEqual([[julianDayFromIso(time)]]);
});

test("a query over any class gives its own instances and those of all classes below it", () => {
  const classes = db.schemas.schemas.flatMap((schema) => [...schema.classes.values()]);
  // Classes without a table have no rows to select, so they are left out.
  const stored = new Map(classes.flatMap((next) => (next.tables.length > 0 ? [[next.id, next] as const] : [])));
  const countRows = (text: string) => readRows(db, text).length;
  const ownCounts = new Map<number, number>();
  // The counts of single classes come first, since the sums below need those of all descendants.
  for (const { id, schema, name } of stored.values())
    ownCounts.set(id, countRows(`SELECT 1 FROM ONLY ${schema.name}.${name}`));
  for (const { descendants, schema, name } of stored.values()) {
    // The descendants include the class itself. With 1 instance of its own and 2 and 3 in two
    // classes below, 6 are expected.
    const expected = [...descendants].reduce((sum, id) => sum + (ownCounts.get(id) ?? 0), 0);
    const from = `FROM ${schema.name}.${name} a`;
    expect.soft(countRows(`SELECT * ${from}`), `all of ${name}`).toBe(expected);
    // Each instance finds just itself by its id, so the count stays the same. A row doubled on
    // either side would raise it, and b.* makes the query read the columns of the joined side too.
    const join = `${from} LEFT JOIN ${schema.name}.${name} b ON b.EntoInstanceId=a.EntoInstanceId`;
    expect.soft(countRows(`SELECT b.* ${join}`), `${name} joined with itself`).toBe(expected);
  }
});

test("outer joins keep rows without a partner, whatever tables the partner lies in", () => {
  const label = (columns: string, on: string) =>
    readRows(
      db,
      `SELECT c.CodeValue, ${columns} FROM FundoCore.Category c LEFT JOIN Generic.PhysicalObject e ON ${on} ORDER BY c.CodeValue`,
    );
  // Of three categories, only Walls is used by a physical object. The others have to stay, with
  // null for the label.
  const expected = [
    ["Lines", null],
    ["Pipes", null],
    ["Walls", "it's"],
  ];
  expect(label("e.UserLabel", "e.Category.Id=c.EntoInstanceId")).toEqual(expected);
  // The second condition also reads the label. When it lies in another table than the category,
  // the join has to enclose both tables, or rows would match on half the condition.
  expect(label("e.UserLabel", "e.Category.Id=c.EntoInstanceId AND e.UserLabel LIKE ('it' || '%')")).toEqual(expected);
});

test("joins over any class have as many rows as over the views of the classes", () => {
  // The views give a second way to the same rows, in plain SQL, to compare with.
  db.createClassViewsInDb();
  const element = db.schemas.findClass("FundoCore", "Element");
  for (const id of element?.descendants ?? []) {
    const entoClass = db.schemas.classById(id);
    const name = `${entoClass?.schema.name}.${entoClass?.name}`;
    // Selecting the last property that has columns makes the query read more than the parent that
    // the condition needs.
    const last = [...(entoClass?.properties.values() ?? [])].findLast(({ columns }) => columns.length > 0)?.name;
    for (const join of ["JOIN", "LEFT JOIN"]) {
      const text = `SELECT b.${last} FROM FundoCore.Element a ${join} ${name} b ON b.Parent.Id=a.Parent.Id`;
      // The same join over the views, where a property such as Parent.Id is a single quoted column
      // name.
      const sql = `SELECT 1 FROM "FundoCore.Element" a ${join} "${name}" b ON b."Parent.Id"=a."Parent.Id"`;
      expect.soft(readRows(db, text).length, text).toBe(db.connection.readRows(sql).length);
    }
  }
  // Takes the views back, so the tests after this one find the database as it was saved.
  db.abandonChanges();
});

/**
 * Twelve times the same class without a condition: ten elements would already make 10 to the power
 * of 12 combinations.
 */
const manyElements = Array.from("abcdefghijkl", (alias) => `FundoCore.Element ${alias}`).join();
test.each([
  [
    "a recursion without an end",
    "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i+1 FROM n) SELECT count(*) FROM n",
  ],
  ["a join without a condition", `SELECT count(*) FROM ${manyElements}`],
  [
    "a join that finds nothing",
    `SELECT 1 FROM ${manyElements} WHERE ${Array.from("abcdefghijkl", (alias) => `${alias}.EntoClassId`).join("+")}=0`,
  ],
  [
    "a join of queries",
    `SELECT count(*) FROM ${Array.from("abcdefghijkl", (alias) => `(SELECT CodeValue FROM FundoCore.Element) ${alias}`)}`,
  ],
])("%s is stopped", (_, text) => {
  // The limit is shared by all queries, so it is lowered for this test alone and restored even
  // when an expectation fails.
  const { longest } = searchLimit;
  searchLimit.longest = 10;
  onTestFinished(() => {
    searchLimit.longest = longest;
  });
  const statement = new EntoSqlStatement();
  // Such a text is valid and is prepared without complaint. Only stepping through it runs into the
  // limit.
  expect(statement.prepare(db, text).status).toBe(DbResult.QO_SQLITE_OK);
  expect(statement.step()).toBe(DbResult.QO_SQLITE_INTERRUPT);
  expect(db.connection.getLastError()).toContain("is a condition missing");
  statement.dispose();
});

test("a faulty text is refused with the word and its place", () => {
  // Positions count from 1. In the first text FORM passes as the name of the column, so the fault
  // shows only at x, the 15th character. A text of 37 characters ends at position 38. The very
  // deep and very long texts must end in a message as well, not in an exception.
  for (const [text, message] of [
    ["SELECT 1 FORM x.y", 'Unexpected "x" at position 15'],
    ["SELECT 1 FROM FundoCore.Element WHERE", "The text ends at position 38"],
    ["SELECT 1 FROM FundoCore.Elment", 'Unknown class "FundoCore.Elment", at position 15'],
    ["SELECT e.Colour FROM FundoCore.Element e", 'Unknown property "Colour" of "e", at position 8'],
    ["SELECT load_extension('x')", 'Unknown function "load_extension", at position 8'],
    ["SELECT 'it", "' without its ', at position 8"],
    ["SELECT EntoInstanceId FROM FundoCore.Element a, FundoCore.Element b", "Several sources"],
    ["SELECT 1 UNION SELECT 1,2", "same number of columns, at position 16"],
    [`SELECT ${"(".repeat(5000)}1`, "Too many parts"],
    [`SELECT ${"1+".repeat(50000)}1`, "Too many operators"],
    ["DELETE FROM FundoCore.Element", 'Unexpected "DELETE"'],
    ["ATTACH 'x' AS y", 'Unexpected "ATTACH"'],
    ["PRAGMA user_version=3", 'Unexpected "="'],
    ["PRAGMA table_info", 'The pragma "table_info" is not for queries'],
    ["SELECT 1; DROP TABLE fundo_Element", 'Unexpected "DROP"'],
    ["SELECT name FROM sqlite_schema", 'Unknown class "sqlite_schema"'],
    ["INSERT INTO FundoCore.Subject(CodeValue) VALUES('x')", "by their own operation"],
  ]) {
    const result = new EntoSqlStatement().prepare(db, text);
    // Only failure is required here, while the message has to contain the given part.
    expect.soft(result.status, text).not.toBe(DbResult.QO_SQLITE_OK);
    expect.soft(result.message).toContain(message);
  }
});

test("parameters that don't fit are refused by name", () => {
  const statement = new EntoSqlStatement();
  // One parameter stands for a single id and the other for a set, so each can be given the kind
  // that belongs to the other.
  statement.prepare(db, "SELECT 1 FROM FundoCore.Element WHERE EntoInstanceId=:id AND InVirtualSet(:ids, Parent.Id)");
  const { Blob, IdSet, Integer, String: Text } = QueryParamType;
  for (const [name, type, value, message] of [
    ["id", Text, "wall", "is no id"],
    ["id", IdSet, "B", "can't be a set"],
    ["id", Blob, "no base64!", "doesn't fit its type"],
    ["ids", Text, "0x1", "has to be a set"],
    ["ids", IdSet, "0x1", "is a damaged set"],
    ["ids", IdSet, "B.uuuuuB", "is a damaged set"],
    ["other", Integer, 1, "is not in the query"],
  ] as const)
    expect.soft(statement.bindParams({ [name]: { type, value } }).message).toContain(`"${name}" ${message}`);
});

test("columns are described with the names and types of their properties", () => {
  const statement = new EntoSqlStatement();
  statement.prepare(db, "SELECT e.Parent.Id, UserLabel AS label, count(*), EntoClassId FROM FundoCore.Element e");
  // Keeps the four fields that matter here, in the order of the expected rows.
  const columnsFor = (options: object) =>
    statement.getMetadata(options).map(({ name, jsonName, type, className }) => [name, jsonName, type, className]);
  // A computed column has its own text as its name and belongs to no class.
  expect(columnsFor({})).toEqual([
    ["Parent.Id", "parent.id", EntoSqlValueType.Id, "FundoCore.Element"],
    ["label", "label", EntoSqlValueType.String, "FundoCore.Element"],
    ["count(*)", "count(*)", EntoSqlValueType.Double, undefined],
    ["EntoClassId", "className", EntoSqlValueType.Id, undefined],
  ]);
  // With this option a name takes the place of the class id, so the described type has to change
  // with it.
  expect(columnsFor({ classIdsToClassNames: true })[3][2]).toBe(EntoSqlValueType.String);
  // A row has to be reached before it can be read.
  statement.step();
  expect(statement.toRow({ classIdsToClassNames: true }).data[3]).toBe("FundoCore.Subject");
  statement.dispose();
});

test("instances of plain schemas are inserted, and found in an attached file too", () => {
  // The file gets a folder of its own, which is removed as a whole at the end.
  const changes = join(mkdtempSync(join(tmpdir(), "changes-")), "changes.db");
  const file = new EntoDb();
  file.createDb(changes);
  file.importSchemas([varnixChange]);
  const insert = new EntoSqlStatement();
  const text = `INSERT INTO varnixchange.ChangeSet(Summary.Id,KyteId,ParentKyteId,Description,PushDate,UserCreated)
    VALUES(?,?,?,?,?,?)`;
  expect(insert.prepare(file, text)).toMatchObject({ status: DbResult.QO_SQLITE_OK });
  const date = "2026-01-02T03:04:05.000Z";
  const ids = ["a", "b"].map((kyteId) => {
    // One prepared statement serves both inserts: it is bound anew and stepped, with no reset in
    // between here.
    insert.bindParams(QueryBinder.from(["0x7", kyteId, "", null, date, "me"]).serialize());
    return insert.stepForInsert();
  });
  insert.dispose();
  expect(ids).toEqual([
    { status: DbResult.QO_SQLITE_DONE, id: "0x1" },
    { status: DbResult.QO_SQLITE_DONE, id: "0x2" },
  ]);
  const query =
    "SELECT Summary.Id summaryid, PushDate, ento_classname(EntoClassId) FROM varnixchange.ChangeSet WHERE KyteId=?";
  // The date comes back as the same text that was bound, and ento_classname puts a colon between
  // schema and class, where whole instances have a point.
  const expected = [["0x7", date, "VarnixChange:ChangeSet"]];
  expect(readRows(file, query, ["b"])).toEqual(expected);
  // Saved and closed first, because the other database opens the file by its path and has to find
  // the rows in it.
  file.connection.save();
  file.closeDb();

  db.attachDb(changes, "log");
  // The same query, with the name of the attached file before the schema.
  expect(readRows(db, query.replace("varnixchange", "log.varnixchange"), ["b"])).toEqual(expected);
  // Detached before the folder is deleted, as some systems refuse to delete a file that is still
  // open.
  db.detachDb("log");
  rmSync(dirname(changes), { recursive: true });
});
