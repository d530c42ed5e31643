import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { StandaloneDb } from "./StandaloneDb.ts";
import { VarnixDb } from "./VarnixDb.ts";

let folder: string;
let path: string;
let db: StandaloneDb;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "varnix-"));
  path = join(folder, "model.qvf");
  db = StandaloneDb.createEmpty(path, { rootSubject: { name: "Bridge" } });
});
afterEach(() => {
  db.close();
  rmSync(folder, { recursive: true });
});

describe("VarnixDb", () => {
  test("is found while it is open", () => {
    expect([VarnixDb.findByKey(db.key), VarnixDb.findByFilename(path)]).toEqual([db, db]);
    db.close();
    db.close();
    expect([VarnixDb.tryFindByKey(db.key), VarnixDb.findByFilename(path)]).toEqual([undefined, undefined]);
    expect(() => VarnixDb.findByKey(db.key)).toThrow("not open");
  });

  test("reads rows at once and page by page", async () => {
    const sql = "SELECT EntoInstanceId, CodeValue FROM FundoCore.Element";
    expect(db.withQueryReader(sql, (reader) => [...reader])).toEqual([["0x1", "Bridge"]]);
    expect(await db.createQueryReader(sql).toArray()).toEqual([["0x1", "Bridge"]]);
    expect(() => db.withQueryReader("SELECT x FROM y", () => {})).toThrow("y");
    expect(String(db.querySchemaVersionNumbers("FundoCore"))).toMatch(/^\d+\.\d+\.\d+$/);
  });

  test("knows its schemas", async () => {
    expect(await db.schemaContext.getSchemaItem("FundoCore.Element")).toMatchObject({ name: "Element" });
    expect(db.schemaContext.getSchemaItemSync("Missing.Element")).toBeUndefined();
  });
});
