import type { ElementGroup, ElementsInAreaRequest } from "#common/rpc/model/ElementsInArea.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { ClipVector } from "#geometry/clip/ClipVector.ts";
import { ClipPlaneContainment } from "#geometry/clip/PolygonClipper.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { idFromInteger, idToInteger } from "#native/sqlite/ids.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import type { CancelToken } from "#native/threads/CancelToken.ts";
import { ViewColumn } from "./ViewColumn.ts";
import { readPlacement, walkElement } from "./walkElement.ts";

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
  const models = new Set(request.models.map(idToInteger));
  const groups = new Map<string, { model: Id64String; category: Id64String; elements: Id64String[] }>();
  for (const [id, model, category, isInside, ...box] of readBoxes(connection, column)) {
    if (token.isCanceled) break;
    if (!models.has(model as bigint)) continue;
    const search = { connection, id: id as bigint, column, clip, isOverlapping: request.isOverlapping };
    const isKnown = isInside === 1n && (!clip || isKept(clip, box as number[]));
    if (!isKnown && !isFound(search)) continue;
    const key = `${model} ${category}`;
    let group = groups.get(key);
    if (!group) {
      group = { model: idFromInteger(model as bigint), category: idFromInteger(category as bigint), elements: [] };
      groups.set(key, group);
    }
    group.elements.push(idFromInteger(id as bigint));
  }
  return [...groups.values()];
}

/** Reads what may lie in the column: ids of element, model and category, whether the whole box is inside, and the box. */
function readBoxes(connection: SqliteConnection, column: ViewColumn): (bigint | number)[][] {
  const values: number[] = [];
  const axes = ["x", "y", "z"];
  /** Whether the corner of a box that is farthest inside a plane, or farthest outside, lies inside. */
  const test = (plane: readonly number[], isFarthestInside: boolean) => {
    const terms = axes.map((axis, i) => `?*${axis}${plane[i] >= 0 === isFarthestInside ? 1 : 0}`);
    values.push(...plane);
    return `${terms.join("+")}+?>=0`;
  };
  const isInside = column.planes.slice(0, column.sideCount).map((plane) => test(plane, false));
  const touches = column.planes.map((plane) => test(plane, true));
  const { range } = column;
  // These are what the index is searched by.
  for (const axis of range ? (["x", "y", "z"] as const) : []) {
    touches.push(`${axis}1>=? AND ${axis}0<=?`);
    if (range) values.push(range.low[axis], range.high[axis]);
  }
  connection.shareReads();
  const statement = connection.prepare(
    `SELECT Id,ModelId,CategoryId,${isInside.join(" AND ")},x0,y0,z0,x1,y1,z1 FROM qvf_Spatial WHERE ${touches.join(" AND ")}`,
  );
  return statement.all(...values) as unknown as (bigint | number)[][];
}

/** Whether a clip leaves all of a box. */
function isKept(clip: ClipVector, [x0, y0, z0, x1, y1, z1]: readonly number[]): boolean {
  const corners = new Range3d(x0, y0, z0, x1, y1, z1).corners();
  return clip.classifyPointContainment(corners) === ClipPlaneContainment.StronglyInside;
}

interface ElementSearch {
  readonly connection: SqliteConnection;
  readonly id: bigint;
  readonly column: ViewColumn;
  readonly clip: ClipVector | undefined;
  readonly isOverlapping: boolean;
}

/** Tells by its geometry whether an element lies in the column, or reaches into it, where the clip leaves it. */
function isFound({ connection, id, column, clip, isOverlapping }: ElementSearch): boolean {
  const elementId = idFromInteger(id);
  const corners = readCorners(connection, elementId);
  const byBox = corners && column.classifyBox(corners);
  if (byBox === "outside" || (byBox === "crossing" && !isOverlapping)) return false;
  if (byBox !== undefined && !clip) return true;
  let isTouched = false;
  for (const { primitive, toWorld } of walkElement(connection, elementId)) {
    const geometry = primitive.type === "geometryQuery" ? primitive.geometry.cloneTransformed(toWorld) : undefined;
    // Of texts, images and bodies that can't be read, the box is known.
    const place = geometry
      ? column.placeGeometry(geometry, clip, isOverlapping)
      : corners && column.placeBox(corners, clip);
    if (!place) continue;
    if (isOverlapping && place.isTouched) return true;
    if (!isOverlapping && place.reachesOut) return false;
    isTouched ||= place.isTouched;
  }
  return isTouched;
}

/** Returns the corners of the box that an element stands in, in the world. */
function readCorners(connection: SqliteConnection, id: Id64String) {
  const row = connection.readRow(
    "SELECT BoxLow_X,BoxLow_Y,BoxLow_Z,BoxHigh_X,BoxHigh_Y,BoxHigh_Z FROM fundo_GeometricElement3d WHERE Id=?",
    idToInteger(id),
  );
  const placement = readPlacement(connection, id);
  if (!row || row[0] === null || !placement) return undefined;
  const [x0, y0, z0, x1, y1, z1] = row.map(Number);
  return placement.multiplyPoint3dArray(new Range3d(x0, y0, z0, x1, y1, z1).corners());
}
