import { createHash } from "node:crypto";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Guid, type GuidString } from "#core/ids/Guid.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { AbandonedError } from "#core/time/AbandonedError.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { idToInteger } from "#native/ids.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { BoxIndex, type BoxIndexData } from "./BoxIndex.ts";
import { computeRootRange } from "./tileRange.ts";

/** What all tiles of a model are made from. Threads share it: it never changes. */
export interface TileModel {
  readonly modelId: Id64String;
  readonly is2d: boolean;
  readonly state: TileModelState;
  /** Around all elements: low x, y, z, high x, y, z. `undefined` for a model without geometry. */
  readonly contentRange: Float64Array | undefined;
  readonly rootRange: Float64Array;
  readonly index: BoxIndexData;
}

/** Which state of the model its tiles show. */
export interface TileModelState {
  /** Changes whenever the geometry of the model does. */
  readonly geometryGuid: GuidString;
  /** Changes whenever something else does that tiles show: sub-categories, materials, line styles, shared geometry. */
  readonly qualifier: string;
}

export function isSameState(a: TileModelState, b: TileModelState): boolean {
  return a.geometryGuid === b.geometryGuid && a.qualifier === b.qualifier;
}

/**
 * Reads the boxes of all elements of a model. Throws for a model that holds no geometry by its class, and when it is
 * cancelled.
 */
export function readTileModel(
  connection: SqliteConnection,
  modelId: Id64String,
  isCanceled: () => boolean = () => false,
): TileModel {
  const is2d = readIs2d(connection, modelId);
  const state = readTileModelState(connection, modelId);
  const { boxes, ids } = readBoxes(connection, modelId, is2d, isCanceled);
  const range = new Range3d();
  for (let i = 0; i < boxes.length; i += 6) {
    range.extendXYZ(boxes[i], boxes[i + 1], boxes[i + 2]);
    range.extendXYZ(boxes[i + 3], boxes[i + 4], boxes[i + 5]);
  }
  const rootRange = computeRootRange(range);
  if (is2d) {
    rootRange.low.z = -1;
    rootRange.high.z = 1;
  }
  const { x, y, z } = rootRange.center;
  return {
    modelId,
    is2d,
    state,
    contentRange: range.isNull ? undefined : Range3d.toFloat64Array(range),
    rootRange: Range3d.toFloat64Array(rootRange),
    index: BoxIndex.create(boxes, ids, [x, y, z]).data,
  };
}

/** Reads which state a model is in, as this connection sees it now. */
export function readTileModelState(connection: SqliteConnection, modelId: Id64String): TileModelState {
  const row = connection.readRow("SELECT GeometryGuid FROM fundo_Model WHERE Id=?", idToInteger(modelId));
  if (!row) throw new CorvaneError(VarnixStatus.NotFound, `There is no model ${modelId}`);
  const [guid] = row;
  const geometryGuid = guid instanceof Uint8Array ? Guid.normalize(Buffer.from(guid).toString("hex")) : Guid.empty;
  return { geometryGuid, qualifier: readQualifier(connection) };
}

/** Changes whenever something does that tiles show, besides the geometry of elements. */
export function readQualifier(connection: SqliteConnection): string {
  const definitions = connection.readRow(
    `SELECT count(*), max(LastMod), total(LastMod) FROM fundo_Element WHERE EntoClassId IN (
      SELECT h.ClassId FROM ento_cache_ClassHierarchy h JOIN ento_Class c ON c.Id=h.BaseClassId
        JOIN ento_Schema s ON s.Id=c.SchemaId AND s.Name='FundoCore'
      WHERE c.Name IN ('SubCategory','RenderMaterial','LineStyle','GeometryPart','Texture'))`,
  );
  return createHash("sha1").update(String(definitions)).digest("hex").slice(0, 12);
}

function readIs2d(connection: SqliteConnection, modelId: Id64String): boolean {
  const rows = connection.readRows(
    `SELECT c.Name FROM fundo_Model m JOIN ento_cache_ClassHierarchy h ON h.ClassId=m.EntoClassId
      JOIN ento_Class c ON c.Id=h.BaseClassId JOIN ento_Schema s ON s.Id=c.SchemaId
      WHERE m.Id=? AND s.Name='FundoCore' AND c.Name IN ('GeometricModel2d','GeometricModel3d')`,
    idToInteger(modelId),
  );
  if (rows.length === 0) throw new CorvaneError(VarnixStatus.NotFound, `There is no model ${modelId} with geometry`);
  return rows[0][0] === "GeometricModel2d";
}

/** 2D elements lie in the plane z = 0. */
function readBoxes(connection: SqliteConnection, modelId: Id64String, is2d: boolean, isCanceled: () => boolean) {
  const id = idToInteger(modelId);
  const table = is2d ? "fundo_GeometricElement2d" : "fundo_GeometricElement3d";
  const readCount = (condition: string, ...values: bigint[]) =>
    Number(connection.readRow(`SELECT count(*) FROM ${table} ${condition}`, ...values)?.[0]);
  const count = readCount("WHERE ModelId=?", id);
  // Past a tenth of the table, reading all of it is faster than looking up each row.
  const from = `${table} g ${10 * count > readCount("") ? "NOT INDEXED" : ""}`;
  const columns = is2d ? "Low_X,Low_Y,0.0,High_X,High_Y,0.0" : "Low_X,Low_Y,Low_Z,High_X,High_Y,High_Z";
  const boxes = new Float64Array(6 * count);
  const ids = new Uint32Array(3 * count);
  let found = 0;
  // A function that SQLite calls for each row takes half as long as rows that come as arrays.
  const collect = (
    lowX: number,
    lowY: number,
    lowZ: number,
    highX: number,
    highY: number,
    highZ: number,
    lower: number,
    upper: number,
    version: number,
  ) => {
    const at = 6 * found;
    boxes[at] = lowX;
    boxes[at + 1] = lowY;
    boxes[at + 2] = lowZ;
    boxes[at + 3] = highX;
    boxes[at + 4] = highY;
    boxes[at + 5] = highZ;
    ids[3 * found] = lower;
    ids[3 * found + 1] = upper;
    ids[3 * found + 2] = version;
    found++;
    if (found % 4096 === 0 && isCanceled()) throw new AbandonedError("Reading the model was cancelled");
    return null;
  };
  connection.db.function("collect_box", { directOnly: true }, collect as unknown as () => null);
  connection.readRow(
    `SELECT count(collect_box(${columns}, g.Id & 4294967295, (g.Id >> 32) & 4294967295,
        CAST(e.LastMod * 86400000 AS INT) & 4294967295))
      FROM ${from} CROSS JOIN fundo_Element e ON e.Id=g.Id WHERE g.ModelId=? AND Low_X IS NOT NULL`,
    id,
  );
  return { boxes: boxes.subarray(0, 6 * found), ids: ids.subarray(0, 3 * found) };
}
