import { mkdtempSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { StandaloneDb } from "#backend/db/StandaloneDb.ts";
import { createSampleModel } from "#backend/sample/createSampleModel.ts";
import type { VarnixRpcProps } from "#common/element/VarnixRpcProps.ts";
import { VarnixTileRpcImpl } from "./VarnixTileRpcImpl.ts";

const folder = mkdtempSync(join(tmpdir(), "tiles-"));
const path = join(folder, "sample.varnix");
let db: StandaloneDb;
let model: VarnixRpcProps;
const rpc = new VarnixTileRpcImpl();

beforeAll(() => {
  createSampleModel(path);
  db = StandaloneDb.openFile(path);
  model = db.getRpcProps();
});

afterAll(() => {
  db.close();
  rmSync(folder, { recursive: true });
});

test("x", async () => {
  const ids = db.nativeDb.connection.readRows("SELECT Id FROM fundo_Model WHERE GeometryGuid IS NOT NULL");
  const id = `0x${(ids[0][0] as bigint).toString(16)}`;
  const treeId = `4_0-E:5_${id}`;
  const props = await rpc.requestTileTreeProps(model, treeId);
  expect(await rpc.generateTileContent(model, treeId, props.rootTile.contentId)).toBe(0);
  const bytes = await rpc.retrieveTileContent(model, { treeId, contentId: props.rootTile.contentId, guid: "" });
  console.log(bytes.length, readdirSync(folder));
  const el = db.nativeDb.connection.readRow("SELECT Id FROM fundo_GeometricElement3d LIMIT 1") ?? [];
  const g = await rpc.requestElementGraphics(model, {
    id: "a",
    elementId: `0x${(el[0] as bigint).toString(16)}`,
    toleranceLog10: -3,
  });
  console.log(g?.length, new TextDecoder().decode(g).match(/\{"rtc.*\}/)?.[0]);
  db.close();
  console.log(readdirSync(folder));
});
