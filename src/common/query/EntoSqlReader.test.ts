/*
 * Tests how the reader turns pages into one run of rows, against an executor in memory that cuts
 * its rows into small pages and can refuse the first requests. Each test builds its own executor
 * and looks at the rows that come out, at the requests that went in, or at the error. The columns
 * are the same throughout, so rows with fewer values also show how missing nulls are filled in.
 */
import { describe, expect, test } from "vitest";
import { Base64EncodedString } from "#common/Base64EncodedString.ts";
import { DbResult } from "#core/database/DbResult.ts";
import type { DbQueryRequest, QueryOptions } from "./DbRequest.ts";
import { type DbQueryResponse, DbResponseKind, DbResponseStatus } from "./DbResponse.ts";
import { EntoSqlReader } from "./EntoSqlReader.ts";
import { EntoSqlValueType } from "./EntoSqlValueType.ts";
import { QueryRowFormat } from "./QueryRowFormat.ts";

const noStats = { cpuTime: 0, totalTime: 0, memUsed: 0, prepareTime: 0, timeLimit: 0, memLimit: 0 };
const meta = [
  { name: "Place", jsonName: "place", index: 0, type: EntoSqlValueType.Int },
  { name: "Parent.Id", jsonName: "parent.id", index: 1, type: EntoSqlValueType.Id },
  { name: "Code", jsonName: "code", index: 2, type: EntoSqlValueType.Blob },
];

/** Serves rows in pages of three, and keeps the requests. `first` are the statuses that it returns before any rows. */
function serve(rows: readonly (readonly unknown[])[], first: DbResponseStatus[] = []) {
  const requests: DbQueryRequest[] = [];
  const execute = async (request: DbQueryRequest): Promise<DbQueryResponse> => {
    requests.push(request);
    // Takes one status off the list for each request, so rows are served as soon as the list is
    // empty.
    const refusal = first.shift();
    const { offset = 0, count = -1 } = request.limit ?? {};
    // The window that the limit asks for, before it is cut to a page. With offset 10 and count 5
    // it holds five rows: three go out as Partial, and the next request, for offset 13 and count
    // 2, ends with Done.
    const wanted = refusal ? [] : rows.slice(offset, count < 0 ? undefined : offset + count);
    const data = wanted.slice(0, 3);
    return {
      status: refusal ?? (data.length < wanted.length ? DbResponseStatus.Partial : DbResponseStatus.Done),
      data,
      meta: request.includeMetaData && !refusal ? meta : [],
      rowCount: data.length,
      stats: noStats,
      kind: DbResponseKind.EntoSql,
      error: refusal && `refused with ${refusal}`,
    };
  };
  const read = (options?: QueryOptions) => new EntoSqlReader({ execute }, "SELECT 1", undefined, options);
  return { requests, read };
}

const numbered = Array.from({ length: 20 }, (_, place) => [place]);

describe("EntoSqlReader", () => {
  test.each([
    ["everything", undefined, 0, 20],
    ["a part that takes two pages", { offset: 10, count: 5 }, 10, 15],
    ["the rest, where no count is wanted", { offset: 18, count: 0 }, 18, 20],
    ["from the start, where the offset is negative", { offset: -1, count: 3 }, 0, 3],
  ])("reads %s", async (_, limit, start, end) => {
    const { read, requests } = serve(numbered);
    const reader = read({ limit });
    const places: unknown[] = [];
    for await (const row of reader) places.push(row[0]);
    expect(places).toEqual(numbered.slice(start, end).flat());
    expect(await reader.step()).toBe(false);
    // Columns are asked for with the first page only, since the reader keeps them until it is
    // reset.
    expect(requests.map(({ includeMetaData }) => includeMetaData)).toEqual(requests.map((_, index) => index === 0));

    // Empty options replace the earlier ones, so the limit is gone and all 20 rows come.
    reader.reset({});
    expect(await reader.toArray()).toHaveLength(20);
  });

  test("gives rows in every shape, with bytes as bytes and the nulls that were left out", async () => {
    const bytes = Uint8Array.of(1, 2);
    // The second row is one value short of the three columns, and the reader has to add the null.
    const { read } = serve([
      [1, null, Base64EncodedString.fromUint8Array(bytes)],
      [2, "0x1"],
    ]);
    const { UseEntoSqlPropertyIndexes, UseEntoSqlPropertyNames, UseJsPropertyNames } = QueryRowFormat;
    expect(await read().toArray()).toEqual([
      [1, null, bytes],
      [2, "0x1", null],
    ]);
    expect(await read({ rowFormat: UseEntoSqlPropertyIndexes }).readRows()).toEqual([
      [1, null, bytes],
      [2, "0x1", null],
    ]);
    expect(await read({ rowFormat: UseEntoSqlPropertyNames }).toArray()).toEqual([
      { Place: 1, Code: bytes },
      { Place: 2, "Parent.Id": "0x1" },
    ]);
    expect(await read({ rowFormat: UseJsPropertyNames }).toArray()).toEqual([
      { place: 1, code: bytes },
      { place: 2, "parent.id": "0x1" },
    ]);

    // A row taken from `current` has to keep its values after the reader has moved on to the next
    // one.
    const reader = read({ rowFormat: UseEntoSqlPropertyNames });
    await reader.step();
    const row = reader.current;
    await reader.step();
    expect([row.Place, row[0], row.toRow(), row.toArray()]).toEqual([
      1,
      1,
      { Place: 1, Code: bytes },
      [1, null, bytes],
    ]);
  });

  test("pages and steps go on from each other", async () => {
    const reader = serve(numbered).read();
    // Loads rows 0 to 2 and stands on row 0. `readRows` then fetches the next page, so rows 1 and
    // 2 are passed over, and the step after it begins a new page at row 6.
    await reader.step();
    expect(await reader.readRows()).toEqual([
      [3, null, null],
      [4, null, null],
      [5, null, null],
    ]);
    await reader.step();
    expect(reader.current[0]).toBe(6);
  });

  test("asks again while the other side is busy", async () => {
    const { QueueFull, Timeout, Partial } = DbResponseStatus;
    // An empty Partial page counts as busy too. Three refusals make four requests, which must all
    // be alike, so the set of their texts has one member.
    const { read, requests } = serve([[1]], [QueueFull, Timeout, Partial]);
    expect(await read().toArray()).toHaveLength(1);
    expect(new Set(requests.map((request) => JSON.stringify(request)))).toHaveLength(1);
  });

  test("a connection that isn't open has no rows", async () => {
    // NotOpen is below Error and comes without rows, so the reader takes it for the end instead of
    // trying again.
    expect(await serve(numbered, [DbResponseStatus.NotOpen]).read().toArray()).toEqual([]);
  });

  // Cancel has an error number of its own, while statuses from Error up share the general one.
  test.each([
    [DbResponseStatus.Cancel, DbResult.QO_SQLITE_INTERRUPT],
    [DbResponseStatus.Error_EntoSql_BindingFailed, DbResult.QO_SQLITE_ERROR],
  ])("status %i is an error with its records", async (status, errorNumber) => {
    await expect(serve(numbered, [status]).read().step()).rejects.toMatchObject({
      errorNumber,
      message: `refused with ${status}`,
      response: { status },
      request: { query: "SELECT 1" },
    });
  });

  test("refuses a blank query", () => {
    // The constructor itself throws, before any request, so the rejecting executor is never
    // called.
    expect(() => new EntoSqlReader({ execute: () => Promise.reject() }, " \n")).toThrow(
      "expecting non-empty entoSql statement",
    );
  });
});
