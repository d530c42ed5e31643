import { DbOpcode } from "#core/database/DbOpcode.ts";
import { ChangesetCursor } from "#native/changeset/ChangesetCursor.ts";
import { isBelowItself, moveChildren } from "#native/qvf/instances/elements.ts";
import type { InstanceStore } from "#native/qvf/instances/InstanceStore.ts";
import type { InstanceName } from "./MergeReferences.ts";

// Rules that no table holds by itself, and that two histories can break together though each keeps them.

const elementTable = "fundo_Element";
const aspectTable = "fundo_ElementAspect";
// The places of columns in these tables.
const modelId = 2;
const parentId = 3;
const aspectElementId = 2;

/** The new aspects of which an element may have only one, and has another one already. */
export function findDuplicateAspects(store: InstanceStore, changes: Uint8Array): InstanceName[] {
  const found: InstanceName[] = [];
  const cursor = new ChangesetCursor(changes);
  while (cursor.next()) {
    if (cursor.table.name !== aspectTable || cursor.opcode !== DbOpcode.Insert) continue;
    const classId = cursor.newValue(1) as bigint;
    if (!store.isA(Number(classId), "ElementUniqueAspect")) continue;
    const sql = `SELECT 1 FROM ${aspectTable} WHERE ElementId=? AND EntoClassId=? AND Id<>?`;
    const id = cursor.keyValue(0) as bigint;
    if (store.connection.readRow(sql, cursor.newValue(aspectElementId) as bigint, classId, id))
      found.push(`${aspectTable} ${id}`);
  }
  return found;
}

/** The elements whose new parent is below them. */
export function findParentCycles(store: InstanceStore, changes: Uint8Array): InstanceName[] {
  const found: InstanceName[] = [];
  const cursor = new ChangesetCursor(changes);
  while (cursor.next()) {
    if (cursor.table.name !== elementTable || cursor.opcode !== DbOpcode.Update) continue;
    const parent = cursor.newValue(parentId);
    const id = cursor.keyValue(0) as bigint;
    if (typeof parent === "bigint" && isBelowItself(store, id, parent)) found.push(`${elementTable} ${id}`);
  }
  return found;
}

/** Moves children into the model of their parent, where one history has moved the parent and the other has added them. */
export function moveChildrenToParents(store: InstanceStore, changes: Uint8Array): void {
  const cursor = new ChangesetCursor(changes);
  while (cursor.next()) {
    if (cursor.table.name !== elementTable || cursor.opcode === DbOpcode.Delete) continue;
    const parent = cursor.newValue(parentId);
    const isMoved = cursor.opcode === DbOpcode.Update && cursor.newValue(modelId) !== undefined;
    for (const id of [parent, isMoved ? cursor.keyValue(0) : undefined]) {
      if (typeof id !== "bigint") continue;
      const sql = `SELECT p.ModelId FROM ${elementTable} p JOIN ${elementTable} c ON c.ParentId=p.Id AND c.ModelId<>p.ModelId
        WHERE p.Id=? LIMIT 1`;
      const model = store.connection.readRow(sql, id)?.[0];
      if (typeof model === "bigint") moveChildren(store, id, model);
    }
  }
}
