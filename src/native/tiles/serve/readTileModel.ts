import { createHash } from "node:crypto";
import { minElementPixels } from "#common/tile/crowdedTiles.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Guid, type GuidString } from "#core/ids/Guid.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { AbandonedError } from "#core/time/AbandonedError.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { idToInteger, toDecimalId } from "#native/sqlite/ids.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { computePixelSize } from "#native/tiles/build/TileContents.ts";
import { measurePoints } from "#native/tiles/shapes/measurePoints.ts";
import { BoxIndex, type BoxIndexData } from "./BoxIndex.ts";
import { largeStreamSize } from "./LargeStreams.ts";
import { enlargeBoxes, findLeastSizes, type LeastSizes } from "./leastSizes.ts";
import { computeRootRange, toRange } from "./tileRange.ts";

/** What all tiles of a model are made from. Threads share it: it never changes. */
export interface TileModel {
  readonly modelId: Id64String;
  readonly is2d: boolean;
  readonly state: TileModelState;
  /** Around all elements: low x, y, z, high x, y, z. `undefined` for a model without geometry. */
  readonly contentRange: Float64Array | undefined;
  readonly rootRange: Float64Array;
  readonly index: BoxIndexData;
  /** As the index counts its elements. */
  readonly leastSizes: LeastSizes;
  /** When its elements were changed, to find out which ones have been since. */
  readonly versions: ElementVersions;
}

/** Some of a model's elements, in the order of their ids. Threads share the arrays. */
export interface ModelPart extends ElementBoxes {
  /** The state of the model when they were read. */
  readonly state: TileModelState;
  /** Around all of them: low x, y, z, high x, y, z. */
  readonly range: Float64Array;
  /** The elements with large streams. */
  readonly largeElements: readonly LargeElement[];
  /** Geometry parts with large streams. */
  readonly largeParts: readonly Id64String[];
}

export interface LargeElement {
  readonly id: Id64String;
  /** Low x, y, z, high x, y, z. */
  readonly box: Float64Array;
  /** The bytes of its stream. */
  readonly size: number;
}

interface ElementBoxes {
  /** Low x, y, z, high x, y, z of each. */
  readonly boxes: Float64Array;
  /** The lower and the upper half of each, and its version. */
  readonly ids: Uint32Array;
  readonly versions: ElementVersions;
}

/** The first and the last id of some elements. */
export type IdRange = readonly [first: bigint, last: bigint];

const allIds: IdRange = [-(2n ** 63n), 2n ** 63n - 1n];

export interface ElementVersions {
  /** The sum of the versions of all elements, in decimal. */
  readonly sum: string;
  /** When the last one was changed, as the database has it. */
  readonly latest: number;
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

/** The model with what has changed since; `undefined` when that is too much. Throws when it is cancelled. */
export function readChangedModel(
  connection: SqliteConnection,
  known: TileModel,
  isCanceled: () => boolean = () => false,
): TileModel | undefined {
  const changed = readChanges(connection, known, isCanceled);
  return changed && { ...changed, state: readTileModelState(connection, known.modelId) };
}

/** Fewer elements aren't worth another thread. */
const minPartSize = 10_000;

/**
 * Divides the elements of a model into parts of the same size, which several threads can read. Throws for a model that holds
 * no geometry by its class.
 */
export function divideModel(connection: SqliteConnection, modelId: Id64String, maxCount: number): IdRange[] {
  const table = readIs2d(connection, modelId) ? "fundo_GeometricElement2d" : "fundo_GeometricElement3d";
  const id = idToInteger(modelId);
  const { elementCount, hint } = countElements(connection, table, id);
  const count = Math.min(Math.max(Math.floor(elementCount / minPartSize), 1), maxCount);
  const starts = findEvenIds(connection, table, elementCount, count) ?? [];
  const offset = BigInt(Math.floor(elementCount / count));
  const sql = `SELECT Id FROM ${table} ${hint} WHERE ModelId=? AND Id>=? ORDER BY Id LIMIT 1 OFFSET ?`;
  while (starts.length < count - 1)
    starts.push(connection.readRow(sql, id, starts.at(-1) ?? allIds[0], offset)?.[0] as bigint);
  const [first, last] = allIds;
  return [first, ...starts].map((start, i) => [start, i < starts.length ? starts[i] - 1n : last]);
}

/**
 * The ids at which all but the first part begin. `undefined` where many ids are unused: those of elements that were written in
 * one go follow each other, and needn't be counted.
 */
function findEvenIds(connection: SqliteConnection, table: string, elementCount: number, count: number) {
  const row = connection.readRow(`SELECT (SELECT min(Id) FROM ${table}), (SELECT max(Id) FROM ${table})`);
  const [first, last] = row as [bigint | null, bigint | null];
  if (first === null || last === null || last - first > 1.5 * elementCount) return undefined;
  return Array.from({ length: count - 1 }, (_, i) => first + ((last - first) * BigInt(i + 1)) / BigInt(count));
}

/** Returns also how SQLite should find the elements of the model. */
function countElements(connection: SqliteConnection, table: string, modelId: bigint) {
  const elementCount = Number(connection.readRow(`SELECT count(*) FROM ${table} WHERE ModelId=?`, modelId)?.[0]);
  // Past a tenth of the table, reading all of it is faster than looking up each row.
  return { elementCount, hint: 10 * elementCount > estimateCount(connection, table) ? "NOT INDEXED" : "" };
}

/**
 * Keyed by connection and table: counting a million elements for each of a thousand models would take longer than all
 * the rest.
 */
const tableCounts = new WeakMap<SqliteConnection, Map<string, number>>();

/** How many rows a table had when it was first asked for. */
function estimateCount(connection: SqliteConnection, table: string): number {
  const counts = tableCounts.get(connection) ?? new Map<string, number>();
  tableCounts.set(connection, counts);
  const known = counts.get(table);
  if (known !== undefined) return known;
  const count = Number(connection.readRow(`SELECT count(*) FROM ${table}`)?.[0]);
  counts.set(table, count);
  return count;
}

/** Reads the boxes of some elements. Throws when it is cancelled. */
export function readModelPart(
  connection: SqliteConnection,
  modelId: Id64String,
  range = allIds,
  isCanceled: () => boolean = () => false,
): ModelPart {
  const is2d = readIs2d(connection, modelId);
  const { boxes, ids, versions } = readBoxes(connection, modelId, { is2d, range, isCanceled });
  return {
    state: readTileModelState(connection, modelId),
    boxes,
    ids,
    versions,
    range: Range3d.toFloat64Array(measurePoints(boxes)),
    largeElements: is2d ? [] : findLargeBoxes(connection, boxes, ids),
    largeParts: findLargeParts(connection, range),
  };
}

function findLargeBoxes(connection: SqliteConnection, boxes: Float64Array, ids: Uint32Array): LargeElement[] {
  const largest = findLargest(boxes, 1000);
  const places = new Map(largest.map((i) => [Id64.fromUint32Pair(ids[3 * i], ids[3 * i + 1]), 6 * i]));
  const decimals = largest.map((i) => toDecimalId(ids[3 * i], ids[3 * i + 1]));
  return findLargeElements(connection, decimals).map(({ id, size }) => {
    const at = places.get(id) ?? 0;
    return { id, box: boxes.slice(at, at + 6), size };
  });
}

/** The numbers of the largest boxes. */
function findLargest(boxes: Float64Array, maxCount: number): number[] {
  const sizes = new Float64Array(boxes.length / 6);
  for (let i = 0, at = 0; i < sizes.length; i++, at += 6)
    sizes[i] = Math.max(boxes[at + 3] - boxes[at], boxes[at + 4] - boxes[at + 1], boxes[at + 5] - boxes[at + 2]);
  const leastSize = sizes.slice().sort().at(-maxCount) ?? 0;
  const largest: number[] = [];
  for (let i = 0; i < sizes.length && largest.length < maxCount; i++) if (sizes[i] >= leastSize) largest.push(i);
  return largest;
}

/** The box around parts of a model. */
export function joinRanges(parts: readonly ModelPart[]): Range3d {
  const filled = parts.filter(({ ids }) => ids.length > 0);
  return filled.reduce((joined, { range }) => joined.union(toRange(range)), new Range3d());
}

/**
 * The model whose parts were read. They are all in the same state.
 * @param hasSurfaces see `TileReader`
 */
export function createTileModel(
  connection: SqliteConnection,
  modelId: Id64String,
  parts: readonly ModelPart[],
  hasSurfaces: (id: Id64String) => boolean,
): TileModel {
  const is2d = readIs2d(connection, modelId);
  const [{ state }] = parts;
  const { boxes, ids, versions } = joinParts(parts);
  const range = joinRanges(parts);
  const rootRange = computeRootRange(range);
  if (is2d) {
    rootRange.low.z = -1;
    rootRange.high.z = 1;
  }
  const { x, y, z } = rootRange.center;
  const isGround = (i: number) => hasSurfaces(Id64.fromUint32Pair(ids[3 * i], ids[3 * i + 1]));
  const minSize = minElementPixels * computePixelSize(rootRange, 1, is2d);
  const leastSizes = findLeastSizes(boxes, minSize, is2d ? undefined : isGround);
  const index = BoxIndex.create(enlargeBoxes(boxes, leastSizes), ids, [x, y, z]);
  return {
    modelId,
    is2d,
    state,
    contentRange: range.isNull ? undefined : Range3d.toFloat64Array(range),
    rootRange: Range3d.toFloat64Array(rootRange),
    index: index.data,
    leastSizes,
    versions,
  };
}

/** @param ids in decimal */
export function findLargeElements(
  connection: SqliteConnection,
  ids: readonly string[],
): Pick<LargeElement, "id" | "size">[] {
  const rows = connection.readRows(
    `SELECT s.Id, length(s.Stream) FROM json_each(?) j CROSS JOIN fundo_Geometry s ON s.Id=j.value WHERE length(s.Stream)>${largeStreamSize}`,
    `[${ids.join()}]`,
  );
  return Array.from(rows, ([id, size]) => ({ id: `0x${(id as bigint).toString(16)}`, size: Number(size) }));
}

function findLargeParts(connection: SqliteConnection, range: IdRange): Id64String[] {
  const rows = connection.readRows(
    `SELECT s.Id FROM fundo_DefinitionElement d CROSS JOIN fundo_Geometry s ON s.Id=d.Id
      WHERE d.Id BETWEEN ? AND ? AND length(s.Stream)>${largeStreamSize}`,
    ...range,
  );
  return Array.from(rows, ([id]) => `0x${(id as bigint).toString(16)}`);
}

/** The model with what has changed since; `undefined` when elements are gone or were undone, or leave its root tile. */
function readChanges(connection: SqliteConnection, known: TileModel, isCanceled: () => boolean): TileModel | undefined {
  if (!known.contentRange) return undefined;
  const { is2d, modelId } = known;
  const { boxes, ids, count, versions } = readBoxes(connection, modelId, { is2d, range: allIds, isCanceled, known });
  if (boxes.length > maxPatched * 6) return undefined;
  const { index, versionChange } = new BoxIndex(known.index).patch(enlargeBoxes(boxes, known.leastSizes), ids);
  const sum = BigInt(known.versions.sum) + BigInt(versionChange);
  if (index.data.count !== count || String(sum) !== versions.sum) return undefined;
  const range = measurePoints(boxes).union(measurePoints(known.contentRange));
  const [lowX, lowY, lowZ, highX, highY, highZ] = known.rootRange;
  const root = new Range3d(lowX, lowY, lowZ, highX, highY, highZ);
  if (!root.containsPoint(range.low) || !root.containsPoint(range.high)) return undefined;
  return { ...known, contentRange: Range3d.toFloat64Array(range), index: index.data, versions };
}

/** With more changes, all boxes are sorted again. */
const maxPatched = 5000;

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
  const fonts = connection.readRow(
    `SELECT (SELECT count(*) FROM qvf_Font), group_concat(Id || StrData) FROM qo_Prop WHERE Namespace='qvf_Font'`,
  );
  return createHash("sha1").update(`${definitions}${fonts}`).digest("hex").slice(0, 12);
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

/** In metres. Elements that lie beyond by some mistake would make the tiles too large for all others to be seen. */
const farthest = 1e10;

interface BoxOptions {
  readonly is2d: boolean;
  readonly range: IdRange;
  readonly isCanceled: () => boolean;
  readonly known?: TileModel;
}

/**
 * The boxes of all elements in a range of ids, or of those that were changed since the model was `known`. 2D elements lie in
 * the plane z = 0. `count` and `versions` are those of all elements in the range.
 */
function readBoxes(
  connection: SqliteConnection,
  modelId: Id64String,
  { is2d, range, isCanceled, known }: BoxOptions,
): ElementBoxes & { readonly count: number } {
  const id = idToInteger(modelId);
  const table = is2d ? "fundo_GeometricElement2d" : "fundo_GeometricElement3d";
  const count = Number(
    connection.readRow(`SELECT count(*) FROM ${table} WHERE ModelId=? AND Id BETWEEN ? AND ?`, id, ...range)?.[0],
  );
  const { hint } = countElements(connection, table, id);
  const from = `${table} g ${hint} CROSS JOIN fundo_Element e ON e.Id=g.Id
    WHERE g.ModelId=? AND g.Id BETWEEN ? AND ?`;
  const columns = is2d ? "Low_X,Low_Y,0.0,High_X,High_Y,0.0" : "Low_X,Low_Y,Low_Z,High_X,High_Y,High_Z";
  const room = known ? Math.min(count, maxPatched + 1) : count;
  const boxes = new Float64Array(new SharedArrayBuffer(8 * 6 * room));
  const ids = new Uint32Array(new SharedArrayBuffer(4 * 3 * room));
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
    if (found === room) return null;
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
  const version = "(CAST(e.LastMod * 86400000 AS INT) & 4294967295)";
  const [low, high] = is2d ? ["Low_X+Low_Y", "High_X+High_Y"] : ["Low_X+Low_Y+Low_Z", "High_X+High_Y+High_Z"];
  const isNear = `(${low}>${-farthest} AND ${high}<${farthest})`;
  const since = known?.versions.latest ?? 0;
  const row = connection.readRow(
    `SELECT count(*), sum(${version}), max(e.LastMod), count(CASE WHEN e.LastMod >= ? THEN
        collect_box(${columns}, g.Id & 4294967295, (g.Id >> 32) & 4294967295, ${version}) END)
      FROM ${from} AND ${isNear}`,
    since,
    id,
    ...range,
  );
  // The others have no geometry, or lie too far away.
  if (Number(row?.[0]) < count) {
    const [farCount, farId] =
      connection.readRow(
        `SELECT count(*), min(g.Id) FROM ${from} AND NOT ${isNear} AND e.LastMod >= ?`,
        id,
        ...range,
        since,
      ) ?? [];
    if (farCount)
      Logger.logWarning("VarnixNative.Tiles", `Some elements of ${modelId} aren't shown: they lie too far away`, {
        count: Number(farCount),
        first: `0x${(farId as bigint).toString(16)}`,
      });
  }
  const versions: ElementVersions = { sum: String(row?.[1] ?? 0), latest: Number(row?.[2] ?? 0) };
  return {
    count: Number(row?.[0]),
    boxes: boxes.subarray(0, 6 * found),
    ids: ids.subarray(0, 3 * found),
    versions,
  };
}

function joinParts(parts: readonly ModelPart[]): ElementBoxes {
  if (parts.length === 1) return parts[0];
  const count = parts.reduce((sum, { ids }) => sum + ids.length / 3, 0);
  const boxes = new Float64Array(6 * count);
  const ids = new Uint32Array(3 * count);
  let at = 0;
  for (const part of parts) {
    boxes.set(part.boxes, 6 * at);
    ids.set(part.ids, 3 * at);
    at += part.ids.length / 3;
  }
  const sum = parts.reduce((total, { versions }) => total + BigInt(versions.sum), 0n);
  return { boxes, ids, versions: { sum: String(sum), latest: Math.max(...parts.map((part) => part.versions.latest)) } };
}
