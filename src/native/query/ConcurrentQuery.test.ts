/*
 * Runs queries and blob requests against small model files and checks the rows, pages, statuses
 * and errors that come back. Most tests go through a reader whose requests are recorded, and a few
 * call `ConcurrentQuery` directly to see the bare response. One file stays open for all tests, and
 * they also share the recorded requests, the choice of connection and the search limit. A test
 * that changes one of these therefore puts it back where later tests depend on it.
 */
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import type { DbQueryRequest, QueryOptions } from "#common/query/DbRequest.ts";
import { DbResponseStatus } from "#common/query/DbResponse.ts";
import { EntoSqlReader } from "#common/query/EntoSqlReader.ts";
import { QueryBinder } from "#common/query/QueryBinder.ts";
import { QueryRowFormat } from "#common/query/QueryRowFormat.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { searchLimit } from "#native/entosql/searchLimit.ts";
import { fillTinyModel, openModelFile, wall } from "#native/entosql/testing/tinyModel.ts";
import type { QvfDb } from "#native/QvfDb.ts";
import { ConcurrentQuery } from "./ConcurrentQuery.ts";

let db: QvfDb;
let close: () => void;

beforeAll(() => {
  ({ db, close } = openModelFile());
  fillTinyModel(db);
});
afterAll(() => close());

/** The requests that the reader has sent. */
const requests: DbQueryRequest[] = [];
/** Whether readers ask the file's own connection. */
let usePrimaryConn = false;

/**
 * Empties the record first, so `requests` belongs to the newest reader only. `options` are spread
 * last and can override the shared `usePrimaryConn`.
 */
function createReader(query: string, binder?: QueryBinder, options?: QueryOptions): EntoSqlReader {
  requests.length = 0;
  const execute = (request: DbQueryRequest) => {
    requests.push(request);
    // As it comes out of another process.
    return ConcurrentQuery.executeQueryRequest(db, JSON.parse(JSON.stringify(request)));
  };
  return new EntoSqlReader({ execute }, query, binder, { usePrimaryConn, ...options });
}

const count = 50_000;
/**
 * Each row holds over 400 characters, so 50,000 rows make more than 20 million: too much for one
 * page, which the paging tests rely on.
 */
const numbers = `WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i+1 FROM n WHERE i<${count})
  SELECT i, hex(i) || '${"x".repeat(400)}' FROM n`;

describe.each([
  ["in threads", false],
  ["on the file's own connection", true],
])("%s", (_, isPrimary) => {
  // The flag is set in a hook because the body of `describe` runs while tests are collected, when
  // no test has started. Set there, it would have its last value for both rounds.
  beforeAll(() => {
    usePrimaryConn = isPrimary;
  });
  afterAll(() => {
    usePrimaryConn = false;
  });

  test("a long result comes in pages, each going on where the last ended, while other work goes on", async () => {
    let turns = 0;
    let isReading = true;
    const takeTurn = () => {
      turns++;
      // Queues itself again on the event loop until reading ends. If a query held the loop,
      // `turns` would hardly grow, and the last expectation would fail.
      if (isReading) setImmediate(takeTurn);
    };
    takeTurn();
    let last = 0;
    for await (const row of createReader(numbers)) {
      if (row[0] !== last + 1) expect.fail(`${String(row[0])} follows ${last}`);
      last++;
    }
    isReading = false;
    expect(last).toBe(count);
    expect(requests.length).toBeGreaterThan(1);
    // The second request is the first to decline metadata: the columns are described once, with
    // the first page.
    expect(requests.map(({ includeMetaData }) => includeMetaData).indexOf(false)).toBe(1);
    expect(turns).toBeGreaterThan(requests.length);
  });

  test("a page follows the rows of the last, whatever was deleted meanwhile", async () => {
    // The first "i," in the text is the one after the last SELECT, so only the result's columns
    // change. The join gives all numbers for code spec 1, then all for code spec 2.
    const reader = createReader(`${numbers.replace("i,", "s.EntoInstanceId, i,")} JOIN FundoCore.CodeSpec s
      WHERE s.EntoInstanceId IN (1,2) ORDER BY s.EntoInstanceId, i`);
    let read = (await reader.readRows()).length;
    // Deletes the spec whose rows are being read. If the next page merely skipped as many rows as
    // were read, p of them, only 50,000 - p would follow and the total would be 50,000 instead of
    // 100,000.
    db.connection.write("DELETE FROM fundo_CodeSpec WHERE Id=1");
    for (let rows = await reader.readRows(); rows.length > 0; rows = await reader.readRows()) read += rows.length;
    // Brings code spec 1 back for the second round and for the limit tests, which count from it.
    db.connection.abandon();
    expect(requests.length).toBeGreaterThan(1);
    expect(read).toBe(2 * count);
  });

  test("reading goes on when tables change or changes are abandoned in between", async () => {
    // The condition makes the query depend on a table of the file; the numbers alone need none.
    const reader = createReader(`${numbers} WHERE EXISTS (SELECT 1 FROM FundoCore.Element)`);
    const sizes: number[] = [];
    for (let rows = await reader.readRows(); rows.length > 0; rows = await reader.readRows()) {
      sizes.push(rows.length);
      db.connection.write("DELETE FROM fundo_ElementAspect");
      // After the first page the cache is cleared while the deletion is pending; after later pages
      // the deletion is abandoned.
      if (sizes.length === 1) db.clearEntoDbCache();
      else db.connection.abandon();
    }
    db.connection.abandon();
    expect(sizes.reduce((sum, size) => sum + size)).toBe(count);
  });

  test("a newer query with the same restart token cancels the one that runs", async () => {
    const options = { restartToken: "tree/nodes" };
    // Isn't awaited, so that it still runs when the second query with its token arrives.
    const first = createReader(numbers, undefined, options).toArray();
    const second = createReader("SELECT 1", undefined, options).toArray();
    await expect(first).rejects.toMatchObject({ errorNumber: DbResult.QO_SQLITE_INTERRUPT });
    expect(await second).toEqual([[1]]);
  });

  test("rows say how long geometry is that is too large for them", async () => {
    db.connection.write("INSERT INTO fundo_Geometry VALUES(?,1,zeroblob(?))", BigInt(wall), 65 * 2 ** 20);
    // Threads see only what is saved. Abandoning can't undo that, so the row is deleted and saved
    // again at the end, and the second round can insert the same id.
    db.connection.save();
    const text = "FROM FundoCore.GeometricElement3d WHERE EntoInstanceId=?";
    // 65 * 2 ** 20 is 68,157,440. The property holds this text in place of the bytes.
    const geometryStream = '{"bytes":68157440}';
    const options = { rowFormat: QueryRowFormat.UseJsPropertyNames };
    const read = (what: string) => createReader(`SELECT ${what} ${text}`, QueryBinder.from([wall]), options).toArray();
    expect(await read("*")).toMatchObject([{ id: wall, geometryStream }]);
    expect(await read("$")).toMatchObject([{ $: { id: wall, geometryStream } }]);
    db.connection.write("DELETE FROM fundo_Geometry");
    db.connection.save();
  });

  test("a file that is closed gives no more rows", async () => {
    const { db: other, close: closeOther } = openModelFile();
    const executor = { execute: (request: DbQueryRequest) => ConcurrentQuery.executeQueryRequest(other, request) };
    const reader = new EntoSqlReader(executor, numbers, undefined, { usePrimaryConn });
    expect(await reader.step()).toBe(true);
    // Begun before the file closes and awaited after: the pending read ends with no rows instead
    // of an error.
    const rest = reader.readRows();
    other.closeFile();
    expect(await rest).toEqual([]);
    closeOther();
  });
});

test("only the file's own connection sees what isn't saved", async () => {
  const text = "SELECT count(*) FROM FundoCore.ElementAspect";
  const before = await createReader(text).toArray();
  db.connection.write("DELETE FROM fundo_ElementAspect");
  expect(await createReader(text, undefined, { usePrimaryConn: true }).toArray()).toEqual([[0]]);
  expect(await createReader(text).toArray()).toEqual(before);
  db.connection.abandon();
});

test("schemas of attached files are known in threads too, as long as they are attached", async () => {
  const { db: other, close: closeOther } = openModelFile();
  const text = "SELECT count(*) FROM other.FundoCore.Element";
  db.attachDb(other.getFilePath(), "other");
  expect(await createReader(text).toArray()).toEqual([[1]]);
  db.detachDb("other");
  await expect(createReader(text).toArray()).rejects.toThrow("other");
  closeOther();
});

test("a value that is too large for a thread is refused, and so is a recursion without an end", async () => {
  const { longest } = searchLimit;
  searchLimit.longest = 500;
  // `x` counts up from 1, so no row ever passes `x<0` and the search yields nothing until the
  // limit ends it.
  const endless = "WITH RECURSIVE t(x) AS (SELECT 1 UNION ALL SELECT x+1 FROM t) SELECT x FROM t WHERE x<0";
  await expect(createReader(endless).toArray()).rejects.toThrow("is a condition missing");
  searchLimit.longest = longest;
  // A short text that grows when it runs: 10,000 characters, each replaced by 10,000, make 100
  // million.
  const hundredMegabytes = `SELECT replace('${"x".repeat(10_000)}','x','${"y".repeat(10_000)}')`;
  await expect(createReader(hundredMegabytes).toArray()).rejects.toThrow("too big");
});

describe("a join without its condition", () => {
  // The array turns into text with commas, which makes a join of twelve tables: n elements give n
  // to the power of 12 combinations.
  const endless = `SELECT count(*) FROM ${Array.from("abcdefghijkl", (alias) => `FundoCore.Element ${alias}`)}`;

  test("is ended by its time limit, and holds up nobody", async () => {
    const { longest } = searchLimit;
    searchLimit.longest = 500;
    const events: string[] = [];
    const search = createReader(endless)
      .toArray()
      .catch((error: Error) => events.push(error.message));
    for (let i = 0; i < 10; i++) events.push(String(await createReader("SELECT 1").toArray()));
    await search;
    searchLimit.longest = longest;
    // The order matters: all ten small queries are answered before the search fails.
    expect(events).toEqual([...Array(10).fill("1"), expect.stringContaining("is a condition missing")]);
  });

  test("ends when the file is closed", async () => {
    const { db: other, close: closeOther } = openModelFile();
    // A new file has one element, and 1 to the power of 12 is a single row: the join would end at
    // once.
    fillTinyModel(other);
    const search = ConcurrentQuery.executeQueryRequest(other, { query: endless });
    await ConcurrentQuery.executeQueryRequest(other, { query: "SELECT 1" });
    closeOther();
    expect(await search).toMatchObject({ status: DbResponseStatus.NotOpen, data: [] });
  });
});

describe("a limit", () => {
  test.each([
    [
      "takes rows out of the middle",
      "SELECT EntoInstanceId FROM FundoCore.CodeSpec ORDER BY 1",
      { offset: 2, count: 2 },
    ],
    [
      "counts within one of the text",
      "SELECT EntoInstanceId FROM FundoCore.CodeSpec ORDER BY 1 LIMIT 4",
      { offset: 2 },
    ],
  ])("%s", async (_, text, limit) => {
    // Both skip ids 1 and 2. In the second case the text's own LIMIT 4 still holds, so nothing
    // follows 4.
    expect(await createReader(text, undefined, { limit }).toArray()).toEqual([["0x3"], ["0x4"]]);
  });
});

test("rows have the shape that was asked for, and bytes are bytes again", async () => {
  const text =
    "SELECT EntoInstanceId, CodeValue AS Code, Parent.Id, FederationGuid FROM FundoCore.Element WHERE EntoInstanceId=?";
  const read = (rowFormat?: QueryRowFormat) =>
    createReader(text, QueryBinder.from([wall]), rowFormat === undefined ? {} : { rowFormat }).toArray();
  const guid = "00112233-4455-6677-8899-aabbccddeeff";
  expect(await read()).toEqual([[wall, "0x1f", null, guid]]);
  // `Parent.Id` is null: arrays keep its place, objects leave it out.
  expect(await read(QueryRowFormat.UseEntoSqlPropertyNames)).toEqual([
    { EntoInstanceId: wall, Code: "0x1f", FederationGuid: guid },
  ]);
  expect(await read(QueryRowFormat.UseJsPropertyNames)).toEqual([{ id: wall, code: "0x1f", federationGuid: guid }]);

  const view = createReader("PRAGMA schema_view");
  expect(await view.step()).toBe(true);
  expect(view.current.data).toBeInstanceOf(Uint8Array);
  expect(view.current.toRow()).toHaveProperty("schemaToken", db.schemas.token);
});

test("failures say what failed", async () => {
  for (const [query, args, status] of [
    ["SELECT x FROM FundoCore.Element", undefined, DbResponseStatus.Error_EntoSql_PreparedFailed],
    ["INSERT INTO FundoCore.Element(CodeValue) VALUES('x')", undefined, DbResponseStatus.Error_EntoSql_PreparedFailed],
    ["SELECT 1", new QueryBinder().bindInt(1, 1).serialize(), DbResponseStatus.Error_EntoSql_BindingFailed],
    ["SELECT json_extract('{', '$.a')", undefined, DbResponseStatus.Error_EntoSql_StepFailed],
  ] as const) {
    // Called without a reader, a failure arrives as a status and a text; the promise isn't
    // rejected.
    const response = await ConcurrentQuery.executeQueryRequest(db, { query, ...(args && { args }) });
    expect.soft(response, query).toMatchObject({ status, error: expect.any(String), data: [] });
  }
});

test("bytes of a property are read in stretches", async () => {
  db.connection.write("INSERT INTO fundo_Geometry VALUES(0x41,1,x'0102030405')");
  db.connection.save();
  const request = { className: "FundoCore.GeometricElement3d", instanceId: "0x41", accessString: "GeometryStream" };
  const read = (changes: object) => ConcurrentQuery.executeBlobRequest(db, { ...request, ...changes });
  expect(await read({ range: { offset: 1, count: 2 } })).toMatchObject({
    status: DbResponseStatus.Done,
    data: new Uint8Array([2, 3]),
    rawBlobSize: 5,
  });
  // Bytes 4 and 5 are asked for, but the last of five is byte 4. The range is refused, not
  // shortened.
  expect((await read({ range: { offset: 4, count: 2 } })).status).toBe(DbResponseStatus.Error_BlobIO_OutOfRange);
  expect((await read({ accessString: "1 FROM x.y--" })).status).toBe(DbResponseStatus.Error_BlobIO_OpenFailed);
});
