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

/** Writes the relationships of a model file that are instances of their own. */
export class Relationships {
  private readonly store: InstanceStore;

  constructor(store: InstanceStore) {
    this.store = store;
  }

  /** Whether a class, by "Schema:Class", has relationships that are instances of their own. */
  isLinkTableRelationship(classFullName: string): boolean {
    const { store } = this;
    const entoClass = store.schemas.findClassByFullName(classFullName);
    return entoClass !== undefined && roots.some((root) => store.isA(entoClass.id, root));
  }

  /** Relates two elements and returns the id of the relationship. */
  insert(props: RelationshipProps): Id64String {
    const { store } = this;
    const root = roots.find((name) => isBelow(store, props.classFullName, name)) ?? roots[0];
    const stored = store.findClass(props.classFullName, root);
    const values = stored.toValues(store.toRow(stored, props));
    for (const key of ["sourceId", "targetId"])
      if (typeof values[stored.indexOf(key)] !== "bigint")
        throw new CorvaneError(VarnixStatus.InvalidId, `${stored.fullName} needs a valid "${key}"`);
    store.checkReferences(stored, values, new Set());
    try {
      return store.writeNew(stored, (id) => stored.insert(id, values));
    } catch (error) {
      if (dbResultOf(error) !== DbResult.QO_SQLITE_CONSTRAINT_UNIQUE) throw error;
      const message = `${props.sourceId} and ${props.targetId} are related by ${stored.fullName} already`;
      throw new CorvaneError(DbResult.QO_SQLITE_CONSTRAINT_UNIQUE, message);
    }
  }

  delete(relationshipId: Id64String): void {
    const { store } = this;
    const { id, stored } = findRelationship(store, relationshipId);
    store.write(() => stored.delete(id));
  }
}

function isBelow(store: InstanceStore, classFullName: string, root: string): boolean {
  const id = store.schemas.findClassByFullName(classFullName)?.id;
  return id !== undefined && store.isA(id, root);
}

/** Within the write that deletes the elements. `elements` is a JSON list of their ids. */
export function deleteRelationshipsOf(store: InstanceStore, elements: string): void {
  for (const [id, classId] of store.connection.readRows(linksSql, elements))
    store.classById(Number(classId)).delete(id as bigint);
}

/** The index by source begins with the class, so the classes that there are come first. */
const linksSql = `WITH RECURSIVE element(Id) AS (SELECT value FROM json_each(?)),
  class(Id) AS (SELECT min(EntoClassId) FROM ${table}
    UNION ALL SELECT (SELECT min(EntoClassId) FROM ${table} WHERE EntoClassId>class.Id) FROM class WHERE class.Id IS NOT NULL)
  SELECT l.Id,l.EntoClassId FROM element CROSS JOIN ${table} l ON l.TargetId=element.Id
  UNION SELECT l.Id,l.EntoClassId FROM class CROSS JOIN element CROSS JOIN ${table} l
    ON l.EntoClassId=class.Id AND l.SourceId=element.Id`;

function findRelationship(store: InstanceStore, id: Id64String | undefined): { id: bigint; stored: StoredClass } {
  const integer = requireId(id);
  const classId = store.findClassId(table, integer);
  if (classId === undefined) throw new CorvaneError(VarnixStatus.NotFound, `There is no relationship ${id}`);
  return { id: integer, stored: store.classById(classId) };
}
