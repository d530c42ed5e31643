/*
 * Drives a backend through the calls that pages make and checks the answers, the refusals and what
 * outlives a restart. One backend serves nearly all tests, with the sample model opened as a
 * snapshot and a copy of it opened as a briefcase. The order of the tests matters: the later ones
 * kill or end the backend. Whichever does so must start it again if a following test needs it, as
 * the last test does for itself.
 */
import { copyFileSync, readdirSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import type { VarnixConnectionProps } from "#common/element/Varnix.ts";
import { sampleModelName } from "#common/host/sampleModelName.ts";
import type { DbQueryRequest, QueryOptions } from "#common/query/DbRequest.ts";
import { EntoSqlReader } from "#common/query/EntoSqlReader.ts";
import { VarnixReadRpcInterface } from "#common/rpc/model/VarnixReadRpcInterface.ts";
import { readElementMeshes } from "#common/tile/readElementMeshes.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { PolyfaceQuery } from "#geometry/mesh/PolyfaceQuery.ts";
import { BackendUnderTest } from "#testing/BackendUnderTest.ts";
import { VarnixHost } from "./VarnixHost.ts";

const backend = new BackendUnderTest();
let model: VarnixConnectionProps;
/** A copy that is open for writing. */
let written: VarnixConnectionProps;
let read: VarnixReadRpcInterface;

beforeAll(async () => {
  await backend.start();
  model = await backend.app.openSnapshot(sampleModelName);
  // The copy must lie in the model folder before it is opened, since briefcases are named relative
  // to that folder.
  copyFileSync(join(backend.modelFolder, sampleModelName), join(backend.modelFolder, "written.qvf"));
  written = await backend.app.openBriefcase({ fileName: "written.qvf" });
  read = VarnixReadRpcInterface.getClient();
});
afterAll(() => backend.dispose());

/**
 * Queries go through the same call that pages use. The default for `of` is evaluated at each call,
 * so it finds the model that `beforeAll` has opened by then.
 */
function createReader(text: string, options?: QueryOptions, of = model): EntoSqlReader {
  return new EntoSqlReader({ execute: (request) => read.queryRows(of, request) }, text, undefined, options);
}

const rowCount = 100_000;
/**
 * The recursion adds `i+1` as long as `i` is below the row count, so it yields exactly 1 to
 * 100,000. The long text makes the result too big for one response.
 */
const numbers = `WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i+1 FROM n WHERE i<${rowCount})
  SELECT i, 'Row ' || i || ' of a table that is long enough to come in several pages, one after the other' FROM n`;

describe("queries", () => {
  test("100,000 rows come page by page, and other calls are answered in between", async () => {
    const requests: DbQueryRequest[] = [];
    const execute = (request: DbQueryRequest) => {
      requests.push(request);
      return read.queryRows(model, request);
    };
    const reader = new EntoSqlReader({ execute }, numbers);
    // This step takes the row with 1, so the remaining rows begin with 2 and number 99,999.
    expect(await reader.step()).toBe(true);
    const rest = reader.toArray() as Promise<[number, string][]>;
    // The flag tells whether the rows were still coming when the other call was answered. Awaiting
    // `rest` first would make that check meaningless.
    let isReading = true;
    void rest.then(() => {
      isReading = false;
    });
    await read.getElementProps(model, ["0x1"]);
    expect(isReading).toBe(true);
    const rows = await rest;
    expect(rows).toHaveLength(rowCount - 1);
    // Index 0 must hold 2, index 1 must hold 3, and so on. A result of -1 means that no row is
    // missing, doubled or out of order across the page borders.
    expect(rows.findIndex(([i], index) => i !== index + 2)).toBe(-1);
    expect(requests.length).toBeGreaterThan(1);
  });

  test.each([
    "DELETE FROM FundoCore.Element",
    "UPDATE FundoCore.Element SET UserLabel='x'",
    "DROP TABLE fundo_Element",
    "PRAGMA user_version=0",
    "PRAGMA journal_mode=OFF",
    "ATTACH DATABASE '/tmp/x' AS x",
    "SELECT 1; DELETE FROM FundoCore.Element",
    "SELECT load_extension('x')",
  ])("may only read, also in a model that is open for writing: %s", async (text) => {
    // Each call makes a new reader, because the same query has to run before and after the refused
    // statement. Comparing the rows shows that the statement changed nothing, even if it failed
    // only after it began.
    const readAll = () => createReader("SELECT EntoInstanceId, UserLabel FROM FundoCore.Element", {}, written);
    const before = await readAll().toArray();
    // `usePrimaryConn` asks for the connection that sees unsaved changes, which is the one where a
    // write could reach the model.
    const refused = createReader(text, { usePrimaryConn: true }, written).toArray();
    await expect(refused).rejects.toMatchObject({ errorNumber: expect.any(Number) });
    expect(await readAll().toArray()).toEqual(before);
  });

  test("only a model that is open for writing has a connection that sees what isn't saved", async () => {
    // The log records add up over the loop, so the counts are totals. The writable model comes
    // first and must leave the count at 0, then the snapshot raises it to 1.
    const countWarnings = () => backend.logRecords.filter(({ message }) => message.startsWith("usePrimaryConn")).length;
    for (const [of, count] of [
      [written, 0],
      [model, 1],
    ] as const) {
      expect(await createReader("SELECT 1", { usePrimaryConn: true }, of).toArray()).toEqual([[1]]);
      // A log record may arrive later than the rows of its query, so the count is polled.
      await vi.waitFor(() => expect(countWarnings()).toBe(count));
    }
  });

  test("a newer query with the same restart token cancels the one under way", async () => {
    const options = { restartToken: "table" };
    // The first query isn't awaited here, as it must still be running when the second one arrives
    // with the same token.
    const first = createReader(numbers, options).toArray();
    const second = createReader("SELECT 1", options).toArray();
    await expect(first).rejects.toMatchObject({ errorNumber: DbResult.QO_SQLITE_INTERRUPT });
    expect(await second).toEqual([[1]]);
  });
});

describe("ids", () => {
  const missing = "0xfffff";

  // Here no id in the request can be answered, so the whole call fails. An id that is well formed
  // but unknown gives another status than a malformed one, and a wrong type gives a third.
  test.each([
    [[missing], VarnixStatus.NotFound],
    [[missing, missing], VarnixStatus.NotFound],
    [["wall"], VarnixStatus.InvalidId],
    ["0x1", VarnixStatus.BadRequest],
    [[1], VarnixStatus.BadRequest],
  ])("%j alone is refused", async (ids, errorNumber) => {
    for (const operation of ["getElementProps", "getModelProps"] as const)
      await expect(read[operation](model, ids as string[]), operation).rejects.toMatchObject({ errorNumber });
  });

  test("with others, those that nothing has are left out", async () => {
    const [structure] = await read.queryModelProps(model, {
      from: "FundoCore.PhysicalModel",
      orderBy: "EntoInstanceId",
    });
    // Unknown, malformed and repeated ids are mixed with two good ones. The answers keep the order
    // of first mention and name each model or element once: the structure, then 0x1.
    const ids = [missing, structure.id ?? "", "0x1", missing, "wall", "0x1"];
    expect((await read.getModelProps(model, ids)).map(({ id }) => id)).toEqual([structure.id, "0x1"]);
    expect((await read.getElementProps(model, ids)).map(({ id }) => id)).toEqual([structure.id, "0x1"]);
    // Of the two models only the structure has a range. Asking for 0x1 alone therefore fails
    // instead of returning an empty list.
    expect(await read.queryModelRanges(model, ids)).toHaveLength(1);
    await expect(read.queryModelRanges(model, ["0x1"])).rejects.toMatchObject({
      errorNumber: VarnixStatus.WrongModel,
      message: "error querying model range",
    });
  });

  test("an element is found by id, federation GUID and code", async () => {
    const subject = await read.loadElementProps(model, "0x1");
    expect(subject).toMatchObject({ classFullName: "FundoCore:Subject", code: { value: "Sample building" } });
    expect(await read.loadElementProps(model, subject?.federationGuid ?? "")).toEqual(subject);
    expect(await read.loadElementProps(model, subject?.code ?? "")).toEqual(subject);
    // Unlike `getElementProps`, this call answers with undefined when nothing matches, even for a
    // malformed id.
    for (const nothing of [missing, "wall", { spec: "0x1", scope: "0x1", value: "wall" }])
      expect(await read.loadElementProps(model, nothing)).toBeUndefined();
  });
});

test("classes, code specs and the default view", async () => {
  const hierarchy = await read.getClassHierarchy(model, "SampleBuilding:Wall");
  // The hierarchy starts with the class itself and goes up to the root class, which comes last.
  expect(hierarchy.slice(0, 3)).toEqual(["SampleBuilding:Wall", "SampleBuilding:Part", "FundoCore:PhysicalElement"]);
  expect(hierarchy.at(-1)).toBe("FundoCore:Element");
  await expect(read.getClassHierarchy(model, "SampleBuilding:Roof")).rejects.toThrow("SampleBuilding:Roof");
  expect(await read.getAllCodeSpecs(model)).toContainEqual({ id: "0x2", name: "fundo:Subject", jsonProperties: {} });
  const view = await read.getViewStateProps(model, await read.getDefaultViewId(model));
  expect(view.viewDefinitionProps.code.value).toBe("Overview");
});

test("points, measures and fonts", async () => {
  const slab = "SELECT EntoInstanceId FROM SampleBuilding.Slab WHERE UserLabel='Slab 1'";
  // Rows come as arrays of columns, so flattening them puts the id of the first row in front.
  const id = String((await createReader(slab).toArray()).flat()[0]);
  // An element that is named twice counts once.
  const { volume } = await read.getMassProperties(model, { operation: 2, candidates: [id, id] });
  // The slab measures 38 by 18.5 by 0.3, which makes 210.9. Counting it twice would give 421.8.
  expect(volume).toBeCloseTo(38 * 18.5 * 0.3, 6);
  const meshes = readElementMeshes(await read.generateElementMeshes(model, { element: id }));
  // The tetrahedra add up to the volume only if the mesh is closed and its facets face
  // consistently. The array also demands that there is exactly one mesh.
  expect(meshes.map((mesh) => PolyfaceQuery.sumTetrahedralVolumes(mesh))).toEqual([expect.closeTo(volume ?? 0, 6)]);
  // The matrix scales x and y by 10. The expected point is 0.25 away from the hit point along both
  // axes, thus 2.5 each after scaling, which is within the `hotDistance` of 10.
  const worldToView = [10, 0, 0, 0, 0, 10, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];
  const request = { element: id, hitPoint: [0, 0, 4.3], worldToView, modes: [2], hotDistance: 10, divisor: 1 } as const;
  // Both requests share the key "cursor" and are sent without waiting, so the second supersedes
  // the first, which then resolves to undefined.
  const [outdated, snap] = await Promise.all([1, 2].map(() => read.requestSnap(model, "cursor", { ...request })));
  expect([outdated, snap?.snapPoint]).toEqual([
    undefined,
    [-0.25, -0.25, 4.3].map((value) => expect.closeTo(value, 6)),
  ]);
  expect(await read.readFontJson(model)).toEqual({ fonts: [] });
});

describe("models", () => {
  test("pages open no other files than those for them", async () => {
    const secret = join(backend.modelFolder, "..", "secret.qvf");
    copyFileSync(join(backend.modelFolder, sampleModelName), secret);
    symlinkSync(secret, join(backend.modelFolder, "link.qvf"));
    writeFileSync(join(backend.modelFolder, "text.qvf"), "no model");
    // These names leave the folder directly, by a relative path or through a link, or name no file
    // in it. Soft expectations let the loop go on, so one run reports each name that fails.
    for (const name of [secret, "../secret.qvf", "link.qvf", "missing.qvf", "", "."]) {
      const errorNumber = VarnixStatus.NotFound;
      await expect.soft(backend.app.openSnapshot(name), name).rejects.toMatchObject({ errorNumber });
      await expect.soft(backend.app.openBriefcase({ fileName: name }), name).rejects.toMatchObject({ errorNumber });
    }
    // This file lies in the folder, so its name is accepted and the error comes from SQLite, which
    // finds no database in it.
    await expect(backend.app.openSnapshot("text.qvf")).rejects.toMatchObject({
      errorNumber: DbResult.QO_SQLITE_NOTADB,
    });
  });

  test("one that isn't open is not found", async () => {
    const call = read.getElementProps({ ...model, key: "other" }, ["0x1"]);
    await expect(call).rejects.toMatchObject({ errorNumber: VarnixStatus.NotFound, message: "The model is not open" });
  });

  test("what isn't served is refused", async () => {
    await expect(read.callViewStore(model, "1.0.0", false, "getViewByName")).rejects.toThrow("version mismatch");
    const { app } = backend as { app: object };
    await expect((app as { eraseAll(key: string): unknown }).eraseAll(model.key)).rejects.toThrow("not found");
  });

  test("a page that is loaded anew goes on with the same model; a backend that dies fails the calls under way", async () => {
    await backend.openPage();
    expect(await backend.app.openSnapshot(sampleModelName)).toEqual(model);

    // `allSettled` handles the rejections from the start, so none goes unhandled while the process
    // is being killed.
    const calls = Promise.allSettled([createReader(numbers).toArray(), read.getAllCodeSpecs(model)]);
    await backend.kill();
    for (const call of await calls) expect(call).toMatchObject({ status: "rejected" });
    await backend.start();
    // Equal props include the key, so what a page holds for this model stays valid with the new
    // process.
    expect(await backend.app.openSnapshot(sampleModelName)).toEqual(model);
    expect(await createReader("SELECT count(*) FROM FundoCore.Subject").toArray()).toEqual([[1]]);
  });

  test("all are closed with the process", async () => {
    for (const fileName of ["a.qvf", "b.qvf", "c.qvf"]) {
      copyFileSync(join(backend.modelFolder, sampleModelName), join(backend.modelFolder, fileName));
      await backend.app.openBriefcase({ fileName });
    }
    expect(await backend.end()).toBe(0);
    // What is written to has a log beside it.
    expect(readdirSync(backend.modelFolder).filter((name) => /^[abc]\.qvf./.test(name))).toEqual([]);
  });
});

test("no other process starts with the profile", async () => {
  await backend.start();
  const { cacheDir } = backend;
  await backend.app.openSnapshot(sampleModelName);
  // The test process itself tries to take the profile that the running backend holds.
  const start = VarnixHost.startup({ cacheDir, profileName: "test" });
  await expect(start).rejects.toMatchObject({
    errorNumber: DbResult.QO_SQLITE_BUSY,
    message: expect.stringMatching(/^Profile \[.*test\] is already in use by another process$/),
  });
  // Killing leaves the backend no chance to clean up, so the next startup shows that the lock ends
  // with its process.
  await backend.kill();
  await VarnixHost.startup({ cacheDir, profileName: "test" });
  await VarnixHost.shutdown();
});
