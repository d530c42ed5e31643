/*
 * Measures what it costs to bring 100,000 rows from the backend to a reader, and sets beside it
 * the time for turning the same rows into JSON and back. The first benchmark leaves its rows in a
 * shared variable that the second one uses, so their order is fixed.
 */
import { afterAll, beforeAll, test } from "vitest";
import type { VarnixConnectionProps } from "#common/element/Varnix.ts";
import { sampleModelName } from "#common/host/sampleModelName.ts";
import type { DbQueryRequest } from "#common/query/DbRequest.ts";
import { EntoSqlReader } from "#common/query/EntoSqlReader.ts";
import { VarnixReadRpcInterface } from "#common/rpc/model/VarnixReadRpcInterface.ts";
import { BackendUnderTest } from "#testing/BackendUnderTest.ts";

const rowCount = 100_000;
/** Each element some hundred times. */
const text = `WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i+1 FROM n WHERE i<1000)
  SELECT e.EntoInstanceId, e.UserLabel, e.Model.Id, e.Category.Id, e.LastMod, e.FederationGuid, i
    FROM n JOIN FundoCore.PhysicalElement e LIMIT ${rowCount}`;

const backend = new BackendUnderTest();
let model: VarnixConnectionProps;

beforeAll(async () => {
  await backend.start();
  model = await backend.app.openSnapshot(sampleModelName);
}, 30_000);
afterAll(() => backend.dispose());

test("the way of 100,000 rows from the backend, without the query itself", async ({ bench }) => {
  // With both times at 0, the number of iterations alone decides how long a benchmark runs.
  const options = { iterations: 10, warmupIterations: 3, warmupTime: 0, time: 0 };
  const read = VarnixReadRpcInterface.getClient();
  let rows: unknown[] = [];
  const readRows = async () => {
    let queryTime = 0;
    const execute = async (request: DbQueryRequest) => {
      const response = await read.queryRows(model, request);
      // Each page reports its own query time, so the times are summed over all requests of a run.
      // If a run takes 500 ms and its queries 200 ms, 300 ms count.
      queryTime += response.stats.cpuTime;
      return response;
    };
    const start = performance.now();
    rows = await new EntoSqlReader({ execute }, text).toArray();
    return { overriddenDuration: performance.now() - start - queryTime };
  };
  await bench("page by page", readRows).run(options);
  // Too few rows would make both results meaningless.
  if (rows.length !== rowCount) throw new Error(`Read ${rows.length} rows`);
  await bench("peer: their JSON, written and read again", () => void JSON.parse(JSON.stringify(rows))).run(options);
}, 60_000);
