import type { ElementGroup, ElementsInAreaRequest } from "#common/rpc/model/ElementsInArea.ts";
import type { GeometryStreamPrimitive } from "#common/stream/GeometryStreamIterator.ts";
import { LRUMap } from "#core/collections/LRUCache.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { readIntegers } from "#core/ids/readIntegers.ts";
import { sortWordPairs } from "#core/ids/sortWordPairs.ts";
import { ClipVector } from "#geometry/clip/ClipVector.ts";
import { ClipPlaneContainment } from "#geometry/clip/PolygonClipper.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { idFromInteger, idToInteger } from "#native/sqlite/ids.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import type { CancelToken } from "#native/threads/CancelToken.ts";
import { type BoxTest, searchBoxes } from "./searchBoxes.ts";
import { ViewColumn } from "./ViewColumn.ts";
import {
  listPrimitives,
  readPlacement,
  readStream,
  type StreamReader,
  tryWithElement,
  walkElement,
} from "./walkElement.ts";

/**
 * The model and the category of this many elements are read one by one. For more, those of all elements are read at once.
 */
const maxSingle = 20_000;

/**
 * Finds the elements that a view shows in a rectangle, also behind others. Most are told by their boxes in the spatial
 * index; of those at the border, their geometry counts.
 */
export function findInArea(
  connection: SqliteConnection,
  request: ElementsInAreaRequest,
  token: CancelToken,
): ElementGroup[] {
  const column = new ViewColumn(request);
  const saved = request.clip === undefined ? undefined : ClipVector.fromJSON(request.clip);
  const clip = saved?.isValid ? saved : undefined;
  const { inside, others } = searchBoxes(connection, createBoxTest(column, clip), () => token.isCanceled);
  const isLarge = inside.length / 2 > maxSingle;
  const single = [...others];
  if (!isLarge) for (const id of new BigInt64Array(inside.slice().buffer)) single.push({ id, isInside: true });

  const search = { connection, column, clip, isOverlapping: request.isOverlapping, read: createReader(connection) };
  const models = new Set(request.models.map(idToInteger));
  const groups = new Map<string, { model: Id64String; category: Id64String; ids: Id64String[] }>();
  for (const { id, isInside } of single) {
    if (token.isCanceled) return [];
    const row = connection.readRow("SELECT ModelId,CategoryId FROM fundo_GeometricElement3d WHERE Id=?", id);
    if (!row || !models.has(row[0] as bigint)) continue;
    if (!isInside && !isFound(search, idFromInteger(id))) continue;
    const key = row.join();
    let group = groups.get(key);
    if (!group) {
      const [model, category] = row as bigint[];
      group = { model: idFromInteger(model), category: idFromInteger(category), ids: [] };
      groups.set(key, group);
    }
    group.ids.push(idFromInteger(id));
  }
  const found = Array.from(groups.values(), ({ ids, ...group }) => ({
    ...group,
    elements: CompressedId64Set.sortAndCompress(ids),
  }));
  return isLarge ? [...found, ...groupElements(connection, inside, request.models)] : found;
}

/** Returns which of many elements belong to some models, by model and category. */
function groupElements(
  connection: SqliteConnection,
  ids: Uint32Array<ArrayBuffer>,
  models: readonly Id64String[],
): ElementGroup[] {
  const sorted = sortWordPairs(ids);
  const groups: ElementGroup[] = [];
  for (const model of models) {
    // An index has them in this order.
    const rows = connection.readRows(
      `SELECT CategoryId,group_concat(Id) FROM fundo_GeometricElement3d
       WHERE ModelId=? AND +Id BETWEEN 1 AND ${Number.MAX_SAFE_INTEGER} GROUP BY CategoryId`,
      idToInteger(model),
    );
    for (const [category, text] of rows) {
      const members = readIntegers(String(text)) ?? new Float64Array();
      const common = keepCommon(members, sorted);
      if (common.length === 0) continue;
      const elements = CompressedId64Set.compressNumbers(common);
      groups.push({ model, category: idFromInteger(category as bigint), elements });
    }
  }
  return groups;
}

/** Moves to the front of a list the ids that stand in words, too. Returns that part. Both are in ascending order. */
function keepCommon(list: Float64Array, words: Uint32Array): Float64Array {
  let count = 0;
  let at = 0;
  let id = -1;
  for (let i = 0; i < list.length; i++) {
    while (id < list[i] && at < words.length) {
      id = words[at + 1] * 2 ** 32 + words[at];
      at += 2;
    }
    if (id === list[i]) list[count++] = id;
  }
  return list.subarray(0, count);
}

/** Returns a function that tells where boxes lie whose sides are parallel to the axes. */
function createBoxTest({ planes, sideCount, range }: ViewColumn, clip: ClipVector | undefined): BoxTest {
  return (x0, y0, z0, x1, y1, z1, idLower, idUpper) => {
    const isSingle = idLower !== 0 || idUpper !== 0;
    if (range) {
      const { low, high } = range;
      if (x1 < low.x || x0 > high.x || y1 < low.y || y0 > high.y || z1 < low.z || z0 > high.z) return "outside";
    }
    let isInside = true;
    for (let i = 0; i < planes.length; i++) {
      const plane = planes[i];
      const a = plane[0];
      const b = plane[1];
      const c = plane[2];
      const d = plane[3];
      // The corner that is farthest inside, then the one that is farthest outside.
      if (a * (a >= 0 ? x1 : x0) + b * (b >= 0 ? y1 : y0) + c * (c >= 0 ? z1 : z0) + d < 0) return "outside";
      if (i < sideCount || !isSingle)
        isInside &&= a * (a >= 0 ? x0 : x1) + b * (b >= 0 ? y0 : y1) + c * (c >= 0 ? z0 : z1) + d >= 0;
    }
    const containment = clip?.classifyPointContainment(new Range3d(x0, y0, z0, x1, y1, z1).corners());
    if (containment === ClipPlaneContainment.StronglyOutside) return "outside";
    return isInside && containment !== ClipPlaneContainment.Ambiguous ? "inside" : "crossing";
  };
}

interface ElementSearch {
  readonly connection: SqliteConnection;
  readonly column: ViewColumn;
  readonly clip: ClipVector | undefined;
  readonly isOverlapping: boolean;
  readonly read: StreamReader;
}

/** So many bytes of geometry are kept at most for each of the parts that elements share, and this many parts. */
const maxKeptSize = 100_000;
const maxKeptCount = 200;

/** Reads geometry, that of small streams once: elements often share their parts. */
function createReader(connection: SqliteConnection): StreamReader {
  const kept = new LRUMap<bigint, readonly GeometryStreamPrimitive[]>(maxKeptCount);
  return (id) => {
    const known = kept.get(id);
    if (known) return known;
    const stream = readStream(connection, id);
    if (!stream || stream.length > maxKeptSize) return listPrimitives(stream);
    const primitives = [...listPrimitives(stream)];
    kept.set(id, primitives);
    return primitives;
  };
}

/** Tells by its geometry whether an element lies in the column, or reaches into it, where the clip leaves it. */
function isFound({ connection, column, clip, isOverlapping, read }: ElementSearch, id: Id64String): boolean {
  const placement = readPlacement(connection, id);
  const corners = placement && readCorners(connection, id, placement);
  const byBox = corners && column.classifyBox(corners);
  if (byBox === "outside" || (byBox === "crossing" && !isOverlapping && !clip)) return false;
  if (byBox !== undefined && !clip) return true;
  const placeBox = () => corners && column.placeBox(corners, clip);
  const findByGeometry = () => {
    let isTouched = false;
    for (const { primitive, toWorld } of walkElement(connection, id, read, placement)) {
      const geometry = primitive.type === "geometryQuery" ? primitive.geometry.cloneTransformed(toWorld) : undefined;
      // Texts, images, bodies that can't be read and those without any height have a known box.
      const place = (geometry && column.placeGeometry(geometry, clip, isOverlapping)) ?? placeBox();
      if (!place) continue;
      if (isOverlapping && place.isTouched) return true;
      if (!isOverlapping && place.reachesOut) return false;
      isTouched ||= place.isTouched;
    }
    return isTouched;
  };
  const isFoundByGeometry = tryWithElement(id, findByGeometry);
  if (isFoundByGeometry !== undefined) return isFoundByGeometry;
  const box = placeBox();
  return box?.isTouched === true && (isOverlapping || !box.reachesOut);
}

/** Returns the corners of the box that an element stands in, in the world. */
function readCorners(connection: SqliteConnection, id: Id64String, placement: Transform) {
  const row = connection.readRow(
    "SELECT BoxLow_X,BoxLow_Y,BoxLow_Z,BoxHigh_X,BoxHigh_Y,BoxHigh_Z FROM fundo_GeometricElement3d WHERE Id=?",
    idToInteger(id),
  );
  if (!row || row[0] === null) return undefined;
  const [x0, y0, z0, x1, y1, z1] = row.map(Number);
  return placement.multiplyPoint3dArray(new Range3d(x0, y0, z0, x1, y1, z1).corners());
}
