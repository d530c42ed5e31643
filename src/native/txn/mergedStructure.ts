import { DbOpcode } from "#core/database/DbOpcode.ts";
import { ChangesetCursor } from "#native/changeset/ChangesetCursor.ts";
import { isBelowItself, moveChildren } from "#native/qvf/instances/Elements.ts";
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
  const { connection } = store;
  const findModel = (parent: bigint) =>
    connection.readRow(
      `SELECT p.ModelId FROM ${elementTable} p JOIN ${elementTable} c ON c.ParentId=p.Id AND c.ModelId<>p.ModelId
        WHERE p.Id=? LIMIT 1`,
      parent,
    )?.[0];
  const cursor = new ChangesetCursor(changes);
  while (cursor.next()) {
    if (cursor.table.name !== elementTable || cursor.opcode === DbOpcode.Delete) continue;
    if (cursor.newValue(modelId) === undefined && cursor.newValue(parentId) === undefined) continue;
    const id = cursor.keyValue(0) as bigint;
    const parent = connection.readRow(`SELECT ParentId FROM ${elementTable} WHERE Id=?`, id)?.[0];
    // The element's own place first: its children follow it.
    for (const top of [parent, id]) {
      const model = typeof top === "bigint" ? findModel(top) : undefined;
      if (typeof model === "bigint") moveChildren(store, top as bigint, model);
    }
  }
}
