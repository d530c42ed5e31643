/*
 * Measures how fast rows are read and how fast texts are translated. The setup fills two tables
 * with 100,000 elements and saves them, then opens a second connection to the same file with plain
 * node:sqlite. The first test reads the same 10,000 rows through the statement, through the paging
 * reader and through that peer, which serves as the yardstick. The second test only translates and
 * runs no SQL.
 */
import { DatabaseSync } from "node:sqlite";
import { afterAll, beforeAll, test } from "vitest";
import { EntoSqlReader } from "#common/query/EntoSqlReader.ts";
import { DbResult } from "#core/database/DbResult.ts";
import type { QvfDb } from "#native/QvfDb.ts";
import { ConcurrentQuery } from "#native/query/ConcurrentQuery.ts";
import { EntoSqlStatement } from "./EntoSqlStatement.ts";
import { openModelFile } from "./testing/tinyModel.ts";
import { translateEntoSql } from "./translateEntoSql.ts";

const count = 100_000;
/** All rows would take seconds a benchmark, with the same ratio. */
const rowsRead = 10_000;
const columns = "EntoInstanceId, Model.Id, Category.Id, CodeValue, UserLabel, LastMod";
const query = `SELECT ${columns} FROM Generic.PhysicalObject LIMIT ${rowsRead}`;

let db: QvfDb;
let close: () => void;
let peer: DatabaseSync;

beforeAll(() => {
  ({ db, close } = openModelFile());
  const classId = db.schemas.findClass("Generic", "PhysicalObject")?.id;
  // Counts from 0 to 99,999: the last round starts from 99,998, which is still below count - 1.
  const ids = `WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i+1 FROM n WHERE i<${count - 1})`;
  db.connection.startWriting();
  // Both inserts compute the ids alike, from 2<<40 on, so each element finds its geometric row in
  // the join.
  db.connection.execute(`INSERT INTO fundo_Element(Id,EntoClassId,ModelId,CodeSpecId,CodeScopeId,CodeValue,UserLabel,LastMod)
    ${ids} SELECT (2<<40)+i,${classId},16,1,1,'Code '||i,'Label '||i,2460000.5 FROM n`);
  db.connection.execute(`INSERT INTO fundo_GeometricElement3d(Id,EntoClassId,ModelId,CategoryId)
    ${ids} SELECT (2<<40)+i,${classId},16,32 FROM n`);
  // The peer is a connection of its own and sees only what is committed, so saving has to come
  // before its queries.
  db.connection.save();
  peer = new DatabaseSync(db.getFilePath(), { readOnly: true });
});
afterAll(() => {
  peer.close();
  close();
});

test("read 10,000 rows of 100,000 elements", async ({ bench }) => {
  await bench("EntoSqlStatement", () => {
    const statement = new EntoSqlStatement();
    statement.prepare(db, query);
    const options = {};
    const rows: unknown[][] = [];
    while (statement.step() === DbResult.QO_SQLITE_ROW) rows.push(statement.toRow(options).data);
    statement.dispose();
  }).run();
  await bench("ConcurrentQuery, page by page", async () => {
    // The reader calls `execute` without a file, so the file is bound as the first argument.
    const execute = ConcurrentQuery.executeQueryRequest.bind(undefined, db);
    await new EntoSqlReader({ execute }, query).toArray();
  }).run();
  await bench("peer: node:sqlite", () => {
    // Ids become hexadecimal texts and dates ISO texts here too, so that the peer also pays for
    // the conversions. The class id is written into the SQL as a number, and the two tables are
    // joined by hand.
    const statement = peer.prepare(`SELECT format('0x%x',e.Id), format('0x%x',e.ModelId), format('0x%x',g.CategoryId),
      CodeValue, UserLabel, strftime('%Y-%m-%dT%H:%M:%fZ',LastMod)
      FROM fundo_Element e JOIN fundo_GeometricElement3d g ON g.Id=e.Id
      WHERE e.EntoClassId=${db.schemas.findClass("Generic", "PhysicalObject")?.id} LIMIT ${rowsRead}`);
    // Rows as arrays, like those that the statement above collects.
    statement.setReturnArrays(true);
    statement.all();
  }).run();
});

test("translate a text that was not seen before", async ({ bench }) => {
  // Both benchmarks count on with the same number, so no round sees a text that an earlier one had
  // translated.
  let number = 0;
  const schemasOf = () => db.schemas;
  await bench("a query over one class", () => {
    translateEntoSql(`SELECT ${columns} FROM Generic.PhysicalObject WHERE EntoInstanceId=${number++}`, schemasOf);
  }).run();
  // Has a recursive `WITH`, three joined sources, a subquery and grouping, against the single
  // class and condition above.
  await bench("a tree's query with joins, recursion and filters", () => {
    translateEntoSql(
      `WITH RECURSIVE Ancestors(Id, ParentId) AS (SELECT EntoInstanceId, Parent.Id FROM FundoCore.Element WHERE EntoInstanceId=${number++}
        UNION ALL SELECT p.EntoInstanceId, p.Parent.Id FROM Ancestors c JOIN FundoCore.Element p ON p.EntoInstanceId=c.ParentId)
      SELECT m.EntoInstanceId, e.Category.Id, MAX(CASE WHEN e.Parent.Id IS NULL THEN 1 ELSE 0 END)
      FROM FundoCore.Model m JOIN FundoCore.GeometricElement3d e ON e.Model.Id=m.EntoInstanceId JOIN Ancestors a ON a.Id=e.EntoInstanceId
      WHERE NOT m.IsPrivate AND EXISTS (SELECT 1 FROM FundoCore.Category WHERE EntoInstanceId=e.Category.Id)
      GROUP BY m.EntoInstanceId, e.Category.Id ORDER BY 1`,
      schemasOf,
    );
  }).run();
});
