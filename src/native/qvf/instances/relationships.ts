/*
 * Writes, changes and deletes relationships that are rows of their own in the link table. An
 * insert or update turns the record into column values through its StoredClass, has the references
 * checked, and only then writes through the store. Updates and deletes start from the id, and take
 * the class from the stored row.
 */
import type { RelationshipProps } from "#common/element/RelationshipProps.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { dbResultOf } from "#native/sqlite/errors.ts";
import { type InstanceStore, requireId } from "./InstanceStore.ts";
import type { StoredClass } from "./StoredClass.ts";

const table = "fundo_ElementLink";
/** The classes whose relationships are instances of their own. */
const roots = ["ElementRefersToElements", "ElementDrivesElement"];

/** Whether a class, by "Schema:Class", has relationships that are instances of their own. */
export function isLinkTableRelationship(store: InstanceStore, classFullName: string): boolean {
  const entoClass = store.schemas.findClassByFullName(classFullName);
  return entoClass !== undefined && roots.some((root) => store.isA(entoClass.id, root));
}

/** Relates two elements and returns the id of the relationship. */
export function insertRelationship(store: InstanceStore, props: RelationshipProps): Id64String {
  // A class below neither root falls back to the first, which leaves it to findClass to judge the
  // name.
  const root = roots.find((name) => isBelow(store, props.classFullName, name)) ?? roots[0];
  const stored = store.findClass(props.classFullName, root);
  const values = stored.toValues(store.toRow(stored, props));
  // This tests only the form of the two ids, which are bigint once they are valid; references are
  // checked in the next step.
  for (const key of ["sourceId", "targetId"])
    if (typeof values[stored.indexOf(key)] !== "bigint")
      throw new CorvaneError(VarnixStatus.InvalidId, `${stored.fullName} needs a valid "${key}"`);
  store.checkReferences(stored, values, new Set());
  try {
    return store.writeNew(stored, (id) => stored.insert(id, values));
  } catch (error) {
    // Only the unique constraint gets a message that names both elements. The error number stays
    // the same, and other errors pass through unchanged.
    if (dbResultOf(error) !== DbResult.QO_SQLITE_CONSTRAINT_UNIQUE) throw error;
    const message = `${props.sourceId} and ${props.targetId} are related by ${stored.fullName} already`;
    throw new CorvaneError(DbResult.QO_SQLITE_CONSTRAINT_UNIQUE, message);
  }
}

function isBelow(store: InstanceStore, classFullName: string, root: string): boolean {
  const id = store.schemas.findClassByFullName(classFullName)?.id;
  return id !== undefined && store.isA(id, root);
}

/** Changes what the record has a value for; `null` removes a value. The two elements stay the same. */
export function updateRelationship(store: InstanceStore, props: Partial<RelationshipProps>): void {
  const { id, stored } = findRelationship(store, props.id);
  store.checkSameClass(stored, props);
  const values = stored.toValues(store.toRow(stored, props));
  // Undefined leaves a column as it is, whereas null would clear it. So new ends in the record are
  // ignored without an error.
  for (const key of ["sourceId", "targetId"]) values[stored.indexOf(key)] = undefined;
  store.checkReferences(stored, values, new Set());
  store.write(() => stored.update(id, values));
}

export function deleteRelationship(store: InstanceStore, relationshipId: Id64String): void {
  const { id, stored } = findRelationship(store, relationshipId);
  store.write(() => stored.delete(id));
}

/** Within the write that deletes the element. */
export function deleteRelationshipsOf(store: InstanceStore, element: bigint): void {
  // UNION also removes duplicates, so a relationship from an element to itself is deleted once.
  // The class of each row decides which StoredClass deletes it.
  for (const [id, classId] of store.connection.readRows(
    `SELECT Id,EntoClassId FROM ${table} WHERE TargetId=+?1
      UNION SELECT Id,EntoClassId FROM ${table} WHERE SourceId=+?1 AND EntoClassId IN (SELECT value FROM json_each(?2))`,
    element,
    // The index by source begins with the class.
    linkClassIds(store),
  ))
    store.classById(Number(classId)).delete(id as bigint);
}

function linkClassIds({ schemas }: InstanceStore): string {
  // The ids go to the query as one JSON array, which json_each unfolds, so the SQL text stays the
  // same for any number of classes.
  return JSON.stringify(roots.flatMap((root) => [...(schemas.findClass("FundoCore", root)?.descendants ?? [])]));
}

function findRelationship(store: InstanceStore, id: Id64String | undefined): { id: bigint; stored: StoredClass } {
  const integer = requireId(id);
  const classId = store.findClassId(table, integer);
  if (classId === undefined) throw new CorvaneError(VarnixStatus.NotFound, `There is no relationship ${id}`);
  return { id: integer, stored: store.classById(classId) };
}
