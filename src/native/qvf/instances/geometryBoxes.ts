import type { Range3d } from "#geometry/foundation/Range3d.ts";
import { type StoredGeometry, unpackGeometry } from "#native/geometry/geometryStream.ts";
import { type GeometrySurroundings, measureGeometry } from "#native/geometry/measureGeometry.ts";
import { hasUnknownBodies } from "#native/geometry/walkGeometry.ts";
import { idFromInteger, idToInteger } from "#native/sqlite/ids.ts";
import type { InstanceRow } from "./InstanceRow.ts";
import type { InstanceStore } from "./InstanceStore.ts";
import { boxColumns, partTable, readBox, writeMeasuredBox, writePlacementBox } from "./placementColumns.ts";
import type { ColumnValues, StoredClass } from "./StoredClass.ts";

/** Where the box of a class's instances lies among their column values. */
interface BoxPlace {
  readonly key: "placement" | "bbox";
  readonly start: number;
  readonly boxStart: number;
  readonly size: 2 | 3;
}

function findBoxPlace(store: InstanceStore, stored: StoredClass): BoxPlace | undefined {
  if (store.isA(stored.entoClass.id, "GeometryPart")) {
    const start = stored.indexOf("bbox");
    return { key: "bbox", start, boxStart: start, size: 3 };
  }
  const start = stored.indexOf("placement");
  if (start < 0) return undefined;
  const is3d = store.isA(stored.entoClass.id, "GeometricElement3d");
  return { key: "placement", start, boxStart: start + (is3d ? 6 : 3), size: is3d ? 3 : 2 };
}

/**
 * Puts the box around the geometry of a row among its column values. The box that a caller gives only counts for what
 * can't be measured, such as bodies of solid modellers.
 * @param stream the geometry as it is stored
 */
export function writeBoxOf(
  store: InstanceStore,
  stored: StoredClass,
  row: InstanceRow,
  values: ColumnValues,
  stream: Uint8Array,
): void {
  const place = findBoxPlace(store, stored);
  if (!place) return;
  const geometry = row as StoredGeometry;
  const box = measureGeometry(geometry, surroundingsOf(store), stream);
  const hasUnknown = hasUnknownBodies(geometry);
  if (box.isNull && !hasUnknown) stored.warnOfEmptyGeometry();
  if (box.isNull || hasUnknown) box.extendRange(readBox(values, place.size, place.boxStart));
  writeBox(box, place, values);
}

function writeBox(box: Range3d, { key, start, size }: BoxPlace, values: ColumnValues): void {
  if (key === "bbox") writeMeasuredBox(box, size, values, start);
  else writePlacementBox(box, size, values, start);
}

/**
 * Keeps the box of an element in step with its geometry.
 * @param geometry what is about to be stored; `null` when it is removed, `undefined` when it stays
 */
export function settleBox(
  store: InstanceStore,
  stored: StoredClass,
  id: bigint,
  row: InstanceRow,
  values: ColumnValues,
  geometry: Uint8Array | null | undefined,
): void {
  const place = findBoxPlace(store, stored);
  if (!place) return;
  const isGiven = stored.isGiven(place.key, values);
  if (geometry) {
    if (!isGiven) stored.readMember(id, place.key, values);
    writeBoxOf(store, stored, row, values, geometry);
  } else if (geometry === undefined && isGiven) {
    const known: ColumnValues = [];
    stored.readMember(id, place.key, known);
    const box = readBox(known, place.size, place.boxStart);
    // An element that is moved is as large as before, whatever the caller says.
    if (!box.isNull && hasStoredGeometry(store, id)) writeBox(box, place, values);
  }
}

function hasStoredGeometry({ connection }: InstanceStore, id: bigint): boolean {
  return connection.readRow("SELECT 1 FROM fundo_Geometry WHERE Id=?", id) !== undefined;
}

function surroundingsOf({ connection, fonts }: InstanceStore): GeometrySurroundings {
  return {
    fonts,
    findPartBox: (part) => {
      const row = connection.readRow(`SELECT ${boxColumns} FROM ${partTable} WHERE Id=?`, idToInteger(part));
      return row && readBox(row, 3, 0);
    },
  };
}

/** Measures the elements again that show a geometry part. */
export function renewPartUsers(store: InstanceStore, part: bigint): void {
  const id = idFromInteger(part);
  const bytes = new Uint8Array(8);
  new DataView(bytes.buffer).setBigInt64(0, part, true);
  // Streams have the id as text, entries as a number.
  const users = store.connection.readRows(
    `SELECT g.Id, g.EntoClassId, g.Stream, e.ModelId FROM fundo_Geometry g JOIN fundo_Element e ON e.Id=g.Id
      WHERE g.Id<>?1 AND (instr(g.Stream, CAST(?2 AS BLOB)) OR substr(g.Stream,1,1)=x'02' AND instr(g.Stream, ?3))`,
    part,
    `"part":"${id}"`,
    bytes,
  );
  for (const [userId, classId, stream, model] of users) {
    const stored = store.classById(Number(classId));
    const values: ColumnValues = stored.toValues({});
    const place = findBoxPlace(store, stored);
    if (!place || typeof userId !== "bigint" || typeof model !== "bigint") continue;
    stored.readMember(userId, place.key, values);
    const bytes = stream as Uint8Array;
    writeBoxOf(store, stored, unpackGeometry(bytes) as InstanceRow, values, bytes);
    stored.update(userId, values);
    store.noteGeometryChange(model);
  }
}
