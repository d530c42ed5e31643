/*
 * Lists, for each model, the elements that a changeset inserted, updated or deleted, with the
 * boxes that they have in the file now. `findChanges` first collects ids from the changeset and
 * then looks these up in the element tables through `readBoxes`, so the changeset must already be
 * applied. `readGeometryChanges` adds the model's own GUID and extents to each group.
 */
import type { ElementIdsAndRangesProps, ModelGeometryChangesProps } from "#common/element/ModelGeometryChangesProps.ts";
import { DbOpcode } from "#core/database/DbOpcode.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { Range3dProps } from "#geometry/foundation/XYZProps.ts";
import { ChangesetCursor } from "#native/changeset/ChangesetCursor.ts";
import { queryModelExtents } from "#native/qvf/extents.ts";
import type { EntoFile } from "#native/schema/EntoFile.ts";
import { guidFromBytes, idFromInteger } from "#native/sqlite/ids.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";

/** The elements of one model whose geometry has changed; those that are still there with the boxes around them. */
class ChangedModel {
  readonly inserted = new Map<bigint, Range3dProps>();
  readonly updated = new Map<bigint, Range3dProps>();
  readonly deleted = new Set<bigint>();
}

class ChangedModels extends Map<bigint, ChangedModel> {
  /**
   * Adds an empty entry for an unknown model, so that callers can add to its sets at once.
   */
  of(id: bigint): ChangedModel {
    let model = this.get(id);
    if (!model) {
      model = new ChangedModel();
      this.set(id, model);
    }
    return model;
  }
}

const table3d = "fundo_GeometricElement3d";
const table2d = "fundo_GeometricElement2d";
/** The place of `ModelId` in both tables. */
const modelColumn = 2;

/** What a changeset that is in the file did to the geometry of elements, model by model. */
export function readGeometryChanges(
  { connection, schemas }: EntoFile,
  changes: Uint8Array,
): ModelGeometryChangesProps[] {
  const models = findChanges(connection, changes);
  const props: ModelGeometryChangesProps[] = [];
  for (const [modelId, { inserted, updated, deleted }] of models) {
    const row = connection.readRow("SELECT GeometryGuid FROM fundo_Model WHERE Id=?", modelId);
    // A model that is gone from the file is left out, along with its deleted elements.
    if (!row) continue;
    const id = idFromInteger(modelId);
    props.push({
      id,
      geometryGuid: row[0] instanceof Uint8Array ? guidFromBytes(row[0]) : "",
      range: queryModelExtents(connection, schemas, id),
      ...(inserted.size > 0 && { inserted: idsAndRanges(inserted) }),
      ...(updated.size > 0 && { updated: idsAndRanges(updated) }),
      ...(deleted.size > 0 && { deleted: CompressedId64Set.sortAndCompress(Array.from(deleted, idFromInteger)) }),
    });
  }
  return props;
}

function findChanges(connection: SqliteConnection, changes: Uint8Array): ChangedModels {
  const models = new ChangedModels();
  const inserted = new Set<bigint>();
  const changed = new Set<bigint>();
  const cursor = new ChangesetCursor(changes);
  while (cursor.next()) {
    const { table, opcode } = cursor;
    const isElement = table.name === table3d || table.name === table2d;
    // A row in `fundo_Geometry` has the element's id as its key. Its change alone makes the
    // element count as updated, even if the element's own row is untouched.
    if (!isElement && table.name !== "fundo_Geometry") continue;
    const id = cursor.keyValue(0) as bigint;
    changed.add(id);
    if (isElement && opcode === DbOpcode.Insert) inserted.add(id);
    // The row of a deleted element is no longer in the file, so its model comes from the old
    // values of the changeset.
    if (isElement && opcode === DbOpcode.Delete) models.of(cursor.oldValue(modelColumn) as bigint).deleted.add(id);
  }
  // Joining writes bigints without a suffix, so 5n and 7n give the JSON text `[5,7]`, which goes
  // into the query as one parameter. Deleted ids are in it too, but find no row.
  const ids = `[${[...changed]}]`;
  for (const [id, modelId, ...box] of [
    ...readBoxes(connection, ids, table3d, "Low_Z", "High_Z"),
    ...readBoxes(connection, ids, table2d, "0", "0"),
  ]) {
    const model = models.of(modelId as bigint);
    // `Number` turns null into 0, so the check for a missing box below has to look at the raw
    // value.
    const [lowX, lowY, lowZ, highX, highY, highZ] = box.map(Number);
    const range = { low: [lowX, lowY, lowZ], high: [highX, highY, highZ] };
    // An element without a box isn't visible any more.
    if (box[0] === null) model.deleted.add(id as bigint);
    else (inserted.has(id as bigint) ? model.inserted : model.updated).set(id as bigint, range);
  }
  return models;
}

/**
 * Elements in 2d have no columns for z; the caller passes the literal 0 for both, which gives a
 * flat box.
 */
function readBoxes(connection: SqliteConnection, ids: string, table: string, lowZ: string, highZ: string) {
  return connection.readRows(
    `SELECT Id,ModelId,Low_X,Low_Y,${lowZ},High_X,High_Y,${highZ} FROM ${table}
      WHERE Id IN (SELECT value FROM json_each(?)) ORDER BY Id`,
    ids,
  );
}

/** The elements are in the order of their ids. */
function idsAndRanges(elements: ReadonlyMap<bigint, Range3dProps>): ElementIdsAndRangesProps {
  // Ids and ranges belong together by position, as a map yields its keys and values in the same
  // order.
  const ids = CompressedId64Set.compressArray(Array.from(elements.keys(), idFromInteger));
  return { ids, ranges: [...elements.values()] };
}
